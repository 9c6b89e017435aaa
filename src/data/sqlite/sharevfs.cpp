#include "data/sqlite/sharevfs.h"

#include "data/filelocks.h"
#include "data/sqlite/readahead.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>

#include <sqlite3.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <ctime>
#include <fcntl.h>
#include <linux/magic.h>
#include <new>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>

using namespace std::chrono_literals;

namespace {

// These are the bytes that SQLite itself locks, so that both kinds of locks exclude each other.
constexpr FileLocks::Bytes pending = {0x40000000, 1};
constexpr FileLocks::Bytes reserved = {pending.first + 1, 1};
constexpr FileLocks::Bytes readers = {pending.first + 2, 510};

// Each program that starts to read holds the pending byte for a moment.
constexpr int triesForPending = 5;
constexpr auto pauseForPending = 1ms;

/// What the functions at the end ask of an open file. SQLite leaves such numbers to others.
constexpr int isOtherWaiting = 7001;
constexpr int setCheckAfterPause = 7002;

// For up to a second after a journal was deleted, a server may refuse to create a new one.
constexpr auto patienceForJournal = 3s;
constexpr auto pauseForJournal = 50ms;

// A server waits at least this long before it releases the locks of a computer that it lost.
constexpr auto shortestLoss = 5s;

// After so long, an SMB client may have given up a silent server and lost its locks. An NFS server
// waits longer for a silent client.
constexpr auto longestSilence = 15s;

// These bytes change with each transaction. By them SQLite knows whether its pages are still right.
constexpr qint64 versionPlace = 24;
using Version = std::array<char, 16>;

/// Returns a time that also passes while the computer sleeps.
std::chrono::nanoseconds TimeSinceBoot() {
    timespec now = {};
    ::clock_gettime(CLOCK_BOOTTIME, &now);
    return std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec);
}

enum class Share { None, Smb, Nfs };

Share ShareOf(const QByteArray& folder) {
    struct statfs system = {};
    if (::statfs(folder.constData(), &system) != 0)
        return Share::None;
    switch (quint32(system.f_type)) {
        case SMB_SUPER_MAGIC:
        case CIFS_SUPER_MAGIC:
        case SMB2_SUPER_MAGIC:
            return Share::Smb;
        case NFS_SUPER_MAGIC:
            return Share::Nfs;
        default:
            return Share::None;
    }
}

QByteArray FolderOf(const char* path) {
    return QFile::encodeName(QFileInfo(QFile::decodeName(path)).path());
}

/// A database file on a network share. It reads and writes through the descriptor that holds its
/// locks. When the server has lost this computer for a while and given its locks to others, an NFS
/// client refuses to send pages that were written there. Those of any other descriptor would still
/// overwrite the work of the others. SQLite's own file object follows this one in memory and only
/// answers questions.
class SharedFile : public sqlite3_file {
public:
    SharedFile(const char* path, Share share);
    ~SharedFile() { std::erase(openFiles, this); }
    Q_DISABLE_COPY_MOVE(SharedFile)

    /// Returns the open database to which a journal belongs, or null if it isn't on a share. Of
    /// several connections to one file, returns the one that holds the write lock.
    static SharedFile* DatabaseOf(const char* journal);

    sqlite3_file* Below() { return reinterpret_cast<sqlite3_file*>(this + 1); }
    bool OpenLocks();

    int Lock(int level);
    void Unlock(int level);
    int CheckReservedLock(int* isReserved);

    bool IsOtherWaiting();
    void SetCheckAfterPause(std::function<bool()> check) { m_checkAfterPause = std::move(check); }

    int Read(void* bytes, int count, qint64 offset);
    int Write(const void* bytes, int count, qint64 offset);
    int Truncate(qint64 size);
    int Sync() const { return m_locks.Sync() ? SQLITE_OK : SQLITE_IOERR_FSYNC; }

    /// Asks the server about the journal. Returns 0 or the number of the error.
    int ReadJournal(struct statx& journal) const;
    /// Returns whether the server may have lost this computer since a transaction began, and others
    /// have written meanwhile. What has been read is wrong then.
    bool IsOutdated() const;
    /// Remembers the journal that this connection has just opened for writing.
    void NoteJournal();
    /// Deletes the journal with the given function, which ends the transaction.
    template <typename Function>
    int DeleteJournal(const Function& remove);

private:
    bool MayWrite();
    bool HadPause() const;
    bool HasLocks();
    void NoteVersion(const char* page, int count, qint64 offset);
    FileLocks::Result LockPending();
    int LockShared();
    int LockExclusive();

