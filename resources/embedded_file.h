// Fonts and pictures as the plug-in carries them, under the names that they have in this folder.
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
