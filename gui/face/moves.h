// The player's movements as host and engine see them. Each is one gesture, however many values it passes through, and
// all that belong to one action are one step to undo. Nothing is sent while nothing changes.
#pragma once

#include "engine/chain/host_param_list.h"
#include "gui/face/model.h"

#include <functional>

namespace tovex::face {

double nowMs();  // the clock of all movements here

class Moves {
public:
    enum Undo { withUndo, withoutUndo };
    using Post = std::function<void(COMMAND_POST)>;

    Moves(Model& model, const HostParamList& controls, Post post);
    ~Moves() { endAll(); }

    /// All that moves from here on, until the next action begins, is one step to undo.
    void beginAction() noexcept { hasStep = false; }
    /// Continues until `end`. True when the value has changed.
    bool move(int element, float value, Undo undo = withUndo);
    void end(int element);
    void endAll();
    bool set(int element, float value, Undo undo = withUndo);  // the whole movement at once

    bool isOpen() const noexcept { return !open.empty(); }
    /// After a new element list: ends the movements whose control no longer exists, and continues the others.
    void follow();
    /// Another preset sounds: UNDO of what is still held would bring back a position of the old one.
    void forgetStarts() noexcept;

    /// The control's position as the host knows it, or the element's own value if it has no host parameter.
    float positionOf(int element) const noexcept;
    int stepsOf(int element) const noexcept;

private:
    struct Move {
        int hostParam;
        float before, value;
        Undo undo;
    };
    KELO_HOST_PARAM* controlOf(int element) const noexcept;
    void close(const Move& move);
    void show(int element, float value);

    Model& model;
    const HostParamList& controls;
    Post post;
    std::vector<Move> open;
    bool hasStep = false;  // the present action has moved something already
};

}  // namespace tovex::face