    static inline std::vector<SharedFile*> openFiles;

    const char* m_path;
    const char* m_journalPath;
    Share m_share;
    FileLocks m_locks{readers};
    ReadAhead m_ahead{[this](char* bytes, qint64 count, qint64 offset) {
        return m_locks.Read(bytes, size_t(count), offset);
    }};
    int m_level = SQLITE_LOCK_NONE;
    std::chrono::nanoseconds m_lockedAt{};  ///< 0 after a lost connection
    std::function<bool()> m_checkAfterPause;
    Version m_version{};    ///< as it was read or written last
    quint64 m_journal = 0;  ///< the inode of the journal in use
    bool m_isLost = false;  ///< others have undone the unfinished transaction
    std::chrono::nanoseconds m_lastWrite{};
};

int LockCode(FileLocks::Result result) {
    switch (result) {
        case FileLocks::Result::Locked:
            return SQLITE_OK;
        case FileLocks::Result::Refused:
            return SQLITE_BUSY;
        default:
            return SQLITE_IOERR_LOCK;
    }
}

SharedFile::SharedFile(const char* path, Share share)
    : sqlite3_file{}, m_path(path), m_journalPath(sqlite3_filename_journal(path)), m_share(share) {
    openFiles.push_back(this);
}

SharedFile* SharedFile::DatabaseOf(const char* journal) {
    SharedFile* found = nullptr;
    for (SharedFile* file : openFiles)
        if (qstrcmp(file->m_journalPath, journal) == 0 &&
            (!found || file->m_level > found->m_level))
            found = file;
    return found;
}

bool SharedFile::OpenLocks() {
    // Only a descriptor that may write can take exclusive locks, and read-only connections need
    // them too. While the server can't be reached, nothing tells whether this one may write. When
    // the network has just come back, the first call can still fail.
    if (m_locks.Open(m_path, O_RDWR))
        return true;
    const bool mayNotWrite = errno == EACCES || errno == EPERM || errno == EROFS;
    return m_locks.Open(m_path, mayNotWrite ? O_RDONLY : O_RDWR);
}

FileLocks::Result SharedFile::LockPending() {
    FileLocks::Result result = m_locks.Lock(pending);
    for (int i = 1; i < triesForPending && result == FileLocks::Result::Refused; ++i) {
        std::this_thread::sleep_for(pauseForPending);
        result = m_locks.Lock(pending);
    }
    return result;
}

int SharedFile::Lock(int level) {
    if (level <= m_level)
        return SQLITE_OK;
    const int code = level == SQLITE_LOCK_SHARED     ? LockShared()
                     : level == SQLITE_LOCK_RESERVED ? LockCode(m_locks.Lock(reserved))
                                                     : LockExclusive();
    if (code == SQLITE_OK)
        m_level = level;
    return code;
}

int SharedFile::LockShared() {
    m_journal = 0;
    m_isLost = false;
    const auto start = TimeSinceBoot();
    FileLocks::Result result = LockPending();
    // After a lost connection, the old descriptor can't be used any more.
    if (result == FileLocks::Result::Failed) {
        m_lockedAt = {};
        if (OpenLocks())
            result = LockPending();
    }
    if (result == FileLocks::Result::Locked) {
        result = m_locks.LockOwn();
        m_locks.Unlock(pending);
    }
    if (result != FileLocks::Result::Locked)
        return LockCode(result);
    m_locks.RefreshSize();
    // A lost connection can also have delayed this lock.
    const bool hadPause = TimeSinceBoot() - m_lockedAt > longestSilence;
    if (hadPause && m_checkAfterPause && !m_checkAfterPause()) {
        m_locks.UnlockOwn();
        return SQLITE_IOERR_LOCK;
    }
    m_lockedAt = start;
    return SQLITE_OK;
}

/// If others are still reading, the pending byte stays locked, so that no more can start before
/// SQLite tries again.
int SharedFile::LockExclusive() {
    FileLocks::Result result = m_locks.Lock(pending);
    if (result == FileLocks::Result::Locked)
        result = m_locks.LockOthers();
    return LockCode(result);
}

void SharedFile::Unlock(int level) {
    m_locks.UnlockOthers();
    m_locks.Unlock(reserved);
    m_locks.Unlock(pending);
    if (level == SQLITE_LOCK_NONE) {
        m_ahead.Forget();
        m_locks.UnlockOwn();
    }
    m_level = std::min(m_level, level);
}

