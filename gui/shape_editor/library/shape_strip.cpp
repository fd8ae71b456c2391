/*
 * Keeps a row of tiles in step with the shapes of a generator, and turns what the user did to the
 * tiles into answers for the owner. A new copy of the generator first refreshes the tiles that
 * exist, then `catchUp` adds or removes some at the end, at once or in a later frame. The tiles
 * are owned here while `strip` holds plain pointers to them, so a tile has to leave the strip
 * before it is destroyed.
 */
#include "gui/shape_editor/library/shape_strip.h"

#include "engine/chain/messages/shape_messages.h"

#include <algorithm>

namespace tovex {

// A panel of 1000 x 800 gives a top of 56, and a column 111 wide (744 / 10 * 1.5, cut to a whole
// number) from x = 889 down to the bottom edge.
StripPlace::StripPlace(int panelWidth, int panelHeight) {
    const int top = 7 * panelHeight / 100;
    const int width = static_cast<int>(static_cast<float>(panelHeight - top) / 10.0f * 1.5f);
    strip = { panelWidth - width, top, width, panelHeight - top };
    const float corner = static_cast<float>(top);
    close = juce::Rectangle<float>(0.62f * corner, 0.62f * corner)
                .withCentre({ static_cast<float>(panelWidth) - 0.55f * corner, 0.46f * corner })
                .toNearestInt();
}

// `strip` is declared before `tiles` and so outlives them: it must let go of them while they still
// exist.
ShapeStrip::~ShapeStrip() {
    strip.COMP_CLEAR();
}

void ShapeStrip::setGenerator(const SG* newGenerator) {
    sg = newGenerator;
    for (const auto& each : tiles) each->setGenerator(sg);
    if (sg == nullptr) return;
    if (const SG_ID& id = sg->settings; id != generator) {  // what is being dragged belongs to the other one
        generator = id;
        strip.COMP_CLEAR();
        tiles.clear();
    }
    // After a drop the tiles still carry their old numbers. The new copy has the new order, so
    // place and number agree again, which `shapeChanged` below relies on.
    for (int i = 0; i < count(); ++i) tiles[static_cast<std::size_t>(i)]->index = i;
    for (int i = 0; i < count(); ++i) shapeChanged(i);
    catchUp();
}

bool ShapeStrip::isTyping() const noexcept {
    return std::ranges::any_of(tiles, [](const auto& each) { return each->isTyping(); });
}

void ShapeStrip::add(int index) {
    auto& added = tiles.emplace_back(std::make_unique<StripTile>());
    added->index = index;
    added->setRateDisplay(hasRateDisplay);
    added->setGridFlag(isOnGrid);
    added->setGenerator(sg);
    strip.COMP_ADD(added.get());
}

void ShapeStrip::catchUp() {
    for (const auto& each : tiles) each->setRateDisplay(hasRateDisplay);  // stays on while a speed is typed
    const std::size_t shapes = sg != nullptr ? std::min<std::size_t>(sg->SG_LFO_SHAPE.size(), SG::maxShapes) : 0;
    // Adding or removing a tile now would disturb the drag or the typing, so the difference stays
    // until a later frame finds both finished.
    if (tiles.size() == shapes || sg == nullptr || strip.isInGesture() || isTyping()) return;
    while (tiles.size() > shapes) {
        strip.COMP_REMOVE(tiles.back().get());
        tiles.pop_back();
    }
    // `add` gives a tile its flags and generator but no curve, hence the call of `shapeChanged`
    // for each new one.
    while (tiles.size() < shapes) {
        add(count());
        shapeChanged(count() - 1);
    }
}

void ShapeStrip::shapeChanged(int index) {
    if (sg == nullptr || index < 0 || index >= static_cast<int>(sg->SG_LFO_SHAPE.size())) return;
    // Searches by the tile's own number, not by its place: between a drop and the next copy the
    // two differ.
    for (const auto& each : tiles)
        if (each->index == index) each->Update_Shape_from_engine(sg->SG_LFO_SHAPE[static_cast<std::size_t>(index)]);
}

void ShapeStrip::repaintAll() {
    for (const auto& each : tiles) each->setGenerator(sg);
}

StripTile* ShapeStrip::tile(int index) noexcept {
    return index >= 0 && index < count() ? tiles[static_cast<std::size_t>(index)].get() : nullptr;
}

// Goes on after a hit: with clicks on tiles 2 and 5 the answer is 5.
int ShapeStrip::takeClosed() {
    int last = -1;
    for (int i = 0; i < count(); ++i)
        if (tiles[static_cast<std::size_t>(i)]->takeClosed()) last = i;
    return last;
}

std::vector<std::pair<int, float>> ShapeStrip::takeRates() {
    std::vector<std::pair<int, float>> rates;
    for (int i = 0; i < count(); ++i)
        if (const auto rate = tiles[static_cast<std::size_t>(i)]->takeRate()) rates.emplace_back(i, *rate);
    return rates;
}

// Entry i is the former place of the tile that is now at i: dragging the last of three to the
// front gives { 2, 0, 1 }. The strip's order is emptied on reading, so a drop is reported once.
std::vector<int> ShapeStrip::newOrder() {
    std::vector<int> order = std::exchange(strip.final_order, {});
    if (order.size() != tiles.size() || std::ranges::is_sorted(order)) return {};
    if (sg != nullptr && sg->SG_LFO_SHAPE.size() != tiles.size()) {  // the order doesn't fit the present list
        strip.COMP_CLEAR();
        for (const auto& each : tiles) strip.COMP_ADD(each.get());
        return {};
    }
    // Tiles keep the index that they have in the present copy: the next one has the new order, too.
    std::vector<std::unique_ptr<StripTile>> sorted;
    for (const int from : order) sorted.push_back(std::move(tiles[static_cast<std::size_t>(from)]));
    tiles = std::move(sorted);
    return order;
}

// The tiles have been rearranged already when the command is sent, so the strip doesn't wait for
// the engine. `count` tells how many entries of the order are filled.
void ShapeStrip::postOrder(POST_COMMAND& panel) {
    const std::vector<int> order = newOrder();
    if (order.empty()) return;
    command::ReorderShapes reordered{ .generator = generator, .count = static_cast<int>(order.size()) };
    std::ranges::copy(order, reordered.order.begin());
    panel.post(reordered);
}

void ShapeStrip::flashTile(int index, bool strong) {
    constexpr float blinking = 1.16f, plain = 0.8f;
    if (auto* const flashed = tile(index)) flashed->flash(strong ? blinking : plain);
}

void ShapeStrip::setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape) {
    if (auto* const changed = tile(index); changed != nullptr && shape != nullptr)
        changed->Update_Shape_from_engine(*shape);
}

void ShapeStrip::setRateDisplay(bool on) {
    // Remembered for tiles that `add` makes later, and repeated by `catchUp` in each frame.
    hasRateDisplay = on;
    for (const auto& each : tiles) each->setRateDisplay(on);
}

void ShapeStrip::setGridFlag(bool on) {
    isOnGrid = on;
    strip.setLocked(on);
    for (const auto& each : tiles) each->setGridFlag(on);
}

}  // namespace tovex
