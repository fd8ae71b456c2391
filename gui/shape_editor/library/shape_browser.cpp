/*
 * Offers factory shapes and the stored sets as tiles, and loads what is chosen into the edited
 * generator. A tile sends its deed and place as one number, which handleCommandMessage splits and
 * handleTile carries out. File work goes through context.files, and a list that has been read
 * enters through showSets. Sorting, paging and picking end in resized, which works out the page,
 * fills it and places the tiles. The generator itself is changed by posted commands, not through
 * the pointer held here, which may be null.
 */
#include "gui/shape_editor/library/shape_browser.h"

#include "engine/chain/messages/drawing_messages.h"
#include "engine/chain/messages/shape_messages.h"
#include "engine/shapes/factory_shapes.h"
#include "engine/shapes/shape_files.h"
#include "gui/window/editor_command.h"
#include "gui/window/look.h"

#include <algorithm>
#include <utility>

namespace tovex {
namespace {

constexpr int columns = 13;
constexpr int frameInset = 4;    // of the tiles: aligns headings with frames
constexpr int deedStep = 10000;  // between the commands of two deeds

// In parts of the height.
constexpr float headingHeight = 0.055f, textHeight = 0.034f, margin = 0.02f;
// Along the heading of the sets, from the left.
constexpr float pageX = 0.17f, pageWidth = 0.16f, sortX = 0.37f, orderX = 0.5f, orderWidth = 0.34f;

bool isDeletingKeyHeld(juce::ModifierKeys keys) {
    // One of these keys is enough, whichever it is. The same test decides on the warning and on
    // the press.
    return keys.isShiftDown() || keys.isCtrlDown() || keys.isAltDown() || keys.isCommandDown();
}

}  // namespace

/// The browser gets presses as commands, and the list may have changed by then. So the tile remembers its press.
class KELO_SG_EDITOR_LOAD::Tile : public LibraryTile {
public:
    explicit Tile(KELO_SG_EDITOR_LOAD& owner) : browser(owner) {}

    void mouseDown(const juce::MouseEvent& press) override {
        // Kept by file, because the tile may have been given another set before the command
        // arrives.
        pressedSet = set() != nullptr ? set()->firstFile : juce::File();
        isToBeTrashed = browser.trash_mode && isDeletingKeyHeld(press.mods);  // only with the warning on screen
        isFirstClick = press.getNumberOfClicks() == 1;
        // Must come before the base class handles the press, which may call onRating and fill it
        // again.
        pressedStars.reset();
        LibraryTile::mouseDown(press);
    }
    void mouseUp(const juce::MouseEvent& release) override {
        // Stars are set by a tile that has a set, so the set exists here. A release after dragging
        // leaves the rating alone.
        if (pressedStars && !release.mouseWasDraggedSinceMouseDown()) browser.rate(set()->firstFile, *pressedStars);
        LibraryTile::mouseUp(release);
    }
    void mouseDrag(const juce::MouseEvent& drag) override {
        constexpr int slipPixels = 4;
        // A press that deletes can't become a drag, and a few pixels of slip still count as a
        // click.
        if (isToBeTrashed || browser.isDragAndDropActive() || drag.getDistanceFromDragStart() < slipPixels) return;
        constexpr float sharpness = 2.0f;  // for fine displays
        // Drawn at double size; the scaled image below brings it back to the size of the tile.
        juce::Image inHand = createComponentSnapshot(getLocalBounds(), true, sharpness);
        inHand.multiplyAllAlphas(0.85f);
        // Keeps the grabbed spot under the pointer: a press at (30, 12) puts the corner of the
        // image at (-30, -12) from it.
        const juce::Point<int> held = -drag.getMouseDownPosition();
        browser.startDragging("ZARN CURVE", this, juce::ScaledImage(inHand, sharpness), false, &held, &drag.source);
    }

