/*
 * Turns shapes into XML and back, and keeps single shapes as files. writeShape() stores a shape as
 * one element with the numbered children "S0", "S1" and so on; readShape() checks such an element
 * and rebuilds the shape, or gives null. saveShape() and Load_Current_Shape_from_Path() wrap the
 * same element in a "OneShape" document, and the clipboard is such a file at a fixed path. In the
 * XML, x counts in 64ths and y, cx and cy in 100000ths, so writer and reader must change their
 * units together.
 */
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

/// The numbers "eS0" to "eS21" of a file.
std::array<int, 22> numbersOf(const GridMarks& marks) {
    // The initialiser fills places 0 to 4 and sets the rest to 0. Places 5 to 13 stay 0, so that
    // the later numbers keep their keys.
    std::array<int, 22> numbers{ marks.codes[0], marks.codes[1], marks.codes[2], marks.unused, marks.halvings };
    numbers[14] = marks.tempo;
    numbers[15] = marks.rateStep;
    numbers[16] = marks.previewedPattern;
    numbers[17] = marks.transition;
    numbers[18] = marks.transitionPattern;
    numbers[19] = marks.variant;
    numbers[20] = marks.isWorkedOn ? 1 : 0;
    numbers[21] = marks.level;
    return numbers;
}

juce::String gridKey(int number) {
    return "eS" + juce::String(number);
}

/// What the grid editor shows while it works, and whether it still works on the shape, is never taken from a file.
GridMarks readMarks(const juce::XmlElement& element) {
    const auto number = [&](int key) { return leadingInteger(element.getStringAttribute(gridKey(key))); };
    GridMarks marks;
    // Without "eS0" the element holds no marks, and the defaults are kept instead of zeros from
    // the missing numbers.
    if (!element.hasAttribute(gridKey(0))) return marks;
    for (int i = 0; i < 3; ++i) marks.codes[static_cast<std::size_t>(i)] = grid::normalised(number(i));
    marks.unused = number(3);
    // The file may hold any integer, so the numbers with a fixed range are limited here, before
    // other code uses them.
    marks.halvings = std::clamp(number(4), 0, grid::maxHalvings);
    marks.variant = std::clamp(number(19), 0, grid::variantCount);
    marks.level = std::clamp<int>(number(21), grid::style, grid::random);
    return marks;
}

float coordinate(const juce::XmlElement& element, const char* name, double missing, double unit) {
    // `missing` counts in the unit of the file, like the attribute itself: 50000 * 0.00001 gives
    // 0.5. The product is formed as a double and narrowed once, just as inUnits() in writeShape()
    // tests it.
    return clamp01(static_cast<float>(finiteAttribute(element, name, missing) * unit));
}

Segment readSegment(const juce::XmlElement& element) {
    constexpr double xUnit = 1.0 / 64.0, yUnit = 0.00001;
    // The defaults for "c" and "d" must stay 50000, because writeShape() leaves out a cx or cy of
    // 0.5. An element without any attributes becomes a segment from (0, 0) to (1, 1).
    return { coordinate(element, "a", 0.0, xUnit),     coordinate(element, "b", 0.0, yUnit),
             coordinate(element, "c", 50000.0, yUnit), coordinate(element, "d", 50000.0, yUnit),
             coordinate(element, "e", 64.0, xUnit),    coordinate(element, "f", 100000.0, yUnit) };
}

/// The k of a tag "S" + k, or -1 for any other tag.
int segmentIndex(const juce::String& tag) {
    // The tag is built again from the number and compared, which rejects other spellings: "S07"
    // gives 7, but "S7" is not "S07", so the result is -1. Case is ignored, so "s7" is 7.
    const int index = leadingInteger(tag.substring(1));
    return tag.equalsIgnoreCase("S" + juce::String(index)) ? index : -1;
}

}  // namespace

void writeShape(juce::XmlElement& parent, const KELO_SHAPE_Store& shape, const juce::String& tag) {
    auto* element = parent.createNewChildElement(tag);
    // readShape() demands exactly this many segments, so the number must match the children
    // written below.
    element->setAttribute("nos", static_cast<int>(shape.segments.size()));
    setNumber(*element, "ST", static_cast<double>(shape.start));
    setNumber(*element, "SP", static_cast<double>(shape.speed));
    element->setAttribute("LI", shape.linked ? 1 : 0);
    for (int key = 0; const int number : numbersOf(shape.grid)) element->setAttribute(gridKey(key++), number);

    // Drawn points lie between whole units. Rounded to these, a curve would look and sound a little different each time
    // it is saved.
    const auto inUnits = [](float y) {
        // The whole number is used only if the reader's own calculation returns the same float.
        // For 0.3f, `exact` is about 30000.001, but 30000 reads back as 0.3f and is written. For
        // 0.123456f, 12346 would read back as 0.12346, so the fraction stays.
        const double exact = 100000.0 * static_cast<double>(y), whole = std::round(exact);
        return static_cast<float>(whole * 0.00001) == y ? whole : exact;
    };
    int index = 0;
    for (const Segment& segment : shape.segments) {
        auto* child = element->createNewChildElement("S" + juce::String(index++));
        // Multiplying by 64 changes just the exponent of a float, so x needs no test like that in
        // inUnits(): 0.25 becomes 16.
        setNumber(*child, "a", static_cast<double>(segment.x1 * 64.0f));
        setNumber(*child, "b", inUnits(segment.y1));
        if (segment.cx != 0.5f) setNumber(*child, "c", inUnits(segment.cx));
        if (segment.cy != 0.5f) setNumber(*child, "d", inUnits(segment.cy));
        setNumber(*child, "e", static_cast<double>(segment.x2 * 64.0f));
        setNumber(*child, "f", inUnits(segment.y2));
    }
}

