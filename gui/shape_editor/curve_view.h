// Where a curve is drawn by hand.
#pragma once

#include "gui/editor_context.h"

namespace tovex {

class KELO_SG_EDITOR_CURVE_GL : public juce::Component, public POST_COMMAND {
public:
    explicit KELO_SG_EDITOR_CURVE_GL(EditorContext& context);

    void setFade(float level);  // 0 clear .. 1 black

private:
    EditorContext& context;
};

}  // namespace tovex