    juce::File pressedSet;
    bool isToBeTrashed = false, isFirstClick = true;
    std::optional<int> pressedStars;  // they count on release, since a set can also be dragged by its stars

private:
    KELO_SG_EDITOR_LOAD& browser;
};

KELO_SG_EDITOR_LOAD::KELO_SG_EDITOR_LOAD(EditorContext& window)
    : context(window), sortSelector(window.prompts, EditorCommand::browserSort) {
    setOpaque(true);
    // The position in this list is used directly as sort_mode, so the names must keep the order of
    // its values.
    for (const char* const order : { "NEWEST", "OLDEST", "FAVORITE", "LESS SHAPES", "MORE SHAPES" })
        sortSelector.add_selection(order);
    sortSelector.selected = sort_mode;
    nextPage.isNext = true;
    strip.strip.onReorder = [this] { strip.postOrder(*this); };
    addAndMakeVisible(closeButton);
    addAndMakeVisible(strip.strip);
    // Added hidden: resized decides when there is something to sort or a page to turn to.
    for (juce::Component* child :
         { static_cast<juce::Component*>(&sortSelector), static_cast<juce::Component*>(&previousPage),
           static_cast<juce::Component*>(&nextPage) })
        addChildComponent(child);
    for (int i = 0; i < FactoryShape::count; ++i) {
        KELO_SHAPE_Store shape;
        _fill_factory_shape(&shape, i, false, false);
        // The factory tiles are made once and kept; later their row is just shown or hidden.
        addTile(factoryTiles, pressShape).Update_Shape_from_engine(shape);
    }
    // Nothing is sorted when the stored order arrives. It takes effect with the next call of sort.
    context.files.run(*this, storedSetOrder, [this](int stored) {
        sort_mode = stored;
        sortSelector.selected = std::clamp(stored, 0, SetOrder::count - 1);
    });
}

KELO_SG_EDITOR_LOAD::~KELO_SG_EDITOR_LOAD() = default;

KELO_SG_EDITOR_LOAD::Tile& KELO_SG_EDITOR_LOAD::addTile(Tiles& tiles, Deed press) {
    const int place = static_cast<int>(tiles.size());
    // The list holds pointers, so this reference stays valid when more tiles are added.
    auto& tile = *tiles.emplace_back(std::make_unique<Tile>(*this));
    tile.index = place;
    // Deed and place share one number: deed 2 at place 7 is 20007, and dividing by the step gives
    // both back. Places must therefore stay below 10000. Dropping and double-clicking are the two
    // deeds that follow the press.
    tile.pressId = press * deedStep + place;
    tile.dropId = (press + 1) * deedStep + place;
    tile.doubleClickId = (press + 2) * deedStep + place;
    tile.setGenerator(sg);
    tile.setTrashHint(trash_mode);
    // The tile stays hidden and without bounds until the next resized.
    addChildComponent(tile);
    return tile;
}

// --- The edited generator

void KELO_SG_EDITOR_LOAD::update_SG_Current(SG* generator) {
    sg = generator;
    // The strip gets the new pointer by the same path as when the browser is shown or hidden.
    visibilityChanged();
    for (Tiles* const tiles : { &factoryTiles, &pickedShapes, &setTiles })
        for (const auto& tile : *tiles) tile->setGenerator(generator);
    // A new copy arrives after ordinary edits too. The files are read again just when the kind of
    // curves, and so the folder, has changed.
    if (isVisible() && generator != nullptr && shapeFolder(generator->settings.SG_MODE) != loadedFolder)
        Load_All_Shapes();
}

/// While it is closed, every stroke brings a new copy, and the strip can't be seen.
void KELO_SG_EDITOR_LOAD::visibilityChanged() {
    strip.setGenerator(isVisible() ? sg : nullptr);
}

void KELO_SG_EDITOR_LOAD::shapeChanged(int index) {
    strip.shapeChanged(index);
}
void KELO_SG_EDITOR_LOAD::reset_SG_SHAPE_SELECT() {
    strip.repaintAll();
}
void KELO_SG_EDITOR_LOAD::flashTile(int index, bool strong) {
    strip.flashTile(index, strong);
}
void KELO_SG_EDITOR_LOAD::setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape) {
    strip.setTile(index, std::move(shape));
}

// --- The library

void KELO_SG_EDITOR_LOAD::open() {
    setPicked({});
    // Reads the folder even if it is the same as before, so sets saved in the meantime appear.
    Load_All_Shapes();
}

void KELO_SG_EDITOR_LOAD::Load_All_Shapes() {
    if (sg == nullptr) return;
    const juce::File folder = shapeFolder(sg->settings.SG_MODE);
    if (std::exchange(loadedFolder, folder) != folder) {  // another kind of curves
        // Keeps the note about saved curves from appearing while the new folder is still being
        // read.
        isRead = false;
        setPicked({});
        showSets({});
    }
    context.files.run(
        *this,
        [folder, &files = context.files] { return readShapeSets(folder, [&files] { return files.isClosing(); }); },
        [this, load = ++loads](std::vector<ShapeSet> read) {
            // When a second read starts before the first has finished, loads is 2 and the result
            // numbered 1 is dropped, whichever arrives last.
            if (load != loads) return;
            isRead = true;
            showSets(std::move(read));
        });
}

