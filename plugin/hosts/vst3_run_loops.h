// Many hosts have one event loop for all windows. JUCE's VST3 client adds it to a multiset once per window, but erases
// every copy when one window closes: the other windows would freeze from then on.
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
