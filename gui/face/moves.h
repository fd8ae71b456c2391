// Movements of the hand as host and engine see them. Each is one gesture and one undo step, however many values it
// passes through; while nothing changes, nobody hears of it.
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

    /// Goes on until `end`. True when the value has changed.
    bool move(int element, float value, Undo undo = withUndo);
    void end(int element);
    void endAll();
    bool set(int element, float value, Undo undo = withUndo);  // the whole movement at once

    bool isOpen() const noexcept { return !open.empty(); }
    /// After a new element list: movements whose control has gone end, the others go on.
    void follow();

    /// Where the control stands for the host; the element's own value without a host parameter.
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
};

}  // namespace tovex::face
