#include "data/filelocks.h"

#include <QRandomGenerator>

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <map>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

// With a hundred users, one of so many random bytes is still almost certain to be free.
constexpr int triesForOwn = 8;

}  // namespace

/// All descriptors with which this process locks one file. On an SMB share, closing one of them
/// releases the locks of the others, so they are closed together, when the last one is not needed
/// any more.
struct FileLocks::OpenFile {
    std::vector<int> descriptors;

    ~OpenFile() {
        for (const int descriptor : descriptors)
            ::close(descriptor);
    }
};

std::shared_ptr<FileLocks::OpenFile> FileLocks::FileOf(int descriptor) {
    static std::map<std::pair<dev_t, ino_t>, std::weak_ptr<OpenFile>> files;
    std::erase_if(files, [](const auto& file) { return file.second.expired(); });
    struct stat id = {};
    ::fstat(descriptor, &id);
    std::weak_ptr<OpenFile>& known = files[{id.st_dev, id.st_ino}];
    std::shared_ptr<OpenFile> file = known.lock();
    if (!file)
        known = file = std::make_shared<OpenFile>();
    file->descriptors.push_back(descriptor);
    return file;
}

FileLocks::~FileLocks() {
    while (!m_locked.empty())
        Unlock(m_locked.back());
}

bool FileLocks::Open(const char* path, int flags) {
    Close();
    const int descriptor = ::open(path, flags | O_CLOEXEC, 0666);
    if (descriptor < 0)
        return false;
    m_file = FileOf(descriptor);
    m_descriptor = descriptor;
    m_type = (flags & O_ACCMODE) == O_RDONLY ? F_RDLCK : F_WRLCK;
    return true;
}

/// After a lost connection, this computer believes in the old locks until their descriptor is
/// closed, and would refuse new ones. The locks of the file's other descriptors are lost as well.
void FileLocks::Close() {
    if (m_descriptor < 0)
        return;
    std::erase(m_file->descriptors, m_descriptor);
    ::close(std::exchange(m_descriptor, -1));
    m_locked.clear();
}

bool FileLocks::Set(short type, Bytes bytes) const {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = bytes.first;
    lock.l_len = bytes.count;
    return ::fcntl(m_descriptor, F_OFD_SETLK, &lock) == 0;
}

FileLocks::Result FileLocks::Lock(Bytes bytes) {
    // To the system, a count of 0 means all bytes up to the end.
    if (bytes.count == 0 || std::ranges::find(m_locked, bytes) != m_locked.end())
        return Result::Locked;
    if (!Set(m_type, bytes))
        return errno == EAGAIN || errno == EACCES ? Result::Refused : Result::Failed;
    m_locked.push_back(bytes);
    return Result::Locked;
}

void FileLocks::Unlock(Bytes bytes) {
    if (std::erase(m_locked, bytes) > 0 && !Set(F_UNLCK, bytes))
        Close();
}

FileLocks::Result FileLocks::LockOwn() {
    Result result = Result::Refused;
    for (int i = 0; i < triesForOwn && result == Result::Refused; ++i) {
        m_own = {m_users.first + QRandomGenerator::system()->bounded(int(m_users.count)), 1};
        result = Lock(m_own);
    }
    return result;
}

FileLocks::Result FileLocks::LockOthers() {
    Result result = Lock(Below());
    if (result == Result::Locked)
        result = Lock(Above());
    if (result != Result::Locked)
        UnlockOthers();
    return result;
}

void FileLocks::UnlockOthers() {
    Unlock(Below());
    Unlock(Above());
}

ssize_t FileLocks::Read(char* bytes, size_t size, off_t place) const {
    size_t done = 0;
    while (done < size) {
        const ssize_t count = TEMP_FAILURE_RETRY(
            ::pread(m_descriptor, bytes + done, size - done, place + off_t(done)));
        if (count < 0)
            return -1;
        if (count == 0)
            break;
        done += size_t(count);
    }
    return ssize_t(done);
}

bool FileLocks::Write(const char* bytes, size_t size, off_t place) const {
    size_t done = 0;
    while (done < size) {
        const ssize_t count = TEMP_FAILURE_RETRY(
            ::pwrite(m_descriptor, bytes + done, size - done, place + off_t(done)));
        if (count <= 0)
            return false;
        done += size_t(count);
    }
    return true;
}

bool FileLocks::Truncate(off_t size) const {
    return TEMP_FAILURE_RETRY(::ftruncate(m_descriptor, size)) == 0;
}

bool FileLocks::Sync() const {
    return ::fsync(m_descriptor) == 0;
}

void FileLocks::RefreshSize() const {
    ::lseek(m_descriptor, 0, SEEK_END);
}