void KELO_SG_EDITOR_LOAD::showSets(std::vector<ShapeSet> read) {
    if (isDragAndDropActive()) {  // the tile being dragged must not change
        // frame hands the list over once the drag has ended. A later list replaces one that is
        // still waiting.
        waitingSets = std::move(read);
        return;
    }
    waitingSets.reset();
    sets = std::move(read);
    sort();
    // The sets were replaced, so the picked one is looked up again by its file. If it is gone, the
    // factory shapes return.
    const auto picked = std::ranges::find(sets, pickedSet, &ShapeSet::firstFile);
    if (picked == sets.end())
        setPicked({});
    else
        pick(*picked);
}

void KELO_SG_EDITOR_LOAD::sort() {
    sortShapeSets(sets, sort_mode);
    // Tells fillPage that the same places may now hold other sets.
    isListNew = true;
    resized();
    repaint();
}

void KELO_SG_EDITOR_LOAD::turnPage(int pages) {
    // Turning back from the first page or on from the last one is clamped to the same page and
    // ends here.
    if (const int wanted = std::clamp(page + pages, 0, last_page); std::exchange(page, wanted) == wanted) return;
    resized();
    repaint();
}

void KELO_SG_EDITOR_LOAD::fillPage() {
    // resized has limited the page before, so first never exceeds the number of sets and the
    // subtraction can't wrap. With 60 sets and 26 to a page, page 2 begins at 52 and shows 8.
    const std::size_t first = static_cast<std::size_t>(page) * static_cast<std::size_t>(pageSize);
    const std::size_t shown = std::min(sets.size() - first, static_cast<std::size_t>(pageSize));
    // Tiles that already show the right sets stay as they are: one may be in the middle of its preview.
    if (!std::exchange(isListNew, false) && std::exchange(firstShown, first) == first && setTiles.size() == shown)
        return;
    if (setTiles.size() > shown) setTiles.resize(shown);
    while (setTiles.size() < shown) {
        Tile& tile = addTile(setTiles, pressSet);
        // The stars are just noted here; mouseUp passes them on. The tile may be captured by
        // reference because the callback belongs to it.
        tile.onRating = [&tile](int stars) { tile.pressedStars = stars; };
    }
    for (std::size_t i = 0; i < shown; ++i) {
        const ShapeSet& set = sets[first + i];
        setTiles[i]->setSet(set);
        setTiles[i]->setSelected(set.firstFile == pickedSet);
    }
}

void KELO_SG_EDITOR_LOAD::rate(const juce::File& rated, int stars) {
    context.files.run(
        *this, [rated, stars] { return storeRating(rated, stars); },
        [this, rated](int stored) {
            const auto set = std::ranges::find(sets, rated, &ShapeSet::firstFile);
            if (set != sets.end()) set->rating = stored;
            for (const auto& tile : setTiles)
                if (tile->set()->firstFile == rated) tile->setRating(stored);
        });
}

// --- Layout

juce::Rectangle<int> KELO_SG_EDITOR_LOAD::placeOf(int place, int top) const {
    // In whole pixels, so that columns and rows stay evenly spaced. A grid of 1300 has tiles of
    // 100 by 66 in rows 69 apart, and place 15 is column 2 of row 1.
    const int width = grid.getWidth() / columns, height = width * 2 / 3, rowStep = width * 207 / 300;
    return { grid.getX() + place % columns * width, top + place / columns * rowStep, width, height };
}

