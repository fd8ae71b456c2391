/*
 * Lists the entries of a ZIP archive held in memory and unpacks them one at a time within fixed
 * limits. Construction looks for the summary near the archive's end and walks the directory in
 * front of it; a failure on the way leaves the list empty. `read` then takes one of these entries,
 * goes to its local header and unpacks what follows. `unpackedBytes` carries over from call to
 * call, so earlier reads reduce what later ones may produce.
 */
#include "engine/dsp/toolbox/archive_reader.h"

#include "engine/dsp/toolbox/file_names.h"
#include "engine/dsp/toolbox/foreign_text.h"
#include "engine/dsp/toolbox/found_files.h"

#include <array>

namespace tovex {
namespace {

constexpr std::uint32_t endSignature = 0x06054b50, entrySignature = 0x02014b50, localSignature = 0x04034b50;
constexpr std::size_t endBytes = 22, entryBytes = 46, localBytes = 30, longestComment = 65535;

/// How a byte changes the checksum when zero to three more bytes follow it. Packs are megabytes: four bytes at a time
/// take a third of the time.
constexpr auto crcTables = [] {
    std::array<std::array<std::uint32_t, 256>, 4> tables{};
    for (std::uint32_t i = 0; i < tables[0].size(); ++i) {
        std::uint32_t crc = i;
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0u);
        tables[0][i] = crc;
    }
    for (std::size_t more = 1; more < tables.size(); ++more)
        for (std::size_t i = 0; i < tables[0].size(); ++i)
            tables[more][i] = tables[more - 1][i] >> 8 ^ tables[0][tables[more - 1][i] & 0xFF];
    return tables;
}();

std::uint32_t crc32(std::string_view bytes) noexcept {
    std::uint32_t crc = ~0u;
    const auto* at = reinterpret_cast<const unsigned char*>(bytes.data());
    const auto* const end = at + bytes.size();
    // The first of the four bytes has three more after it and so takes table 3; the last takes
    // table 0. Up to three bytes are left for the loop below. Empty input gives 0.
    for (; end - at >= 4; at += 4)
        crc = crcTables[3][(crc ^ at[0]) & 0xFF] ^ crcTables[2][(crc >> 8 ^ at[1]) & 0xFF] ^
              crcTables[1][(crc >> 16 ^ at[2]) & 0xFF] ^ crcTables[0][crc >> 24 ^ at[3]];
    for (; at != end; ++at) crc = crc >> 8 ^ crcTables[0][(crc ^ *at) & 0xFF];
    return ~crc;
}

std::string_view viewOf(const juce::MemoryBlock& block) noexcept {
    return { static_cast<const char*>(block.getData()), block.getSize() };
}

/// Little-endian numbers at places inside a record whose size has been checked.
struct Record {
    std::string_view bytes;
    std::uint32_t two(std::size_t at) const noexcept { return byte(at) | byte(at + 1) << 8; }
    std::uint32_t four(std::size_t at) const noexcept { return two(at) | two(at + 2) << 16; }
    // Without the cast, a byte above 127 could become negative and fill the upper bits of the
    // number.
    std::uint32_t byte(std::size_t at) const noexcept { return static_cast<unsigned char>(bytes[at]); }
};

juce::MemoryBlock load(const juce::File& file, std::size_t mostBytes) {
    juce::MemoryBlock data;
    return readFile(file, data, static_cast<juce::int64>(mostBytes)) ? data : juce::MemoryBlock();
}

}  // namespace

juce::String ArchiveReader::Entry::fileName() const {
    // Both separators are cut here because possibleFileName would drop them and join the parts:
    // "Kits/Old\kick.wav" becomes "Old\kick.wav", then "kick.wav".
    return possibleFileName(path.fromLastOccurrenceOf("/", false, false).fromLastOccurrenceOf("\\", false, false));
}

ArchiveReader::ArchiveReader(juce::MemoryBlock archive, const Limits& allowed)
    : data(std::move(archive)), limits(allowed) {
    if (data.getSize() <= limits.packedBytes) readDirectory();
}

ArchiveReader::ArchiveReader(const juce::File& file, const Limits& allowed)
    : ArchiveReader(load(file, allowed.packedBytes), allowed) {}

