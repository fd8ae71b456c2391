/*
 * Keeps one tile for each shape of the generator. catchUp adds or drops tiles at the end until the
 * counts agree, and shapeChanged then hands a tile its shape; setGenerator does both for the whole
 * column. `tiles` owns the tiles while `strip` only points to them.
 */
#include "gui/shape_editor/shape_strip.h"

namespace tovex {

ShapeStrip::ShapeStrip(EditorContext& window) : context(window) {}
ShapeStrip::~ShapeStrip() {
    // Empties the strip while the tiles still exist, whichever member is destroyed first.
    strip.COMP_CLEAR();
}

void ShapeStrip::setGenerator(const SG* generator) {
    sg = generator;
    catchUp();
    for (int i = 0; i < count(); ++i) shapeChanged(i);
}
void ShapeStrip::catchUp() {
    if (sg == nullptr) return;
    while (tiles.size() < sg->SG_LFO_SHAPE.size()) {
        tiles.push_back(
            std::make_unique<KELO_SHAPE_PREVIEW_CONTAINER>(context, KELO_SHAPE_PREVIEW_CONTAINER::Place::strip));
        tiles.back()->index = count() - 1;
        strip.COMP_ADD(tiles.back().get());
    }
    while (tiles.size() > sg->SG_LFO_SHAPE.size()) {
        // Must come before pop_back, which deletes the tile.
        strip.COMP_REMOVE(tiles.back().get());
        tiles.pop_back();
    }
}
void ShapeStrip::shapeChanged(int index) {
    // The index is checked against the tiles, not the shapes, so after shapes were removed catchUp
    // has to run first.
    if (auto* const changed = tile(index); changed != nullptr && sg != nullptr) {
        changed->setGenerator(sg);
        changed->Update_Shape_from_engine(sg->SG_LFO_SHAPE[static_cast<std::size_t>(index)]);
    }
}
void ShapeStrip::repaintAll() {}
KELO_SHAPE_PREVIEW_CONTAINER* ShapeStrip::tile(int index) noexcept {
    return index >= 0 && index < count() ? tiles[static_cast<std::size_t>(index)].get() : nullptr;
}
int ShapeStrip::takeClosed() {
    return -1;
}
std::vector<std::pair<int, float>> ShapeStrip::takeRates() {
    return {};
}
std::vector<int> ShapeStrip::newOrder() const {
    return strip.final_order;
}
void ShapeStrip::flashTile(int, bool) {}
void ShapeStrip::clearTiles() {}
void ShapeStrip::setTile(int, std::unique_ptr<KELO_SHAPE_Store>) {}
void ShapeStrip::setRateDisplay(bool) {}
void ShapeStrip::setGridFlag(bool) {}

}  // namespace tovex