void KELO_SG_EDITOR_LOAD::resized() {
    const int width = getWidth(), height = getHeight();
    // The sizes below are parts of the height, and there is nothing to lay out before the first
    // real size.
    if (width < 1 || height < 1) return;
    const auto at = [&](float part) { return juce::roundToInt(part * static_cast<float>(height)); };

    const StripPlace place(width, at(0.96f));  // the tool panel's height
    closeButton.setBounds(place.close);
    strip.strip.setBounds(place.strip);
    constexpr int narrowest = 5;  // a row needs some height, or a page would never be full
    // With tiles 5 wide the rows are still 3 apart, so the loop that counts the rows of a page
    // comes to an end.
    const int tileWidth = std::max(narrowest, (place.strip.getX() - at(margin + 0.06f)) / columns);
    // Moved left by the inset, so that the visible frames, not the tiles, line up with the
    // headings.
    grid.setBounds(at(margin) - frameInset, 0, columns * tileWidth, height);
    factoryHeading = at(0.01f);
    const int factoryTop = factoryHeading + at(headingHeight);
    setsHeading = placeOf(0, factoryTop).getBottom() + at(0.025f);
    const int setsTop = setsHeading + at(headingHeight);
    // One row is taken even if it doesn't fit, so the page size is never 0. A further row is added
    // while its first tile ends above the lower margin.
    pageSize = columns;
    while (placeOf(pageSize, setsTop).getBottom() <= height - at(0.01f)) pageSize += columns;
    // 60 sets with 26 to a page give 59 / 26, so the last page is 2. Without sets, -1 divided by
    // the page size truncates to 0.
    last_page = (static_cast<int>(sets.size()) - 1) / pageSize;
    if (page > last_page) page = 0;
    // After the page is known and before the tiles are placed, because it may add or remove some.
    fillPage();

    const int orderHeight = at(0.045f), arrow = at(0.035f);
    const auto middle = [&](int size) { return setsHeading + (at(headingHeight) - size) / 2; };
    previousPage.setBounds(at(margin + pageX), middle(arrow), arrow, arrow);
    nextPage.setBounds(at(margin + pageX + pageWidth) - arrow, middle(arrow), arrow, arrow);
    sortSelector.setBounds(at(margin + orderX), middle(orderHeight), at(orderWidth), orderHeight);
    sortSelector.setVisible(!sets.empty());
    previousPage.setVisible(page > 0);
    nextPage.setVisible(page < last_page);

    // The factory shapes and those of the picked set share the upper place, and topRow tells which
    // of them is visible.
    for (const auto& [tiles, top] :
         { std::pair(&factoryTiles, factoryTop), { &pickedShapes, factoryTop }, { &setTiles, setsTop } })
        for (int i = 0; const auto& tile : *tiles) {
            tile->setBounds(placeOf(i++, top));
            tile->setVisible(tiles == &setTiles || tiles == &topRow());
        }
}

// --- Picking

void KELO_SG_EDITOR_LOAD::select(const Tile* shape) {
    // No tile matches nullptr, so that clears the selection.
    for (Tiles* const tiles : { &factoryTiles, &pickedShapes })
        for (const auto& tile : *tiles) tile->setSelected(tile.get() == shape);
}

void KELO_SG_EDITOR_LOAD::pick(const ShapeSet& set) {
    // Tiles are reused when another set is picked: surplus ones are removed, missing ones added
    // and the rest get new shapes. setPicked comes last, since its layout places the new tiles.
    if (pickedShapes.size() > set.shapes.size()) pickedShapes.resize(set.shapes.size());
    while (pickedShapes.size() < set.shapes.size()) addTile(pickedShapes, pressShape);
    for (std::size_t i = 0; i < set.shapes.size(); ++i) pickedShapes[i]->Update_Shape_from_engine(set.shapes[i]);
    setPicked(set.firstFile);
}

void KELO_SG_EDITOR_LOAD::setPicked(const juce::File& set) {
    pickedSet = set;
    // A mark on a shape belongs to the row shown before.
    select(nullptr);
    for (const auto& tile : setTiles) tile->setSelected(tile->set()->firstFile == pickedSet);
    resized();
    repaint();
}

void KELO_SG_EDITOR_LOAD::mouseDown(const juce::MouseEvent&) {
    // Clicks on the bare ground arrive here; an empty file means that no set is picked.
    setPicked({});
}

// --- Commands

