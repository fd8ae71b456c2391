/*
 * Keeps the picture of the effect current and paints it. Calls from the engine and the window
 * alter the model or switch a state on or off, and frame() turns those states into gliding levels,
 * refreshes the standing picture and asks for repaints of what differs. paint() then copies the
 * standing picture and draws on top what is too lively for it: playing curves, rings, learning,
 * notices and the black fade. Elements are addressed by their place in the model's list, with -1
 * for none, so such places must be translated or dropped whenever a new list arrives.
 */
#include "gui/face/performance_view.h"

#include "engine/chain/messages/view_messages.h"
#include "gui/face/colours.h"
#include "gui/window/editor_command.h"
#include "gui/window/on_screen.h"

#include <cmath>
#include <numbers>

namespace tovex {

/// The window can close or hide while a control is held: the host must not wait for the end of that gesture.
class KELO_OPENGL_FINAL_FX::ShowingWatcher : private juce::ComponentMovementWatcher {
public:
    explicit ShowingWatcher(KELO_OPENGL_FINAL_FX& owner) : ComponentMovementWatcher(&owner), view(owner) {}

private:
    // The base class leaves these two pure virtual, so they must exist; only a change of
    // visibility matters here, and that includes one caused by a parent.
    void componentMovedOrResized(bool, bool) override {}
    void componentPeerChanged() override {}
    void componentVisibilityChanged() override {
        if (isOnScreen(view))
            view.changed();
        else
            view.letGo();
    }

