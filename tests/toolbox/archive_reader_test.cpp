/*
 * Builds small zip archives in memory, then shifts, edits, cuts or limits them and checks that
 * ArchiveReader gives out the right content or none. archiveOf packs the files with JUCE's own zip
 * writer, contentOf reads one entry and turns a refusal into a word that the tests can compare,
 * and bytes opens a block for changes in place. Each test builds its own archive, so they share no
 * state.
 */
#include "engine/dsp/toolbox/archive_reader.h"

#include <gtest/gtest.h>

#include <string>

namespace tovex {
namespace {

struct Packed {
    const char* path;
    std::string content;
};

juce::MemoryBlock archiveOf(std::initializer_list<Packed> files, int level = 9) {
    juce::ZipFile::Builder builder;
    // The builder takes ownership of each stream, and the stream keeps its own copy of the
    // content. The fixed date keeps the clock out of the archive.
    for (const Packed& file : files)
        builder.addEntry(new juce::MemoryInputStream(file.content.data(), file.content.size(), true), level,
                         juce::String::fromUTF8(file.path), juce::Time(2026, 1, 1, 12, 0));
    juce::MemoryBlock data;
    juce::MemoryOutputStream stream(data, false);
    builder.writeToStream(stream, nullptr);
    // The stream enlarges the block in bigger steps than it fills. Flushing trims it, so that
    // getSize() is the archive's true length.
    stream.flush();
    return data;
}

std::string contentOf(ArchiveReader& archive, std::size_t entry) {
    juce::MemoryBlock content;
    return archive.read(archive.entries().at(entry), content) ? content.toString().toStdString() : "refused";
}

char* bytes(juce::MemoryBlock& block) {
    return static_cast<char*>(block.getData());
}

TEST(ArchiveReader, GivesOutWhatIsWhole) {
    const std::string text = "a preset, a preset, a preset, a preset";
    // Level 0 stores the content as it is and level 9 deflates it, so both ways of reading are
    // covered.
    for (const int level : { 0, 9 }) {
        const auto data = archiveOf({ { "Pack/Haze.txt", text }, { "Pack\\..", "x" }, { "Pack/", "" } }, level);
        ArchiveReader archive(data);
        ASSERT_EQ(archive.entries().size(), 3u);
        EXPECT_EQ(archive.entries()[0].fileName(), "Haze.txt");
        EXPECT_EQ(archive.entries()[1].fileName(), "");
        EXPECT_FALSE(archive.entries()[2].isPlainFile);
        EXPECT_EQ(contentOf(archive, 0), text);

        // Seven bytes in front make every offset in the archive's directory wrong by seven, and
        // the reader must make up for that.
        juce::MemoryBlock behindOthers("1234567", 7);
        behindOthers.append(data.getData(), data.getSize());
        ArchiveReader shifted(behindOthers);
        ASSERT_EQ(shifted.entries().size(), 3u);
        EXPECT_EQ(contentOf(shifted, 0), text);
    }
}

TEST(ArchiveReader, ReadsOldNamesAndKnowsLinks) {
    auto data = archiveOf({ { "D_j_ vu.txt", "x" } });
    const std::string_view all(bytes(data), data.getSize());
    // A zip holds each name twice, before the content and in the directory. In Latin-1, é is 0xE9
    // and à is 0xE0, one byte each, so no length or offset changes.
    for (auto at = all.find("D_j_"); at != std::string_view::npos; at = all.find("D_j_", at + 1))
        bytes(data)[at + 1] = static_cast<char>(0xE9), bytes(data)[at + 3] = static_cast<char>(0xE0);
    EXPECT_EQ(ArchiveReader(data).entries().at(0).path, juce::String::fromUTF8("Déjà vu.txt"));

    // A directory record begins with PK\1\2 and has its external attributes at bytes 38 to 41,
    // lowest first, so byte 41 holds the file type.
    bytes(data)[all.find("PK\1\2") + 41] = static_cast<char>(0xA1);  // the mode of a symbolic link
    EXPECT_FALSE(ArchiveReader(data).entries().at(0).isPlainFile);
}

// However small an archive is, and whatever sizes its directory claims.
TEST(ArchiveReader, StopsAtItsLimits) {
    const std::string zeroes(100000, '\0');
    const auto data = archiveOf({ { "a", zeroes }, { "b", zeroes }, { "c", "small" } });
    // Gives one digit per entry, 1 for read and 0 for refused. An empty result means that no
    // entries were listed at all.
    const auto readable = [&](const ArchiveReader::Limits& limits) {
        ArchiveReader archive(data, limits);
        std::string result;
        juce::MemoryBlock content;
        for (const auto& entry : archive.entries()) result += archive.read(entry, content) ? '1' : '0';
        return result;
    };
    EXPECT_EQ(readable({}), "111");
    EXPECT_EQ(readable({ .packedBytes = 100 }), "");
    EXPECT_EQ(readable({ .entries = 2 }), "");
    EXPECT_EQ(readable({ .entryBytes = 99999 }), "001");
    // The first entry uses 100000 bytes and the second would make it 200000. The third is then
    // refused too, although its 5 bytes would fit beside the first.
    EXPECT_EQ(readable({ .allBytes = 150000 }), "100");
}

// Every single flipped bit and every cut: the right content, or none.
TEST(ArchiveReader, NeverGivesOutDamage) {
    const auto good = archiveOf({ { "Haze.txt", "the quick brown fox jumps over the lazy dog" } });
    const auto check = [](const juce::MemoryBlock& data) {
        ArchiveReader archive(data);
        for (std::size_t i = 0; i < archive.entries().size(); ++i) {
            const auto content = contentOf(archive, i);
            // ASSERT leaves only the lambda, so the loops below go on to the next damage.
            ASSERT_TRUE(content == "refused" || content == "the quick brown fox jumps over the lazy dog") << content;
        }
    };
    for (std::size_t bit = 0; bit < good.getSize() * 8; ++bit) {
        auto damaged = good;
        // The shift binds tighter than the exclusive or: bit 13 flips bit 5 of byte 1.
        bytes(damaged)[bit / 8] = static_cast<char>(bytes(damaged)[bit / 8] ^ 1 << bit % 8);
        check(damaged);
    }
    for (std::size_t size = 0; size < good.getSize(); ++size) check({ good.getData(), size });
}

}  // namespace
}  // namespace tovex
