/*
 * Holds one effect with its parameters and feeds it their values slice by slice. The constructor
 * builds both from XML and sizes the working arrays; later a modulation tree adds a node for each
 * parameter, and readFrom() keeps pointers to those nodes. copyRestingValues() sorts the
 * parameters before process() runs: a resting one becomes a plain number in pairs, the others go
 * on the list moved, which process() looks up again for the slice. New nodes clear sourcesKnown,
 * so the links are found afresh on next use. What the effect puts out is checked, and silenced if
 * it is bad.
 */
#include "engine/effects/engine_fx.h"

#include "engine/effects/effect_types.h"
#include "engine/shapes/modulation_tree.h"

#include <juce_core/juce_core.h>

#include <algorithm>

namespace tovex {

// A null element or a missing attribute reads as 0, so the slot becomes type 0. ID_LV isn't read
// and keeps its initial -1. An unknown type leaves row null: no parameters, no effect, and
// process() then returns at once.
Engine_FX::Engine_FX(const juce::XmlElement* element, double sampleRate, int hostBlock, bool compactKeys) {
    const auto read = [&](const char* longKey, const char* compactKey) {
        return element != nullptr ? element->getIntAttribute(compactKeys ? compactKey : longKey) : 0;
    };
    id.ID_RK = read("ID_RK", "A");
    id.ID_FX = read("ID_FX", "C");
    type = read("ID_SG", "D");  // a slot's element keeps its type where others keep their index
    row = findEffectType(type);

    const int count = row != nullptr ? static_cast<int>(row->parameters.size()) : 0;
    for (int i = 0; i < count; ++i) {
        auto parameter = std::make_unique<SG>();
        describeParameter(*parameter, type, i);
        if (const auto* stored = element != nullptr ? element->getChildByName("SG" + juce::String(i)) : nullptr) {
            parameter->load_XML_this(stored, compactKeys);
            // Set after loading, so that it holds whatever the element says.
            parameter->settings.SG_PENCIL_MODE = PencilMode::point;
        }
        // The slot knows its parameters' addresses. A wrong one in the element would let another slot, or a modulator,
        // decide whether this parameter is computed.
        static_cast<SG_ID&>(parameter->settings) = { id.ID_RK, id.ID_LV, id.ID_FX, i };
        params.push_back(std::move(parameter));
    }
    // Sized here once, so that the [audio] functions needn't allocate. A parameter enters moved at
    // most once, so the reserve is enough; and its entries point into pairs, which must not be
    // resized while they are in use.
    processors.resize(params.size());
    pairs.resize(params.size());
    firstValues.resize(params.size());
    sources.resize(params.size());
    moved.reserve(params.size());

    sample_rate = usableRate(sampleRate);
    host_block = hostBlock;
    if (row != nullptr) effect = row->makeEffect(sample_rate);
}

Engine_FX::~Engine_FX() = default;

double Engine_FX::usableRate(double sampleRate) noexcept {
    return sampleRate >= 2000.0 ? sampleRate : 44100.0;  // hosts may ask before they know their rate
}

void Engine_FX::prepareToPlay(double sampleRate, int internalBlock, int hostBlock) {
    host_block = hostBlock;
    // Both sides have been through usableRate(): a host that reports 0 twice means 44100 both
    // times, and the effect is left alone.
    if (usableRate(sampleRate) != sample_rate) {  // at the same rate tails ring on, and a frozen chord is held
        sample_rate = usableRate(sampleRate);
        if (effect != nullptr) effect->set_Samplerate(sample_rate);
    }
    internal_block = internalBlock;
    for (const auto& parameter : params) {
        parameter->settings.sample_rate = sample_rate;
        parameter->settings.block_size = internalBlock;
    }
}

void Engine_FX::SG_Process_Construct_LEVEL_FX(ModulationTree& tree) {
    // An index rather than a pointer, because adding roots can make the array grow and move. Its
    // address is taken after the last one.
    const std::size_t first = tree.SG_PROC_ROOTS.size();
    for (const auto& parameter : params) tree.addRoot(parameter.get());
    readFrom(tree.SG_PROC_ROOTS.data() + first);
}

void Engine_FX::readFrom(const std::unique_ptr<SG_Processor>* nodes) noexcept {
    for (std::size_t i = 0; i < params.size(); ++i) processors[i] = nodes[i].get();
    hasNodes = !params.empty();
    sourcesKnown = false;
}

// Lists each parameter that isn't plain. This is the cautious list, used until copyRestingValues()
// shortens it to those that move in this slice.
void Engine_FX::findSources() noexcept {
    moved.clear();
    for (std::size_t i = 0; i < params.size(); ++i) {
        sources[i] = processors[i]->upstream != nullptr ? processors[i]->upstream->sg : nullptr;
        pairs[i] = { processors[i]->out, 0 };
        if (!processors[i]->isPlainParameter()) moved.push_back({ &pairs[i], processors[i] });
    }
    sourcesKnown = true;
}

void Engine_FX::copyRestingValues() noexcept {
    if (!sourcesKnown) findSources();
    moved.clear();
    for (std::size_t i = 0; i < params.size(); ++i) {
        const SG_Processor& node = *processors[i];
        if (node.needs_process || node.out_per_sample != 0) {
            moved.push_back({ &pairs[i], &node });
        } else {
            // The pair points at its own number, so a later change of the node's output isn't seen
            // until this runs again.
            pairs[i] = { &pairs[i].resting, 0, node.out[0] };
        }
    }
}

void Engine_FX::process(SliceAudio& audio) noexcept {
    if (effect == nullptr || internal_block < 0 || !hasNodes || audio.left == nullptr) return;
    if (!sourcesKnown) findSources();  // the tree links its nodes after the slots have added theirs
    for (const Moved& parameter : moved) {
        const SgBlock& values = *parameter.node->block;
        *parameter.pair = { values.out, values.out_per_sample };
    }
    // Kept from the first piece of a slice that spans blocks. The later pieces hand these same
    // values to the effect.
    if (audio.pending > 0 && !audio.isContinued)
        std::ranges::transform(pairs, firstValues.begin(), [](const ParamPair& pair) { return pair.v[0]; });

    audio.isUntouched = false;
    effect->process(audio, SlotInputs(pairs.data(), sources.data(), static_cast<int>(pairs.size()),
                                      audio.isContinued ? firstValues.data() : nullptr));

    // One bad sample would stay in the effect's feedback for good, or ring there for seconds, and do the same in every
    // effect after it.
    audio.isChecked = true;
    if (audio.isUntouched || (isSound(audio.left, audio.n) && isSound(audio.right, audio.n))) return;
    std::fill_n(audio.left, audio.n, 0.0f);
    std::fill_n(audio.right, audio.n, 0.0f);
    effect->reinitialise();
}

void Engine_FX::Clear_Buffers() noexcept {
    if (effect != nullptr) effect->Clear_Buffers();
}

bool Engine_FX::playsOnAtStandstill() const noexcept {
    return row != nullptr && row->standstill == Standstill::playsOn;
}

bool Engine_FX::get_is_active() const noexcept {
    if (row == nullptr || row->activity == Activity::always) return true;
    if (row->activity == Activity::ofEffect) return effect != nullptr && effect->is_active();
    // A row whose activity is neither of the two above must have a parameter with this role, as
    // its index is used without a test. Until the tree is built its node is null, and the slot
    // counts as inactive.
    const auto isOnSwitch = [](const EffectParameter& parameter) { return parameter.role == Role::on; };
    const auto index = std::ranges::find_if(row->parameters, isOnSwitch) - row->parameters.begin();
    const SG_Processor* onSwitch = processors[static_cast<std::size_t>(index)];
    return onSwitch != nullptr && onSwitch->out[0] > 0.5f;
}

}  // namespace tovex
