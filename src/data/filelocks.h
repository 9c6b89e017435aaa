#pragma once

#include <QByteArray>

#include <memory>
#include <sys/types.h>
#include <vector>

/// Locks on bytes of a file, which show programs on all computers who uses it. The system releases
/// them when the process ends. They work on network shares too: no lock is shared, made stronger or
/// taken twice, because an SMB server refuses that even to the owner of the lock. The file is read
/// and written through the descriptor that holds them, so that an NFS server refuses what arrives
/// after it has given the locks to others.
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
    ~FileLocks();
    Q_DISABLE_COPY_MOVE(FileLocks)

    /// Opens the file with the flags of open(2), and returns false on failure. Called again after
    /// the connection to the server was lost, it releases all locks and opens the file anew. With
    /// `O_RDONLY`, the locks keep out only programs that opened the file for writing.
    bool Open(const char* path, int flags);

    /// Never waits. Succeeds when this object has locked exactly these bytes before.
    Result Lock(Bytes bytes);
    /// Does nothing unless this object has locked exactly these bytes.
    void Unlock(Bytes bytes);

    /// Locks one of the users' bytes that is free.
    Result LockOwn();
    void UnlockOwn() { Unlock(m_own); }
    off_t Own() const { return m_own.first; }
    /// Locks the bytes of all other users. If one of them is in use, locks nothing.
    Result LockOthers();
    void UnlockOthers();

    /// Returns how many bytes the file holds there, at most `size`, or -1 after an error.
    ssize_t Read(char* bytes, size_t size, off_t place) const;
    /// These return false after an error, which `errno` tells.
    bool Write(const char* bytes, size_t size, off_t place) const;
    bool Truncate(off_t size) const;
    bool Sync() const;

    /// Makes this computer ask a file server for the present size of the file.
    void RefreshSize() const;

private:
    struct OpenFile;

    static std::shared_ptr<OpenFile> FileOf(int descriptor);
    void Close();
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