void ArchiveReader::readDirectory() {
    const std::string_view archive = viewOf(data);
    if (archive.size() < endBytes) return;
    std::size_t end = archive.size() - endBytes;
    // A comment of up to 65535 bytes may follow the summary, so the search runs backwards from the
    // last place where a summary fits. It stops at `lowest` without having looked there, which is
    // why the signature is tested again below.
    const std::size_t lowest = end - std::min(end, longestComment);
    while (end > lowest && Record{ archive.substr(end) }.four(0) != endSignature) --end;
    const Record summary{ archive.substr(end) };
    const std::size_t count = summary.two(10), directoryBytes = summary.four(12);
    if (summary.four(0) != endSignature || directoryBytes > end || count > limits.entries) return;

    // The directory is right before its summary, whatever was put in front of the archive.
    std::string_view rest = archive.substr(end - directoryBytes, directoryBytes);
    // With 100 bytes put in front, a directory said to be at 1000 is found at 1100, and the
    // entries move by the same 100. A false offset may wrap around here; `read` checks the start
    // that results.
    const std::size_t shift = end - directoryBytes - summary.four(16);
    std::vector<Entry> found;
    for (std::size_t i = 0; i < count; ++i) {
        const Record record{ rest };
        if (rest.size() < entryBytes || record.four(0) != entrySignature) return;
        const std::size_t nameBytes = record.two(28),
                          recordBytes = entryBytes + nameBytes + record.two(30) + record.two(32);
        if (recordBytes > rest.size()) return;
        constexpr std::uint32_t plainFile = 8, unknown = 0;  // the upper four bits of a Unix mode
        // A mode of 0x81A4 gives 8, a plain file; a link's 0xA1FF gives 10. Where no Unix mode was
        // stored this is 0, and a folder shows by its trailing separator.
        const std::uint32_t kind = record.four(38) >> 28;
        Entry& entry = found.emplace_back();
        entry.path = textFromBytes(rest.substr(entryBytes, nameBytes));
        entry.isPlainFile =
            (kind == plainFile || kind == unknown) && !entry.path.endsWithChar('/') && !entry.path.endsWithChar('\\');
        entry.method = record.two(8) & 1 ? ~0u : record.two(10);  // an encrypted entry can't be used
        entry.checksum = record.four(16);
        entry.packedBytes = record.four(20);
        entry.start = static_cast<std::uint32_t>(record.four(42) + shift);
        rest.remove_prefix(recordBytes);
    }
    directory = std::move(found);
}

bool ArchiveReader::read(const Entry& entry, juce::MemoryBlock& content) {
    const std::string_view archive = viewOf(data);
    content.reset();
    if (entry.start > archive.size() || archive.size() - entry.start < localBytes) return false;
    const Record local{ archive.substr(entry.start) };
    // The local header has its own name and extra lengths, which may differ from the directory's.
    // Packed size and checksum are taken from the directory, since a writer that streams may leave
    // them zero here.
    const std::size_t headBytes = localBytes + local.two(26) + local.two(28);
    if (local.four(0) != localSignature || headBytes > local.bytes.size()) return false;
    const std::string_view packed = local.bytes.substr(headBytes, entry.packedBytes);

    constexpr std::uint32_t stored = 0, deflated = 8;
    const std::size_t most = std::min(limits.entryBytes, limits.allBytes - unpackedBytes);
    if (packed.size() != entry.packedBytes || (entry.method != stored && entry.method != deflated)) return false;
    juce::MemoryInputStream source(packed.data(), packed.size(), false);
    juce::MemoryOutputStream unpacked(content, false);
    // One byte too many is enough to tell an entry that just fits from one that is too large,
    // without unpacking the rest.
    const auto mostAndOne = static_cast<juce::int64>(most) + 1;
    if (entry.method == stored) {
        unpacked.writeFromInputStream(source, mostAndOne);
    } else {
        juce::GZIPDecompressorInputStream inflated(&source, false, juce::GZIPDecompressorInputStream::deflateFormat);
        unpacked.writeFromInputStream(inflated, mostAndOne);
    }
    // Cuts the block to the bytes written; its size may include spare room until then.
    unpacked.flush();
    // Failed attempts count too. Adding no more than `most` keeps the total within allBytes, so
    // the subtraction above can't wrap.
    unpackedBytes += std::min(most, content.getSize());
    if (content.getSize() <= most && crc32(viewOf(content)) == entry.checksum) return true;
    content.reset();
    return false;
}

}  // namespace tovex
