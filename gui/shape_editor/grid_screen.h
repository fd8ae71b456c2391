// Curves that are found by walking a honeycomb instead of drawing.
#pragma once

#include "gui/editor_context.h"

namespace tovex {

class KELO_SG_EDITOR_WAVLOOM_SCREEN : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_WAVLOOM_SCREEN(EditorContext& context);

    void setRecall(std::array<int, 3> codes, int level);  // the shape that RECALL brings back
    void flashRate(int choice);                           // the rate that was adapted to the shape
    void setFade(float level);                            // 0 clear .. 1 black

private:
    EditorContext& context;
};

}  // namespace tovex
