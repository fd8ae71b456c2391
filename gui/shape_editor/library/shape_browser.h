// The player's curves and the factory's, to be dragged to the strip of the edited generator, or double-clicked.
#pragma once

#include "gui/shape_editor/library/shape_library.h"
#include "gui/shape_editor/library/shape_strip.h"
#include "gui/widgets/selector.h"

namespace tovex {

/// Sends its parent EditorCommand::browserLoaded when it wants to be closed.
class KELO_SG_EDITOR_LOAD : public juce::Component, public POST_COMMAND, public juce::DragAndDropContainer {
public:
    explicit KELO_SG_EDITOR_LOAD(EditorContext& context);
    ~KELO_SG_EDITOR_LOAD() override;

    // --- From the editor's window
    void update_SG_Current(SG* generator);  // a new copy of the generator, perhaps of another one
    void shapeChanged(int index);           // of the copy
    void reset_SG_SHAPE_SELECT();           // its morph position has changed
    void open();                            // with the factory shapes
    void Load_All_Shapes();                 // the old tiles stay until the files have been read
    void frame();                           // once a frame while it is open

    // --- Tiles 0..9 of the edited generator, from the engine
    void flashTile(int index, bool strong);
    void setTile(int index, std::unique_ptr<KELO_SHAPE_Store> shape);

    void setFade(float level);  // 0 clear .. 1 black

    void paint(juce::Graphics& g) override;
    void paintOverChildren(juce::Graphics& g) override;
    void resized() override;
    void visibilityChanged() override;
    void mouseDown(const juce::MouseEvent&) override;
    void handleCommandMessage(int command) override;

private:
    void dragOperationStarted(const juce::DragAndDropTarget::SourceDetails&) override { repaint(); }
    void dragOperationEnded(const juce::DragAndDropTarget::SourceDetails&) override { repaint(); }

    class Tile;
    using Tiles = std::vector<std::unique_ptr<Tile>>;

    /// A tile's commands: one of these times 10000, and its place in the row or on the page.
    enum Deed { pressShape = 1, dropShape, addShape, pressSet, dropSet, openSet };

    Tile& addTile(Tiles& tiles, Deed press);
    void showSets(std::vector<ShapeSet> read);
    void fillPage();
    void rate(const juce::File& firstFile, int stars);
    juce::Rectangle<int> placeOf(int place, int top) const;
    void turnPage(int pages);
    void paintWay(juce::Graphics& g) const;
    void sort();

    Tiles& topRow() noexcept { return pickedSet != juce::File() ? pickedShapes : factoryTiles; }
    void select(const Tile* shape);
    void pick(const ShapeSet& set);
    void setPicked(const juce::File& set);
    void handleTile(int deed, int place);
    void trash(Tile& tile);
    void load(const ShapeSet& set);
    void load(const KELO_SHAPE_Store& shape);
    void append(const KELO_SHAPE_Store& shape);
    void removeClosed();

    EditorContext& context;
    const SG* sg = nullptr;
    ShapeStrip strip;
    ListSelector sortSelector;
    KELO_SG_SELECTOR_ARROW previousPage, nextPage;
    KELO_SG_EDITOR_CLOSE closeButton;

    std::vector<ShapeSet> sets;                        // in the order in which they are shown
    std::optional<std::vector<ShapeSet>> waitingSets;  // read while a tile was being dragged
    juce::File loadedFolder;
    int loads = 0;
    bool isRead = false;
    int sort_mode = SetOrder::newest;  // as stored: any other number leaves the sets sorted by name
    int page = 0, last_page = 0, pageSize = 1;
    juce::File pickedSet;  // its shapes are in the top row

    Tiles factoryTiles, pickedShapes;
    Tiles setTiles;              // of the page that is shown
    std::size_t firstShown = 0;  // the set on its first tile
    bool isListNew = false;
    bool trash_mode = false;
    float fade = 0.0f;
    juce::Rectangle<int> grid;                // all tiles except the strip's
    int factoryHeading = 0, setsHeading = 0;  // top edges
};

}  // namespace tovex
