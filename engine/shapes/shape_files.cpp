#include "engine/shapes/shape_files.h"

#include "engine/dsp/toolbox/files.h"
#include "engine/dsp/toolbox/found_files.h"
#include "engine/dsp/toolbox/numeric.h"
#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/grid_codes.h"
#include "engine/shapes/sg.h"

#include <cmath>
#include <string_view>
#include <utility>

namespace tovex {
namespace {

using Segment = KELO_SHAPE_SEGMENT_Store;

constexpr const char* gridKeys[] = { "eS0",  "eS1",  "eS2",  "eS3",  "eS4",  "eS5",  "eS6",  "eS7",
                                     "eS8",  "eS9",  "eS10", "eS11", "eS12", "eS13", "eS14", "eS15",
                                     "eS16", "eS17", "eS18", "eS19", "eS20", "eS21" };
// What the grid editor shows while it works and whether the shape is still its own are matters of the running editor.
constexpr int storedGridKeys[] = { 0, 1, 2, 3, 4, 19, 21 };

float coordinate(const juce::XmlElement& element, const char* name, double missing, double unit) {
    return clamp01(static_cast<float>(finiteAttribute(element, name, missing) * unit));
}

Segment readSegment(const juce::XmlElement& element) {
    constexpr double xUnit = 1.0 / 64.0, yUnit = 0.00001;
    return { coordinate(element, "a", 0.0, xUnit),     coordinate(element, "b", 0.0, yUnit),
             coordinate(element, "c", 50000.0, yUnit), coordinate(element, "d", 50000.0, yUnit),
             coordinate(element, "e", 64.0, xUnit),    coordinate(element, "f", 100000.0, yUnit) };
}

/// The k of a tag "S" + k, else -1.
int segmentIndex(const juce::String& tag) {
    const int index = leadingInteger(tag.substring(1));
    return tag.equalsIgnoreCase("S" + juce::String(index)) ? index : -1;
}

}  // namespace

void writeShape(juce::XmlElement& parent, const KELO_SHAPE_Store& shape, const juce::String& tag) {
    auto* element = parent.createNewChildElement(tag);
    element->setAttribute("nos", static_cast<int>(shape.segments.size()));
    element->setAttribute("ST", static_cast<double>(shape.start));
    element->setAttribute("SP", static_cast<double>(shape.speed));
    element->setAttribute("LI", shape.linked ? 1 : 0);
    for (std::size_t i = 0; i < shape.eS.size(); ++i) element->setAttribute(gridKeys[i], shape.eS[i]);

    const auto inUnits = [](float y) { return static_cast<double>(std::floor(y * 100000.0f)); };
    int index = 0;
    for (const Segment& segment : shape.segments) {
        auto* child = element->createNewChildElement("S" + juce::String(index++));
        child->setAttribute("a", static_cast<double>(segment.x1 * 64.0f));
        child->setAttribute("b", inUnits(segment.y1));
        if (segment.cx != 0.5f) child->setAttribute("c", inUnits(segment.cx));
        if (segment.cy != 0.5f) child->setAttribute("d", inUnits(segment.cy));
        child->setAttribute("e", static_cast<double>(segment.x2 * 64.0f));
        child->setAttribute("f", inUnits(segment.y2));
    }
}

std::unique_ptr<KELO_SHAPE_Store> readShape(const juce::XmlElement* element) {
    if (element == nullptr) return nullptr;
    const int count = std::max(0, leadingInteger(element->getStringAttribute("nos", "1")));
    if (count > std::min(maxShapeSegments, element->getNumChildElements())) return nullptr;

    auto shape = std::make_unique<KELO_SHAPE_Store>();
    shape->start = std::clamp(static_cast<float>(finiteAttribute(*element, "ST", 0.0)), -1.0f, 1.0f);
    shape->speed = std::clamp(static_cast<float>(finiteAttribute(*element, "SP", 1.0)), 0.0f, 1000.0f);
    shape->linked = element->getBoolAttribute("LI");
    if (element->hasAttribute(gridKeys[0]))
        for (const int i : storedGridKeys) shape->eS[i] = leadingInteger(element->getStringAttribute(gridKeys[i]));
    for (int i = grid::firstCode; i < grid::firstCode + 3; ++i) shape->eS[i] = grid::normalised(shape->eS[i]);
    for (const auto& [field, highest] : { std::pair{ grid::halvings, grid::maxHalvings },
                                          { grid::variant, grid::variantCount },
                                          { grid::currentLevel, grid::levelCount - 1 } })
        shape->eS[field] = std::clamp(shape->eS[field], 0, highest);

    shape->segments.resize(static_cast<std::size_t>(count));
    std::vector<bool> isRead(static_cast<std::size_t>(count));
    int missing = count;
    for (const auto* child : element->getChildIterator()) {
        const int index = segmentIndex(child->getTagName());
        if (index < 0 || index >= count || isRead[index]) continue;
        shape->segments[index] = readSegment(*child);
        isRead[index] = true;
        --missing;
    }
    return missing == 0 ? std::move(shape) : nullptr;
}

bool saveShape(const juce::File& file, const KELO_SHAPE_Store& shape) {
    juce::XmlElement document("OneShape");
    if (!shape.segments.empty()) writeShape(document, shape, "Shape");
    return replaceFile(file, xmlToBinary(document));
}

std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Path(const juce::File& file) {
    constexpr juce::int64 maxBytes = 4 << 20;
    juce::MemoryBlock block;
    if (!readFile(file, block, maxBytes)) return nullptr;
    const auto document = xmlFromBinary(block.getData(), block.getSize());
    return document != nullptr && document->hasTagName("OneShape") ? readShape(document->getFirstChildElement())
                                                                   : nullptr;
}

juce::File shapeClipboard() {
    return Paths::get(Folder::shapes).getChildFile("Clipboard.xml");
}

std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Clipboard() {
    return Load_Current_Shape_from_Path(shapeClipboard());
}

juce::File shapeFolder(int mode) {
    return Paths::get(mode == SgMode::seq   ? Folder::shapesSeq
                      : mode == SgMode::env ? Folder::shapesEnv
                                            : Folder::shapesLfo);
}

juce::File newShapeSet(int mode) {
    const juce::File folder = shapeFolder(mode);
    const juce::String name = "Curve " + juce::Time::getCurrentTime().toString(true, true).replaceCharacter(':', '_');
    juce::String freeName = name;
    for (int number = 2; folder.getChildFile(freeName + "_0.xml").exists(); ++number)
        freeName = name + " (" + juce::String(number) + ")";
    return folder.getChildFile(freeName);
}

}  // namespace tovex
