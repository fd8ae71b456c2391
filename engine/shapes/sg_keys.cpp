/*
 * Translates between a generator's settings and XML attributes, driven by one table whose rows
 * hold field, names, rule, initial value and limits. forEachEntry unfolds a row into its values
 * and their attribute names; single-row reading, writing and comparing go through it. readKeys
 * works the other way round: it resets the fields of all rows, then starts from the attributes
 * present and finds their rows in name maps built on its first call. Both ways of reading turn
 * text into numbers in numberIn, and write has to stay its inverse, or saved files come back with
 * other values.
 */
#include "engine/shapes/sg_keys.h"

#include "engine/dsp/toolbox/text.h"
#include "engine/dsp/toolbox/xml.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <string>
#include <tuple>
#include <type_traits>
#include <unordered_map>
#include <vector>

namespace tovex {
namespace {

using S = SG_Settings;
using L = SG_Looks;
using enum KeyRule;
using enum PresetPart;

// The names are the file format: after a renaming, a stored value is no longer found and reads as
// initial. The initial value may differ from the member's default in SG_Settings: SG_MODE has lfo
// (1) there, but a missing key gives 0, follow. A row that sets `lowest` must set `highest` too,
// because that falls back to -lowest: a lone lowest of 1 would give the range 1 to -1, which
// std::clamp doesn't allow.
const SG_Key keys[] = {
    { "ID_RK", "A", integer, 0, &S::ID_RK },
    { "ID_LV", "B", integer, 0, &S::ID_LV },
    { "ID_FX", "C", integer, 0, &S::ID_FX },
    { "ID_SG", "D", integer, 0, &S::ID_SG },
    { "SG_NAME", "E", text, 0, &L::SG_NAME },
    { "SG_FINAL_LABEL", "F", text, 0, &L::SG_FINAL_LABEL },
    { "SG_VPG[KELO_VPG_VST]", "GI", integer, -1, { &S::SG_VPG, KELO_VPG_VST } },
    { "SG_VPG[KELO_VPG_PRESET]", "GJ", integer, -1, { &S::SG_VPG, KELO_VPG_PRESET } },
    { "SG_VPG[KELO_VPG_MANUAL]", "GJM", integer, -1, { &S::SG_VPG, KELO_VPG_MANUAL } },
    { "SG_VPG[KELO_VPG_LOCK]", "GJN", integer, -1, { &S::SG_VPG, KELO_VPG_LOCK } },
    { "CONNECTED_TO_PARENT_SG", "GA", integer, -1, &S::CONNECTED_TO_PARENT_SG },
    { "CONNECTED_TO_PARENT_LV", "GB", integer, -1, &S::CONNECTED_TO_PARENT_LV },
    { "CONNECTED_TO_CHILD_GUI_FOLLOW_SG", "GC", integer, -1, &S::CONNECTED_TO_CHILD_GUI_FOLLOW_SG },
    { "CONNECTED_TO_CHILD_GUI_FOLLOW_LV", "GD", integer, -1, &S::CONNECTED_TO_CHILD_GUI_FOLLOW_LV },
    { "CONNECTED_TO_CHILD_FX_LABEL_LV", "GE", integer, -1, &S::CONNECTED_TO_CHILD_FX_LABEL_LV },
    { "CONNECTED_TO_CHILD_FX_LABEL_FX", "GF", integer, -1, &S::CONNECTED_TO_CHILD_FX_LABEL_FX },
    { "CONNECTED_TO_CHILD_FX_LABEL_SG", "GG", integer, -1, &S::CONNECTED_TO_CHILD_FX_LABEL_SG },
    { "SG_COLOR_DEFAULT", "GH", integer, 0, &L::SG_COLOR_DEFAULT },
    { "SG_IS_MASTER", "K", flag, 0, &S::SG_IS_MASTER },
    { "SG_IS_CONNECTED_TO_MASTER", "L", flag, 0, &S::SG_IS_CONNECTED_TO_MASTER },
    { "SG_GENERATES_KELO_TRIGS", "LS", flag, 0, &S::SG_GENERATES_KELO_TRIGS },
    { "SG_GUI_X", "MA", real, 0, &L::SG_GUI_X },
    { "SG_GUI_Y", "MB", real, 0, &L::SG_GUI_Y },
    { "SG_GUI_W", "MC", real, 0.1, &L::SG_GUI_W },
    { "SG_GUI_H", "MD", real, 1, &L::SG_GUI_H },
    { "SG_MASTER_GUI_X", "NA", real, -1, &L::SG_MASTER_GUI_X },
    { "SG_MASTER_GUI_Y", "NB", real, 0, &L::SG_MASTER_GUI_Y },
    { "SG_MASTER_GUI_W", "NC", real, 0.1, &L::SG_MASTER_GUI_W },
    { "SG_MASTER_GUI_H", "ND", real, 1, &L::SG_MASTER_GUI_H },
    { "SG_MASTER_FINAL_LABEL_X", "NE", real, 0.5, &L::SG_MASTER_FINAL_LABEL_X },
    { "SG_MASTER_FINAL_LABEL_Y", "NF", real, 0.5, &L::SG_MASTER_FINAL_LABEL_Y },
    { "SG_MASTER_FINAL_LABEL_HSIZE", "NG", real, 0.25, &L::SG_MASTER_FINAL_LABEL_HSIZE },
    { "SG_MASTER_FINAL_LABEL_FONT", "NH", real, 0, &L::SG_MASTER_FINAL_LABEL_FONT },
    { "SG_MASTER_FINAL_UNIT_X", "NI", real, 0.5, &L::SG_MASTER_FINAL_UNIT_X },
    { "SG_MASTER_FINAL_UNIT_Y", "NJ", real, 0.5, &L::SG_MASTER_FINAL_UNIT_Y },
    { "SG_MASTER_FINAL_UNIT_HSIZE", "NK", real, 0.25, &L::SG_MASTER_FINAL_UNIT_HSIZE },
    { "SG_MASTER_FINAL_UNIT_FONT", "NL", real, 0, &L::SG_MASTER_FINAL_UNIT_FONT },
    { "SG_MODE", "O", integer, 0, &S::SG_MODE },
    { "SG_GUI_POS_CURRENT_IN", "PA", real, 0, &S::SG_GUI_POS_CURRENT_IN, value, 0, 1 },
    { "SG_GUI_POS_CURRENT_OUT", "PB", real, 0, &S::SG_GUI_POS_CURRENT_OUT },
    { "SG_GUI_POS_FOLLOW_OUT", "PC", real, 0, &S::SG_GUI_POS_FOLLOW_OUT },
    { "SG_GUI_POS_DEFAULT", "PD", real, 0, &S::SG_GUI_POS_DEFAULT },
    { "SG_SYNC", "PE", integer, 0, &S::SG_SYNC },
    { "SG_SYNC_PARENT", "PF", integer, 0, &S::SG_SYNC_PARENT },
    { "SG_SYNC_BAR_IN_SECOND", "PG", decimal, 4, &S::SG_SYNC_BAR_IN_SECOND },
    { "SG_STICK_SECOND_LFO_TO_HOST", "PH", flag, 1, &S::SG_STICK_SECOND_LFO_TO_HOST },
    { "SG_GRID_XY_LINK", "PI", integer, 1, &S::SG_GRID_XY_LINK, editing },
    { "SG_GRID_X", "PJ", integer, 16, &S::SG_GRID_X, editing, 1, 1024 },
    { "SG_GRID_Y", "PK", integer, 16, &S::SG_GRID_Y, editing, 1, 1024 },
    { "SG_GRID_SNAP", "PL", integer, 0, &S::SG_GRID_SNAP, editing },
    { "SG_PENCIL_MODE", "PM", integer, 0, &S::SG_PENCIL_MODE, editing, PencilMode::point, PencilMode::block },
    { "SG_GUI_SHOWS_AS", "PN", integer, 0, &S::SG_GUI_SHOWS_AS },
    { "SG_GUI_SHOWS_IS", "PO", integer, 0, &L::SG_GUI_SHOWS_IS },
    { "SG_GUI_SHOWS_AS_FORCED", "PP", integer, -1, &L::SG_GUI_SHOWS_AS_FORCED },
    { "SG_COLOR_", "H", colour, 0, &L::SG_COLOR },
    { "FFX_PARAM", "I", real, 0, &L::FFX_PARAM },
    { "FFX_GROUP", "J", flag, 0, &L::FFX_GROUP },
    { "SGC_GUI_CURRENT_IN", "PQ", real, 0, &S::SGC_GUI_CURRENT_IN },
    { "SGC_GUI_CURRENT_OUT", "PR", real, 0, &S::SGC_GUI_CURRENT_OUT },
    { "SGC_GUI_FOLLOW_OUT", "PS", real, 0, &S::SGC_GUI_FOLLOW_OUT },
    { "SGC_P", "PT", integer, -1, &S::SGC_P },
    { "SG_SHAPE_MORPH_MODE", "PU", integer, 1, &S::SG_SHAPE_MORPH_MODE, editing },
    { "SG_MIDIMAP_CH", "MCH", integer, 0, &S::SG_MIDIMAP_CH, midi, 0, 16 },
    { "SG_MIDIMAP_CC", "MCC", integer, 0, &S::SG_MIDIMAP_CC, midi, 0, 131 },
    { "SG_UNIT", "PV", integer, 0, &S::SG_UNIT },
    { "METAFLOAT0", "PW0", real, 0, &S::METAFLOAT, meta },
    { "METAINT0", "PX0", integer, -1, &S::METAINT, meta },
    { "METABOOL0", "PY0", flag, 0, &S::METABOOL, meta },
};

// Steps per unit: 0.25 is written as 25000 and read as 25000 / 100000. Changing it would rescale
// the real values in compact files already saved.
constexpr double compactScale = 100000.0;

/// Calls `visit(entry, name)` for every value that the row covers.
template <typename AnyGenerator, typename Visitor>
void forEachEntry(const SG_Key& key, bool compact, AnyGenerator& generator, Visitor visit) {
    const juce::String name(compact ? key.compactName : key.longName);
    std::visit(
        [&](auto member) {
            auto& field = fieldOf(generator, member);
            // Numbers and texts have no size() and are visited whole. This is decided at compile
            // time, because the indexing below wouldn't compile for a plain number.
            if constexpr (!requires { field.size(); }) {
                visit(field, name);
            } else if (key.member.entry >= 0) {
                // Such a row has a name of its own for the entry, so no index is added: GJM alone
                // means SG_VPG[2].
                visit(field[static_cast<std::size_t>(key.member.entry)], name);
            } else {
                // SGC_P unfolds into SGC_P0 to SGC_P17, or PT0 to PT17 in the compact form.
                // KeyNames relies on this ascending order.
                for (std::size_t i = 0; i < field.size(); ++i) visit(field[i], name + juce::String(i));
            }
        },
        key.member.field);
}

double numberIn(const juce::String& source, KeyRule rule, bool compact, double initial) {
    // Only the first character after leading blanks counts. Text such as "no" gives 0 even where
    // the initial value is 1.
    if (rule == flag) return juce::String("1tTyY").containsChar(source.trimStart()[0]) ? 1.0 : 0.0;
    if (rule == integer) return leadingInteger(source);
    if (rule == real && compact) {
        const int scaled = leadingInteger(source);
        // Here -1 is a mark and not -0.00001. A true -1.0 is stored as -100000, so the two can't
        // be confused.
        return scaled == -1 ? initial : scaled / compactScale;
    }
    const double number = source.getDoubleValue();
    // Has to precede the casts below, since converting NaN or infinity to an integer is undefined.
    if (!std::isfinite(number)) return initial;
    if (rule != colour) return number;
    constexpr double colours = 4294967296.0;  // only the low 32 bits count
    // fmod brings the number into the range of int64 first. The step through uint32 then wraps
    // negative numbers, so 4294967295 and -1 both end as the int -1.
    return static_cast<int>(
        static_cast<std::uint32_t>(static_cast<std::int64_t>(std::fmod(std::trunc(number), colours))));
}

// A text is initial when it is empty, whatever the row says. Numbers are compared in the type of
// the field: a float holding 0.1 differs from the double 0.1 and would otherwise count as changed.
template <class Entry>
bool isInitialEntry(const SG_Key& key, const Entry& entry) {
    if constexpr (std::is_array_v<Entry>)
        return entry[0] == 0;
    else
        return entry == static_cast<Entry>(key.initial);
}

/// What an attribute belongs to.
struct KeyPlace {
    const SG_Key* key;
    int entry;  // where the row fills a whole array
    // Both pointers lie in `keys`, so their order is that of the rows.
    bool operator<(const KeyPlace& other) const { return std::tie(key, entry) < std::tie(other.key, other.entry); }
};

/// The rows by their names in files. An element names few of them, so its attributes are looked up here: asking it for
/// each row would walk its list hundreds of times for every generator.
struct KeyNames {
    explicit KeyNames(bool compact) {
        for (const SG_Key& key : keys) {
            // Starts again for each row and thus equals the array index. Rows for a single value
            // or one named entry store 0.
            int count = 0;
            forEachEntry(key, compact, initial, [&](auto&, const juce::String& name) {
                places[name.toStdString()].push_back({ &key, count++ });
            });
            // A null element gives the row's initial value. Without this, `initial` would hold
            // what the SG constructor sets. readKeys can't be used here, because it is what
            // constructs this object.
            readKey(key, nullptr, compact, initial);
        }
    }
    SG initial;
    std::unordered_map<std::string, std::vector<KeyPlace>> places;
};

}  // namespace

std::span<const SG_Key> sgKeys() {
    return keys;
}

double readNumber(const juce::XmlElement* element, const juce::String& name, KeyRule rule, bool compact,
                  double initial) {
    if (element == nullptr) return initial;
    const juce::String& source = element->getStringAttribute(name);
    // An attribute that is present but empty doesn't count as missing: its empty text goes to
    // numberIn.
    if (source.isEmpty() && !element->hasAttribute(name)) return initial;  // checked last: each look-up walks the list
    return numberIn(source, rule, compact, initial);
}

void readKey(const SG_Key& key, const juce::XmlElement* element, bool compact, SG& generator) {
    forEachEntry(key, compact, generator, [&](auto& entry, const juce::String& name) {
        using Entry = std::remove_reference_t<decltype(entry)>;
        if constexpr (std::is_array_v<Entry>) {
            const juce::String source = element != nullptr ? element->getStringAttribute(name) : juce::String();
            // `entry` is a reference to the array, so sizeof gives its full size and not that of a
            // pointer. A missing key leaves an empty text.
            kqv::toolbox::txt::utf8::strncpy_0(entry, source.toRawUTF8(), sizeof entry);
        } else {
            // Limits apply before the cast to the field's type: for SG_GRID_X, 0 becomes 1 and
            // 5000 becomes 1024. Rows without limits have infinite ones and let every number
            // through.
            entry = static_cast<Entry>(
                std::clamp(readNumber(element, name, key.rule, compact, key.initial), key.lowest, key.highest));
        }
    });
}

void readKeys(const juce::XmlElement* element, bool compact, SG& generator) {
    // The first call builds both, whichever form it asks for, and allocates memory for them.
    static const KeyNames compactNames(true), longNames(false);
    const KeyNames& names = compact ? compactNames : longNames;
    // The loop over `found` touches only what the element names, so everything else must be reset
    // beforehand or it would keep its old value.
    for (const SG_Key& key : keys) copyKey(key, names.initial, generator);
    if (element == nullptr) return;
    // The pointers lead to strings inside `element`, which must stay unchanged until they have
    // been read.
    std::vector<std::pair<KeyPlace, const juce::String*>> found;  // in the order of the rows: two may share a field
    for (int i = 0; i < element->getNumAttributes(); ++i)
        if (const auto match = names.places.find(element->getAttributeName(i).toStdString());
            match != names.places.end())
            for (const KeyPlace& place : match->second) found.emplace_back(place, &element->getAttributeValue(i));
    std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [place, text] : found) {
        const SG_Key& key = *place.key;
        // Converts as readKey does. The two must agree, or a setting would depend on which of them
        // read it.
        const auto read = [&](auto& entry) {
            using Type = std::remove_reference_t<decltype(entry)>;
            if constexpr (std::is_array_v<Type>)
                kqv::toolbox::txt::utf8::strncpy_0(entry, text->toRawUTF8(), sizeof entry);
            else
                entry = static_cast<Type>(
                    std::clamp(numberIn(*text, key.rule, compact, key.initial), key.lowest, key.highest));
        };
        std::visit(
            [&](auto member) {
                // For arrays, the row's own entry comes first: GJM leads to entry 2 although its
                // place says 0. Otherwise the place decides, so PT5 leads to entry 5.
                auto& field = fieldOf(generator, member);
                if constexpr (!requires { field.size(); })
                    read(field);
                else
                    read(field[static_cast<std::size_t>(key.member.entry >= 0 ? key.member.entry : place.entry)]);
            },
            key.member.field);
    }
}