    KELO_OPENGL_FINAL_FX& view;
};

KELO_OPENGL_FINAL_FX::KELO_OPENGL_FINAL_FX(EditorContext& window)
    : context(window), moves(model, window.controls, [this](COMMAND_POST command) { post(std::move(command)); }) {
    // JUCE then paints nothing behind this view, so paint() has to cover every pixel of its clip.
    setOpaque(true);
    look.isContrasted = context.preferences[Preference::contrastLabels];
    watcher = std::make_unique<ShowingWatcher>(*this);
    changed();
}

KELO_OPENGL_FINAL_FX::~KELO_OPENGL_FINAL_FX() {
    // Ends a gesture that is still open while the members it needs are alive.
    letGo();
}

// --- From the engine

void KELO_OPENGL_FINAL_FX::set_FFX_List_And_Rebuilt_OPENGL(std::unique_ptr<ElementList> list) {
    // A control that is held may have another place in the new list.
    const auto addressOf = [this](int index) {
        // Level and index together identify a control across lists, unlike its place. The pair of
        // -1 stands for no control.
        const FFX_Element* const element = model.find(index);
        return element != nullptr ? std::pair(element->level, element->index) : std::pair(-1, -1);
    };
    // Must be read before adopt(), which replaces the list that these places refer to.
    const auto held = addressOf(pressed.element), wheeled = addressOf(turned);
    if (!model.adopt(std::move(list))) return;
    moves.follow();
    // A knob held at place 12 may come back at place 9: the drag then goes on with 9. If the
    // control is gone, the place turns negative and the press is dropped below.
    if (pressed.element >= 0) pressed.element = model.findById(held.first, held.second);
    if (turned >= 0) turned = model.findById(wheeled.first, wheeled.second);
    if (pressed.element < 0) {
        pressed = {};
        isDragging = false;
    }

    // What follows belongs to places in the old list. Kept, it would light or label whichever
    // control has moved there.
    learning.tint = {};
    hovered = hinted = flashed = {};
    wakingElement = hoveredCurve = restedOn = -1;
    look.glowing = pressed.element;
    // While a control is held the pointer belongs to it, so the search for what lies beneath
    // waits.
    if (pressed.element < 0) lookUnderMouse();
    changed();
}

void KELO_OPENGL_FINAL_FX::set_FFX_UPDATE_OPENGL(const report::ElementMoved& moved,
                                                 std::unique_ptr<KELO_SHAPE_Store> shape) {
    model.update(moved, std::move(shape), face::nowMs());
    changed();
}

void KELO_OPENGL_FINAL_FX::set_FFX_UPDATE_WTS_OPENGL(int index, std::unique_ptr<KELO_SHAPE_Store> shape) {
    if (shape != nullptr) model.replaceCurve(index, *shape);
    changed();
}

void KELO_OPENGL_FINAL_FX::set_FFX_Label_Value(int index, const char* text, bool force) {
    if (text != nullptr) model.updateText(index, text);
    if (force) model.fadeValue(index, 1.0f, 0.0f);
    changed();
}

void KELO_OPENGL_FINAL_FX::update_HIDE_SHOW_FFX() {
    ++presetCount;
    model.changes.ground = true;
    changed();
}

void KELO_OPENGL_FINAL_FX::set_Preference(int index, bool on, bool showNotice) {
    if (index == Preference::latency && showNotice)
        context.prompts.inform(*this, "ZARN Tovex needs a restart.",
                               "Changing ZARN Tovex latency compensation requires a restart.\n\n"
                               "Please save your project and reload it to activate changes.");
    // The glow is built for a size that depends on this preference; paintLive() makes a new one
    // when it finds none.
    if (index == Preference::halfGlow) glow.reset();
    // The exchange stores the new setting and yields the old one, so the ground is redrawn only if
    // the two differ.
    if (index == Preference::contrastLabels && std::exchange(look.isContrasted, on) != on) model.changes.ground = true;
    changed();
    repaint();
}

void KELO_OPENGL_FINAL_FX::setTransport(bool playing, bool synced) {
    // Both flags decide whether the playing line shows, on whichever curves are active, hence a
    // repaint of the whole view, but only for a real change.
    if (isSongPlaying == playing && isSynced == synced) return;
    isSongPlaying = playing;
    isSynced = synced;
    repaint();
}

void KELO_OPENGL_FINAL_FX::setEngineRunning(bool running) {
    if (std::exchange(isEngineRunning, running) != running) repaint();
}

void KELO_OPENGL_FINAL_FX::setShown(int index, bool shown) {
    model.setShown(index, shown);
    changed();
}

void KELO_OPENGL_FINAL_FX::setLearning(bool on, std::vector<MIDIMAP_Structure> map) {
    // Only the switch from off to on ends gestures and shows the title; a new map during learning
    // gets past this.
    if (on && !learning.isOn) {
        letGo();
        learning.title = 1.0f;
    }
    // The map also changes with the preset, for example.
    const FFX_Element* const waiting = model.find(learning.waiting);
    // The waiting control has been assigned if the new map contains its host parameter. This has
    // to be asked before the map is moved away and the waiting place is cleared.
    if (on && waiting != nullptr &&
        std::ranges::find(map, waiting->hostParamIndex, &MIDIMAP_Structure::MIDIMAP_HOST_POS) != map.end())
        tellParent(*this, EditorCommand::flashLearn);
    learning.isOn = on;
    learning.map = std::move(map);
    learning.waiting = -1;
    learning.phase = 0.0f;
    changed();
    repaint();
}

// --- From the window

void KELO_OPENGL_FINAL_FX::setLockMode(int mode) {
    if (std::exchange(lockMode, mode) == mode) return;
    letGo();
    if (mode == face::usersLock) changeLocks({});
    // Switching the mode off leaves look.lock as it was, so the old covers can fade out. Going
    // from one lock to another starts again at zero, and the new covers fade in.
    if (mode > 0) {
        look.lock = mode;
        lockLevel.value = 0.0f;
    }
    model.changes.standing.set();
    changed();
}

void KELO_OPENGL_FINAL_FX::toggleAbout() {
    isAboutOpen = !isAboutOpen;
    letGo();
    changed();
}

void KELO_OPENGL_FINAL_FX::showHelpLine(HelpLine line) {
    // With none, the old text stays, because the line still needs its words while it fades out.
    if (line != HelpLine::none && line != helpLine) {
        helpText = textOf(line);
        repaint(getLocalBounds().removeFromBottom(getHeight() / 12 + 1));  // it may replace one that is still visible
    }
    helpLine = line;
    changed();
}

void KELO_OPENGL_FINAL_FX::showDrop(Drop kind, const juce::String& name) {
    isDropShown = kind != Drop::none;
    // Kind and name outlive the end of the drag for the same reason: paintLive() still draws them
    // until the level reaches zero.
    if (isDropShown) {
        drop = kind;
        dropName = name;
    }
    changed();
}

void KELO_OPENGL_FINAL_FX::setFade(float level) {
    if (std::exchange(blackLevel, level) != level) repaint();
}

KELO_OPENGL_FINAL_FX::HoverHelp KELO_OPENGL_FINAL_FX::hoverHelp() const {
    const FFX_Element* const element = model.find(hovered.element);
    if (element == nullptr) return {};
    // A label such as "A::B::Mix" gives "Mix"; one without colons is returned whole.
    const auto label = juce::String::fromUTF8(element->label);
    return { label.fromLastOccurrenceOf("::", false, false), hovered.element };
}

// --- Frames

void KELO_OPENGL_FINAL_FX::frame(float seconds) {
    const bool isFast = context.preferences[Preference::fastAnimation];
    sinceFrame += seconds;
    // At 60 ticks a second the fast setting passes each tick, as 0.017 is above 0.012. The normal
    // one passes every third, since two ticks make only 0.033: about 20 frames a second.
    if (sinceFrame < (isFast ? 0.012f : 0.035f)) return;
    // The cap keeps fades from jumping to their end after a long pause.
    const float passed = std::min(std::exchange(sinceFrame, 0.0f), 0.1f);
    // The watcher calls changed() once the view is on screen again.
    if (!isOnScreen(*this)) return ticks.sleep();

    const double now = face::nowMs();
    model.letReportsBackIn(now);
    // A wheel has no release, so its gesture ends when the time set for it has run out.
    if (turned >= 0 && now >= wheelEndMs) {
        moves.end(turned);
        turned = -1;
        tellEdited();
    }
    const bool isFading = fade(passed);
    // Taken after fade(), which marks curves itself, so that their hover shows in this same frame.
    // The exchange empties the set for the next one.
    const auto playing = std::exchange(model.changes.playing, {});
    const bool hasChanged = model.changes.ground || model.changes.standing.any() || playing.any();
    if (picture.isValid()) {  // otherwise it waits for the first paint, which knows the display's resolution
        picture.setSize({ getWidth(), getHeight() }, picture.density());
        repaintPixels(picture.refresh(model, look));
    }
    repaintCurves(playing);

    // Without elements there is nothing to show: the request is repeated about every 0.4 seconds
    // until a list arrives.
    if (model.size() == 0) {
        constexpr float patience = 0.4f;
        emptySince += passed;
        if (emptySince > patience) {
            post(command::RequestElements());
            emptySince = 0.0f;
        }
    }
    constexpr float rest = 0.2f;  // reports arrive at intervals: waking for each would cost more than staying awake
    // A turned wheel and an empty model count as busy because both wait for a time to pass, which
    // is noticed only while frames keep coming.
    const bool isBusy = isFading || hasChanged || model.isWaitingForReports() || turned >= 0 || model.size() == 0;
    idle = isBusy ? 0.0f : idle + passed;
    if (idle > rest) ticks.sleep();
}

/// True while anything is still changing.
bool KELO_OPENGL_FINAL_FX::fade(float seconds) {
    using face::Target;
    bool isMoving = false;
    // Moves one level towards on or off; the redraw is asked for only if the level has really
    // moved.
    const auto step = [&](Fade& level, bool on, auto&& redraw) {
        if (!level.step(on, seconds)) return;
        isMoving = true;
        redraw();
    };
    const auto all = [this] { repaint(); };
    // Returns a function that holds its own copy of the index, so a later change of look.glowing
    // does not redirect it.
    const auto element = [this](int index) {
        return [this, index] {
            if (index >= 0) model.changes.standing.set(static_cast<std::size_t>(index));
        };
    };
    const auto curve = [this] {
        if (hoveredCurve >= 0) model.changes.playing.set(static_cast<std::size_t>(hoveredCurve));
    };

    step(hoverLevel, hovered.isCurve() && hovered.element == hoveredCurve && !hovered.isRangeBar(), curve);
    step(gripLevel, hovered.kind == Target::menuGrip, curve);

    const bool isTurning = pressed.kind == Target::knob && isDragging;
    // The knob that glowed before must be redrawn without its glow. After a drag the place is
    // kept, so the glow can fade out there.
    if (isTurning && look.glowing != pressed.element) {
        element(look.glowing)();
        look.glowing = pressed.element;
        knobGlow.value = 0.0f;
    }
    step(knobGlow, isTurning, element(look.glowing));
    float pulse = 1.0f;
    if (isTurning && drag.isFine) {  // the glow pulses during a fine drag
        finePhase = std::fmod(finePhase + 16.0f * seconds, 2.0f * std::numbers::pi_v<float>);
        // Swings between 0.25 and 0.75, one round in about 0.4 seconds.
        pulse = 0.5f + 0.25f * std::sin(finePhase);
        element(look.glowing)();
        isMoving = true;
    }
    // Squaring makes the glow start gently: half the level gives a quarter of the glow.
    look.glow = knobGlow.value * knobGlow.value * pulse;
    isMoving |= revealValues(seconds);

    const bool isInviting = invitesStep();
    // Another target starts its hint from zero. If nothing is invited, the comparison is skipped
    // and hinted keeps the last target, where the ring fades out.
    if (isInviting && std::exchange(hinted, hovered) != hovered) stepHint.value = 0.0f;
    step(stepHint, isInviting, all);
    step(stepFlash, false, all);
    if (wakingLevel > 0.0f) {
        wakingLevel = std::max(0.0f, wakingLevel - wakingFall * seconds);
        isMoving = true;
        repaint();
    }

    // Only one curve has a bar.
    for (int i = 0; i < model.size(); ++i) {
        // The four levels below are shared, so a second curve with a bar would move them twice in
        // a frame.
        if (!model.hasRangeBar(i)) continue;
        // While a part of the bar is held it decides what lights up, even if the pointer has
        // slipped off it.
        const Target& at = pressed.isRangeBar() ? pressed : hovered;
        step(upperEnd, at.kind == Target::upperEnd, element(i));
        step(lowerEnd, at.kind == Target::lowerEnd, element(i));
        step(rangeHandle, at.kind == Target::rangeHandle, element(i));
        step(rangeHeld, pressed.kind == Target::rangeHandle, element(i));
    }
    look.upperEnd = upperEnd.value, look.lowerEnd = lowerEnd.value;
    look.handle = rangeHandle.value, look.handleHeld = rangeHeld.value;

    step(lockLevel, lockMode > 0, [this] { model.changes.standing.set(); });
    look.lockLevel = lockLevel.value;
    step(aboutLevel, isAboutOpen, all);
    step(helpLevel, helpLine != HelpLine::none, all);
    step(dropLevel, isDropShown, all);

    step(learnLevel, learning.isOn, all);
    learning.level = learnLevel.value;
    if (learning.waiting >= 0) {
        // One pulse takes about 1.7 seconds. Waiting counts as movement, so the view stays awake
        // until it is over.
        learning.phase = std::fmod(learning.phase + 3.7f * seconds, 2.0f * std::numbers::pi_v<float>);
        isMoving = true;
        repaint();
    }
    if (learning.title > 0.0f) {
        // Gone after about 2.7 seconds.
        learning.title = std::max(0.0f, learning.title - 0.37f * seconds);
        isMoving = true;
        repaint();
    }
    return isMoving;
}

/// Shows the value beside a knob that is touched, and after a while beside one that the pointer rests on.
bool KELO_OPENGL_FINAL_FX::revealValues(float seconds) {
    using face::Target;
    const int rested = hovered.kind == Target::knob ? hovered.element : -1;
    if (std::exchange(restedOn, rested) != rested) valueHover.value = 0.0f;
    const bool isMoving = valueHover.step(rested >= 0, seconds);
    constexpr float patience = 0.3f;
    for (int i = 0; i < model.size(); ++i) {
        const bool isTouched = (pressed.kind == Target::knob && pressed.element == i) || turned == i;
        // The first 0.3 of the level is the wait and shows nothing; the rest is stretched to the
        // full range, so 0.65 gives 0.5 and 1 gives 1.
        const float hover = i == rested ? std::max(0.0f, (valueHover.value - patience) / (1.0f - patience)) : 0.0f;
        model.fadeValue(i, isTouched ? 1.0f : hover, 3.1f * seconds);
    }
    return isMoving;
}

/// Adds a pixel on each side: where the display's pixels aren't whole logical ones, JUCE rounds once more.
void KELO_OPENGL_FINAL_FX::repaintPixels(const std::vector<juce::Rectangle<int>>& areas) {
    // At a density of 1.5, pixels 10 to 21 grow to 9 to 22 and become 6 to 15 logical ones. Empty
    // areas must be skipped first, as growing would give them a size.
    for (const auto& area : areas)
        if (!area.isEmpty()) repaint((area.expanded(1).toFloat() / picture.density()).getSmallestIntegerContainer());
}

void KELO_OPENGL_FINAL_FX::repaintCurves(const face::ElementSet& curves) {
    for (int i = 0; i < model.size(); ++i)
        if (curves[static_cast<std::size_t>(i)]) repaintPixels({ livePlaceOf(i) });
}

// --- Painting

void KELO_OPENGL_FINAL_FX::resized() {
    learning.tint = {}, glow.reset();
    changed();
}

void KELO_OPENGL_FINAL_FX::paint(juce::Graphics& g) {
    if (getWidth() <= 0 || getHeight() <= 0) return;
    constexpr float steps = 4096.0f;  // nested scales have rounding errors, which must not redraw everything
    // A factor of 1.50001 becomes 6144 / 4096, exactly 1.5, so the comparison below can be an
    // exact one.
    const float density = std::round(g.getInternalContext().getPhysicalPixelScaleFactor() * steps) / steps;
    if (density != picture.density()) {
        learning.tint = {};
        glow.reset();
    }
    picture.setSize({ getWidth(), getHeight() }, density);
    const auto areas = picture.refresh(model, look);
    if (!g.getClipBounds().contains(getLocalBounds())) repaintPixels(areas);  // what lies outside this clip

    juce::Graphics::ScopedSaveState saved(g);
    // Cancels the display's scale: from here on, one unit is one pixel of the picture.
    g.addTransform(juce::AffineTransform::scale(1.0f / density));
    // At 125 or 150 percent the view's corner can lie between two pixels. This setting rounds it, and copies the
    // picture instead of blurring it.
    g.setImageResamplingQuality(juce::Graphics::lowResamplingQuality);
    paintStanding(g);
    paintLive({ g, picture.size(), density });
}

void KELO_OPENGL_FINAL_FX::paintStanding(juce::Graphics& g) {
    constexpr int tile = 64;
    const juce::Image standing = picture.image();
    juce::Graphics::ScopedSaveState saved(g);
    for (int i = 0; i < model.size(); ++i)  // paintLive covers them, and copying costs as much as drawing
        if (const auto place = livePlaceOf(i); !place.isEmpty()) g.excludeClipRegion(place);
    const auto wanted = g.getClipBounds().getIntersection(standing.getBounds());
    // Starts at the multiple of 64 at or before the clip, 150 giving 128. Tiles that miss the clip
    // are skipped, which pays off when it consists of small areas far apart.
    for (int y = wanted.getY() / tile * tile; y < wanted.getBottom(); y += tile)
        for (int x = wanted.getX() / tile * tile; x < wanted.getRight(); x += 2 * tile)
            if (const juce::Rectangle<int> area(x, y, 2 * tile, tile); g.clipRegionIntersects(area))
                face::drawPart(g, standing, {}, area);
}

/// The screen of a curve on which something plays, in the picture's pixels. Empty for everything else.
juce::Rectangle<int> KELO_OPENGL_FINAL_FX::livePlaceOf(int index) const {
    const FFX_Element* const element = model.visible(index);
    if (element == nullptr || !face::isCurve(*element) || !model.isActive(index)) return {};
    // paintStanding() leaves out exactly this rectangle and paintLive() fills it. Both must use
    // the same rounding, or a seam of unpainted pixels would show.
    return face::placeOf(*element, picture.size()).toNearestInt().getIntersection(picture.image().getBounds());
}

void KELO_OPENGL_FINAL_FX::paintLive(const face::Canvas& canvas) {
    juce::Graphics& g = canvas.g;
    const juce::Image standing = picture.image();
    if (!glow) glow.emplace(standing.getHeight() / (context.preferences[Preference::halfGlow] ? 2 : 1));
    face::Playing playing;
    // A synced effect follows the song, so its line shows only while the song plays; a free one
    // shows it whenever the engine runs.
    playing.showsLine = isEngineRunning && (isSongPlaying || !isSynced);
    if (playing.showsLine && context.preferences[Preference::glowingPoint]) playing.glow = &*glow;
    for (int i = 0; i < model.size(); ++i) {
        const auto place = livePlaceOf(i);
        if (place.isEmpty() || !g.clipRegionIntersects(place)) continue;
        playing.hover = i == hoveredCurve ? hoverLevel.value : 0.0f;
        playing.gripHover = gripLevel.value;
        // One image serves all curves in turn and is made anew only when the size differs. It
        // starts with undefined pixels, which the copy below covers completely.
        if (screen.getBounds() != place.withZeroOrigin())
            screen = juce::Image(juce::Image::RGB, place.getWidth(), place.getHeight(), false);
        {
            // The braces end this Graphics, and with it the drawing into the image, before
            // paintPlaying() gets the image.
            juce::Graphics copy(screen);
            copy.drawImageAt(standing.getClippedImage(place), 0, 0);
        }
        face::paintPlaying(canvas, model, i, playing, screen);
        g.drawImageAt(screen, place.getX(), place.getY());
    }
    if (const FFX_Element* element = model.visible(wakingElement); element != nullptr && wakingLevel > 0.0f)
        face::paintWaking(canvas, *element, wakingLevel);

    // The ring's size is given in widths of its element, and the target's zone chooses the half.
    const auto halfRing = [&](const face::Target& at, float side, float hole, juce::Colour colour, float level) {
        if (const FFX_Element* element = model.visible(at.element); element != nullptr && level > 0.0f)
            face::paintHalfRing(canvas,
                                { face::placeOf(*element, canvas.size).getCentre(), side * element->w * canvas.size.x,
                                  hole, at.zone == face::Zone::left },
                                colour, level);
    };
    halfRing(flashed, 0.8f, 0.6f, juce::Colours::lightgreen, stepFlash.value);
    // The ring tightens as it appears: the first factor goes from 0.38 to 0.28 while the hint
    // rises from 0 to 1.
    halfRing(hinted, (0.38f - 0.1f * stepHint.value) * 5.5f * face::handRadius, 0.86f * 5.0f / 5.5f,
             juce::Colours::white.interpolatedWith(juce::Colours::orange, 0.5f).withAlpha(0.55f), stepHint.value);

    face::paintLearning(canvas, model, learning, hovered.element);

    const auto area = juce::Rectangle<float>(canvas.size.x, canvas.size.y);
    const auto black = [&] {
        if (blackLevel <= 0.0f) return;
        g.setColour(juce::Colours::black.withAlpha(std::min(blackLevel, 1.0f)));
        g.fillRect(area);
    };
    g.setColour(juce::Colours::darkgrey);
    // One logical pixel high at any density.
    g.fillRect(area.withHeight(canvas.density));
    // The black is laid on twice, beneath the notices and over them. At a level of 0.5 the notices
    // keep half their brightness and everything below them a quarter.
    black();
    face::paintAbout(canvas, aboutLevel.value);
    face::paintDrop(canvas, drop, dropName, dropLevel.value);
    face::paintHelpLine(canvas, helpText, helpLevel.value);
    black();
}

}  // namespace tovex
