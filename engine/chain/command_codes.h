// The numbers under which commands travel. 502 to 579 go to the editor, 1002 to 1089 to the engine.
#pragma once

namespace tovex {

struct GUI_POST_CODE {
    enum {
        windowProportion = 507,
        elementList = 514,
        elementUpdate = 516,
        valueText = 523,
        presetLoaded = 525,  // switches that hide and show other controls may have moved
        theme = 539,
        morphedShape = 551,
        morphDragEnded = 552,
        morphPosition = 554,
        slotDisplay = 572,
    };
};

}  // namespace tovex
