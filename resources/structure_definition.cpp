/*
 * Turns the instrument's tables into one XML tree: the window, the effect slots, the generators
 * and the visuals, in that order. Each entry is first built as an SG in memory and then written by
 * addGenerator, whether it is a parameter of an effect, a row of the generator table or a visual.
 * Rows refer to each other by key, and these keys are resolved to a level and an index while the
 * SG is filled. Mistakes in the tables, such as a text that is too long or a slot fed from another
 * level, abort the program instead of giving a damaged document.
 */
#include "resources/structure_definition.h"

#include "engine/chain/element_style.h"
#include "engine/effects/effect_types.h"
#include "engine/shapes/sg_keys.h"
#include "engine/shapes/shape_files.h"
#include "resources/factory_presets.h"
#include "resources/instrument.h"

#include <juce_core/juce_core.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace tovex::instrument {
namespace {

/// RGB by number, for the view and the shape editor. Black is the instrument, white what the player has drawn, orange
/// what is moving, yellow what is switched on. Colours not listed here are chosen by the code that draws.
struct Colour {
    int number;
    juce::uint32 rgb;
};
// The tables for curves, knobs and buttons all set this number, so describeControl can clear it
// only after they have been applied.
constexpr int captionColour = 7;
constexpr Colour curveColours[] = {
    { 3, 0xffffff },   // fill in the shape editor
    { 4, 0xffffff },   // line
    { 5, 0xff5a1f },   // value bar
    { 6, 0xff5a1f },   // play line
    { 7, 0x0c0d0f },   // caption
    { 8, 0x2a2d31 },   // grid of the shape editor
    { 9, 0x44494f },   // the grid while it snaps
    { 12, 0xffd24a },  // selection in the shape editor
};
constexpr Colour knobColours[] = { { 4, 0xffffff }, { 6, 0xc4c6c8 }, { 7, 0x0c0d0f }, { 8, 0x0c0d0f } };
// Applied over knobColours, so it replaces the grey of number 6 and leaves the others.
constexpr Colour movingRing[] = { { 6, 0xff5a1f } };  // for a knob whose ring shows a curve
constexpr Colour buttonColours[] = { { 1, 0xffd24a }, { 7, 0xffffff }, { 8, 0xffffff }, { 10, 0xffd24a } };

constexpr StyleValue knobStyles[] = { { Style::pointerNear, 0.5f },
                                      { Style::pointerFar, 0.97f },
                                      { Style::pointerWidth, 1.0f },
                                      { 52, 1.0f },
                                      { 53, 0.341f } };
constexpr StyleValue buttonStyles[] = { { Style::corner, 0.18f }, { Style::insetX, 0.12f }, { Style::insetY, 0.12f } };

constexpr int showsAsKnob = 0, showsAsSwitch = 3;
// Ten choices spread evenly from 0 to 1 are nine steps apart, so the third one lies at 2/9, about
// 0.222.
constexpr float syncToBars = 2.0f / 9.0f;  // position of SgSync::bar among ten choices

template <std::size_t size>
void setText(char (&field)[size], std::string_view text) {
    // One byte is kept for the closing zero: a field of 8 takes at most 7 bytes.
    if (text.size() >= size) std::abort();  // the end of the help text would be cut off
    std::memcpy(field, text.data(), text.size());
    field[text.size()] = 0;
}

void setStyles(SG_Looks& looks, std::span<const StyleValue> styles) {
    for (const StyleValue& style : styles) looks.FFX_PARAM[static_cast<std::size_t>(style.style)] = style.value;
}

void setColours(SG_Looks& looks, std::span<const Colour> colours) {
    // The tables give no alpha, so full opacity is added here: 0xff5a1f is stored as 0xffff5a1f.
    for (const Colour& colour : colours)
        looks.SG_COLOR[static_cast<std::size_t>(colour.number)] = static_cast<int>(0xff000000u | colour.rgb);
}

// Sets the default along with the current positions, so a control starts out at its default.
// setSlot does the same for an input slot, which has no default here.
void setValue(SG_Settings& settings, float value) {
    settings.SG_GUI_POS_CURRENT_IN = settings.SG_GUI_POS_CURRENT_OUT = settings.SG_GUI_POS_FOLLOW_OUT =
        settings.SG_GUI_POS_DEFAULT = value;
}

void setSlot(SG_Settings& settings, int slot, float value) {
    const auto i = static_cast<std::size_t>(slot);
    settings.SGC_GUI_CURRENT_IN[i] = settings.SGC_GUI_CURRENT_OUT[i] = settings.SGC_GUI_FOLLOW_OUT[i] = value;
}

/// Places texts by the distance between their centre and the control's, in pixels of a 1912 x 701 picture.
void placeTexts(SG_Looks& looks, const Generator& row) {
    constexpr float width = 1912.0f, height = 701.0f;
    looks.SG_MASTER_FINAL_LABEL_HSIZE = row.captionSize;
    looks.SG_MASTER_FINAL_UNIT_HSIZE = 0.145f;
    // The place is given in fractions of the picture, with y at the upper edge, so this is the
    // height of the control's centre.
    const float middle = row.place.y + row.place.h / 2.0f;
    // Converts a distance below the control's centre, negative for above, to a text position. The
    // centre is 0.5 and a whole picture height counts as one half, so 70.1 pixels give 0.55.
    const auto down = [](float pixels) { return 0.5f + pixels / height / 2.0f; };
    if (row.kind == Kind::knob) {
        // The radius that the texts must clear, in pixels. A knob 0.1 wide has 0.293 * 191.2,
        // about 56, so its caption is 84 pixels below the centre, at about 0.56, and its value 83
        // above, at about 0.44.
        const float disc = 0.293f * row.place.w * width;
        constexpr float firstRow = 48.0f;  // RATE's value is level with the titles of the shapes
        const bool isLarge = row.place.w > 0.1f;
        looks.SG_MASTER_FINAL_LABEL_Y = down(disc + (isLarge ? 32.0f : 28.0f));
        // RATE's value has a fixed height in the picture, so the knob's own centre is subtracted:
        // with the centre at 200 pixels, the distance is -152.
        looks.SG_MASTER_FINAL_UNIT_Y = down(row.key == "RATE" ? firstRow - middle * height : -disc - 27.0f);
    } else if (row.kind == Kind::curve) {
        // Measured from the top of the picture, not from the curve, so the titles of curves at
        // different heights still line up.
        looks.SG_MASTER_FINAL_LABEL_Y = looks.SG_MASTER_FINAL_UNIT_Y = down(46.0f - middle * height);
        looks.SG_MASTER_FINAL_UNIT_X = 0.5f + 0.0635f / 2.0f;  // the speed is beside the title
    }
}

// Fills in what only a visible control needs: its numbers for the host, presets and locks, its
// place and its looks. Every kind other than knob and curve is treated as a button here, so
// describe must keep hidden rows away.
void describeControl(SG& sg, const Generator& row) {
    SG_Settings& settings = sg.settings;
    SG_Looks& looks = *sg.looks;
    settings.SG_IS_CONNECTED_TO_MASTER = true;
    settings.SG_VPG[KELO_VPG_VST] = row.host;
    settings.SG_VPG[KELO_VPG_PRESET] = row.preset;
    settings.SG_VPG[KELO_VPG_LOCK] = row.lock;
    looks.SG_MASTER_GUI_X = row.place.x;
    looks.SG_MASTER_GUI_Y = row.place.y;
    looks.SG_MASTER_GUI_W = row.place.w;
    looks.SG_MASTER_GUI_H = row.place.h;
    placeTexts(looks, row);

    if (row.kind == Kind::knob) {
        settings.SG_GUI_SHOWS_AS = looks.SG_GUI_SHOWS_AS_FORCED = showsAsKnob;
        setStyles(looks, knobStyles);
        setColours(looks, knobColours);
        if (!row.ringShows.empty()) setColours(looks, movingRing);
    } else if (row.kind == Kind::curve) {
        settings.SG_GUI_SHOWS_AS = showsAsCurve;
        setColours(looks, curveColours);
        // The sync mode and the slot's position state the same choice in two forms, so they must
        // be changed together.
        settings.SG_SYNC = SgSync::bar;
        setSlot(settings, InputSlot::sync, syncToBars);
    } else {
        settings.SG_GUI_SHOWS_AS = looks.SG_GUI_SHOWS_AS_FORCED = showsAsSwitch;
        setStyles(looks, buttonStyles);
        setColours(looks, buttonColours);
        if (row.kind == Kind::toggle) looks.FFX_PARAM[Style::isToggle] = 1.0f;
    }
    // The row's own styles come after those of its kind, so that they win where both set the same
    // number.
    setStyles(looks, row.styles);
    // Zero has no alpha either, so the caption becomes transparent instead of black.
    if (row.hidesCaption) looks.SG_COLOR[captionColour] = 0;
}

// Builds the whole generator from its row. Hidden rows get their names, values and links too, but
// no place and no looks. Links are looked up by key in the table, so a row may refer to one that
// comes after it.
SG describe(const Generator& row) {
    SG sg;
    SG_Settings& settings = sg.settings;
    settings.ID_LV = row.level;
    settings.ID_SG = row.index;
    setText(sg.looks->SG_NAME, row.key);
    setText(sg.looks->SG_FINAL_LABEL, row.label);
    settings.SG_UNIT = row.unit;
    settings.SG_MODE = row.kind == Kind::curve ? SgMode::lfo : SgMode::follow;
    settings.METAINT = -1;
    settings.SG_MIDIMAP_CH = settings.SG_MIDIMAP_CC = 0;
    settings.SG_SHAPE_MORPH_MODE = row.morph;
    settings.SG_GENERATES_KELO_TRIGS = row.givesTriggers;
    settings.SG_GRID_X = row.grid.columns;
    settings.SG_GRID_Y = row.grid.rows;
    // Linked only if the grid is square, as 8 by 8 is and 8 by 4 isn't.
    settings.SG_GRID_XY_LINK = row.grid.columns == row.grid.rows ? 1 : 0;
    settings.SG_GRID_SNAP = row.grid.snaps ? 1 : 0;
    setValue(settings, row.initial);
    setSlot(settings, InputSlot::up, row.rise);
    setSlot(settings, InputSlot::down, row.fall);
    // Without a source, the parent fields keep the values that a new SG has.
    if (!row.source.empty()) {
        settings.CONNECTED_TO_PARENT_LV = generator(row.source).level;
        settings.CONNECTED_TO_PARENT_SG = generator(row.source).index;
    }
    // Must follow the rise and fall above: a feed into one of those slots replaces the fixed value
    // with the source's initial one, so the slot holds a fitting value from the start.
    for (const Feed& feed : row.feeds) {
        const Generator& source = generator(feed.source);
        if (source.level != row.level) std::abort();  // a slot link stores only an index, no level
        settings.SGC_P[static_cast<std::size_t>(feed.inputSlot)] = source.index;
        setSlot(settings, feed.inputSlot, source.initial);
    }
    if (!row.ringShows.empty()) {
        settings.CONNECTED_TO_CHILD_GUI_FOLLOW_LV = generator(row.ringShows).level;
        settings.CONNECTED_TO_CHILD_GUI_FOLLOW_SG = generator(row.ringShows).index;
    }
    if (row.kind != Kind::hidden) describeControl(sg, row);
    return sg;
}

// Joins the points with one segment for each neighbouring pair, so each segment begins where the
// last one ended. Four points give three segments; one point or none gives an empty shape.
KELO_SHAPE_Store draw(const Way& way) {
    KELO_SHAPE_Store shape;
    for (std::size_t i = 1; i < way.size(); ++i)
        shape.push_segment({ way[i - 1].x, way[i - 1].y, 0.5f, 0.5f, way[i].x, way[i].y });
    return shape;
}

void addGenerator(juce::XmlElement& parent, const juce::String& tag, const SG& sg,
                  const std::vector<KELO_SHAPE_Store>& shapes) {
    auto* const element = parent.createNewChildElement(tag);
    for (const SG_Key& key : sgKeys()) writeChangedKey(key, *element, true, sg);
    // Added only where the loop above hasn't written them. Like other fractions in this document
    // they are stored as whole hundred-thousandths: 0.341 becomes 34100.
    for (const int i : { 52, 53 })  // their initial value depends on how the control looks
        if (const juce::String name = "I" + juce::String(i); !element->hasAttribute(name))
            element->setAttribute(name, juce::roundToInt(100000.0f * sg.looks->FFX_PARAM[static_cast<std::size_t>(i)]));
    // Without shapes there is no all_shapes element at all, rather than one with a count of 0.
    if (shapes.empty()) return;
    auto* const list = element->createNewChildElement("all_shapes");
    list->setAttribute("HS", static_cast<int>(shapes.size()));
    for (std::size_t i = 0; i < shapes.size(); ++i) writeShape(*list, shapes[i], "SH" + juce::String(i));
}

// Writes the slots in the order of their table, and the position there becomes the element's name,
// its C and the ID_FX of its parameters. Every parameter of the effect gets a generator, including
// those that the slot's settings don't mention.
void addSlots(juce::XmlElement& allFx) {
    auto* const list = allFx.createNewChildElement("FXC")->createNewChildElement("FXCHAIN");
    list->setAttribute("A", static_cast<int>(slots().size()));
    int position = 0;
    for (const Slot& slot : slots()) {
        auto* const element = list->createNewChildElement("FX" + juce::String(position));
        element->setAttribute("A", 0);
        element->setAttribute("B", -1);
        element->setAttribute("C", position);
        element->setAttribute("D", slot.type);
        const auto& parameters = findEffectType(slot.type)->parameters;
        // The loop further down looks for settings by parameter, so a misspelt name would match
        // nothing there and be dropped without a word.
        for (const Setting& setting : slot.settings)
            if (std::none_of(parameters.begin(), parameters.end(),
                             [&](const auto& p) { return setting.parameter == p.name; }))
                std::abort();  // the table names a parameter that the type doesn't have
        for (std::size_t i = 0; i < parameters.size(); ++i) {
            SG sg;
            SG_Settings& settings = sg.settings;
            // Parameters all have level -1 and are told apart by slot and index, while the rows of
            // the generator table bring their own level.
            settings.ID_LV = -1;
            settings.ID_FX = position;
            settings.ID_SG = static_cast<int>(i);
            settings.SG_MODE = SgMode::follow;
            settings.METAINT = -1;
            settings.SG_MIDIMAP_CH = settings.SG_MIDIMAP_CC = 0;
            // Comes before the settings, so that a value or source from the slot's table has the
            // last word.
            describeParameter(sg, slot.type, static_cast<int>(i));
            for (const Setting& setting : slot.settings) {
                if (setting.parameter != parameters[i].name) continue;
                // A setting either fixes the value or names a generator to follow; with a source,
                // its value is ignored.
                if (setting.source.empty()) {
                    setValue(settings, setting.value);
                } else {
                    settings.CONNECTED_TO_PARENT_LV = generator(setting.source).level;
                    settings.CONNECTED_TO_PARENT_SG = generator(setting.source).index;
                }
            }
            addGenerator(*element, "SG" + juce::String(i), sg, {});
        }
        ++position;
    }
}

void addGenerators(juce::XmlElement& allFx) {
    // The first factory preset supplies the curves that the instrument starts with, so the list of
    // presets must not be empty.
    const auto initial = factoryPresets().front();
    auto* const list =
        allFx.createNewChildElement("SGC")->createNewChildElement("SGCHAIN")->createNewChildElement("Structure");
    list->setAttribute("As", static_cast<int>(generators().size()));
    int position = 0;
    for (const Generator& row : generators()) {
        std::vector<KELO_SHAPE_Store> shapes;
        // A hidden row has the shape drawn from its way, unless the first preset has curves under
        // the same key, which then replace it. Rows with neither are written without shapes.
        if (row.kind == Kind::hidden) shapes.push_back(draw(row.way));
        for (const auto& [key, drawn] : initial.curves)
            if (key == row.key) shapes = drawn;
        // Element names count the rows in table order, while links use each row's level and index.
        // Moving a row therefore renames elements but breaks no link.
        addGenerator(*list, "SG" + juce::String(position++), describe(row), shapes);
    }
}

}  // namespace

