// The menus of the face: shapes of a curve, choices of a knob, the user's locks.
#include "engine/chain/label_tags.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/chain/preset.h"
#include "engine/dsp/toolbox/numeric.h"
#include "gui/face/performance_view.h"
#include "gui/window/editor_command.h"
#include "gui/window/popup_menu.h"

#include <juce_audio_processors/juce_audio_processors.h>

namespace tovex {

namespace {

// The answers of the menu. They start at 1 because JUCE answers 0 when a menu is closed without a
// choice. The basic shapes take two unbroken ranges above the single items, 13 to 16 and 20 to 26,
// and the code that handles the answer tests and subtracts by them.
enum ShapeItem {
    insertShape = 1,
    removeShape,
    startWithShape,
    startWithRange,
    reverseShapes,
    applyRange,
    firstRetime = 13,
    lastRetime = 16,
    firstBasic = 20,
    lastBasic = 26
};

// The three levels must follow one another, here as 14 to 16, because openLockMenu adds the level
// to the first id and subtracts that id from the answer.
enum LockItem { invertLocks = 4, lockAll = 11, lockNone, leaveLockMode, sameAsLevel1, sameAsLevel3 = sameAsLevel1 + 2 };

// Numbers the entries in the order of the names, so a name's place is what the command later
// receives: Bipolar Center to Sine gets id 24 and arrives as basic morph 4. Moving a name changes
// what it creates.
juce::PopupMenu basicShapesMenu(bool isRetime) {
    CustomPopupMenu menu;
    int id = isRetime ? firstRetime : firstBasic;
    if (isRetime) {
        for (const char* name : { "Basic Groove", "Inverted Groove", "Basic Reverse", "Basic Forward/Reverse" }) {
            if (id > firstRetime) menu.addSeparator();
            menu.addItem(id++, name);
        }
        return menu;
    }
    for (const char* name :
         { "Unipolar 0 to 1", "Unipolar 0 to Sine", "Unipolar 0 to Triangle", "Unipolar 0 to Square" })
        menu.addItem(id++, name);
    menu.addSeparator();
    for (const char* name : { "Bipolar Center to Sine", "Bipolar Center to Triangle", "Bipolar Center to Square" })
        menu.addItem(id++, name);
    return menu;
}

CommandPayload payloadOf(const KELO_SHAPE_Store& shape) {
    return CommandPayload(std::make_unique<KELO_SHAPE_Store>(shape));
}

}  // namespace

// --- Shapes

/// What the menu was opened for. The shape is the one that was visible then, perhaps a blend of two.
struct KELO_OPENGL_FINAL_FX::ShapeMenu {
    int level, index;  // of the curve's generator
    int shapes;
    float morph;
    face::Span span;
    KELO_SHAPE_Store shape;
    int preset;  // answers to a menu of an earlier preset do nothing
};

// Records what is visible now, then shows the menu. Nothing opens for an element that is missing
// or has no morph partner or no curve. The answer may come after this method has returned, so a
// shared pointer keeps the record alive for the callbacks of the menu and of the confirmation.
void KELO_OPENGL_FINAL_FX::openShapeMenu(int curve) {
    const FFX_Element* const element = model.find(curve);
    const int knob = model.morphPartnerOf(curve);
    if (element == nullptr || knob < 0 || model.curveOf(curve) == nullptr) return;
    auto opened = std::make_shared<ShapeMenu>(ShapeMenu{ .level = element->level,
                                                         .index = element->index,
                                                         .shapes = element->shapeCount,
                                                         .morph = moves.positionOf(knob),
                                                         .span = model.spanOf(curve),
                                                         .shape = {},
                                                         .preset = presetCount });
    opened->shape.copy_from_short(model.curveOf(curve));

    constexpr int mostShapes = 10;
    const bool isRetime = containsAnyCase(element->label, "*TIME:NOTRAIL:"), hasRange = model.hasWindow(curve);
    CustomPopupMenu menu;
    menu.addSubMenu(isRetime ? "Create Basic Retime" : "Create Basic Morphs", basicShapesMenu(isRetime));
    menu.addSeparator();
    menu.addItem(insertShape, "Insert This Morph", opened->shapes < mostShapes);
    menu.addItem(removeShape, "Remove This Morph", opened->shapes > 1);
    menu.addSeparator();
    menu.addItem(startWithShape, "Start With This Morph");
    if (hasRange) menu.addItem(startWithRange, "Start With This Morph (Ranged)");
    menu.addSeparator();
    menu.addItem(reverseShapes, "Reverse Shape Order", opened->shapes > 1);
    if (hasRange) {
        menu.addSeparator();
        menu.addItem(applyRange, "Apply Range To All Shapes");
    }
    menu.openAtPointer(*this);
    context.prompts.showMenu(*this, menu, [this, opened](int item) {
        const bool isBasic = item >= firstRetime && item <= lastBasic;
        // Only choices that replace the whole set are confirmed, and only if there is more than
        // one shape to lose. With a single shape they act at once.
        const bool discardsShapes = opened->shapes > 1 && (isBasic || item == startWithShape || item == startWithRange);
        if (!discardsShapes) return chooseFromShapeMenu(*opened, item);
        context.prompts.confirm(*this, "Delete All Current Shapes?",
                                isBasic ? "Delete All Current Shapes and create basic ones?"
                                        : "Delete All Current Shapes and start with this morph shape?",
                                [this, opened, item](bool isOk) {
                                    if (isOk) chooseFromShapeMenu(*opened, item);
                                });
    });
}

// Turns an answer into a command for the generator. A closed menu, a curve that is no longer found
// or a preset change ends it without one, since the recorded count and morph position would then
// describe other shapes.
void KELO_OPENGL_FINAL_FX::chooseFromShapeMenu(const ShapeMenu& menu, int item) {
    const int curve = model.findById(menu.level, menu.index);
    if (item == 0 || curve < 0 || menu.preset != presetCount) return;
    const SG_ID generator{ 0, menu.level, 0, menu.index };
    const int n = menu.shapes;
    if (item == insertShape) {
        // The new shape is inserted after the nearest one that isn't the last.
        const int before = quantize_01(menu.morph, n - 1);
        post({ command::InsertShape{ generator, before }, payloadOf(menu.shape) });
    } else if (item == removeShape) {
        // All n shapes can be removed, the last one included, so the position is divided among n
        // and not n - 1 as for an insertion.
        post(command::RemoveShape{ generator, quantize_01(menu.morph, n) });
    } else if (item == startWithShape) {
        post({ command::StartWithShape{ generator }, payloadOf(menu.shape) });
    } else if (item == reverseShapes) {
        post(command::ReverseShapes{ generator });
    } else if (item == applyRange || item == startWithRange) {
        // A window that never opens completely must stay where it is. It already narrows the shapes, so they get only
        // the rest.
        const float widest = model.reachOf(curve).widest;
        const auto controlOf = [this](int index) {
            const FFX_Element* const element = model.find(index);
            return element != nullptr ? element->hostParamIndex : -1;
        };
        // With a widest reach of 0.5 and a visible range of 0.25, the shapes are scaled by 0.5,
        // because the window itself goes on applying the other half. The offset's control is named
        // only if the window can open completely; otherwise -1 takes its place.
        const command::ScaleShapes scaled{ generator, menu.span.range / widest, menu.span.offset,
                                           controlOf(model.rangeSourceOf(curve)),
                                           widest >= 1.0f ? controlOf(model.offsetSourceOf(curve)) : -1 };
        // Both items share this command, but applying the range to the existing shapes needs no
        // shape of its own and sends an empty payload.
        post({ scaled, item == startWithRange ? payloadOf(menu.shape) : CommandPayload() });
    } else if (item >= firstBasic) {
        post(command::CreateBasicMorph{ generator, item - firstBasic });
    } else {
        post(command::CreateBasicRetime{ generator, item - firstRetime });
    }
    changed();
}

// --- Choices

void KELO_OPENGL_FINAL_FX::openChoiceMenu(int knob) {
    const FFX_Element& element = *model.find(knob);
    // A negative index turns into a huge one here, so the comparison with the size below also
    // turns away an element without a host parameter.
    const auto hostParam = static_cast<std::size_t>(element.hostParamIndex);
    const float steps = element.styleValues[Style::ring];  // a menu of all the notes would be too long
    if (hostParam >= context.controls.size() || !context.controls[hostParam]->HP_IS_CHOICE || steps <= 0.0f ||
        steps >= 1.0f)
        return;
    const juce::StringArray& names = context.controls[hostParam]->HP_CHOICE->choices;
    const int now = quantize_01(moves.positionOf(knob), names.size());
    CustomPopupMenu menu;
    // Ids are one higher than the places of the names, as 0 stands for no choice.
    for (int i = 0; i < names.size(); ++i) menu.addItem(i + 1, names[i], true, i == now);
    const SG_ID address{ 0, element.level, 0, element.index };
    menu.openAtPointer(*this);
    // The number of names is captured with the menu, so the answer is converted on the scale that
    // was shown: the third of five names is step 2, at position 0.5. The knob is looked up anew by
    // its address.
    context.prompts.showMenu(*this, menu, [this, address, count = names.size(), preset = presetCount](int item) {
        const int chosen = model.findById(address.ID_LV, address.ID_SG);
        if (item == 0 || chosen < 0 || preset != presetCount) return;
        moves.beginAction();
        if (moves.set(chosen, positionOfStep(item - 1, count))) tellEdited();
        changed();
    });
}

// --- Locks

void KELO_OPENGL_FINAL_FX::openLockMenu() {
    CustomPopupMenu menu;
    menu.addItem(lockAll, "Lock All");
    menu.addItem(lockNone, "Lock None");
    menu.addItem(invertLocks, "Lock Invert");
    menu.addSeparator();
    menu.addItem(leaveLockMode, "Exit Lock Mode", lockMode > 0);
    menu.addSeparator();
    for (int level = 1; level <= 3; ++level)
        menu.addItem(sameAsLevel1 + level - 1, "Same as Lock " + juce::String(level));
    menu.openAtPointer(*this);
    context.prompts.showMenu(*this, menu, [this](int item) {
        // Returns before any lock is touched, so leaving the mode changes none of them.
        if (item == leaveLockMode) return tellParent(*this, EditorCommand::lockOff);
        // The lock group of each element, copied because the change below also runs in the file
        // task, away from the model. Places without an element stay at -1. The model may not have
        // more elements than UserLocks has entries.
        std::array<int, std::tuple_size_v<UserLocks>> categories{};
        categories.fill(-1);
        for (int i = 0; i < model.size(); ++i)
            if (const FFX_Element* element = model.find(i))
                categories[static_cast<std::size_t>(i)] = element->lockGroup;
        if (item == 0) return;
        // Uses nothing but the given locks and the captured values, as it runs on two sets: this
        // window's and the file's. Inverting thus goes by what each set holds.
        changeLocks([item, categories](UserLocks& locks) {
            for (std::size_t i = 0; i < locks.size(); ++i)
                locks[i] = item == lockAll       ? true
                           : item == lockNone    ? false
                           : item == invertLocks ? !locks[i]
                                                 : isLockedAgainstPresets(categories[i], 0, item - sameAsLevel1, {});
        });
        tellParent(*this, EditorCommand::userLock);
    });
}

/// All windows share the file, so each change is applied to its current content. Without a change it is only read.
void KELO_OPENGL_FINAL_FX::changeLocks(std::function<void(UserLocks&)> change) {
    struct Answer {
        UserLocks locks;
        bool isSaved;
    };
    // The window's own copy changes first, and the file's answer replaces it below. A lock that
    // another window has saved in the meantime then shows up here as well.
    if (change) change(look.userLocks);  // visible at once
    model.changes.standing.set();
    context.files.run(
        *this,
        [change] {
            const UserLocks before = _ZARN_get_all_lock_user();
            UserLocks after = before;
            if (change) change(after);
            // Without a change there is nothing to save, and that counts as success; otherwise a
            // mere reading would report an error.
            const bool isSaved = !change || _ZARN_set_all_lock_user(after);
            // After a failed save the answer holds what the file had before, which takes the
            // window back to it.
            return Answer{ isSaved ? after : before, isSaved };
        },
        [this](Answer answer) {
            look.userLocks = answer.locks;
            model.changes.standing.set();
            changed();
            if (!answer.isSaved) context.prompts.inform(*this, "ZARN Tovex", "Locks could not be saved.");
        });
    changed();
}

}  // namespace tovex
