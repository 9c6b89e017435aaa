// Loaded before a program, this makes every disk look like an NFS share to it, and the program like
// a computer that loses the network in the middle of a change and comes back when the server has
// given its locks away. The client then still sends the pages that it holds, but refuses those that
// were written through a descriptor with locks, and reads nothing through it.

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <dlfcn.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <map>
#include <set>
#include <string>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

struct Page {
    int descriptor;
    off64_t place;
    std::string bytes;
};

struct Locks {
    std::set<off_t> places;
    bool areLost = false;  ///< The server gave them away. New ones don't change that.
};

struct Client {
    std::string lossAt;          ///< the call at which the network will be lost
    bool holdsPages = false;     ///< written pages of databases wait for the next sync
    std::vector<Page> pages;     ///< the waiting ones
    std::map<int, Locks> locks;  ///< by descriptor, until the last one is released
};

Client& TheClient() {
    static auto* client = new Client;  // outlives all that closes files
    return *client;
}

template <typename Function>
Function* Next(const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

int CallFcntl(int descriptor, int command, void* argument) {
    static auto* next = Next<int(int, int, ...)>("fcntl64");
    return next(descriptor, command, argument);
}

/// A journal is never locked.
bool IsDatabase(int descriptor) {
    struct stat file = {};
    ::fstat(descriptor, &file);
    return std::ranges::any_of(TheClient().locks, [&](const auto& locked) {
        struct stat other = {};
        return ::fstat(locked.first, &other) == 0 && other.st_dev == file.st_dev &&
               other.st_ino == file.st_ino;
    });
}

void ReleaseLocks() {
    for (auto& [descriptor, locks] : TheClient().locks) {
        struct flock all = {};
        all.l_type = F_UNLCK;
        CallFcntl(descriptor, F_OFD_SETLK, &all);
        locks.areLost = true;
    }
}

/// If the network is to be lost at this call, gives all locks away and stops the program until
/// another one continues it.
void Reach(const char* call) {
    if (TheClient().lossAt != call)
        return;
    TheClient().lossAt.clear();
    ReleaseLocks();
    ::raise(SIGSTOP);
}

bool IsRefused(int descriptor) {
    const auto found = TheClient().locks.find(descriptor);
    if (found == TheClient().locks.end() || !found->second.areLost)
        return false;
    errno = EIO;
    return true;
}

ssize_t Send(int descriptor, const void* bytes, size_t size, off64_t place) {
    static auto* next = Next<ssize_t(int, const void*, size_t, off64_t)>("pwrite64");
    return IsRefused(descriptor) ? -1 : next(descriptor, bytes, size, place);
}

}  // namespace

extern "C" {

void LoseNetworkAt(const char* call) {
    TheClient().lossAt = call;
    TheClient().holdsPages = true;
}

void GiveLocksAway() {
    ReleaseLocks();
}

ssize_t pread64(int descriptor, void* bytes, size_t size, off64_t place) {
    static auto* next = Next<ssize_t(int, void*, size_t, off64_t)>("pread64");
    return IsRefused(descriptor) ? -1 : next(descriptor, bytes, size, place);
}

ssize_t pread(int descriptor, void* bytes, size_t size, off_t place)
    __attribute__((alias("pread64")));

ssize_t pwrite64(int descriptor, const void* bytes, size_t size, off64_t place) {
    if (!TheClient().holdsPages || !IsDatabase(descriptor))
        return Send(descriptor, bytes, size, place);
    Reach("pwrite");
    TheClient().pages.push_back({descriptor, place, {static_cast<const char*>(bytes), size}});
    return ssize_t(size);
}

ssize_t pwrite(int descriptor, const void* bytes, size_t size, off_t place)
    __attribute__((alias("pwrite64")));

int fsync(int descriptor) {
    static auto* next = Next<int(int)>("fsync");
    if (!IsDatabase(descriptor))
        return next(descriptor);
    Reach("fsync");
    bool isSent = true;
    for (const Page& page : std::exchange(TheClient().pages, {}))
        isSent &= Send(page.descriptor, page.bytes.data(), page.bytes.size(), page.place) >= 0;
    return isSent && !IsRefused(descriptor) ? next(descriptor) : -1;
}

int fdatasync(int descriptor) __attribute__((alias("fsync")));

int unlink(const char* path) noexcept {
    static auto* next = Next<int(const char*)>("unlink");
    Reach("unlink");
    return next(path);
}

int fcntl64(int descriptor, int command, ...) {
    va_list arguments;
    va_start(arguments, command);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    const int result = CallFcntl(descriptor, command, argument);
    if (result != 0 || command != F_OFD_SETLK)
        return result;
    const auto& lock = *static_cast<struct flock*>(argument);
    std::set<off_t>& places = TheClient().locks[descriptor].places;
    if (lock.l_type != F_UNLCK)
        places.insert(lock.l_start);
    else if (places.erase(lock.l_start); places.empty())
        TheClient().locks.erase(descriptor);
    return result;
}

int fcntl(int descriptor, int command, ...) __attribute__((alias("fcntl64")));

int close(int descriptor) {
    static auto* next = Next<int(int)>("close");
    TheClient().locks.erase(descriptor);
    return next(descriptor);
}

int statfs64(const char* path, struct statfs64* result) {
    static auto* next = Next<int(const char*, struct statfs64*)>("statfs64");
    const int code = next(path, result);
    result->f_type = NFS_SUPER_MAGIC;
    return code;
}

int statfs(const char* path, struct statfs* result) {
    return ::statfs64(path, reinterpret_cast<struct statfs64*>(result));
}

}  // extern "C"
