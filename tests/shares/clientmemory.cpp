// Loaded before a program, this makes every disk forgetful as a network client is: whoever was told
// that a database has no journal hears the same for a second, even if another program has made one.
// Only a question to the server itself gets the truth.

#include <cerrno>
#include <chrono>
#include <cstdarg>
#include <dlfcn.h>
#include <fcntl.h>
#include <map>
#include <string>
#include <string_view>
#include <sys/stat.h>

namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds memory(1);

template <typename Function>
Function* Next(const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

/// When each missing journal was last looked for in vain.
std::map<std::string, Clock::time_point, std::less<>>& Missing() {
    static auto* missing = new std::map<std::string, Clock::time_point, std::less<>>;
    return *missing;
}

/// Asks about a journal, unless the answer is remembered.
template <typename Question>
int Ask(const char* path, const Question& question) {
    if (!path || !std::string_view(path).ends_with("-journal"))
        return question();
    const auto found = Missing().find(path);
    if (found != Missing().end() && Clock::now() - found->second < memory) {
        errno = ENOENT;
        return -1;
    }
    const int result = question();
    if (result < 0 && errno == ENOENT)
        Missing()[path] = Clock::now();
    return result;
}

}  // namespace

extern "C" {

int stat64(const char* path, struct stat64* result) {
    static auto* next = Next<int(const char*, struct stat64*)>("stat64");
    return Ask(path, [&] { return next(path, result); });
}

int access(const char* path, int mode) noexcept {
    static auto* next = Next<int(const char*, int)>("access");
    return Ask(path, [&] { return next(path, mode); });
}

int open64(const char* path, int flags, ...) {
    static auto* next = Next<int(const char*, int, ...)>("open64");
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    if (!(flags & O_CREAT))
        return Ask(path, [&] { return next(path, flags); });
    Missing().erase(path);
    return next(path, flags, mode);
}

int statx(int folder, const char* path, int flags, unsigned mask, struct statx* result) noexcept {
    static auto* next = Next<int(int, const char*, int, unsigned, struct statx*)>("statx");
    constexpr int server = AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT | AT_STATX_FORCE_SYNC;
    if ((flags & server) == server)
        Missing().erase(path);
    return Ask(path, [&] { return next(folder, path, flags, mask, result); });
}

}  // extern "C"
