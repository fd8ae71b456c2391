// Writing stops halfway, as on a full disk: no file of this program can grow beyond a limit while this lives.
#pragma once

#ifndef _WIN32

#include <sys/resource.h>
#include <csignal>

namespace tovex::test {

class FullDisk {
public:
    explicit FullDisk(rlim_t largestFile) {
        getrlimit(RLIMIT_FSIZE, &before);
        const rlimit small{ largestFile, before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before);
        std::signal(SIGXFSZ, handlerBefore);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    rlimit before{};
    void (*const handlerBefore)(int) = std::signal(SIGXFSZ, SIG_IGN);  // otherwise the system ends the program
};

}  // namespace tovex::test

#endif