std::unique_ptr<KELO_SHAPE_Store> readShape(const juce::XmlElement* element) {
    if (element == nullptr) return nullptr;
    const int count = std::max(0, leadingInteger(element->getStringAttribute("nos", "1")));
    // Checked before anything is allocated, so a huge "nos" in a damaged file can't claim memory.
    // A count of 0 passes and gives a shape without segments, not null.
    if (count > std::min(maxShapeSegments, element->getNumChildElements())) return nullptr;

    auto shape = std::make_unique<KELO_SHAPE_Store>();
    shape->start = std::clamp(static_cast<float>(finiteAttribute(*element, "ST", 0.0)), -1.0f, 1.0f);
    shape->speed = std::clamp(static_cast<float>(finiteAttribute(*element, "SP", 1.0)), 0.0f, 1000.0f);
    shape->linked = element->getBoolAttribute("LI");
    shape->grid = readMarks(*element);

    shape->segments.resize(static_cast<std::size_t>(count));
    std::vector<bool> isRead(static_cast<std::size_t>(count));
    int missing = count;
    for (const auto* child : element->getChildIterator()) {
        const int index = segmentIndex(child->getTagName());
        // The tag decides the place, so the children may come in any order. Of two with the same
        // index the first counts; otherwise a duplicate would lower `missing` twice and hide a
        // gap. With "nos" 2, the children S1, S0, S0 fill both places and the last is skipped.
        if (index < 0 || index >= count || isRead[index]) continue;
        shape->segments[index] = readSegment(*child);
        isRead[index] = true;
        --missing;
    }
    return missing == 0 ? std::move(shape) : nullptr;
}

bool saveShape(const juce::File& file, const KELO_SHAPE_Store& shape) {
    juce::XmlElement document("OneShape");
    // An empty shape leaves the document without a child. Loading it gives null, the same as a
    // missing file.
    if (!shape.segments.empty()) writeShape(document, shape, "Shape");
    return replaceFile(file, xmlToBinary(document));
}

std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Path(const juce::File& file) {
    constexpr juce::int64 maxBytes = 4 << 20;
    juce::MemoryBlock block;
    if (!readFile(file, block, maxBytes)) return nullptr;
    const auto document = xmlFromBinary(block.getData(), block.getSize());
    // Only the tag of the document is checked. The shape is its first child, whatever its tag, and
    // readShape() turns a missing child into null.
    return document != nullptr && document->hasTagName("OneShape") ? readShape(document->getFirstChildElement())
                                                                   : nullptr;
}

juce::File shapeClipboard() {
    return Paths::get(Folder::shapes).getChildFile("Clipboard.xml");
}

std::unique_ptr<KELO_SHAPE_Store> Load_Current_Shape_from_Clipboard() {
    return Load_Current_Shape_from_Path(shapeClipboard());
}

// Any mode other than seq and env gets the LFO folder.
juce::File shapeFolder(int mode) {
    return Paths::get(mode == SgMode::seq   ? Folder::shapesSeq
                      : mode == SgMode::env ? Folder::shapesEnv
                                            : Folder::shapesLfo);
}

juce::File newShapeSet(int mode) {
    const juce::File folder = shapeFolder(mode);
    // Windows doesn't allow a colon in file names, and the time contains some.
    const juce::String name = "Curve " + juce::Time::getCurrentTime().toString(true, true).replaceCharacter(':', '_');
    juce::String freeName = name;
    // A set counts as present when its shape 0 exists. Nothing is created here, so the name stays
    // free until the caller saves "_0.xml". If "Curve X" is taken, "Curve X (2)" is tried, then
    // "Curve X (3)".
    for (int number = 2; folder.getChildFile(freeName + "_0.xml").exists(); ++number)
        freeName = name + " (" + juce::String(number) + ")";
    return folder.getChildFile(freeName);
}

}  // namespace tovex
