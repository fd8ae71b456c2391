/*
 * Makes one host parameter for each master whose KELO_VPG_VST entry isn't -1, and ties the two
 * together by index. makeHostParams sorts these masters, gives each a name and a unique key, and
 * lets makeHostParam choose between a choice and a float parameter. relinkHostParams then writes
 * the indices into both sides; it needs only the sorted order and HP_HOST_INDEX, so it can run
 * again without making new parameters. All records and parameters hold a reference to the same
 * needsLook flag, which must outlive them.
 */
#include "engine/chain/host_param_list.h"

#include "engine/chain/label_tags.h"
#include "engine/chain/units.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/shapes/sg_looks.h"

#include <juce_audio_processors/juce_audio_processors.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

namespace tovex {

// "*OSC;-MIX:TAG" loses its star, is cut at the colon to "OSC;-MIX", turns into "OSC MIX" and ends
// as "Osc Mix".
juce::String hostNameOf(std::string_view label) {
    const auto skip = [&label](char marker) {
        if (!label.starts_with(marker)) return false;
        // A label of nothing but markers has no other character to find; the minimum then removes
        // all of it instead of running past the end.
        label.remove_prefix(std::min(label.find_first_not_of(marker), label.size()));
        return true;
    };
    // Only one kind of marker goes: "+*A" keeps its star.
    if (!skip('+')) skip('*');

    const juce::String text = juce::String::fromUTF8(label.data(), static_cast<int>(label.size()));
    juce::String name;
    if (const int tag = text.indexOfIgnoreCase(":NAME_"); tag >= 0) {
        // 6 is the length of ":NAME_". Semicolons in such a name stay, as only the other branch
        // replaces them.
        name = text.substring(tag + 6).upToFirstOccurrenceOf(":", false, false);
    } else {
        name = text.upToFirstOccurrenceOf(":", false, false);
        // Must come before the semicolons are replaced, or the hyphen would be left behind. Only
        // the first ";-" is treated this way.
        if (const int dash = name.indexOf(";-"); dash >= 0) name = name.replaceSection(dash, 2, " ");
        name = name.replaceCharacter(';', ' ');
    }
    while (name.contains("  ")) name = name.replace("  ", " ");

    // Not by the player's language: in Turkish, "MIX" would lose its dot, and hosts store values under these names.
    juce::String titled;
    bool isWordStart = true;
    for (auto letter = name.getCharPointer(); !letter.isEmpty(); ++letter) {
        // At the start of a word the small letters are turned, elsewhere the capitals, both by
        // flipping the bit in which 'a' and 'A' differ. So "mIX" becomes "Mix", and letters
        // outside A to Z stay as they are.
        const juce::juce_wchar written = *letter, firstToTurn = isWordStart ? 'a' : 'A', caseBit = 'a' ^ 'A';
        const bool isTurned = written >= firstToTurn && written < firstToTurn + 26;
        titled << juce::String::charToString(isTurned ? written ^ caseBit : written);
        // Only a space starts a word: "LOW-CUT" becomes "Low-cut".
        isWordStart = written == ' ';
    }
    return titled;
}

namespace {

/// Reports each new value, so that a block needn't ask all parameters of hundreds of instances.
template <typename Parameter, typename Value>
class Reporting final : public Parameter {
public:
    template <typename... Arguments>
    explicit Reporting(std::atomic<bool>& flag, Arguments&&... arguments)
        : Parameter(std::forward<Arguments>(arguments)...), needsLook(flag) {}

private:
    // Can run on whichever thread sets the value, so it only stores a flag. The value itself is
    // read from the parameter later.
    void valueChanged(Value) override { needsLook.store(true, std::memory_order_release); }

