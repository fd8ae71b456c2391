// The ids of value texts, as generators, structures and presets store them: an id never changes its meaning. What each
// writes is defined in engine/chain/units.cpp. The number in a name is the largest value.
#pragma once

namespace tovex::unit {

// clang-format off
enum Id {
    /*   0 */ seconds8, bars, midiShotBars, note, slideSeconds8,
    /*   5 */ rateSync, process, percent, bipolarPercent, halfBipolarPercent,
    /*  10 */ pan, onOff, mix, semitones12, decibels,
    /*  15 */ ringWave, ringMs, shaperMode, unused, filterHz,
    /*  20 */ flangerMs, phaserHz, formantCount, vowel, vowelSet,
    /*  25 */ ladderMode, moduleNumber, modulePercent, moduleMs, moduleUs,
    /*  30 */ noText, moduleLogDb, moduleWhole, moduleWholeFrom1, moduleMidiNote,
    /*  35 */ moduleSemitones, moduleCents, moduleNoteHz, moduleFraction, moduleRatio,
    /*  40 */ moduleInverseRatio, crossfade, squareCrossfade, times100, times10,
    /*  45 */ semitones24, semitones36, instantRecord, circuitBend, semitones48,
    /*  50 */ scale, buttonNumber, offOn, modulationSource, modulationMatrix,
    /*  55 */ times16, dualEffect, loopTrigger, compressorGainDb, ladderHz,
    /*  60 */ bleachGainDb, song, marker, bendResonance, linearMs2000,
    /*  65 */ bandGainDb24, freezeGain, freezeGainDb18, freezeSynth, squareLawDb,
    /*  70 */ chaos100, permuteCount, permute3, permute4, permute5,
    /*  75 */ permute6, filterType, loopEffect, semitone1, seconds16,
    /*  80 */ sustainDb, permuteShift, permuteUnison, zudeEffect, oscillatorFamily,
    /*  85 */ oscillatorShaper, midiController, midiChannel, shiftMs, samplesPerEvent,
    /*  90 */ colour, gridButton, vowelCount, sixteenths, gainDb18,
    /*  95 */ syncDivider, visualMode, visualIndex, freezeLadderMode, fineDb3,
    /* 100 */ chaos1024, panLaw, fineDb, barsTimes16, loopDelayMode,
    /* 105 */ oscillatorType, sineNumber, sawNumber, squareNumber, dbsNumber,
    /* 110 */ ebsNumber, bitNumber, vocNumber, phaseShiftMs, degrees,
    /* 115 */ bendRange, lowHz, unisonVoices, gainDb24, clipDb,
    /* 120 */ semitones2, modulationSourceNoOff, diodeShape, seconds32, ladderVariant,
    /* 125 */ oscillatorEffect, gainDb17,
    count
};
// clang-format on

/// From here on an id means a parameter of an effect module, whose text is the module's own.
constexpr int firstOfModules = 10000;
constexpr int ofModule(int type, int parameter) {
    return firstOfModules + 100 * (type - 60) + parameter;
}

}  // namespace tovex::unit
