#include "gui/main_panel.h"

namespace tovex {

KELO_GUI_MAIN::KELO_GUI_MAIN(EditorContext& window) : view(window), presetPanel(window), context(window) {}

void KELO_GUI_MAIN::COMMAND_execute_GUI_POST(std::vector<CommandRecord>&) {}

}  // namespace tovex
