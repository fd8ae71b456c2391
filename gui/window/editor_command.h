// The commands that components of the window send to their parents.
#pragma once

namespace juce {
class Component;
}

namespace tovex {

struct EditorCommand {
    // clang-format off
    enum {
        close = 5000, rightClick, rightClickAll,
        pointEditor = 5005, linePencil, stepPencil, decayPencil, attackPencil,
        blockEditor, blockEditorAll, snapOn, snapOff,
        gridXDown, gridXUp, gridYDown, gridYUp, gridLinkOn, gridLinkOff,
        gridXUpFromCurve, gridXDownFromCurve, gridChanged, functionEntered, clipboardEntered,
        buttonLeft, buttonHover, morphKnobHover, plusHover, stripHover,
        closeHover, smooth, doubled, doubledRight, normalize, mirror, flipHorizontal, flipVertical, copy, paste,
        chop, simplify, openBrowser, saveShape, undo, gridAdd = 5046, gridRecall = 5048, flashTiles,
        redo, randomOrder, randomCurve, randomSequence, randomize, rollLeft, rollRight,
        captionChanged, reloadBrowser, saveMorph,
        optimizeMorphs, simplifyMorphs, morphOff, morphEased, morphLinear,

        presetEdited = 5079, blackFlash, helpChanged, openWebPage, loadPacks,
        toggleAbout = 5088,
        captureAllMorphs = 5090, captureMorph, applyMorphs, learnOff, learnOn, flashLearn,
        helpClosed, helpOpened, settingsClosed, settingsOpened,

        helpZoneChanged = 5108, flashFunctions, stampChanged,
        browserSort = 5111, previous, next, nameTyped,
        random = 5116, randomBack, lockOff, lock1, lock2, lock3, userLock,
        exportFavourites = 5124, autoSaveSession,
        presetSelector = 5130, openPresetMenu, storeMidiMap, previousOfEmpty, nextOfEmpty, randomOfEmpty,

        plus = 5261, plusRight, savePreset, exportPreset, deletePreset, deleteTile = 5267, tileReleased,
        inputMeter = 5271, outputMeter, stripReordered, tilePicked, tileMenu, tileDoubleClicked,
        tileRate = 5282,
        tileEntered = 5285, tileLeft,
        browserLoaded = 5291,  // new ones follow here

        firstBrowserTile = 10000, lastBrowserTile = 69999,
    };
    // clang-format on
};

// The numbers are part of what components exchange; a name added in the middle would shift all that follow.
static_assert(EditorCommand::gridLinkOff == 5019 && EditorCommand::paste == 5039 && EditorCommand::flashTiles == 5049);
static_assert(EditorCommand::saveMorph == 5059 && EditorCommand::morphLinear == 5064 &&
              EditorCommand::loadPacks == 5083);
static_assert(EditorCommand::settingsOpened == 5099 && EditorCommand::stampChanged == 5110);
static_assert(EditorCommand::userLock == 5122 && EditorCommand::randomOfEmpty == 5135);
static_assert(EditorCommand::tileReleased == 5268 && EditorCommand::tileDoubleClicked == 5276);

/// Arrives with the next message, after the mouse event that caused it. Does nothing without a parent.
void tellParent(juce::Component& child, int command);

}  // namespace tovex
