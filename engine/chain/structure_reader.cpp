// Builds the instrument from its structure definition.

#include "engine/chain/engine_fx_chain.h"
#include "engine/dsp/toolbox/text.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/effects/engine_fx.h"
#include "engine/shapes/sg_keys.h"
#include "engine/shapes/sg_looks.h"

#include <juce_core/juce_core.h>

#include <algorithm>

namespace tovex {
namespace {

/// In the order of VISUAL_SG.
constexpr const char* visualElements[] = { "SG_BACK",       "SG_FRONT",      "SG_PLAQUE",
                                           "SG_PLAQUE2",    "SG_SUPERFORM1", "SG_SUPERFORM2",
                                           "SG_SUPERFORM3", "SG_SUPERFORM4", "SG_SUPERFORM5" };

/// More of either would be a damaged document, not an instrument.
constexpr int maxSlots = 256, maxGenerators = maxLevels * maxIndicesPerLevel;

/// Every attribute has a long name and a compact one; the document's "SHO" selects which of them is read.
class KeyReader {
public:
    // Keeps a reference, so the element must outlive the reader. Without "SHO" the flag is false
    // and the long names are read.
    explicit KeyReader(const juce::XmlElement& element) : source(element), isCompact(element.getBoolAttribute("SHO")) {}

    bool compact() const { return isCompact; }
    int integer(const juce::String& longName, const juce::String& compactName, int initial) const {
        return static_cast<int>(number(KeyRule::integer, longName, compactName, initial));
    }
    float real(const juce::String& longName, const juce::String& compactName, float initial) const {
        return static_cast<float>(number(KeyRule::real, longName, compactName, static_cast<double>(initial)));
    }
    bool flag(const juce::String& longName, const juce::String& compactName, bool initial) const {
        return number(KeyRule::flag, longName, compactName, initial ? 1.0 : 0.0) > 0.0;
    }
    template <std::size_t size>
    void text(const juce::String& longName, const juce::String& compactName, char (&field)[size]) const {
        kqv::toolbox::txt::utf8::strncpy_0(
            field, source.getStringAttribute(isCompact ? compactName : longName).toRawUTF8(), size);
    }

private:
    double number(KeyRule rule, const juce::String& longName, const juce::String& compactName, double initial) const {
        return readNumber(&source, isCompact ? compactName : longName, rule, isCompact, initial);
    }