int SharedFile::CheckReservedLock(int* isReserved) {
    *isReserved = m_level > SQLITE_LOCK_SHARED;
    if (*isReserved)
        return SQLITE_OK;
    // The pending byte keeps two programs from asking at once. Each would take the other for a live
    // writer, and neither would undo the unfinished transaction of a dead one.
    FileLocks::Result result = LockPending();
    if (result != FileLocks::Result::Locked)
        return LockCode(result);
    result = m_locks.Lock(reserved);
    m_locks.Unlock(reserved);
    m_locks.Unlock(pending);
    *isReserved = result == FileLocks::Result::Refused;
    return result == FileLocks::Result::Failed ? SQLITE_IOERR_CHECKRESERVEDLOCK : SQLITE_OK;
}

/// Whoever wants to save keeps the pending byte until all others have read.
bool SharedFile::IsOtherWaiting() {
    const FileLocks::Result result = LockPending();
    m_locks.Unlock(pending);
    return result == FileLocks::Result::Refused;
}

void SharedFile::NoteVersion(const char* page, int count, qint64 offset) {
    if (offset <= versionPlace && versionPlace + qint64(m_version.size()) <= offset + count)
        std::copy_n(page + versionPlace - offset, m_version.size(), m_version.begin());
}

int SharedFile::Read(void* bytes, int count, qint64 offset) {
    auto* page = static_cast<char*>(bytes);
    // Without a lock, others can write at any time.
    const qint64 there = m_level == SQLITE_LOCK_NONE ? m_locks.Read(page, size_t(count), offset)
                                                     : m_ahead.Read(page, count, offset);
    if (there < 0)
        return SQLITE_IOERR_READ;
    std::fill(page + there, page + count, '\0');
    NoteVersion(page, count, offset);
    return there == count ? SQLITE_OK : SQLITE_IOERR_SHORT_READ;
}

int SharedFile::Write(const void* bytes, int count, qint64 offset) {
    if (!MayWrite())
        return SQLITE_IOERR_WRITE;
    const auto* page = static_cast<const char*>(bytes);
    if (m_locks.Write(page, size_t(count), offset)) {
        NoteVersion(page, count, offset);
        return SQLITE_OK;
    }
    return errno == ENOSPC ? SQLITE_FULL : SQLITE_IOERR_WRITE;
}

int SharedFile::Truncate(qint64 size) {
    return MayWrite() && m_locks.Truncate(size) ? SQLITE_OK : SQLITE_IOERR_TRUNCATE;
}

