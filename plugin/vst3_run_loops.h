// Many hosts have one event loop for all windows. JUCE's VST3 client counts it once for each, in a multiset, but takes
// out all of them when one window closes: the others would stand still from then on.
#pragma once

#include <functional>
#include <set>

namespace Steinberg::Linux {
class IRunLoop;
}

template <>
class std::multiset<Steinberg::Linux::IRunLoop*>
    : public std::multiset<Steinberg::Linux::IRunLoop*, std::greater<Steinberg::Linux::IRunLoop*>> {
public:
    void erase(Steinberg::Linux::IRunLoop* loop) {
        if (const auto one = find(loop); one != end()) multiset<value_type, key_compare>::erase(one);
    }
};
