/*
 * Turns the mouse into commands for the engine and the engine's answers into state that paint()
 * can draw. Moving the mouse asks for previews, and a click posts a choice, a step back or the end
 * of the grid editor; the level itself only changes here when update_SG_Current brings a new copy
 * of the generator. Until that has delivered a grid shape, the mouse handlers do nothing but note
 * where the mouse is. frame() advances the fades and countdowns that the other methods start,
 * sends a preview that had to wait, and lets the ticks sleep when nothing moves, so whatever
 * starts a movement has to wake them.
 */
#include "gui/shape_editor/grid/grid_screen.h"

#include "engine/chain/messages/grid_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/paths.h"
#include "gui/shape_editor/grid/grid_recorder.h"
#include "gui/shape_editor/grid/honeycomb.h"
#include "gui/window/editor_command.h"
#include "gui/window/on_screen.h"

#include <numbers>

namespace tovex {
namespace {

constexpr double previewMs = 78.0;  // between two previews, since each one has to be composed; frames send them
// Angles in radians. The sine in drawCard is at its lowest at 1.5 pi, about 4.71, so the card
// begins at its smallest; at 0.37 radians per second it takes about 9 seconds to reach 8.
constexpr float cardBegins = 1.5f * std::numbers::pi_v<float>, cardEnds = 8.0f;
constexpr int hivesOfANotch = 1413;  // large, so that the wheel soon shows something else

bool anyKey(const juce::ModifierKeys& keys) {
    return keys.isAnyModifierKeyDown();
}

// Also returns true for the step that arrives at 0. The caller then repaints once more without the
// effect, and can tell the moment when a countdown ends from a value that has been 0 for long.
bool fall(float& value, float step) {
    if (value <= 0.0f) return false;
    value = std::max(0.0f, value - step);
    return true;
}

// The switches are stored as the presence of a file; what the file contains is not read.
bool exists(const char* fileName) {
    return Paths::get(Folder::gridEditor).getChildFile(fileName).existsAsFile();
}

}  // namespace

// Without any files, help and recording are on and the trace is off, which is why two of the three
// tests are negated. The ticks are the last member, so the state that frame() uses is constructed
// before them and destroyed after them.
KELO_SG_EDITOR_WAVLOOM_SCREEN::KELO_SG_EDITOR_WAVLOOM_SCREEN(EditorContext& window)
    : context(window),
      help_active(!exists("HELP.txt")),
      trace_active(exists("TRACE.txt")),
      record_training(!exists("DEEPLEARN.txt")),
      help_angle(cardBegins),
      ticks([this](float seconds) { frame(seconds); }) {
    button_fades[help] = { .rise = 2.6f, .fall = 2.6f };
    button_fades[trace] = button_fades[back] = { .rise = 4.6f, .fall = 4.6f };
    button_fades[recall] = { .rise = 4.6f, .fall = 3.6f };
    button_fades[done] = { .rise = 1.7f, .fall = 4.6f };
}

// Uses the copied ID and level instead of sg_data, since the generator behind that pointer may no
// longer exist. If the level is still 0, no style has been chosen and there is nothing to keep, so
// it counts as cancelled.
KELO_SG_EDITOR_WAVLOOM_SCREEN::~KELO_SG_EDITOR_WAVLOOM_SCREEN() {
    if (working) post(command::StartGrid{ .generator = *working, .isOn = false, .isCancelled = working_level == 0 });
}

// --- From the editor's window

void KELO_SG_EDITOR_WAVLOOM_SCREEN::update_SG_Current(const SG* generator) {
    sg_data = generator;
    repaint();
    ticks.wake();
    const KELO_SHAPE_Store* const shape = gridShape();
    // Clearing working keeps the destructor from ending a grid editor that has already ended.
    // Clearing seen_state makes the first change of the next grid shape count as news, even if its
    // numbers are the same.
    if (shape == nullptr) {
        working.reset();
        seen_state = {};
        return;
    }
    working = sg_data->settings;
    working_level = shape->grid.reached();
    const int change = shape->grid.transition;
    const std::array state{ change, working_level, shape->grid.codes[0], shape->grid.codes[1], shape->grid.codes[2] };
    const bool isNews = std::exchange(seen_state, state) != state;  // the same change arrives with every later copy
    // While the mouse rests on the honeycomb and nothing has changed, hover_cell belongs to
    // hover(). Otherwise the marker goes to the previewed pattern or, if there is none, to the
    // chosen one.
    if (!mouse_inside || hovered_button != noButton || change != 0)
        hover_cell = shape->grid.previewedPattern != 0 ? shape->grid.previewedPattern
                                                       : grid::patternOf(shape->grid.codeAt(working_level));
    // seen_state has been replaced by now, also by a copy without a transition. Thus the same
    // transition counts as news again after a copy with none in between.
    if (change == none || !isNews) return;
    transition_kind = change;
    transition_cell = shape->grid.transitionPattern;
    transition_progress = 0.01f;
    hovered_button = noButton;
    is_glowing = false;  // on another level the next click may do something else
    for (Fade& fade : button_fades) fade.value = 0.0f;
    help_angle = cardBegins;
    // In another hive the same cell numbers stand for other curves, so the old trace would
    // mislead.
    if (change == begun || change == hiveUp || change == hiveDown) cell_heat = {};
    if (change == begun) activation_countdown = 2.0f;
    // Without resetting isClickHeard, hover() would return early if the mouse still rests on the
    // cell that was clicked last.
    if ((change == hiveUp || change == hiveDown) && mouse_inside) {  // other curves are now under the resting mouse
        isClickHeard = false;
        hover();
    }
}

// Three codes of 0 mean that there is nothing to bring back; the button then fades out and press()
// ignores it.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::setRecall(std::array<int, 3> codes, int level) {
    recall_codes = { codes[0], codes[1], codes[2], level };
    recall_available = codes != std::array<int, 3>{};
    ticks.wake();
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::flashRate(int choice) {
    rate_choice = choice;
    rate_flash = 1.0f;
    ticks.wake();
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::setFade(float level) {
    if (std::exchange(fade_to_black, level) != level) repaint();
}

// --- Layout and places

void KELO_SG_EDITOR_WAVLOOM_SCREEN::resized() {
    const float width = static_cast<float>(getWidth()), height = static_cast<float>(getHeight());
    const float side = 0.02f * width, step = 1.54f * side, doneSide = 0.055f * height;
    const auto inColumn = [&](float y) { return juce::Rectangle<float>(0.37f * side, y, side, side); };
    buttons[help] = inColumn(height - 1.36f * side);
    buttons[trace] = inColumn(height - 1.36f * side - step);
    buttons[back] = inColumn(height - 1.36f * side - 8.0f * step);
    buttons[recall] = inColumn(0.3f * side + step);
    buttons[done] = { width - doneSide - 0.017f * height, 0.05f * doneSide + 0.0884f * height, doneSide,
                      0.9f * doneSide };

    honeycomb_to_screen = honeycomb::placeOn(width, height);  // also after a change of the height alone
    // No display has a scale of 0, so the next paint() calculates the pictures for the new size.
    picture_scale = 0.0f;
}

// The first match in the order of the enum wins, which matters where the enlarged areas meet. With
// a side of 20, help and trace grow by 5.6 pixels up and down to a height of 31.2, while they are
// only 30.8 apart; the shared strip of 0.4 pixels belongs to help.
int KELO_SG_EDITOR_WAVLOOM_SCREEN::buttonAt(juce::Point<float> place) const {
    for (int button = 0; button < buttonCount; ++button) {
        juce::Rectangle<float> area = buttons[static_cast<std::size_t>(button)];
        if (button == help || button == trace || button == recall) area = area.expanded(0.0f, 0.28f * area.getWidth());
        if (button == done)  // with the word above the cross
            area = area.translated(0.0f, -0.79f * area.getHeight()).expanded(0.1343f * area.getHeight());
        if (area.contains(place)) return button;
    }
    return noButton;
}

// The layout maps honeycomb units to pixels, so a place on the screen goes through the inverse.
// Below a width of 11 pixels there are no cells to hit.
int KELO_SG_EDITOR_WAVLOOM_SCREEN::cellAt(juce::Point<float> place) const {
    return getWidth() < 11 ? -1 : honeycomb::cellAt(place.transformedBy(honeycomb_to_screen.inverted()));
}

// The same rule as for done in press(). It reads the keys from the context because there is no
// mouse event while painting.
bool KELO_SG_EDITOR_WAVLOOM_SCREEN::isCancelling() const {
    const KELO_SHAPE_Store* const shape = gridShape();
    return anyKey(context.keys) || shape == nullptr || shape->grid.reached() == grid::style;
}

// --- The mouse

void KELO_SG_EDITOR_WAVLOOM_SCREEN::mouseEnter(const juce::MouseEvent& event) {
    mouse_inside = true;
    // From about 7.24 the card has faded out completely, so starting over at 7.3 can't make a
    // visible card jump. One that is still showing goes on undisturbed.
    if (help_angle >= 7.3f) help_angle = cardBegins;
    mouseMove(event);
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::mouseExit(const juce::MouseEvent& event) {
    // The place outside goes through hover() like any other, so where no cell lies the chosen
    // curve returns instead of the last one touched.
    mouseMove(event);
    mouse_inside = false;
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::mouseMove(const juce::MouseEvent& event) {
    mouse_place = event.position;
    hover();
}

// Finds the button or cell under mouse_place and asks for a preview only when the marked cell
// changes. Cell 0 is treated like no cell at all: the marker returns to the chosen pattern, and
// the request carries pattern 0 with isCell off.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::hover() {
    const KELO_SHAPE_Store* const shape = gridShape();
    if (shape == nullptr) return;
    ticks.wake();
    hovered_button = buttonAt(mouse_place);
    // On a button and outside the cells, the chosen curve sounds, which is the one that DONE keeps.
    const int level = shape->grid.reached(), code = shape->grid.codeAt(level),
              cell = hovered_button == noButton ? cellAt(mouse_place) : -1;
    // After a click the chosen curve goes on sounding while the mouse stays in that cell; leaving
    // it, even for a button, ends this.
    if (isClickHeard && cell == clicked_cell) return;
    isClickHeard = false;
    const bool isCell = cell > 0;
    const int newCell = isCell ? cell : grid::patternOf(code);
    if (newCell == hover_cell) return;
    hover_cell = newCell;
    repaint();
    if (level != grid::random) askForPreview(level, grid::codeOf(grid::hiveOf(code), isCell ? cell : 0), isCell);
}

// There is room for one waiting preview, and a newer one replaces it. With requests at 0, 30 and
// 60 ms, the first is sent at once, the second is dropped, and the third goes out with the first
// frame from 78 ms on.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::askForPreview(int level, int code, bool isCell) {
    preview = Preview{ sg_data->settings, level, code, isCell };
    ticks.wake();
    sendPreview();
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::sendPreview() {
    const double now = juce::Time::getMillisecondCounterHiRes();
    if (!preview || now - previewedMs < previewMs) return;
    post(command::PreviewGridCode{ preview->generator, preview->level, preview->code, preview->isCell });
    preview.reset();
    previewedMs = now;
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::mouseDown(const juce::MouseEvent& event) {
    const KELO_SHAPE_Store* const shape = gridShape();
    if (shape == nullptr) return;
    ticks.wake();
    const int button = buttonAt(event.position), cell = cellAt(event.position);
    // Buttons come before cells, just as in hover(), so a click does what the highlighted button
    // promises.
    if (button != noButton) return press(static_cast<Button>(button), event.mods, *shape);
    // The second half of a double-click would already hit a cell of the next level.
    if (event.getNumberOfClicks() > 1 && shape->grid.reached() != clicked_level) return;
    clicked_level = shape->grid.reached();
    // Adapting the rate doesn't choose a style. The preview lets the player hear the cell, or the
    // present code if the click missed the cells.
    if (event.mods.isRightButtonDown() && shape->grid.reached() == grid::style) {
        const int code = shape->grid.codes[0];
        askForPreview(grid::style, cell < 0 ? code : grid::codeOf(grid::hiveOf(code), cell), true);
        post(command::AdaptGridRate{ sg_data->settings });
    } else if (cell >= 0) {
        pressCell(cell, event.mods, *shape);
    }
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::press(Button button, const juce::ModifierKeys& keys,
                                          const KELO_SHAPE_Store& shape) {
    switch (button) {
        case help:
            help_active = !help_active;
            help_angle = cardBegins;
            // The two files have opposite meanings: HELP.txt exists while help is off, TRACE.txt
            // while the trace is on. The constructor reads them the same way.
            storeSwitch("HELP.txt", !help_active, "help off");
            break;
        case trace:
            trace_active = !trace_active;
            storeSwitch("TRACE.txt", trace_active, "trace on");
            break;
        case recall:
            if (recall_available) WLM_Recall(true);
            break;
        case back:
            if (shape.grid.reached() >= grid::variation) post(command::StepGridBack{ sg_data->settings });
            break;
        case done:
            post(command::StartGrid{ .generator = sg_data->settings,
                                     .isOn = false,
                                     .isCancelled = anyKey(keys) || shape.grid.reached() == grid::style });
            // Another button than the left one also closes the whole editor, after the command
            // that ends the grid.
            if (!keys.isLeftButtonDown()) tellParent(*this, EditorCommand::close);
            break;
        case buttonCount:
            break;
    }
}

// Decides by level, button and keys. A plain left click on the variation or morph level adds a
// shape. A right click goes back from the random level, and from the morph level if no key is
// held. On the style level, and for the other clicks on the variation level, the code is chosen
// and the engine moves on. What remains, such as a left click on the random level or a click with
// a key on the morph level, finishes. reached is the level itself, while level is the index of the
// code that belongs to it.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::pressCell(int cell, const juce::ModifierKeys& keys, const KELO_SHAPE_Store& shape) {
    const SG_ID generator = sg_data->settings;
    const int reached = shape.grid.reached(), level = grid::codeIndex(reached);
    const int code = grid::codeOf(grid::hiveOf(shape.grid.codeAt(level)), cell);
    const bool isOtherButton = !keys.isLeftButtonDown() && !keys.isRightButtonDown();
    // Without a key, a third button has no meaning on these two levels. It has to leave before the
    // click is noted below, or the cell would glow for nothing.
    if (isOtherButton && !anyKey(keys) && (reached == grid::variation || reached == grid::morph)) return;
    clicked_cell = cell;
    isClickHeard = true;
    preview.reset();  // the click replaces it
    if (cell > 0) cell_heat[static_cast<std::size_t>(level)][static_cast<std::size_t>(cell)] = 1.0f;
    is_glowing = !anyKey(keys) && reached >= grid::variation;
    if (is_glowing) click_glow.value = 1.0f;
    // The trace of the mouse on later levels means nothing for another code.
    const auto forgetTrace = [&] {
        // Choosing the code that is already set leaves the later traces alone, since the condition
        // is false from the start.
        for (int later = level + 1; later < 3 && shape.grid.codeAt(level) != code; ++later)
            cell_heat[static_cast<std::size_t>(later)] = {};
    };

    if (keys.isRightButtonDown() && (reached == grid::random || (reached == grid::morph && is_glowing))) {
        post(command::StepGridBack{ generator });
    } else if (is_glowing && reached <= grid::morph && keys.isLeftButtonDown()) {
        if (sg_data->SG_LFO_SHAPE.size() > SG::maxShapes) return refuse();
        post(command::AddGridMorph{ generator, level, code });
        // Falls at 1.7 per second, so after about 0.6 seconds frame() makes the tile flash. Until
        // then drawMarker shows the shape on its way.
        step_countdown = 1.0f;
        record(shape, code);
    } else if (level <= grid::variation) {
        forgetTrace();
        post(command::ChooseGridCode{ generator, level, code });
    } else {
        // The cell that is playing is the one that stays. On the last level nothing is previewed.
        if (reached == grid::morph) post(command::ChooseGridCode{ generator, level, code });
        // On the random level the clicked cell doesn't matter; what is recorded is the code chosen
        // before.
        record(shape, reached == grid::morph ? code : shape.grid.codeAt(level));
        post(command::StartGrid{ .generator = generator, .isOn = false, .isOptimized = !keys.isShiftDown() });
    }
}

// Turning is allowed while one hive slides to the next, so the wheel can be spun on, but not
// during the other transitions. A notch of +1 steps by -1413 hives, or by -1 with Shift for a fine
// search.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::mouseWheelMove(const juce::MouseEvent& event,
                                                   const juce::MouseWheelDetails& wheel) {
    const KELO_SHAPE_Store* const shape = gridShape();
    const bool isSliding = transition_kind == hiveUp || transition_kind == hiveDown;
    if (shape == nullptr || shape->grid.reached() == grid::random || (transition_kind != none && !isSliding)) return;
    const int hives = notches.turn(wheel) * (event.mods.isShiftDown() ? -1 : -hivesOfANotch);
    if (hives != 0) post(command::StepGridHive{ sg_data->settings, shape->grid.reached(), hives });
}

// --- What follows from it

void KELO_SG_EDITOR_WAVLOOM_SCREEN::refuse() {
    refuse_flash = 1.0f;
    ticks.wake();
    tellParent(*this, EditorCommand::flashTiles);
}

// A tempo that isn't known counts as 120. rateStep begins at 1, with 0 for none: step 3 is
// recorded as 2, and none as 7, like step 8. The job owns its copy of the entry, so it doesn't
// need this screen.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::record(const KELO_SHAPE_Store& shape, int code) {
    if (!record_training) return;
    const int tempo = shape.grid.tempo, rate = shape.grid.rateStep;
    const juce::String entry =
        trainingEntry(shape, code, tempo > 0 ? static_cast<float>(tempo) : 120.0f, rate > 0 ? rate - 1 : 7);
    context.files.run([entry] { recordTraining(Paths::get(Folder::trainingData), entry); });
}

// On writes the file and off deletes it. The text is copied into a juce::String, so the job
// doesn't depend on the pointer.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::storeSwitch(const char* fileName, bool on, const char* content) {
    // If it can't be stored, it applies to this window only.
    context.files.run([file = Paths::get(Folder::gridEditor).getChildFile(fileName), on, text = juce::String(content)] {
        if (on ? !replaceFile(file, text) : !file.deleteFile()) return;
    });
}

// Either source ends in the same command. With Shift the shape is added instead of replacing the
// current one, which needs a free slot. A remembered level beyond morph is lowered to morph.
// Afterwards RECALL has nothing left to offer until setRecall is called again.
void KELO_SG_EDITOR_WAVLOOM_SCREEN::WLM_Recall(bool fromRemembered) {
    if (sg_data == nullptr) return;
    const bool adds = context.keys.isShiftDown();
    if (adds && sg_data->SG_LFO_SHAPE.size() >= SG::maxShapes) return refuse();
    cell_heat = {};
    command::RecallGrid recalled{ .generator = sg_data->settings, .adds = adds };
    if (fromRemembered) {
        recalled.codes = { recall_codes[0], recall_codes[1], recall_codes[2] };
        recalled.level = std::min<int>(recall_codes[3], grid::morph);
    } else if (!sg_data->SG_LFO_SHAPE.empty()) {
        const GridMarks& marks = sg_data->SG_LFO_SHAPE[static_cast<std::size_t>(sg_data->currentShape())].grid;
        recalled.codes = marks.codes;
        recalled.level = grid::codeIndex(marks.level);
    }
    post(recalled);
    recall_available = false;
    recall_codes = {};
}

// --- Time

bool KELO_SG_EDITOR_WAVLOOM_SCREEN::stepFades(float seconds) {
    bool moves = hover_fade.step(hover_cell > 0, seconds);
    moves |= click_glow.step(is_glowing && mouse_inside, seconds);
    moves |= help_fade.step(help_active, seconds);
    moves |= trace_fade.step(trace_active, seconds);
    moves |= recall_fade.step(recall_available, seconds);
    for (int button = 0; button < buttonCount; ++button)
        moves |= button_fades[static_cast<std::size_t>(button)].step(button == hovered_button, seconds);
    return moves;
}

void KELO_SG_EDITOR_WAVLOOM_SCREEN::frame(float seconds) {
    // Comes before the test for visibility, and a hidden screen stays awake while a preview waits,
    // so the last request is not lost.
    sendPreview();
    if (!isSeen(*this)) {
        if (!preview) ticks.sleep();
        return;
    }

    bool moves = stepFades(seconds);
    const bool hadSplash = activation_countdown > 0.0f;
    moves |= fall(activation_countdown, 1.27f * seconds);
    // The card's angle may have advanced behind the splash, where the card isn't drawn. Its time
    // starts when it can be seen.
    if (hadSplash && activation_countdown == 0.0f) help_angle = cardBegins;
    moves |= fall(refuse_flash, seconds);
    moves |= fall(rate_flash, 0.7f * seconds);
    moves |= fall(blink_level, 0.7f * seconds);
    if (fall(step_countdown, 1.7f * seconds)) {
        moves = true;
        if (step_countdown == 0.0f) {
            blink_level = 1.0f;
            post(command::FlashAddedTile{});
        }
    }
    // From 0.01 at 2.17 per second, a transition lasts about 0.46 seconds. The help card stands
    // still meanwhile, because it is advanced in the other branch.
    if (transition_kind != none) {
        moves = true;
        transition_progress = std::min(transition_progress + 2.17f * seconds, 1.0f);
        if (transition_progress >= 1.0f) {
            // Compares a range, so the transitions that lead back must stay next to each other in
            // the enum, from backFromRandom to backFromVariation.
            last_was_back = transition_kind >= backFromRandom && transition_kind <= backFromVariation;
            transition_kind = none;
        }
    } else if (help_active && help_angle < cardEnds) {
        moves = true;
        help_angle = std::min(help_angle + 0.37f * seconds, cardEnds);
    }
    if (mouse_inside && hover_cell > 0) {  // the lines move while the player is looking for a curve
        moves = true;
        phase_slow += 1.7f * seconds;
        phase_fast += 3.7f * seconds;
        // Only the fraction is kept. drawLines repeats its pattern after a whole phase, so the
        // wrap isn't visible.
        phase_slow -= std::floor(phase_slow);
        phase_fast -= std::floor(phase_fast);
        float& heat =
            cell_heat[static_cast<std::size_t>(grid::codeIndex(working_level))][static_cast<std::size_t>(hover_cell)];
        // A cell counts as known in drawTrace from 0.37, which takes about 1.7 seconds of resting
        // at 0.22 per second. A click sets 1 at once.
        heat = std::min(heat + 0.22f * seconds, 1.147f);
    }
    if (moves)
        repaint();
    else if (!preview)
        ticks.sleep();
}

}  // namespace tovex