int SharedFile::ReadJournal(struct statx& journal) const {
    if (m_share == Share::Nfs) {
        const int folder = ::open(FolderOf(m_path).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (folder >= 0)
            ::close(folder);
    }
    // With fewer flags, this computer may miss a journal that another one has just created.
    const int flags = AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT | AT_STATX_FORCE_SYNC;
    return ::statx(AT_FDCWD, m_journalPath, flags, STATX_BASIC_STATS, &journal) == 0 ? 0 : errno;
}

bool SharedFile::IsOutdated() const {
    if (TimeSinceBoot() - m_lockedAt <= shortestLoss)
        return false;
    Version now{};
    return m_locks.Read(now.data(), now.size(), versionPlace) < 0 || now != m_version;
}

void SharedFile::NoteJournal() {
    struct statx journal = {};
    m_journal = ReadJournal(journal) == 0 ? journal.stx_ino : 0;
    m_lastWrite = TimeSinceBoot();
}

/// Returns true when the server may have lost this computer since the last write of a transaction.
bool SharedFile::HadPause() const {
    return m_journal != 0 && TimeSinceBoot() - m_lastWrite > shortestLoss;
}

/// Asks the server whether this computer still has the locks of a writer.
bool SharedFile::HasLocks() {
    if (m_share == Share::Nfs) {
        // Without them the client refuses to write anything, even the first byte as it is.
        char first = 0;
        const ssize_t size = m_locks.Read(&first, 1, 0);
        return size >= 0 && m_locks.Write(&first, size_t(size), 0) && m_locks.Sync();
    }
    // Nobody else can take this lock in between, since the pending byte and those of all readers
    // stay locked.
    if (m_level < SQLITE_LOCK_EXCLUSIVE)
        return true;
    m_locks.Unlock(reserved);
    return m_locks.Lock(reserved) == FileLocks::Result::Locked;
}

/// Returns false when the server lost this computer for a while and another program has undone the
/// unfinished transaction. Writing on would damage the file.
bool SharedFile::MayWrite() {
    m_ahead.Forget();
    const auto start = TimeSinceBoot();
    // The journal alone is no proof, because the next one often gets the inode of a deleted one.
    struct statx journal = {};
    if (HadPause() && (!HasLocks() || ReadJournal(journal) != 0 || journal.stx_ino != m_journal))
        m_isLost = true;
    // The start of the write counts, because a lost connection can delay its end for minutes.
    m_lastWrite = start;
    return !m_isLost;
}

template <typename Function>
int SharedFile::DeleteJournal(const Function& remove) {
    if (!MayWrite())
        return SQLITE_IOERR_WRITE;
    const int code = remove();
    // When a lost connection has delayed the deletion, others may have undone the transaction
    // first.
    return code == SQLITE_OK && HadPause() && !HasLocks() ? SQLITE_IOERR_DELETE : code;
}

SharedFile& Of(sqlite3_file* file) {
    return *static_cast<SharedFile*>(file);
}

/// Calls the same function of SQLite's own file object.
template <auto function, typename... Arguments>
auto PassDown(sqlite3_file* file, Arguments... arguments) {
    sqlite3_file* below = Of(file).Below();
    return (below->pMethods->*function)(below, arguments...);
}

int Close(sqlite3_file* file) {
    const int code = PassDown<&sqlite3_io_methods::xClose>(file);
    Of(file).~SharedFile();
    return code;
}

int Control(sqlite3_file* file, int operation, void* argument) {
    if (operation == isOtherWaiting)
        *static_cast<bool*>(argument) = Of(file).IsOtherWaiting();
    else if (operation == setCheckAfterPause)
        Of(file).SetCheckAfterPause(std::move(*static_cast<std::function<bool()>*>(argument)));
    else
        return PassDown<&sqlite3_io_methods::xFileControl>(file, operation, argument);
    return SQLITE_OK;
}

const sqlite3_io_methods methods = {
    .iVersion = 2,
    .xClose = Close,
    .xRead = [](sqlite3_file* file, void* bytes, int count,
                sqlite3_int64 offset) { return Of(file).Read(bytes, count, offset); },
    .xWrite = [](sqlite3_file* file, const void* bytes, int count,
                 sqlite3_int64 offset) { return Of(file).Write(bytes, count, offset); },
    .xTruncate = [](sqlite3_file* file, sqlite3_int64 size) { return Of(file).Truncate(size); },
    .xSync = [](sqlite3_file* file, int) { return Of(file).Sync(); },
    .xFileSize = PassDown<&sqlite3_io_methods::xFileSize>,
    .xLock = [](sqlite3_file* file, int level) { return Of(file).Lock(level); },
    .xUnlock =
        [](sqlite3_file* file, int level) {
            Of(file).Unlock(level);
            return SQLITE_OK;
        },
    .xCheckReservedLock = [](sqlite3_file* file,
                             int* result) { return Of(file).CheckReservedLock(result); },
    .xFileControl = Control,
    .xSectorSize = PassDown<&sqlite3_io_methods::xSectorSize>,
    .xDeviceCharacteristics = PassDown<&sqlite3_io_methods::xDeviceCharacteristics>,
    .xShmMap = PassDown<&sqlite3_io_methods::xShmMap>,
    .xShmLock = PassDown<&sqlite3_io_methods::xShmLock>,
    .xShmBarrier = PassDown<&sqlite3_io_methods::xShmBarrier>,
    .xShmUnmap = PassDown<&sqlite3_io_methods::xShmUnmap>,
};

sqlite3_vfs* Below(sqlite3_vfs* vfs) {
    return static_cast<sqlite3_vfs*>(vfs->pAppData);
}

/// Calls the same function of SQLite's own VFS.
template <auto function, typename... Arguments>
auto PassDown(sqlite3_vfs* vfs, Arguments... arguments) {
    return (Below(vfs)->*function)(Below(vfs), arguments...);
}

int OpenDatabase(sqlite3_vfs* vfs, const char* path, Share share, sqlite3_file* memory, int flags,
                 int* outFlags) {
    auto* file = new (memory) SharedFile(path, share);
    int code = Below(vfs)->xOpen(Below(vfs), path, file->Below(), flags, outFlags);
    if (code == SQLITE_OK && !file->OpenLocks()) {
        file->Below()->pMethods->xClose(file->Below());
        code = SQLITE_CANTOPEN;
    }
    if (code == SQLITE_OK)
        file->pMethods = &methods;
    else
        file->~SharedFile();
    return code;
}

int OpenJournal(sqlite3_vfs* vfs, SharedFile& database, const char* path, sqlite3_file* file,
                int flags, int* outFlags) {
    // A journal of wrong pages would damage the file when others play it back.
    if ((flags & SQLITE_OPEN_CREATE) && database.IsOutdated())
        return SQLITE_IOERR_LOCK;
    const QDeadlineTimer deadline(patienceForJournal);
    int code = 0;
    while (true) {
        errno = 0;
        code = Below(vfs)->xOpen(Below(vfs), path, file, flags, outFlags);
        if (code == SQLITE_OK || errno != ENOENT || !(flags & SQLITE_OPEN_CREATE) ||
            deadline.hasExpired())
            break;
        std::this_thread::sleep_for(pauseForJournal);
    }
    if (code == SQLITE_OK && (flags & SQLITE_OPEN_READWRITE))
        database.NoteJournal();
    return code;
}

int Open(sqlite3_vfs* vfs, const char* path, sqlite3_file* file, int flags, int* outFlags) {
    if (path && (flags & SQLITE_OPEN_MAIN_DB))
        if (const Share share = ShareOf(FolderOf(path)); share != Share::None)
            return OpenDatabase(vfs, path, share, file, flags, outFlags);
    if (path && (flags & SQLITE_OPEN_MAIN_JOURNAL))
        if (SharedFile* database = SharedFile::DatabaseOf(path))
            return OpenJournal(vfs, *database, path, file, flags, outFlags);
    return PassDown<&sqlite3_vfs::xOpen>(vfs, path, file, flags, outFlags);
}

int Delete(sqlite3_vfs* vfs, const char* path, int syncFolder) {
    SharedFile* database = SharedFile::DatabaseOf(path);
    const auto remove = [&] { return PassDown<&sqlite3_vfs::xDelete>(vfs, path, syncFolder); };
    return database ? database->DeleteJournal(remove) : remove();
}

int Access(sqlite3_vfs* vfs, const char* path, int flags, int* result) {
    const SharedFile* database = SharedFile::DatabaseOf(path);
    if (!database || flags != SQLITE_ACCESS_EXISTS)
        return PassDown<&sqlite3_vfs::xAccess>(vfs, path, flags, result);
    struct statx journal = {};
    const int error = database->ReadJournal(journal);
    // An empty journal has nothing to undo.
    *result = error == 0 && journal.stx_size > 0;
    return error == 0 || error == ENOENT ? SQLITE_OK : SQLITE_IOERR_ACCESS;
}

sqlite3_vfs MakeVfs() {
    sqlite3_vfs* below = sqlite3_vfs_find(nullptr);
    return {
        .iVersion = 2,
        .szOsFile = int(sizeof(SharedFile)) + below->szOsFile,
        .mxPathname = below->mxPathname,
        .zName = "orlanda",
        .pAppData = below,
        .xOpen = Open,
        .xDelete = Delete,
        .xAccess = Access,
        .xFullPathname = PassDown<&sqlite3_vfs::xFullPathname>,
        .xDlOpen = PassDown<&sqlite3_vfs::xDlOpen>,
        .xDlError = PassDown<&sqlite3_vfs::xDlError>,
        .xDlSym = PassDown<&sqlite3_vfs::xDlSym>,
        .xDlClose = PassDown<&sqlite3_vfs::xDlClose>,
        .xRandomness = PassDown<&sqlite3_vfs::xRandomness>,
        .xSleep = PassDown<&sqlite3_vfs::xSleep>,
        .xCurrentTime = PassDown<&sqlite3_vfs::xCurrentTime>,
        .xGetLastError = PassDown<&sqlite3_vfs::xGetLastError>,
        .xCurrentTimeInt64 = PassDown<&sqlite3_vfs::xCurrentTimeInt64>,
    };
}

}  // namespace

const char* ShareVfs() {
    static sqlite3_vfs vfs = MakeVfs();
    static const int registered = sqlite3_vfs_register(&vfs, 0);
    Q_UNUSED(registered)
    return vfs.zName;
}

bool IsOtherWaiting(sqlite3* database) {
    bool isWaiting = false;
    sqlite3_file_control(database, "main", isOtherWaiting, &isWaiting);
    return isWaiting;
}

void SetCheckAfterPause(sqlite3* database, std::function<bool()> check) {
    sqlite3_file_control(database, "main", setCheckAfterPause, &check);
}