std::unique_ptr<juce::XmlElement> makeStructureDefinition() {
    auto root = std::make_unique<juce::XmlElement>("QFX");
    // Must remain the root's first child, since make_resources loads the chain from there.
    auto& allFx = *root->createNewChildElement("ALL_FX");

    auto* const window = allFx.createNewChildElement("PGUI");
    window->setAttribute("SHO", 1);  // compact keys
    // Stored in hundred-thousandths as well: a ratio of 2.5 would be 250000.
    window->setAttribute("A", juce::roundToInt(widthToHeight * 100000.0f));
    window->setAttribute("F", 2);
    window->setAttribute("G", 75000);
    window->setAttribute("Gf", 75000);
    window->setAttribute("H", name);

    addSlots(allFx);
    addGenerators(allFx);
    // Visuals go directly under ALL_FX, each with its own element name. They get no level or index
    // from a table, and their place is in the SG_GUI fields, not in the SG_MASTER_GUI fields that
    // describeControl fills.
    for (const Visual& visual : visuals()) {
        SG sg;
        SG_Settings& settings = sg.settings;
        settings.SG_MODE = SgMode::follow;
        settings.METAINT = -1;
        settings.SG_MIDIMAP_CH = settings.SG_MIDIMAP_CC = 0;
        settings.SG_GUI_SHOWS_AS = visual.showsAs;
        sg.looks->SG_GUI_X = visual.place.x;
        sg.looks->SG_GUI_Y = visual.place.y;
        sg.looks->SG_GUI_W = visual.place.w;
        sg.looks->SG_GUI_H = visual.place.h;
        addGenerator(allFx, visual.element, sg, {});
    }
    return root;
}

}  // namespace tovex::instrument
