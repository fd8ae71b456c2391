// A change of the structure, prepared while the sound continues: copies of all generators are put in order and linked
// by new nodes. The engine only stops to be copied, and to take over what differs.
#include "engine/chain/engine_fx_chain.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/sg_looks.h"

#include <algorithm>
#include <unordered_map>

namespace tovex {
namespace {

/// What order and links determine in a generator. Everything else may have moved while its copy was worked on.
void takeStructure(SG& live, const SG& copy) noexcept {
    // Works field by field, because assigning the settings as a whole would overwrite the values
    // that moved in the live generator since copySettings.
    SG_Settings& s = live.settings;
    const SG_Settings& c = copy.settings;
    live.to_delete = copy.to_delete;
    // The cast limits the assignment to the address part of the settings, so the rest of the live
    // settings stays as it is.
    static_cast<SG_ID&>(s) = c;
    s.CONNECTED_TO_PARENT_SG = c.CONNECTED_TO_PARENT_SG;
    s.CONNECTED_TO_PARENT_LV = c.CONNECTED_TO_PARENT_LV;
    s.CONNECTED_TO_CHILD_GUI_FOLLOW_SG = c.CONNECTED_TO_CHILD_GUI_FOLLOW_SG;
    s.CONNECTED_TO_CHILD_GUI_FOLLOW_LV = c.CONNECTED_TO_CHILD_GUI_FOLLOW_LV;
    s.CONNECTED_TO_CHILD_FX_LABEL_SG = c.CONNECTED_TO_CHILD_FX_LABEL_SG;
    s.CONNECTED_TO_CHILD_FX_LABEL_LV = c.CONNECTED_TO_CHILD_FX_LABEL_LV;
    s.SGC_P = c.SGC_P;
    s.SG_GUI_SHOWS_AS = c.SG_GUI_SHOWS_AS;
    live.looks->SG_GUI_X = copy.looks->SG_GUI_X, live.looks->SG_GUI_W = copy.looks->SG_GUI_W;
    s.SG_GUI_POS_DEFAULT = c.SG_GUI_POS_DEFAULT;
    live.looks->SG_COLOR_DEFAULT = copy.looks->SG_COLOR_DEFAULT;
    s.read_ahead_label = c.read_ahead_label;
    // Combined instead of assigned: a restart requested on the live generator while its copy was
    // worked on must survive the swap.
    s.resync |= c.resync;
}

/// The next structure. After the swap it owns what it has replaced, which is freed outside the engine.
class NextStructure {
public:
    NextStructure(const Engine_FX_Chain& chain, const std::vector<SG*>& liveParameters)
        : levels(chain.levels), tree(std::make_unique<ModulationTree>(chain.BEZIER)) {
        const auto copy = [this](SG* live, GeneratorList& list) {
            // Only the looks are filled in here; the settings stay at their defaults until
            // copySettings runs, which must happen before putInOrder.
            list.push_back(std::make_unique<SG>());
            *list.back()->looks = *live->looks;
            copies.push_back({ live, list.back().get() });
        };
        // Generators go in before parameters, so a generator's index in copies is also its place
        // in SGCHAIN. The swap relies on this when it uses order as an index into the live chain.
        for (const auto& generator : chain.SGCHAIN) copy(generator.get(), generators);
        for (SG* parameter : liveParameters) copy(parameter, parameters);
    }

    void copySettings() noexcept {  // [gate]
        for (const Copy& c : copies) c.copy->settings = c.live->settings, c.copy->to_delete = c.live->to_delete;
    }

