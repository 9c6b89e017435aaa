// Loaded before a program, this makes every disk look like an SMB share to it. A lock that overlaps
// one of the same descriptor is refused, and closing a descriptor drops the locks of others that
// were opened alike. After `LoseConnection`, descriptors that have been used for locks can neither
// lock nor unlock any more, their locks stay until they are closed, and the next openings for
// writing don't reach the server. After `GiveLocksAway`, they have lost their locks and don't
// know it.

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <dlfcn.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <mutex>
#include <set>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <vector>

namespace {

struct HeldLock {
    int descriptor;
    off_t first;
    off_t end;
};

struct Locks {
    std::mutex mutex;
    std::vector<HeldLock> held;
    std::set<int> used;
    std::set<int> dead;
    std::atomic<int> failingOpenings = 0;
};

Locks& AllLocks() {
    static auto* locks = new Locks;  // outlives all that closes files
    return *locks;
}

template <typename Function>
Function* Next(const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

int CallFcntl(int descriptor, int command, void* argument) {
    static auto* next = Next<int(int, int, ...)>("fcntl64");
    return next(descriptor, command, argument);
}

bool OpenedAlike(int one, int other) {
    struct stat first = {};
    struct stat second = {};
    return ::fstat(one, &first) == 0 && ::fstat(other, &second) == 0 &&
           first.st_dev == second.st_dev && first.st_ino == second.st_ino &&
           CallFcntl(one, F_GETFL, nullptr) == CallFcntl(other, F_GETFL, nullptr);
}

int SetLock(int descriptor, int command, struct flock& lock) {
    const off_t end = lock.l_len == 0 ? INT64_MAX : lock.l_start + lock.l_len;
    const std::lock_guard guard(AllLocks().mutex);
    std::vector<HeldLock>& held = AllLocks().held;
    if (AllLocks().dead.contains(descriptor)) {
        errno = EBADF;
        return -1;
    }
    AllLocks().used.insert(descriptor);
    if (lock.l_type == F_UNLCK) {
        std::erase_if(held, [&](const HeldLock& other) {
            return other.descriptor == descriptor && other.first >= lock.l_start &&
                   other.end <= end;
        });
        return CallFcntl(descriptor, command, &lock);
    }
    const auto overlaps = [&](const HeldLock& other) {
        return other.descriptor == descriptor && other.first < end && lock.l_start < other.end;
    };
    if (std::ranges::any_of(held, overlaps)) {
        errno = EACCES;
        return -1;
    }
    const int result = CallFcntl(descriptor, command, &lock);
    if (result == 0)
        held.push_back({descriptor, lock.l_start, end});
    return result;
}

}  // namespace

extern "C" {

void LoseConnection(int failingOpenings) {
    AllLocks().dead = AllLocks().used;
    AllLocks().failingOpenings = failingOpenings;
}

void GiveLocksAway() {
    for (const int descriptor : AllLocks().used) {
        struct flock all = {};
        all.l_type = F_UNLCK;
        CallFcntl(descriptor, F_OFD_SETLK, &all);
    }
}

int open64(const char* path, int flags, ...) {
    static auto* next = Next<int(const char*, int, ...)>("open64");
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    if ((flags & O_ACCMODE) == O_RDWR && AllLocks().failingOpenings > 0) {
        --AllLocks().failingOpenings;
        errno = EHOSTDOWN;
        return -1;
    }
    return next(path, flags, mode);
}

int open(const char* path, int flags, ...) __attribute__((alias("open64")));

int fcntl64(int descriptor, int command, ...) {
    va_list arguments;
    va_start(arguments, command);
    void* argument = va_arg(arguments, void*);
    va_end(arguments);
    const bool locks = command == F_SETLK || command == F_SETLKW || command == F_OFD_SETLK;
    return locks ? SetLock(descriptor, command, *static_cast<struct flock*>(argument))
                 : CallFcntl(descriptor, command, argument);
}

int fcntl(int descriptor, int command, ...) __attribute__((alias("fcntl64")));

int close(int descriptor) {
    static auto* next = Next<int(int)>("close");
    {
        const std::lock_guard guard(AllLocks().mutex);
        AllLocks().used.erase(descriptor);
        AllLocks().dead.erase(descriptor);
        std::erase_if(AllLocks().held, [&](const HeldLock& lock) {
            if (lock.descriptor != descriptor && !OpenedAlike(lock.descriptor, descriptor))
                return false;
            struct flock free = {};
            free.l_type = F_UNLCK;
            free.l_start = lock.first;
            free.l_len = lock.end == INT64_MAX ? 0 : lock.end - lock.first;
            CallFcntl(lock.descriptor, F_OFD_SETLK, &free);
            return true;
        });
    }
    return next(descriptor);
}

int statfs64(const char* path, struct statfs64* result) {
    static auto* next = Next<int(const char*, struct statfs64*)>("statfs64");
    const int code = next(path, result);
    result->f_type = SMB2_SUPER_MAGIC;
    return code;
}

int statfs(const char* path, struct statfs* result) {
    return ::statfs64(path, reinterpret_cast<struct statfs64*>(result));
}

}  // extern "C"
