// JUCE's VST3 client ends each project state with data of its own and believes the length that it finds there: with a
// damaged one, it reads anywhere in the host's memory. So it gets a checked copy of the state instead of the host's
// stream, at the only place where it uses this name: a variable that it makes from the stream before it reads.
#pragma once

namespace Steinberg {
class IBStream;
template <class I>
class IPtr;
}  // namespace Steinberg

namespace tovex {

/// Makes the pointer lead to the copy, which lives as long as the result.
Steinberg::IPtr<Steinberg::IBStream> checkState(Steinberg::IBStream*& stream);

}  // namespace tovex

#define stateRefHolder(stream) stateRefHolder(tovex::checkState(stream))