    std::atomic<bool>& needsLook;
};

/// The buttons of a selector: a grid of them, and single ones beside it.
int countButtons(const SG_Looks& master) noexcept {
    const float scale = master.FFX_PARAM[20] > 0.5f ? 10.0f : 1.0f;
    const auto count = [&](std::size_t entry) {
        return static_cast<int>(std::floor(9.0f * scale * master.FFX_PARAM[entry]));
    };
    // Each side of the grid counts from one, the single buttons from zero. With a scale of 1 and
    // entries 16, 17 and 15 at 0.34, 0.12 and 0, this gives (3 + 1) * (1 + 1) + 0 = 8.
    return (count(16) + 1) * (count(17) + 1) + count(15);
}

/// 0 for a continuous control.
int countChoices(const SG& generator) noexcept {
    const SG_Settings& master = generator.settings;
    const int choices = UNIT_get_host_choices(master.SG_UNIT);
    if (choices != hostChoicesFollowButtons) return choices;
    const int buttons = isSelector(master) ? countButtons(*generator.looks) : 0;
    // One button leaves nothing to choose, so the control becomes a continuous parameter.
    return buttons > 1 ? buttons : 0;
}

juce::StringArray choiceTexts(const SG_Settings& master, int choices) {
    // The long names of these choices mean nothing to a player, and the first is empty. The keys show the short ones.
    const bool isShort = master.SG_UNIT == unit::modulationSource;
    juce::StringArray texts;
    for (int i = 0; i < choices; ++i) {
        juce::String text;
        // Buttons have no texts of their own and are numbered from 1.
        if (UNIT_get_host_choices(master.SG_UNIT) == hostChoicesFollowButtons)
            text = juce::String(i + 1);
        else
            UNIT_get_LABEL(isShort, text, master.SG_UNIT, positionOfStep(i, choices));
        texts.add(text);
    }
    if (choices == 1) texts.add(texts[0]);  // the framework divides by the number of steps between the choices
    return texts;
}

std::unique_ptr<KELO_HOST_PARAM> makeHostParam(const SG& generator, const juce::String& name, const juce::String& key,
                                               std::atomic<bool>& needsLook) {
    const SG_Settings& master = generator.settings;
    auto record = std::make_unique<KELO_HOST_PARAM>(needsLook);
    const juce::ParameterID id{ key, 1 };
    if (const int choices = countChoices(generator); choices > 0) {
        auto parameter = std::make_unique<Reporting<juce::AudioParameterChoice, int>>(
            needsLook, id, name, choiceTexts(master, choices), quantize_01(master.SG_GUI_POS_DEFAULT, choices));
        record->HP_IS_CHOICE = true;
        // The plain pointer stays valid when `unclaimed` takes the parameter over below, since
        // only the ownership moves.
        record->HP_CHOICE = parameter.get();
        record->HP_STEPS = choices;
        record->unclaimed = std::move(parameter);
    } else {
        // The unit is an index into the table of text functions, so one outside its own range is
        // shown as percent.
        const int shown = master.SG_UNIT >= 0 && master.SG_UNIT < ownUnitCount ? master.SG_UNIT : unit::percent;
        // The host sees 0..100 where the engine has 0..1: a default of 0.25 becomes 25, and
        // hostsPosition multiplies by 0.01 to get back.
        auto parameter = std::make_unique<Reporting<juce::AudioParameterFloat, float>>(
            needsLook, id, name, juce::NormalisableRange<float>(0.0f, 100.0f, 0.01f),
            100.0f * clamp01(master.SG_GUI_POS_DEFAULT),
            juce::AudioParameterFloatAttributes().withStringFromValueFunction(
                valueToKELO_UNIT[static_cast<std::size_t>(shown)]));
        record->HP_FLOAT = parameter.get();
        record->HP_HAS_FOLLOW = containsAnyCase(generator.looks->SG_FINAL_LABEL, ":HASFOL:");
        record->unclaimed = std::move(parameter);
    }
    // Cuts a long name to fit the buffer with its closing zero. This is the name without the
    // number that may be added to the key.
    name.copyToUTF8(record->HP_NAME, sizeof record->HP_NAME);
    record->HP_HOST_INDEX = master.SG_VPG[KELO_VPG_VST];
    return record;
}

}  // namespace

HostParamList makeHostParams(const GeneratorList& masters, std::atomic<bool>& needsLook) {
    std::vector<const SG*> exposed;
    for (const auto& master : masters)
        if (master->settings.SG_VPG[KELO_VPG_VST] != -1) exposed.push_back(master.get());
    // Must be stable: masters that share a host index keep their order, by which relinkHostParams
    // pairs them with their parameters.
    std::stable_sort(exposed.begin(), exposed.end(), [](const SG* a, const SG* b) {
        return a->settings.SG_VPG[KELO_VPG_VST] < b->settings.SG_VPG[KELO_VPG_VST];
    });

    HostParamList parameters;
    std::set<juce::String> keys;  // VST3 numbers its parameters by a hash of the key: equal keys would be one parameter
    for (const SG* master : exposed) {
        const juce::String name = hostNameOf(master->looks->SG_FINAL_LABEL);
        juce::String key = name;
        // Three controls named "Mix" get the keys "Mix", "Mix 2" and "Mix 3", while all three show
        // the name "Mix". The numbers follow the sorted order, so another order would swap the
        // keys.
        for (int n = 2; !keys.insert(key).second; ++n) key = name + " " + juce::String(n);
        parameters.push_back(makeHostParam(*master, name, key, needsLook));
    }
    relinkHostParams(parameters, masters);
    return parameters;
}

void relinkHostParams(const HostParamList& parameters, const GeneratorList& masters) noexcept {
    const auto hostIndexAt = [&masters](std::size_t place) { return masters[place]->settings.SG_VPG[KELO_VPG_VST]; };
    // Clears old links first, so a master that no parameter claims below ends with -1.
    for (const auto& master : masters) master->settings.host_param_index = -1;
    std::size_t place = 0;
    int lastHostIndex = -1;
    for (std::size_t i = 0; i < parameters.size(); ++i) {  // sorted, so parameters of one host index are adjacent
        KELO_HOST_PARAM& parameter = *parameters[i];
        // Masters aren't sorted by host index, so each new index searches from the front. The same
        // index again goes on behind the last match: with masters at places 3 and 8, the first
        // parameter gets 3, the second 8 and a third -1.
        if (std::exchange(lastHostIndex, parameter.HP_HOST_INDEX) != parameter.HP_HOST_INDEX) place = 0;
        while (place < masters.size() && hostIndexAt(place) != parameter.HP_HOST_INDEX) ++place;
        const bool isFound = place < masters.size();
        parameter.HP_MASTER_INDEX = isFound ? static_cast<int>(place) : -1;
        // Stepping past the match keeps the next parameter from claiming the same master.
        if (isFound) masters[place++]->settings.host_param_index = static_cast<int>(i);
    }
}

}  // namespace tovex
