#pragma once

#include <QtGlobal>

#include <memory>
#include <sys/types.h>
#include <vector>

/// Locks on bytes of a file, by which programs on any computer tell each other who uses it. They
/// die with the process. None is ever shared with others, raised or taken twice, since an SMB
/// server refuses that even to a lock's owner.
class FileLocks {
public:
    struct Bytes {
        off_t first;
        off_t count;

        bool operator==(const Bytes&) const = default;
    };
    enum class Result { Locked, Refused, Failed };

    /// Each user of the file locks one byte of `users`.
    explicit FileLocks(Bytes users) : m_users(users) {}
    ~FileLocks() { UnlockAll(); }
    Q_DISABLE_COPY_MOVE(FileLocks)

    /// Opens the file, or opens it anew after a connection was lost, with the flags of open(2).
    /// Returns false when it can't be opened. With `O_RDONLY`, locks exclude writers alone.
    bool Open(const char* path, int flags);

    /// Returns at once. Bytes that are locked already stay so.
    Result Lock(Bytes bytes);
    /// Does nothing when exactly these bytes aren't locked.
    void Unlock(Bytes bytes);
    void UnlockAll();

    /// Locks a free one of the users' bytes.
    Result LockOwn();
    void UnlockOwn() { Unlock(m_own); }
    /// Locks the bytes of all other users. Refused, and nothing is locked, when there is one.
    Result LockOthers();
    void UnlockOthers();

    /// Makes a network client ask the server for the file's size.
    void RefreshSize() const;

private:
    struct OpenFile;

    static std::shared_ptr<OpenFile> FileOf(int descriptor);
    bool Set(short type, Bytes bytes) const;
    Bytes Below() const { return {m_users.first, m_own.first - m_users.first}; }
    Bytes Above() const {
        return {m_own.first + 1, m_users.first + m_users.count - m_own.first - 1};
    }

    Bytes m_users;
    Bytes m_own = m_users;
    std::vector<Bytes> m_locked;
    std::shared_ptr<OpenFile> m_file;
    int m_descriptor = -1;
    short m_type = 0;
};