    const juce::XmlElement& source;
    bool isCompact;
};

int countIn(const juce::XmlElement& list, const char* longName, const char* compactName, bool compact, int most) {
    // Limits what a damaged document can ask for: with `most` at 256, a count of 100000 becomes
    // 256 and -3 becomes 0.
    return std::clamp(leadingInteger(list.getStringAttribute(compact ? compactName : longName)), 0, most);
}

// A missing step turns the result to null and the remaining names are skipped, so callers test
// just the end. Null as the start is allowed too.
const juce::XmlElement* descend(const juce::XmlElement* element, std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (element != nullptr) element = element->getChildByName(name);
    return element;
}

GeneratorList readGenerators(const juce::XmlElement& structure, int count, bool compact) {
    GeneratorList generators;
    for (int i = 0; i < count; ++i) {
        const auto* const element = structure.getChildByName("SG" + juce::String(i));
        // A gap closes up: with SG0 and SG2 present and SG1 missing, SG2 lands at index 1. The
        // list can therefore be shorter than `count`.
        if (element == nullptr) continue;
        generators.push_back(std::make_unique<SG>());
        generators.back()->load_XML_this(element, compact);
    }
    return generators;
}

/// Puts those that every slice reads side by side, before anything refers to them.
void gatherMoving(GeneratorList& generators) {
    for (auto& generator : generators) {
        if (!generator->settings.moves) continue;
        // The new object takes over settings, looks and shapes alone; anything else in it is as
        // its constructor leaves it. The assignment at the end destroys the old object, so
        // pointers to it dangle from then on.
        std::unique_ptr<SG> place(new (SG::everySlice) SG);
        place->settings = generator->settings;
        *place->looks = *generator->looks;
        place->swapShapes(*generator);
        generator = std::move(place);
    }
}

}  // namespace

void Engine_FX_Chain::load_XML_KELO_FX(const juce::XmlElement* allFx) {
    const auto* const window = descend(allFx, { "PGUI" });
    // Leaves the present instrument as it is. Past this point allFx can't be null, since descend
    // found a child in it.
    if (window == nullptr) return;
    // The "SHO" of PGUI decides the key form for the whole document, effects and generators
    // included.
    const KeyReader keys(*window);
    tree.reset();  // its nodes refer to what is replaced here; the rebuild makes a new one
    editor.ZARN_Lock_WH_Proportion = keys.real("ZARN_Lock_WH_Proportion", "A", 6.5f);
    editor.ZARN_Lock_WH = keys.flag("ZARN_Lock_WH", "B", false);
    editor.ZARN_openGL_currently_edited = keys.integer("ZARN_openGL_currently_edited", "D", 0);
    editor.MASTER_show_ZARN = 2;
    editor.Global_SCREEN_DIV = keys.real("Global_SCREEN_DIV", "G", 0.75f);
    editor.Global_SCREEN_DIV_FLW = keys.real("Global_SCREEN_DIV_FLW", "Gf", 0.75f);
    char product[sizeof preset.TEMP_DEV_NAME_FOR_PRESET];
    keys.text("TEMP_DEV_NAME_FOR_PRESET", "H", product);
    // A missing name arrives as an empty text and leaves the present one.
    if (product[0] != 0) std::copy(std::begin(product), std::end(product), preset.TEMP_DEV_NAME_FOR_PRESET);

    // Unlike with the generators, a missing FX number still makes a slot, from a null element, so
    // later effects keep their positions. A list with a count of 0 empties the chain; without a
    // list the chain stays.
    if (const auto* const list = descend(allFx, { "FXC", "FXCHAIN" })) {
        FX_CHAIN.clear();
        const int count = countIn(*list, "FXCHAIN_size", "A", keys.compact(), maxSlots);
        for (int i = 0; i < count; ++i)
            FX_CHAIN.push_back(std::make_unique<Engine_FX>(list->getChildByName("FX" + juce::String(i)),
                                                           host.SAMPLE_RATE, host.HOST_BLOCK, keys.compact()));
    }
    // Here a count of 0 leaves the present generators in place.
    if (const auto* const structure = descend(allFx, { "SGC", "SGCHAIN", "Structure" }))
        if (const int count = countIn(*structure, "structure_size", "As", keys.compact(), maxGenerators); count > 0)
            SGCHAIN = readGenerators(*structure, count, keys.compact());
    // Pairs by index, so VISUAL_SG may have at most the nine entries that visualElements names.
    for (std::size_t i = 0; i < VISUAL_SG.size(); ++i)
        if (const auto* const element = allFx->getChildByName(visualElements[i]))
            VISUAL_SG[i]->load_XML_this(element, keys.compact());

    // These raw pointers are valid just until gatherMoving replaces generators. gatherMoving goes
    // by settings.moves and therefore comes after markMoving.
    std::vector<SG*> generators = allParameters();
    for (const auto& generator : SGCHAIN) generators.push_back(generator.get());
    markMoving(generators);
    gatherMoving(SGCHAIN);
    for (const auto& slot : FX_CHAIN) gatherMoving(slot->params);

    // Stays -1 without generators, so every level then gets a default row. Rows above the highest
    // used level are reset too, and nothing of an earlier instrument remains in them.
    int highestLevel = -1;
    for (const auto& generator : SGCHAIN) highestLevel = std::max(highestLevel, generator->settings.ID_LV);
    for (int level = 0; level < maxLevels; ++level) {
        LevelTable::Row row;
        if (level <= highestLevel) {
            // Level 2 is read from "WH_P2", or from "EP2" in the compact form; the row's own
            // defaults stand in for what is missing.
            const juce::String number(level);
            row.WH_P = keys.real("WH_P" + number, "EP" + number, row.WH_P);
            row.WH_C = keys.integer("WH_C" + number, "EC" + number, row.WH_C);
            row.WH_S = keys.flag("WH_S" + number, "ES" + number, row.WH_S);
            keys.text("WH_N" + number, "EN" + number, row.WH_N);
        }
        levels[level] = row;
    }
    // Comes last, when effects, generators and levels are all in place.
    prepareToPlay(host.SAMPLE_RATE, host.HOST_BLOCK);
}

}  // namespace tovex
