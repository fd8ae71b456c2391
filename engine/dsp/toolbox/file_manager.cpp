#include "engine/dsp/toolbox/file_manager.h"

#include <juce_core/juce_core.h>

#ifdef _WIN32
#ifndef NOMINMAX
#define NOMINMAX
#endif
#include <windows.h>

#include <shellapi.h>
#else
#include <spawn.h>
#include <sys/wait.h>
#ifdef __APPLE__
#include <crt_externs.h>
#else
extern char** environ;
#endif
#endif

namespace tovex {

/// Passes a checked path on unchanged. A shell in between would run commands written into a folder's name.
static bool openWithSystem(const juce::String& path) {
#ifdef _WIN32
    const auto result = ShellExecuteW(nullptr, L"open", path.toWideCharPointer(), nullptr, nullptr, SW_SHOWNORMAL);
    return reinterpret_cast<INT_PTR>(result) > 32;
#else
#ifdef __APPLE__
    char** const environ = *_NSGetEnviron();  // a plug-in on macOS can't refer to `environ` directly
    const char* const arguments[] = { "open", path.toRawUTF8(), nullptr };
#else
    // It returns at once and detaches the file manager, so that no zombie process is left in the host.
    const char* const arguments[] = { "setsid", "--fork", "xdg-open", path.toRawUTF8(), nullptr };
#endif
    pid_t process = 0;
    int status = -1;
    if (posix_spawnp(&process, arguments[0], nullptr, nullptr, const_cast<char* const*>(arguments), environ) != 0)
        return false;
    return waitpid(process, &status, 0) != process || status == 0;  // the host may already have collected the process
#endif
}

bool openFolder(const juce::String& path) {
    const bool isPage = path.startsWith("https://");
    return (isPage || (juce::File::isAbsolutePath(path) && juce::File(path).isDirectory())) && openWithSystem(path);
}

}  // namespace tovex
