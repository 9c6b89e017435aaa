// Loaded before a program, this makes each call that reaches a database, its journal or its lock
// file take as long as a trip to a file server in the same house.

#include <array>
#include <atomic>
#include <cstdarg>
#include <ctime>
#include <dlfcn.h>
#include <fcntl.h>
#include <string_view>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// This is 0.25 ms, so a thousand calls one after another take at least a quarter of a second
// longer.
constexpr timespec trip{.tv_sec = 0, .tv_nsec = 250'000};

/// By descriptor, whether its file lies on the server.
std::array<std::atomic<bool>, 4096> isFar;

// The ending alone decides, so a journal such as a.mdb-journal is far wherever it lies.
bool IsFar(std::string_view path) {
    return path.ends_with(".mdb") || path.ends_with(".ldb") || path.ends_with("-journal");
}

// Descriptors from 4096 on have no entry in the array and count as near.
bool IsFar(int descriptor) {
    return descriptor >= 0 && size_t(descriptor) < isFar.size() && isFar[size_t(descriptor)];
}

template <typename Function>
Function* Next(const char* name) {
    // RTLD_NEXT finds the definition that follows this library in the search order. An ordinary
    // call by name would come back to the function here and never end.
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

/// Does nothing for a file on this computer.
template <typename File>
void Travel(File file) {
    // The type of the argument picks the overload: a path is judged by its ending, a descriptor by
    // the mark that open64 left.
    if (!IsFar(file))
        return;
    // Otherwise the system wakes the thread up to 0.05 ms late.
    thread_local const int slack = ::prctl(PR_SET_TIMERSLACK, 1);
    // The slack belongs to a thread, so thread_local sets it once in each thread that travels. The
    // cast keeps the unused variable from causing a warning.
    static_cast<void>(slack);
    ::nanosleep(&trip, nullptr);
}

}  // namespace

extern "C" {

int open64(const char* path, int flags, ...) {
    static auto* next = Next<int(const char*, int, ...)>("open64");
    va_list arguments;
    va_start(arguments, flags);
    // A caller passes a mode only with O_CREAT; reading one that isn't there would be undefined.
    const mode_t mode = flags & O_CREAT ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    Travel(path);
    const int descriptor = next(path, flags, mode);
    // Near files are marked too, with false: the system reuses the numbers of closed descriptors,
    // and a log file could otherwise inherit the delay of a database.
    if (descriptor >= 0 && size_t(descriptor) < isFar.size())
        isFar[size_t(descriptor)] = IsFar(path);
    return descriptor;
}

int open(const char* path, int flags, ...) __attribute__((alias("open64")));

ssize_t pread64(int descriptor, void* bytes, size_t size, off64_t place) {
    static auto* next = Next<ssize_t(int, void*, size_t, off64_t)>("pread64");
    Travel(descriptor);
    return next(descriptor, bytes, size, place);
}

// The alias gives both names one body, so callers of either are delayed. This needs off_t to be as
// wide as off64_t.
ssize_t pread(int descriptor, void* bytes, size_t size, off_t place)
    __attribute__((alias("pread64")));

ssize_t pwrite64(int descriptor, const void* bytes, size_t size, off64_t place) {
    static auto* next = Next<ssize_t(int, const void*, size_t, off64_t)>("pwrite64");
    Travel(descriptor);
    return next(descriptor, bytes, size, place);
}

ssize_t pwrite(int descriptor, const void* bytes, size_t size, off_t place)
    __attribute__((alias("pwrite64")));

off64_t lseek64(int descriptor, off64_t place, int from) noexcept {
    static auto* next = Next<off64_t(int, off64_t, int)>("lseek64");
    Travel(descriptor);
    return next(descriptor, place, from);
}

off_t lseek(int descriptor, off_t place, int from) noexcept __attribute__((alias("lseek64")));

int fsync(int descriptor) {
    static auto* next = Next<int(int)>("fsync");
    Travel(descriptor);
    return next(descriptor);
}

// A caller of fdatasync thus gets a full fsync after the trip.
int fdatasync(int descriptor) __attribute__((alias("fsync")));

int unlink(const char* path) noexcept {
    static auto* next = Next<int(const char*)>("unlink");
    Travel(path);
    return next(path);
}

int statx(int folder, const char* path, int flags, unsigned mask, struct statx* result) noexcept {
    static auto* next = Next<int(int, const char*, int, unsigned, struct statx*)>("statx");
    Travel(path);
    return next(folder, path, flags, mask, result);
}

int fcntl64(int descriptor, int command, ...) {
    static auto* next = Next<int(int, int, ...)>("fcntl64");
    va_list arguments;
    va_start(arguments, command);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    // Only setting or releasing such a lock counts as a trip; other commands pass at once.
    if (command == F_OFD_SETLK)
        Travel(descriptor);
    return next(descriptor, command, argument);
}

int fcntl(int descriptor, int command, ...) __attribute__((alias("fcntl64")));

}  // extern "C"
