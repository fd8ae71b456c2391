/*
 * Checks how shapes get to disk and back, and what the readers refuse or repair. The ShapeFiles
 * tests each work in a temporary folder of their own, to which they point Paths, a setting that
 * the whole process shares. They go through complete files, with saveShape on one side and the
 * Load_Current_Shape functions on the other. The ShapeXml tests leave the files out and call
 * writeShape and readShape on XML elements, so that damaged attributes, counts and tag names can
 * be written by hand.
 */
#include "engine/shapes/shape_files.h"

#include "engine/dsp/toolbox/paths.h"
#include "engine/dsp/toolbox/xml.h"
#include "engine/shapes/sg.h"

#include <gtest/gtest.h>

namespace tovex {
namespace {

class ShapeFiles : public testing::Test {
protected:
    void SetUp() override {
        // Tests run side by side, so a free name may be taken by the time it is used.
        folder = juce::File::getSpecialLocation(juce::File::tempDirectory)
                     .getChildFile("tovex shapes " + juce::Uuid().toString());
        // If this fails, gtest skips the body of the test but still runs TearDown. Paths moves
        // only once the folder exists.
        ASSERT_TRUE(folder.createDirectory().wasOk());
        Paths::moveTo(folder);
    }
    void TearDown() override {
        // Paths has to let go of the folder before it is deleted, or later tests in this process
        // would look for files in a place that is gone.
        Paths::moveTo({});
        folder.deleteRecursively();
    }
    juce::File folder;
};

// The parsed document is a temporary that dies with this statement, so the shape has to own copies
// of whatever it read.
std::unique_ptr<KELO_SHAPE_Store> read(const char* xml) {
    return readShape(parseXml(xml).get());
}

TEST_F(ShapeFiles, KeepAShapeToTheFifthDecimal) {
    KELO_SHAPE_Store shape;
    shape.linked = true;
    shape.start = -0.123456f;
    shape.speed = 3.5f;
    shape.grid = { .codes = { 1, 2, 3 }, .level = grid::random, .halvings = 5, .variant = 20, .unused = 4 };
    // Copied before the editor's state is set below, so this is what a load has to give: the five
    // members from the line above, and defaults for the rest.
    const GridMarks made = shape.grid;
    shape.grid.isWorkedOn = true;
    shape.grid.tempo = shape.grid.rateStep = shape.grid.previewedPattern = shape.grid.transitionPattern = 9;
    shape.push_segment({ 0, 0.123456f, 0.5f, 0.5f, 1 / 3.0f, 1 });
    shape.push_segment({ 1 / 3.0f, 0, 0.25f, 0.76543f, 1, 0.99999f });
    ASSERT_TRUE(saveShape(shapeClipboard(), shape));

    const auto loaded = Load_Current_Shape_from_Clipboard();
    ASSERT_NE(loaded, nullptr);
    EXPECT_TRUE(loaded->linked);
    EXPECT_EQ(loaded->start, shape.start);
    EXPECT_EQ(loaded->speed, shape.speed);
    EXPECT_EQ(loaded->grid, made) << "codes stay, the state of the running editor doesn't";
    ASSERT_EQ(loaded->segments.size(), shape.segments.size());
    for (std::size_t i = 0; i < shape.segments.size(); ++i) {
        const auto &saved = shape.segments[i], &back = loaded->segments[i];
        EXPECT_EQ(back.x1, saved.x1);
        EXPECT_EQ(back.x2, saved.x2);
        // These four may lose what lies behind the fifth decimal, and only downwards: 0.123456 may
        // come back as 0.12345. The x positions above have to return exactly, so that two segments
        // that meet at 1/3 still meet there.
        for (const auto member : { &KELO_SHAPE_SEGMENT_Store::y1, &KELO_SHAPE_SEGMENT_Store::cx,
                                   &KELO_SHAPE_SEGMENT_Store::cy, &KELO_SHAPE_SEGMENT_Store::y2 }) {
            EXPECT_LE(back.*member, saved.*member);
            EXPECT_NEAR(back.*member, saved.*member, 1.01e-5f);
        }
    }
}

TEST_F(ShapeFiles, AFailedSaveLeavesTheOldFile) {
    const juce::File clipboard = shapeClipboard();
    ASSERT_TRUE(saveShape(clipboard, KELO_SHAPE_Store::diagonal()));
    // This save aims at the clipboard file itself, so it must find out that it has no shape before
    // it touches the file.
    EXPECT_FALSE(SG().Save_Shape_to_Path(clipboard, 1)) << "there is no such shape";
    EXPECT_FALSE(
        saveShape(folder.getChildFile("no such folder").getChildFile("Clipboard.xml"), KELO_SHAPE_Store::diagonal()));
    EXPECT_NE(Load_Current_Shape_from_Clipboard(), nullptr);
}

TEST_F(ShapeFiles, TwoSavesInOneSecondGetTwoNames) {
    const juce::File first = newShapeSet(SgMode::env);
    // The set's name is only a stem, and its shapes lie beside it with an index. It is this _0.xml
    // that makes the stem count as taken.
    ASSERT_TRUE(saveShape(first.getSiblingFile(first.getFileName() + "_0.xml"), KELO_SHAPE_Store::diagonal()));
    EXPECT_NE(newShapeSet(SgMode::env), first);
    EXPECT_EQ(first.getParentDirectory(), Paths::get(Folder::shapesEnv));
}

TEST_F(ShapeFiles, RefuseWhatIsNoShape) {
    const juce::File file = folder.getChildFile("curve.xml");
    const auto load = [&](const juce::MemoryBlock& block) {
        file.replaceWithData(block.getData(), block.getSize());
        return Load_Current_Shape_from_Path(file);
    };
    juce::XmlElement document("oneshape"), other("PRESET");
    // Both documents get the same content, so only the name of the root element can decide which
    // one loads.
    for (auto* root : { &document, &other }) writeShape(*root, KELO_SHAPE_Store::diagonal(), "anything");
    EXPECT_NE(load(xmlToBinary(document)), nullptr);
    EXPECT_EQ(load(xmlToBinary(other)), nullptr);
    // The same document as readable XML text is refused, since a shape file has to be in the
    // binary form.
    const juce::String plain = document.toString();
    EXPECT_EQ(load({ plain.toRawUTF8(), plain.getNumBytesAsUTF8() }), nullptr);
    // The padding alone is 4 << 20 = 4194304 characters, so the rest takes the file over the
    // limit. The document loaded before it was padded, which leaves its size as the only reason.
    document.setAttribute("padding", juce::String::repeatedString("x", 4 << 20));
    EXPECT_EQ(load(xmlToBinary(document)), nullptr) << "above 4 MiB";
    EXPECT_EQ(Load_Current_Shape_from_Path(folder), nullptr);
    EXPECT_EQ(Load_Current_Shape_from_Path(folder.getChildFile("none")), nullptr);
}

TEST(ShapeXml, KeepsEveryPointWhereItWas) {
    KELO_SHAPE_Store shape;
    // These segments overlap and don't join: the first ends at x = 0.9, the second starts near
    // 0.033. Reading must neither sort nor mend them, and without a file in between no decimals
    // are lost.
    for (const auto& [from, to] : { std::pair(0.636f, 0.1234567f), { 1.0f / 3.0f, 0.29f }, { 0.0f, 1.0f } })
        shape.push_segment({ 0.1f * from, from, 0.7f * to, 0.57f, 0.9f, to });
    juce::XmlElement parent("x");
    writeShape(parent, shape, "y");
    const auto again = readShape(parent.getFirstChildElement());
    ASSERT_NE(again, nullptr);
    for (std::size_t i = 0; i < shape.segments.size(); ++i) {
        const auto &was = shape.segments[i], &is = again->segments[i];
        EXPECT_EQ(std::tie(is.x1, is.y1, is.cx, is.cy, is.x2, is.y2),
                  std::tie(was.x1, was.y1, was.cx, was.cy, was.x2, was.y2));
    }
}

// A missing attribute or one that isn't finite takes its default, a finite one outside the range
// goes to the nearest limit, and text counts as the number it starts with, or 0. So "32nd" is read
// as 32, which is the x position 0.5. The tag is s0 here and S0 further down, and both are found.
TEST(ShapeXml, MakesSoundValuesOfHostileOnes) {
    const struct {
        const char *what, *segment;
        KELO_SHAPE_SEGMENT_Store expected;
    } cases[] = {
        { "nothing", "", { 0, 0, 0.5f, 0.5f, 1, 1 } },
        { "not a number", R"(a="nan" b="nan" c="inf" d="-inf" e="nan" f="1e999")", { 0, 0, 0.5f, 0.5f, 1, 1 } },
        { "far outside", R"(a="-64" b="-1e30" c="900000" d="-1" e="1e30" f="1e30")", { 0, 0, 1, 0, 1, 1 } },
        { "text", R"(a="x" b="y" c="z" e="32nd" f="")", { 0, 0, 0, 0.5f, 0.5f, 0 } },
    };
    for (const auto& c : cases) {
        const auto shape = read(("<x nos=\"1\"><s0 " + std::string(c.segment) + "/></x>").c_str());
        ASSERT_NE(shape, nullptr) << c.what;
        const auto &s = shape->segments[0], &e = c.expected;
        EXPECT_EQ((std::array{ s.x1, s.y1, s.cx, s.cy, s.x2, s.y2 }),
                  (std::array{ e.x1, e.y1, e.cx, e.cy, e.x2, e.y2 }))
            << c.what;
    }

    EXPECT_EQ(read(R"(<x nos="3"><S0/><S1/></x>)"), nullptr) << "a segment is missing";
    // S01 doesn't stand in for S1, because the whole tag name has to fit and not just its number.
    EXPECT_EQ(read(R"(<x nos="2"><S0/><S01/></x>)"), nullptr);
    // One more than the largest int. If it wrapped around, it would turn into the negative count
    // that the next case accepts.
    EXPECT_EQ(read(R"(<x nos="2147483648"><S0/></x>)"), nullptr);
    const auto gridShape = read(R"(<x nos="-2147483648" eS0="-1075" eS4="999999999" eS19="-7" eS21="99"/>)");
    EXPECT_EQ(gridShape->grid, (GridMarks{ .codes = { 1075 }, .level = grid::random, .halvings = 16 }))
        << "what the grid editor composes from";
    // An infinite speed goes back to the default of 1 and not to the upper limit.
    const auto damaged = read(R"(<x ST="nan" SP="inf"><S0/></x>)");
    EXPECT_EQ(damaged->start, 0.0f);
    EXPECT_EQ(damaged->speed, 1.0f);
}

TEST(ShapeXml, ReadsManySegmentsButNotAnyNumber) {
    const auto shapeWith = [](int count) {
        std::string xml = "<x nos=\"" + std::to_string(count) + "\">";
        // Written from the last segment to the first, so a reader can't take the i-th child for
        // segment i.
        for (int i = count; --i >= 0;) xml += "<S" + std::to_string(i) + "/>";
        return read((xml + "</x>").c_str());
    };
    ASSERT_NE(shapeWith(maxShapeSegments), nullptr);
    // All the segments are there in this case and the next, so it is the limit that refuses them
    // and not a missing tag.
    EXPECT_EQ(shapeWith(maxShapeSegments + 1), nullptr);
    EXPECT_EQ(shapeWith(1000000), nullptr);
}

}  // namespace
}  // namespace tovex
