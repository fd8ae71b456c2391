#include "plugin/hosts/vst3_state.h"

#define JUCE_VST3HEADERS_INCLUDE_HEADERS_ONLY 1
#include <juce_audio_processors/juce_audio_processors.h>

#include <juce_audio_processors/format_types/juce_VST3Headers.h>

#include <algorithm>
#include <limits>
#include <string>

namespace tovex {
namespace {

constexpr const char* mark = "JUCEPrivateData";

/// What JUCE's client writes behind the state of a plug-in that leaves the bypass to it.
std::string clientData(bool isBypassed) {
    juce::ValueTree bypass(mark);
    bypass.setProperty("Bypass", isBypassed, nullptr);
    juce::MemoryOutputStream data;
    data.writeInt64(0);
    bypass.writeToStream(data);
    data.writeInt64(static_cast<juce::int64>(data.getDataSize() - sizeof(juce::int64)));
    data << mark;
    return { static_cast<const char*>(data.getData()), data.getDataSize() };
}

/// What the stream says that it holds. Hosts may keep other data behind it. Some streams don't know, or report junk.
Steinberg::int64 sizeOf(Steinberg::IBStream& stream) {
    constexpr Steinberg::int64 mostBytes = 100 << 20;
    Steinberg::int64 bytes = 0;
    const Steinberg::FUnknownPtr<Steinberg::ISizeableStream> sizeable(&stream);
    const bool isKnown = sizeable != nullptr && sizeable->getStreamSize(bytes) == Steinberg::kResultOk && bytes > 0 &&
                         bytes < mostBytes && !juce::PluginHostType().isFruityLoops();
    return isKnown ? bytes : std::numeric_limits<Steinberg::int64>::max();
}

std::string readAll(Steinberg::IBStream& stream) {
    const bool hidesSuccess = juce::PluginHostType().isWavelab();
    std::string state;
    char part[65536];
    for (auto missing = sizeOf(stream); missing > 0;) {
        Steinberg::int32 bytes = 0;
        const auto wanted = static_cast<Steinberg::int32>(std::min<Steinberg::int64>(missing, sizeof part));
        const auto result = stream.read(part, wanted, &bytes);
        // The last part of a file is a failure to some streams, because it is shorter than what was asked for.
        if (bytes > 0) state.append(part, static_cast<std::size_t>(bytes));
        if (bytes <= 0 || (result != Steinberg::kResultOk && !hidesSuccess)) break;
        missing -= bytes;
    }
    return state;
}

}  // namespace

Steinberg::IPtr<Steinberg::IBStream> checkState(Steinberg::IBStream*& stream) {
    if (stream->seek(0, Steinberg::IBStream::kIBSeekSet, nullptr) != Steinberg::kResultOk) return stream;
    std::string state = readAll(*stream);
    // Without the whole mark, the client leaves all to the plug-in, whose own data says where it ends.
    if (state.ends_with(mark) && !state.ends_with(clientData(false)) && !state.ends_with(clientData(true)))
        state.back() = 0;
    auto copy = Steinberg::owned(new Steinberg::MemoryStream);
    copy->write(state.data(), static_cast<Steinberg::int32>(state.size()), nullptr);
    stream = copy;
    return copy;
}

}  // namespace tovex
