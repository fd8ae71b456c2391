// Gives a program a home folder of its own, which is gone when it ends. Effects record to the desktop, so every program
// that plays them without a listener includes this.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

namespace tovex::test {

class TemporaryHome {
public:
    TemporaryHome() {
        std::string name = (std::filesystem::temp_directory_path() / "tovex-home-XXXXXX").string();
        if (mkdtemp(name.data()) == nullptr) std::abort();
        folder = name;
        setenv("HOME", name.c_str(), 1);
    }
    ~TemporaryHome() {
        std::error_code ignored;
        std::filesystem::remove_all(folder, ignored);
    }
    TemporaryHome(const TemporaryHome&) = delete;
    TemporaryHome& operator=(const TemporaryHome&) = delete;

    std::filesystem::path folder;
};

inline const TemporaryHome temporaryHome;

}  // namespace tovex::test