void KELO_SG_EDITOR_LOAD::handleCommandMessage(int command) {
    using C = EditorCommand;
    if (command >= C::firstBrowserTile && command <= C::lastBrowserTile)
        return handleTile(command / deedStep, command % deedStep);
    switch (command) {
        case C::close:
            return tellParent(*this, C::browserLoaded);
        case C::browserSort:
            // Choosing the order already in use neither writes it nor rebuilds the page.
            if (std::exchange(sort_mode, sortSelector.selected) == sort_mode) return;
            context.files.run([order = sort_mode] { storeSetOrder(order); });
            return sort();
        case C::previous:
        case C::next:
            return turnPage(command == C::next ? 1 : -1);
        case C::deleteTile:
            return removeClosed();
        case C::tilePicked:
            // The strip's tile must still exist when the command arrives, or there is no shape to
            // select.
            if (const int picked = strip.strip.clicked_index; sg != nullptr && strip.tile(picked) != nullptr)
                post(command::SelectShape{ sg->settings, picked });
            return;
        default:
            return;
    }
}

void KELO_SG_EDITOR_LOAD::handleTile(int deed, int place) {
    Tiles& tiles = deed < pressSet ? topRow() : setTiles;
    // The list may have become shorter between the press and this command.
    if (static_cast<std::size_t>(place) >= tiles.size()) return;
    Tile& tile = *tiles[static_cast<std::size_t>(place)];
    if (deed < pressSet) select(&tile);
    switch (deed) {
        case pressShape:
            // Marking the tile was all that a press on a shape asks for.
            return;
        case dropShape:
            return load(tile.shape());
        case addShape:
            return append(tile.shape());
        default:
            break;
    }
    // A double-click must not delete two sets, nor load the one that has moved up under the pointer.
    if (tile.isToBeTrashed) return deed == pressSet && tile.isFirstClick ? trash(tile) : void();
    // From here on it is a set: a press shows its shapes in the upper row, dropping or opening
    // also loads it, and opening closes the browser as well.
    pick(*tile.set());
    if (deed != pressSet) load(*tile.set());
    if (deed == openSet) tellParent(*this, EditorCommand::browserLoaded);
}

void KELO_SG_EDITOR_LOAD::trash(Tile& tile) {
    tile.setSelected(true);
    context.files.run(
        *this, [file = tile.pressedSet] { return trashShapeSet(file); },
        [this, file = tile.pressedSet](bool isGone) {
            for (const auto& kept : setTiles)
                if (!isGone && kept->set()->firstFile == file) kept->refuse();
            // Also after a failure, so that the list matches what the folder holds.
            Load_All_Shapes();
        });
}

void KELO_SG_EDITOR_LOAD::load(const ShapeSet& set) {
    if (sg == nullptr) return;
    // This generator merely carries the shapes. The settings in the command say which one receives
    // them, and the payload takes ownership.
    auto source = std::make_unique<SG>();
    source->SG_LFO_SHAPE = set.shapes;
    post({ command::ReplaceShapes{ sg->settings }, CommandPayload(std::move(source)) });
}

void KELO_SG_EDITOR_LOAD::load(const KELO_SHAPE_Store& shape) {
    // The one under the pointer: in the copy it may not be the current one yet.
    if (sg == nullptr || strip.tile(strip.strip.clicked_index) == nullptr) return;
    post({ command::LoadShape{ .generator = sg->settings, .shape = strip.strip.clicked_index },
           CommandPayload(std::make_unique<KELO_SHAPE_Store>(shape)) });
}

void KELO_SG_EDITOR_LOAD::append(const KELO_SHAPE_Store& shape) {
    if (sg == nullptr) return;
    // With the maximum reached nothing is posted, and the tiles of the strip refuse instead.
    if (sg->SG_LFO_SHAPE.size() < SG::maxShapes)
        return post(
            { command::AppendShape{ sg->settings }, CommandPayload(std::make_unique<KELO_SHAPE_Store>(shape)) });
    for (int i = 0; i < strip.count(); ++i) strip.tile(i)->refuse();
}

void KELO_SG_EDITOR_LOAD::removeClosed() {
    const int closed = strip.takeClosed();
    // A negative index means that no tile was closed. With fewer than two shapes in the strip
    // nothing is deleted.
    if (sg != nullptr && closed >= 0 && strip.count() >= 2)
        post(command::DeleteShape{ .generator = sg->settings, .shape = closed, .storesUndo = true });
}

// --- Time and light

void KELO_SG_EDITOR_LOAD::frame() {
    strip.catchUp();
    // showSets takes its list by value, so it may clear waitingSets while working with what was
    // moved out.
    if (waitingSets && !isDragAndDropActive()) showSets(std::move(*waitingSets));
    const bool isHeld = isDeletingKeyHeld(context.keys);
    // Goes on just when the keys have changed. Then the tiles get their hint, and the repaint
    // exchanges the line beside the heading.
    if (std::exchange(trash_mode, isHeld) == isHeld) return;
    for (const auto& tile : setTiles) tile->setTrashHint(isHeld);
    repaint();
}

