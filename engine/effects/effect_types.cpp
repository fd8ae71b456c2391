/*
 * Holds the table of what a slot can contain and answers questions about it by type number.
 * findEffectType turns a number into a row; the name lookup and describeParameter go through it,
 * while hasEffect and makeEffect work on a row that the caller already has. describeParameter
 * copies one parameter's description into a generator and ends with place, which computes the
 * control's rectangle from layout, column count and role. The tables are constant and no state is
 * kept between calls, so these can come in any order.
 */
#include "engine/effects/effect_types.h"

#include "engine/effects/built_in_effects.h"
#include "engine/effects/effect_parameters.h"
#include "engine/effects/module_effect.h"
#include "engine/modules/module_list.h"
#include "engine/shapes/sg.h"
#include "engine/shapes/sg_looks.h"

#include <juce_core/juce_core.h>

#include <cstdio>

namespace tovex {
namespace {

using namespace effect_parameters;
using enum KnobLayout;
using enum Activity;
using enum Standstill;

// Eight groups of two pairs, with the modulators at the end.
constexpr float zudeGroups[] = { 0.0f,  2.0f,  0.3f,  4.0f,  2.3f,  6.0f,  4.3f,  8.0f,  6.3f,  10.0f, 8.3f,
                                 12.0f, 10.3f, 14.0f, 12.3f, 16.0f, 14.3f, 17.0f, 17.0f, 19.0f, 19.0f };

// clang-format off
constexpr EffectType types[] = {
    {  0, "Delay",                 delay,                  compact,    10, makeDelay },
    {  1, "Filter",                filter,                 singleRow,  14, makeFilter },
    {  2, "Distortion",            distortion,             singleRow,  23, makeDistortion, ofEffect, {}, playsOn },
    {  3, "Flanger/Chorus",        flanger,                compact,    10, makeFlanger },
    {  4, "Phaser",                phaser,                 compact,    10, makePhaser },
    {  5, "Reverb",                reverb,                 compact,    10, makeReverb },
    {  6, "Volume",                volume,                 singleRow,  21, makeVolume, ofEffect, {}, playsOn },
    {  7, "Ring/Amp Mod",          ringMod,                twoRow,     58, makeRingMod },
    {  8, "Bit/Samplerate",        bitReducer,             singleRow,  15, makeBitReducer },
    {  9, "Cuedeck",               cuedeck,                singleRow,  12, makeCuedeck, always, {}, playsOn },
    { 10, "ZiroDovi",              ziroDovi,               singleRow,  10, makeZiroDovi },
    { 11, "Flux",                  flux,                   singleRow,  13, makeFlux },
    { 12, "Viziz Everur",          vizizEverur,            twoRow,     43, makeVizizEverur },
    { 13, "DUV2",                  duv2,                   twoRow,     37, makeDuv2, ofEffect, {}, playsOn },
    { 14, "Permutator",            permutator,             twoRow,     33, nullptr, always, {}, playsOn },
    { 15, "Vuvera 2",              vuvera2,                singleRow,  19, makeVuvera },
    { 16, "Rerizuve",              rerizuve,               twoRow,     53, makeRerizuve },
    { 17, "ZUDE FX",               zudeFx,                 twoRow,     44, nullptr, ofEffect, zudeGroups },
    { 18, "ZUDE VC",               zudeVoice,              fourRow,   122 },
    { 19, "MIDI FX",               midiFx,                 singleRow,  18, nullptr, onSwitch },
    { 20, "VISUALS",               visuals,                compact,    10, nullptr, onSwitch },
    { 60, "KQV Color Me",          moduleColorMe,          singleRow,  18 },
    { 61, "KQV Compex",            moduleCompex,           singleRow,  12, makeCompex },
    { 62, "KQV Delay",             moduleDelay,            singleRow,  13 },
    { 63, "KQV Diode Clipper",     moduleDiodeClipper,     compact,    10, makeDiodeClipper },
    { 64, "KQV Dist 3",            moduleDist3,            twoRow,     16 },
    { 65, "KQV Dist APF",          moduleDistApf,          compact,    10 },
    { 66, "KQV Disto 2X",          moduleDisto2x,          twoRow,     26 },
    { 67, "KQV Disto PWM",         moduleDistoPwm,         compact,    10 },
    { 68, "KQV Disto PWM 2",       moduleDistoPwm2,        compact,    10 },
    { 69, "KQV Disto Simple",      moduleDistoSimple,      compact,    10 },
    { 70, "KQV Dist Tone",         moduleDistTone,         compact,    10 },
    { 71, "KQV Flancho",           moduleFlancho,          singleRow,  15 },
    { 72, "KQV Freeverb",          moduleFreeverb,         singleRow,  11 },
    { 73, "KQV Frequency Shifter", moduleFrequencyShifter, compact,    10 },
    { 74, "KQV Harmonic Tremolo",  moduleHarmonicTremolo,  twoRow,     28 },
    { 75, "KQV Hyper Comb",        moduleHyperComb,        twoRow,     36 },
    { 76, "KQV Moog LPF",          moduleMoogLpf,          singleRow,  16, makeMoogLpf },
    { 77, "KQV Viziz Everur",      moduleNoiseBleach,      singleRow,  13 },
    { 78, "KQV Noise Chlorine",    moduleNoiseChlorine,    twoRow,     36 },
    { 79, "KQV Phaser",            modulePhaser,           twoRow,     23 },
    { 80, "KQV Phaser 2",          modulePhaser2,          twoRow,     26 },
    { 81, "KQV Pitch Shifter",     modulePitchShifter,     compact,    10 },
    { 82, "KQV Skool Mood",        moduleSkoolMood,        twoRow,     27 },
    { 83, "KQV Speaker Emulator",  moduleSpeaker,          singleRow,  11 },
    { 84, "KQV Squeezer",          moduleSqueezer,         compact,    10 },
    { 85, "KQV Tremolo",           moduleTremolo,          compact,    10 },
    { 86, "KQV Wah",               moduleWah,              compact,    10 },
    { 87, "KQV Wah 2",             moduleWah2,             compact,    10 },
    { 88, "KQV Platitude",         modulePlatitude,        twoRow,     23 },
    { 89, "KQV Spectral Freeze",   moduleSpectralFreeze,   twoRow,     18 },
    { 90, "KQV Velvet Freeze",     moduleVelvetFreeze,     twoRow,     16 },
    { 91, "KQV Freeze Machine",    moduleFreezeMachine,    twoRow,     56, makeFreezeMachine },
};
// clang-format on

constexpr int firstReserved = 21, firstModule = 60;
// One entry, so that index 0 of a reserved type can be described like any other parameter, while
// higher indices are turned away.
constexpr EffectParameter noControls[] = { { "NA", knob, 0, 0.0f } };
// Stands for the whole range 21..59, so its type field reads 21 even when the caller asked for 40.
// It isn't part of types, which keeps it out of effectTypes.
constexpr EffectType reserved = { firstReserved, "--", noControls, compact, 10, nullptr, always };

/// Sets a control's place in the panel, as fractions of it. The panel is 10.9 times as wide as high, and controls in
/// two or four rows are square: 0.5 / 10.9 or 0.29 / 10.9 wide.
void place(SG_Looks& looks, const EffectType& type, int index) noexcept {
    // The index isn't checked here; describeParameter has done so before it calls.
    const Role role = type.parameters[static_cast<std::size_t>(index)].role;
    const float column = 0.82728f / type.columns;
    const float margin = role == Role::on ? 0.0777f : 0.127f;
    // Comes to offset + 0.36 * margin, which is 0.028 beyond the offset for On and 0.0457 for the
    // others.
    const auto centre = [margin](float offset) { return (margin * 1.06f + offset) - 0.7f * margin; };

    // Fills the panel column by column, four controls in each. Index 5 is the second control of
    // the second column, with Y = 0.24 + 0.06 - 0.0725 = 0.2275. Rows are 0.24 apart but controls
    // 0.29 high, so neighbours overlap by 0.05.
    if (type.layout == fourRow) {
        looks.SG_GUI_X = centre(column * static_cast<float>(index / 4 + 1) * 4.0f) - 0.0066513764f;
        looks.SG_GUI_Y = (static_cast<float>(index % 4) * 0.24f + 0.06f) - 0.0725f;
        looks.SG_GUI_W = 0.026605505f;
        looks.SG_GUI_H = 0.29f;
        return;
    }
    // An even index and the odd one after it share a place across the panel: 4 and 5 both give
    // pair 2, six columns along, with Y 0 and 0.5. Parameters with a role skip this branch and are
    // placed singly further down.
    if (type.layout == twoRow && role == Role::none) {
        const auto pair = static_cast<std::size_t>(index / 2);
        const float steps = column * static_cast<float>(pair + 1);
        // Pairs beyond the end of pairShifts, and types that have none, stay where they are. In
        // ZUDE FX, with 44 columns, pair 1 moves by 2 * 0.0188 * 0.0777 = 0.0029 of the panel.
        const float shift = pair < type.pairShifts.size() ? type.pairShifts[pair] * column * 0.0777f : 0.0f;
        looks.SG_GUI_X = (centre(steps + steps) + shift) - 0.02293578f;
        looks.SG_GUI_Y = static_cast<float>(index % 2) * 0.5f;
        looks.SG_GUI_W = 0.04587156f;
        looks.SG_GUI_H = 0.5f;
        return;
    }
    // Counted in columns. Dry/Wet stands at type.columns, which cancels the division in column, so
    // its centre is 0.0457 + 0.8273 = 0.873 whatever the number of columns.
    const float position = role == Role::on       ? 0.0f
                           : role == Role::dryWet ? type.columns
                                                  : static_cast<float>(index + (type.layout == compact ? 2 : 1));
    // In a twoRow panel only parameters with a role get this far. Their Y becomes 0.25, halfway
    // between the two rows.
    looks.SG_GUI_W = type.layout == twoRow ? 0.04587156f : column;
    looks.SG_GUI_H = type.layout == twoRow ? 0.5f : 0.85f;
    // Turns the centre into a left edge. The reserved control, compact with 10 columns, has its
    // centre at 0.0457 + 2 * 0.0827 = 0.2112 and its left edge at 0.1698.
    looks.SG_GUI_X = centre(position * column) - looks.SG_GUI_W * 0.5f;
    looks.SG_GUI_Y = 0.5f - looks.SG_GUI_H * 0.5f;
}

}  // namespace

// Asks the same two sources as makeEffect. A further source has to be added to both, or a slot's
// answer and its object would disagree.
bool EffectType::hasEffect() const noexcept {
    return make != nullptr || kqv::pi::findModule(type) != nullptr;
}

std::unique_ptr<EffectObject> EffectType::makeEffect(double sampleRate) const {
    // A maker of its own comes first: type 61 has one, so the module list isn't asked for it. The
    // list serves rows whose make is null.
    if (make != nullptr) return make(sampleRate);
    const kqv::pi::ModuleRow* const module = kqv::pi::findModule(type);
    return module != nullptr ? std::make_unique<ModuleEffect>(*module, parameters, sampleRate) : nullptr;
}

// The span views a constant table, so it and the rows in it stay valid as long as the program
// runs.
std::span<const EffectType> effectTypes() noexcept {
    return types;
}

// Type numbers aren't positions, since they jump from 20 to 60: type 60 is the row at position 21,
// hence the search. 40 gives the reserved row, -1 and 92 give null, so callers have to check.
const EffectType* findEffectType(int type) noexcept {
    if (type >= firstReserved && type < firstModule) return &reserved;
    for (const EffectType& row : types)
        if (row.type == type) return &row;
    return nullptr;
}

// What the text already holds stays in front. Type 40 adds the reserved row's "--".
void _GET_FX_NAME(juce::String& text, int type) {
    if (const EffectType* row = findEffectType(type)) text += row->name;
}

// All checks come before the first write, so a refused call leaves the generator as it was.
// Otherwise target.looks must be set, because it is dereferenced without a check.
void describeParameter(SG& target, int type, int index) noexcept {
    const EffectType* row = findEffectType(type);
    if (row == nullptr || index < 0 || index >= static_cast<int>(row->parameters.size())) return;
    const EffectParameter& parameter = row->parameters[static_cast<std::size_t>(index)];
    SG_Settings& settings = target.settings;
    SG_Looks& looks = *target.looks;

    // The parameter's name comes first, as in "NA:--" for a reserved type. snprintf cuts a name
    // that is too long and still ends it with a zero.
    std::snprintf(looks.SG_NAME, sizeof(looks.SG_NAME), "%s:%s", parameter.name, row->name);
    if (row != &reserved)  // its one parameter is unused, and stays as it was created
        settings.SG_MODE = parameter.look == meta || parameter.look == metaMeter ? SgMode::meta : SgMode::follow;
    settings.SG_GUI_SHOWS_AS = looks.SG_GUI_SHOWS_IS = parameter.look;
    looks.SG_GUI_SHOWS_AS_FORCED = -1;
    settings.SG_UNIT = parameter.unit;
    settings.fx_active_hold = parameter.role == Role::on || parameter.role == Role::wakes;
    settings.SG_IS_FX_DRYWET = parameter.role == Role::dryWet;
    settings.SG_GUI_POS_DEFAULT = parameter.initial;
    // The incoming, outgoing and followed positions all start at the initial value, so nothing
    // remains of where the control stood under an earlier type.
    settings.SG_GUI_POS_CURRENT_IN = settings.SG_GUI_POS_CURRENT_OUT = settings.SG_GUI_POS_FOLLOW_OUT =
        parameter.initial;
    settings.value_updated = false;
    place(looks, *row, index);
}

}  // namespace tovex
