// What the face shows, and what follows from it: which controls sleep, through which window a curve is seen, and what
// the player has just set while the engine still reports the old state. It draws nothing itself, but notes what has to
// be redrawn.
#pragma once

#include "engine/chain/messages/view_messages.h"
#include "gui/face/geometry.h"

#include <bitset>
#include <optional>

namespace tovex::face {

/// By place in the element list.
using ElementSet = std::bitset<256>;

struct Changes {
    ElementSet standing;  // to be redrawn in the standing picture
    ElementSet playing;   // curves on which the line and the glow have moved
    bool ground = false;  // the whole picture
};

class Model {
public:
    // --- From the engine
    /// False for a list that is too long; the old one then stays.
    bool adopt(std::unique_ptr<ElementList> newList);
    void update(report::ElementMoved report, std::unique_ptr<KELO_SHAPE_Store> shape, double nowMs);
    void replaceCurve(int index, const KELO_SHAPE_Store& shape);
    void updateText(int index, std::string_view text);
    void setShown(int index, bool isShown);
    /// How visible the value beside the control is: rises to `level` at once, and sinks towards it by `fall`.
    void fadeValue(int index, float level, float fall);

    // --- From the player. What the player has set stays until a report confirms it, or for 0.2 s: reports that are
    // still on their way are older. While a control is held, nothing else moves it.
    void setByHand(int index, float value, double nowMs);
    void setText(int index, std::string_view text);  // of that value
    void hold(int index, bool isHeld, double nowMs);
    void letReportsBackIn(double nowMs);  // once a frame
    bool isWaitingForReports() const noexcept { return handCount > 0; }

    // --- For painting and mouse
    const ElementList& elements() const noexcept { return *list; }
    int size() const noexcept { return static_cast<int>(list->size()); }
    const FFX_Element* find(int index) const noexcept;  // null for gaps and what is out of range
    FFX_Element* find(int index) noexcept;
    /// Null for what doesn't exist or is hidden.
    const FFX_Element* visible(int index) const noexcept;
    bool isActive(int index) const noexcept;  // false = asleep
    const KELO_SHAPE_Short* curveOf(int index) const noexcept;
    Span spanOf(int curve) const noexcept;
    /// Of the control that opens its window.
    Reach reachOf(int curve) const noexcept;
    /// The controls that move the window of a curve, or -1.
    int rangeSourceOf(int curve) const noexcept;
    int offsetSourceOf(int curve) const noexcept;
    /// Its window can be moved at its right edge. Only the first group has a bar.
    bool hasRangeBar(int curve) const noexcept;
    bool hasWindow(int curve) const noexcept { return rangeSourceOf(curve) >= 0 && offsetSourceOf(curve) >= 0; }
    /// The control of the same number: a knob's curve, or a curve's knob. -1 if there is none.
    int morphPartnerOf(int index) const noexcept;
    int findById(int level, int sg) const noexcept;
    int findByHostParam(int hostParam) const noexcept;
    int theme() const noexcept { return themeNumber; }

    /// The switches that must be on before the control does anything, and are off.
    std::vector<int> sleepingMastersOf(int index) const;

    Changes changes;  // taken and cleared by the painter

private:
    struct State {
        bool isActive = true;
        std::optional<KELO_SHAPE_Short> curve;
        int rangeSource = -1, offsetSource = -1;  // of a curve
        int movedWindow = -1;                     // of a source: the curve that it moves
        int morphPartner = -1;
        bool ringFollowsCurve = false;  // the ring shows the engine's value, not the knob's position
        bool isSetByHand = false, isHeld = false;
        float handValue = 0.0f;
        double handUntilMs = 0.0;
        std::optional<report::ElementMoved> newest;  // of the reports that arrived meanwhile
        std::optional<std::string> newestText;
    };
    struct Visibility {
        int selector, element;
        bool isShown;  // while the selector is on; otherwise hidden
    };

    const State* state(int index) const noexcept;
    void apply(const report::ElementMoved& moved);
    void linkElements();
    void updateActivity();
    void releaseHand(int index);

    std::unique_ptr<ElementList> list = std::make_unique<ElementList>();
    std::vector<State> states;
    std::vector<Visibility> visibility;
    int themeNumber = 0;
    int handCount = 0;
};

}  // namespace tovex::face