void KELO_SG_EDITOR_LOAD::setFade(float level) {
    if (std::exchange(fade, level) != level) repaint();
}

void KELO_SG_EDITOR_LOAD::paint(juce::Graphics& g) {
    g.fillAll(panelColour::ground);
    if (getLocalBounds().isEmpty()) return;
    const float height = static_cast<float>(getHeight());
    // Positions and widths are parts of the height, and the margin is added here. At a height of
    // 600, x = 0.17 begins at 114 pixels.
    const auto write = [&](const juce::String& text, float x, int y, float width, FontRole role, float strength,
                           juce::Justification side = juce::Justification::centredLeft) {
        g.setColour(panelColour::text.withAlpha(strength));
        g.setFont(editorFont(role, textHeight * height));
        g.drawText(
            text, juce::Rectangle((margin + x) * height, static_cast<float>(y), width * height, headingHeight * height),
            side);
    };
    write("Factory / Individual Shapes", 0.0f, factoryHeading, 1.0f, FontRole::caption, 1.0f);
    write("Morphings", 0.0f, setsHeading, pageX, FontRole::caption, 1.0f);
    if (!sets.empty()) {
        write(juce::String(page + 1) + "/" + juce::String(last_page + 1), pageX, setsHeading, pageWidth, FontRole::text,
              0.88f, juce::Justification::centred);
        write("Sort by", sortX, setsHeading, orderX - sortX, FontRole::text, 0.7f);
    } else if (isRead) {
        g.setColour(panelColour::text.withAlpha(0.4f));
        g.setFont(editorFont(FontRole::text, 1.2f * textHeight * height));
        g.drawText("Curves that you save appear here", grid.withTop(setsHeading), juce::Justification::centred);
    }
    // The grid's right edge in the units of write, less the margin that it adds. A text of width 1
    // that starts at right - 1 thus ends at that edge.
    const float right = static_cast<float>(grid.getRight() - frameInset) / height - margin;
    if (pickedSet != juce::File())
        write("Click beside the tiles for the factory shapes", right - 1.0f, factoryHeading, 1.0f, FontRole::text, 0.7f,
              juce::Justification::centredRight);
    if (trash_mode) {
        g.setColour(juce::Colour(0xffff8b8b));
        g.drawText("Click to move to trash",
                   grid.withY(setsHeading).withHeight(juce::roundToInt(headingHeight * height)),
                   juce::Justification::centredRight);
    } else {
        write("Double click to load, or drag here", right - 1.0f, setsHeading, 1.0f, FontRole::text, 0.7f,
              juce::Justification::centredRight);
    }
    paintWay(g);
}

/// Arrows from the tiles to the strip.
void KELO_SG_EDITOR_LOAD::paintWay(juce::Graphics& g) const {
    const juce::Rectangle<int> target = strip.strip.getBounds();
    const auto middle = 0.5f * static_cast<float>(grid.getRight() + target.getX());
    const float size = 0.012f * static_cast<float>(getHeight());
    juce::Path arrows;
    for (int i = 0; i < SG::maxShapes; ++i) {
        // One arrow beside each possible shape, at steps of two thirds of the strip's width. A
        // strip 150 wide has them at 50, 150, 250 and so on from its top.
        const float y = static_cast<float>(target.getY()) +
                        (static_cast<float>(i) + 0.5f) * static_cast<float>(target.getWidth()) / 1.5f;
        arrows.startNewSubPath(middle - 0.5f * size, y - size);
        arrows.lineTo(middle + 0.5f * size, y);
        arrows.lineTo(middle - 0.5f * size, y + size);
    }
    // Brighter during a drag, when the way to the strip matters.
    g.setColour(juce::Colours::white.withAlpha(isDragAndDropActive() ? 0.8f : 0.2f));
    g.strokePath(arrows, juce::PathStrokeType(std::max(1.2f, 0.25f * size)));
}

void KELO_SG_EDITOR_LOAD::paintOverChildren(juce::Graphics& g) {
    // Drawn after the children, so the tiles and the strip darken together with the ground.
    if (fade > 0.0f) g.fillAll(juce::Colours::black.withAlpha(fade));
}

}  // namespace tovex