    void putInOrder(const FixedVisuals& visuals) {
        std::vector<SG*> all;
        for (const auto& parameter : parameters) all.push_back(parameter.get());
        // The result is kept as a member because copies still holds raw pointers to each copy, and
        // swapInto reads through all of them, to_delete included.
        removed = tidyStructure(generators, all, levels);
        assignDisplayKinds(generators, all, levels);
        masters = makeMasterList(generators, visuals);

        for (SG* parameter : all) tree->addRoot(parameter);
        std::array<int, maxLevels> colours{};
        for (std::size_t level = 0; level < colours.size(); ++level) colours[level] = levels.rows[level].WH_C;
        tree->link(generators, colours, noGenerator);

        // Sorting and removing change the lists but not the objects, so the pointer of a copy
        // still leads to its entry in copies and from there to the live generator.
        std::unordered_map<const SG*, std::size_t> places;
        for (std::size_t i = 0; i < copies.size(); ++i) places[copies[i].copy] = i;
        const auto liveOf = [&](const SG* copy) { return copy != nullptr ? copies[places.at(copy)].live : nullptr; };
        // With A, B, C in the live chain and the copies now standing as C, A, order becomes 2, 0.
        for (const auto& generator : generators) order.push_back(places.at(generator.get()));
        for (const auto* list : { &tree->SG_PROC_ROOTS, &tree->SG_PROC_CHAIN })
            for (const auto& node : *list)
                nodes.push_back({ node.get(), liveOf(node->sg), liveOf(node->follow_target) });
        for (const auto& master : masters) {
            const auto hasSameAddress = [&](const auto& generator) {
                return static_cast<const SG_ID&>(generator->settings) == master->settings;
            };
            const auto source = std::find_if(generators.begin(), generators.end(), hasSameAddress);
            const bool isCopy = !master->settings.SG_IS_FIXED_VISUAL && source != generators.end();
            masterSources.push_back(isCopy ? liveOf(source->get()) : nullptr);
        }
        // Room is made now, so that the push_back calls in swapInto, which is noexcept and runs in
        // the gate, never allocate.
        next.reserve(generators.size());
    }

    /// [gate]
    void swapInto(Engine_FX_Chain& chain) noexcept {
        for (const Copy& c : copies) takeStructure(*c.live, *c.copy);
        // For the order 2, 0 this moves C and A into next. B stays behind in the old vector, which
        // the swap below hands to this object to be freed later.
        for (const std::size_t place : order) next.push_back(std::move(chain.SGCHAIN[place]));
        chain.SGCHAIN.swap(next);
        for (std::size_t i = 0; i < masters.size(); ++i)
            if (masterSources[i] != nullptr) updateMaster(*masters[i], masterSources[i]->settings);
        chain.MASTER_SG_CHAIN.swap(masters);
        std::swap(chain.levels, levels);
        for (const Node& n : nodes) {
            // The nodes were linked to the copies, which die with this object, so each one is
            // pointed at the live generator before the tree is handed over.
            n.node->play(n.generator);
            n.node->follow_target = n.follow;
        }
        // The roots were added in the order of allParameters, slot by slot. With slots of 3 and 2
        // parameters, the first reads from root 0 and the second from root 3.
        const auto* root = tree->SG_PROC_ROOTS.data();
        for (const auto& slot : chain.FX_CHAIN) {
            slot->readFrom(root);
            root += slot->params.size();
        }
        chain.tree.swap(tree);
    }

private:
    struct Copy {
        SG *live, *copy;
    };
    struct Node {
        SG_Processor* node;
        SG* generator;
        const SG* follow;
    };
    GeneratorList generators, parameters, removed, masters;
    std::vector<Copy> copies;
    std::vector<std::size_t> order;  // each generator's previous place
    GeneratorList next;
    std::vector<Node> nodes;
    std::vector<const SG*> masterSources;  // null for fixed visuals
    LevelTable levels;
    std::unique_ptr<ModulationTree> tree;
};

}  // namespace

void Engine_FX_Chain::Rebuild_FX_and_send_to_GUI(bool sendViewData, const EngineVisit& visit) {
    NextStructure structure(*this, allParameters());
    // Allocated before the visit and only swapped in there. With all entries true, a slot that is
    // asleep shows up as changed in the next prepareModulation.
    SliceVector<bool> allActive(FX_CHAIN.size(), true);
    visit([&] { structure.copySettings(); });
    structure.putInOrder(VISUAL_SG);
    visit([&] {
        // The pointer is fetched before the swap because the address may change in it. The object
        // itself lives on even if it is removed, since structure then owns it, so its new address
        // and to_delete can be read afterwards.
        SG* const edited = editor.SG_EDITOR_ON ? get_SG(editor.SG_EDITOR_ID) : nullptr;
        structure.swapInto(*this);
        editor.SG_EDITOR_ON = edited != nullptr && !edited->to_delete;
        editor.SG_EDITOR_ID = editor.SG_EDITOR_ON ? static_cast<SG_ID>(edited->settings) : noGenerator;
        tree->SG_Process_Store_Value_To_Fake(editor.SG_EDITOR_ID);

        if (host.HOST_PARAMS.empty())
            HOST_PARAM_create_vector();  // once, before any sound
        else
            relinkHostParams(host.HOST_PARAMS, MASTER_SG_CHAIN);
        MIDIMAP_CURRENT_VECTOR_RESET();
        activeSlots.swap(allActive);
        NEEDS_PRE_INIT = true;
    });
    resend_MASTER_ZARN_LOCK_WH_INFO(sendViewData, visit);
}

}  // namespace tovex