static void write(const SG_Key& key, juce::XmlElement& element, bool compact, const SG& generator, bool changedOnly) {
    forEachEntry(key, compact, generator, [&](const auto& entry, const juce::String& name) {
        // Decided for each entry alone: if only SGC_P5 is set, the other 17 keys are left out and
        // read as -1 again.
        if (changedOnly && isInitialEntry(key, entry)) return;
        if constexpr (std::is_array_v<std::remove_reference_t<decltype(entry)>>) {
            element.setAttribute(name, juce::String::fromUTF8(entry));
        } else if (key.rule == colour) {
            // Unsigned, so the int -1 is written as 4294967295, which numberIn turns back into -1.
            element.setAttribute(name, juce::String(static_cast<std::uint32_t>(entry)));
        } else if (key.rule == decimal || (key.rule == real && !compact)) {
            setNumber(element, name, static_cast<double>(entry));
        } else {
            // Rounds to the nearest step. A float holding 0.29 lies slightly below it and scales
            // to 28999.999, which a plain cast would cut to 28999 instead of 29000. Whole numbers
            // and flags have scale 1 and stay as they are.
            const double scaled =
                std::floor(static_cast<double>(entry) * (key.rule == real ? compactScale : 1.0) + 0.5);
            element.setAttribute(name, juce::String(static_cast<std::int64_t>(scaled)));
        }
    });
}

void writeKey(const SG_Key& key, juce::XmlElement& element, bool compact, const SG& generator) {
    write(key, element, compact, generator, false);
}
void writeChangedKey(const SG_Key& key, juce::XmlElement& element, bool compact, const SG& generator) {
    write(key, element, compact, generator, true);
}

bool isInitial(const SG_Key& key, const SG& generator) {
    bool result = true;
    // The names are ignored, so either form would do. A row over an array is initial only if all
    // its entries are.
    forEachEntry(key, true, generator,
                 [&](const auto& entry, const juce::String&) { result = result && isInitialEntry(key, entry); });
    return result;
}

void copyKey(const SG_Key& key, const SG& from, SG& to) noexcept {
    std::visit(
        [&](auto member) {
            // Takes the whole field even if the row names one entry: any of the SG_VPG rows copies
            // all four.
            const auto& source = fieldOf(from, member);
            auto& target = fieldOf(to, member);
            // Built-in arrays can't be assigned, so texts are copied character by character,
            // without allocating.
            if constexpr (std::is_array_v<std::remove_reference_t<decltype(target)>>)
                std::copy(std::begin(source), std::end(source), target);
            else
                target = source;
        },
        key.member.field);
}

}  // namespace tovex
