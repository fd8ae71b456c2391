// The fonts built into the plug-in, under their file names.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

namespace tovex::embedded {

struct File {
    std::string_view name;
    const void* data;
    std::size_t size;
};

std::span<const File> files();

}  // namespace tovex::embedded
