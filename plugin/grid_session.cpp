#include "plugin/grid_session.h"

#include "plugin/plugin_processor.h"

namespace tovex {

void GridSession::begin(const SG_ID&, bool) {}
void GridSession::finish(bool, int) {}
void GridSession::choose(int, int) {}
void GridSession::adaptRate() {}
void GridSession::recall(const SG_ID&, const GridRequest&, bool) {}
void GridSession::add(int, int) {}
void GridSession::preview(int, int, bool) {}
void GridSession::back() {}
void GridSession::stepHive(int, int) {}
void GridSession::setCodes(const GridRequest&) {}
int GridSession::takeAddedTile() {
    return -1;
}
bool GridSession::isOn(const SG_ID&) const {
    return false;
}

}  // namespace tovex
