// ZIP archives from other people: presets, packs, updates. Whatever an archive's directory claims, the reader takes no
// more memory than its limits allow and returns only safe names; content that doesn't match its checksum is never
// returned.
#pragma once

#include <juce_core/juce_core.h>

#include <vector>

namespace tovex {

class ArchiveReader {
public:
    struct Limits {
        std::size_t packedBytes = 64 << 20, entries = 10000, entryBytes = 16 << 20;
        std::size_t allBytes = 256 << 20;  // of all entries together, counted while they are unpacked
    };
    struct Entry {
        juce::String path;              // as stored, with '/' or '\' between folders
        bool isPlainFile = false;       // neither a folder nor a link
        juce::String fileName() const;  // the last part of the path, after possibleFileName

        std::uint32_t checksum = 0, packedBytes = 0, method = 0, start = 0;
    };

    /// Without entries when the data isn't an archive, is cut short or exceeds the limits.
    explicit ArchiveReader(juce::MemoryBlock archive) : ArchiveReader(std::move(archive), Limits{}) {}
    ArchiveReader(juce::MemoryBlock archive, const Limits& limits);
    ArchiveReader(const juce::File& file, const Limits& limits);

    const std::vector<Entry>& entries() const noexcept { return directory; }
    /// The whole entry, or false: damaged, encrypted, packed in an unknown way, or too large.
    bool read(const Entry& entry, juce::MemoryBlock& content);

private:
    void readDirectory();

    juce::MemoryBlock data;
    Limits limits;
    std::vector<Entry> directory;
    std::size_t unpackedBytes = 0;
};

}  // namespace tovex
