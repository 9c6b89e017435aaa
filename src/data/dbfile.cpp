#include "data/dbfile.h"

#include "data/connection.h"
#include "data/databaseidentity.h"
#include "data/duecopy.h"
#include "data/file/writecounters.h"
#include "data/presence.h"
#include "data/sqlite/database.h"
#include "data/sqlite/sharevfs.h"
#include "data/sqlite/statement.h"
#include "util/files/outputfile.h"
#include "util/values/clock.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QRegularExpression>

#include <sqlite3.h>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <functional>
#include <memory>
#include <sys/stat.h>
#include <tuple>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

DbError Failure(const QString& text, const QString& path) {
    return {DbError::Kind::Other, text.arg(QDir::toNativeSeparators(path))};
}

/// Returns the file to which a path leads, following links. When there is no file yet, returns the
/// absolute path.
QString RealPath(const QString& path) {
    const QString file = QFileInfo(path).canonicalFilePath();
    return file.isEmpty() ? QFileInfo(path).absoluteFilePath() : file;
}

void RequireOther(const QString& source, const QString& target) {
    if (DbFile::IsSameFile(source, target))
        throw Failure(u"Файл \"%1\" не может быть заменён своей же копией."_s, target);
}

void RequireFree(const QString& path) {
    if (QFileInfo::exists(path))
        throw Failure(u"Файл \"%1\" уже существует."_s, path);
}

/// Makes sure that a file's contents, or a folder's list of names, are on the disk.
bool Sync(const QString& path) {
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    const bool synced = file >= 0 && ::fsync(file) == 0;
    if (file >= 0)
        ::close(file);
    return synced;
}

void SyncFolderOf(const QString& path) {
    // The result is ignored, since some network shares don't support this call.
    Sync(QFileInfo(path).path());
}

/// Gives a file a new name, and throws when that name is taken. The old name may remain. Uses a
/// hard link, since renaming would overwrite an existing file, and renames only where links are not
/// supported.
void NameAnew(const QString& file, const QString& name) {
    const QByteArray from = QFile::encodeName(file);
    const QByteArray to = QFile::encodeName(name);
    if (::link(from.constData(), to.constData()) == 0)
        return;
    if (errno == EEXIST || ::rename(from.constData(), to.constData()) != 0)
        throw Failure(u"Не удаётся создать файл \"%1\"."_s, name);
}

/// Gives a file a second name, so that its first name can be taken by another file without ever
/// being missing. Where links are not supported, the file is copied.
void KeepAs(const QString& name, const QString& file) {
    if (::link(QFile::encodeName(file).constData(), QFile::encodeName(name).constData()) != 0 &&
        !QFile::copy(file, name))
        throw Failure(u"Не удаётся создать файл \"%1\"."_s, name);
}

/// Uses the journal that a crash left beside the file to undo the unfinished write. The journal
/// stays if that fails. SQLite looks for it, because a network client may not see it yet.
void PlayJournal(const QString& path) {
    if (!QFile::exists(path))
        return;
    try {
        Database(path).Run("SELECT 1 FROM sqlite_schema");
    } catch (const DbError&) {
    }
}

/// Locks a file that is going to be replaced. Otherwise another program could go on writing into
/// the old file, and those changes would be lost.
std::unique_ptr<Presence> Reserve(const QString& path) {
    auto presence = std::make_unique<Presence>(path);
    presence->TakeExclusively();
    return presence;
}

/// Does the same for the target of a copy, but only if its lock file exists. Without one nobody has
/// the target open, and creating one would add a file to a backup folder, where the number of files
/// is limited.
std::unique_ptr<Presence> ReserveTarget(const QString& path) {
    return QFile::exists(Presence::FileOf(path)) ? Reserve(path) : nullptr;
}

/// Reads the whole file. Throws when that fails.
bool IsSound(Database& database) {
    Statement check(database, "PRAGMA quick_check(1)");
    return check.Step() && check.Text(0) == u"ok";
}

/// A new database that is written beside its target and replaces it when it is complete. The
/// destructor deletes the file unless that has happened.
class NewFile {
public:
    explicit NewFile(const QString& target)
        : m_target(RealPath(target)),
          m_path(m_target + ending +
                 QString::number(QRandomGenerator::system()->generate64(), 36)) {
        RemoveLeftovers();
    }
    ~NewFile() {
        QFile::remove(m_path);
        QFile::remove(DbFile::JournalOf(m_path));
        QFile::remove(m_path + lockEnding);
    }
    Q_DISABLE_COPY_MOVE(NewFile)

    const QString& Path() const { return m_path; }

    /// Passes the path to `write`. Throws unless the result can be read completely and is a sound
    /// database.
    void Write(const std::function<void(const QString& path)>& write) const {
        try {
            write(m_path);
            Check();
        } catch (const DbError& error) {
            // On its own, an error about a full disk or a damaged page would sound as if the user's
            // data were lost.
            const QString text =
                u"Копия базы данных в папке \"%1\" не создана, сама база осталась без изменений. "_s;
            throw DbError(error.kind(), text.arg(QFileInfo(m_target).path()) + error.Text());
        }
    }

    /// Replaces the target in one step. The new file gets the rights of the old one.
    void TakePlace() {
        InheritRights();
        TakeName();
    }
    /// Does the same, but keeps the rights of the new file.
    void TakeName() {
        RequireSynced();
        // A journal that stayed would be applied to the new file and damage it.
        PlayJournal(m_target);
        QFile::remove(DbFile::JournalOf(m_target));
        if (::rename(QFile::encodeName(m_path).constData(),
                     QFile::encodeName(m_target).constData()) != 0)
            throw Failure(u"Не удаётся записать файл \"%1\"."_s, m_target);
        SyncFolderOf(m_target);
    }

    /// Takes the name only if it is free.
    void TakeFreeName() {
        RequireSynced();
        // A deleted database of the same name may have left a journal.
        QFile::remove(DbFile::JournalOf(m_target));
        NameAnew(m_path, m_target);
        SyncFolderOf(m_target);
    }

    void RequireSynced() const {
        if (!Sync(m_path))
            throw Failure(u"Не удаётся записать файл \"%1\" на диск."_s, m_target);
    }

private:
    void Check() const {
        Database database(m_path, Database::Access::ReadOnly);
        if (!IsSound(database))
            throw database.Error(SQLITE_CORRUPT);
    }

    /// Returns the time of a file that is written in the folder now, or no time. It comes from the
    /// file server, whose clock may differ from this computer's.
    QDateTime TimeInFolder() const {
        QFile probe(m_path);
        if (!probe.open(QFile::WriteOnly | QFile::NewOnly))
            return {};
        probe.close();
        const QDateTime time = QFileInfo(m_path).lastModified();
        probe.remove();
        return time;
    }

    /// Deletes what programs left in this folder when they were killed, for whatever target. Files
    /// of the last hour are kept, since another program may still be writing them.
    void RemoveLeftovers() const {
        static const QRegularExpression leftover(QRegularExpression::escape(ending) +
                                                 u"[0-9a-z]+(-journal|\\.ldb)?$"_s);
        const QFileInfoList files =
            QFileInfo(m_target).dir().entryInfoList({u'*' + ending + u'*'}, QDir::Files);
        const QDateTime now = files.isEmpty() ? QDateTime() : TimeInFolder();
        for (const QFileInfo& file : files)
            if (leftover.match(file.fileName()).hasMatch() &&
                file.lastModified().secsTo(now) > 3600)
                QFile::remove(file.filePath());
    }

    /// Gives the new file the group and mode of the old one, so that the same people can open it.
    void InheritRights() const {
        struct stat old;
        if (::stat(QFile::encodeName(m_target).constData(), &old) != 0)
            return;
        const QByteArray path = QFile::encodeName(m_path);
        std::ignore = ::chown(path.constData(), uid_t(-1), old.st_gid);
        ::chmod(path.constData(), old.st_mode & 0777);
    }

    static constexpr QLatin1StringView ending = ".tempdb"_L1;
    /// Of the file that a `Connection` to the new database leaves beside it.
    static constexpr QLatin1StringView lockEnding = ".ldb"_L1;
    QString m_target;
    QString m_path;
};

struct Glance {
    QByteArray start = QByteArray(24, '\0');
    bool damaged = false;
};

/// Reads through SQLite. Opening and closing the file directly would release the locks that this
/// process holds on it if the database is open.
Glance LookAt(const QString& path) {
    Glance glance;
    sqlite3* database = nullptr;
    sqlite3_file* file = nullptr;
    if (sqlite3_open_v2(path.toUtf8(), &database, SQLITE_OPEN_READONLY, ShareVfs()) == SQLITE_OK &&
        sqlite3_file_control(database, "main", SQLITE_FCNTL_FILE_POINTER, &file) == SQLITE_OK)
        file->pMethods->xRead(file, glance.start.data(), int(glance.start.size()), 0);
    // When a lock or a journal prevents reading, the file is not taken for damaged.
    const int code =
        sqlite3_exec(database, "SELECT 1 FROM sqlite_schema", nullptr, nullptr, nullptr);
    glance.damaged = code == SQLITE_CORRUPT || code == SQLITE_NOTADB;
    sqlite3_close(database);
    return glance;
}

/// Creates an empty file with the mode and group of `source`, so that at no moment more people can
/// open the copy than the original.
void CreateLike(const char* source, const QString& path) {
    struct stat original;
    const int file = ::stat(source, &original) != 0
                         ? -1
                         : ::open(QFile::encodeName(path).constData(),
                                  O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (file < 0)
        throw Failure(u"Не удаётся создать файл \"%1\"."_s, path);
    std::ignore = ::fchown(file, uid_t(-1), original.st_gid);
    ::fchmod(file, (original.st_mode & 0777) | S_IWUSR);
    ::close(file);
}

/// Copies all pages in one step, so that nobody can write in between.
void CopyPages(Database& from, const QString& path) {
    CreateLike(sqlite3_db_filename(from.Handle(), "main"), path);
    Database copy(path);
    sqlite3_backup* backup = sqlite3_backup_init(copy.Handle(), "main", from.Handle(), "main");
    if (!backup)
        throw copy.Error(sqlite3_errcode(copy.Handle()));
    sqlite3_backup_step(backup, -1);
    const int code = sqlite3_backup_finish(backup);
    if (code != SQLITE_OK)
        throw copy.Error(code);
}

/// Lets the counters of empty tables start at 1 again, as users expect after they have cleared a
/// table.
void ResetCountersOfEmptyTables(Database& database, const QStringList& except) {
    Statement resets(database,
                     "SELECT printf('DELETE FROM sqlite_sequence WHERE name = %Q "
                     "AND NOT EXISTS (SELECT 1 FROM \"%w\");', name, name), name "
                     "FROM sqlite_schema WHERE type = 'table' AND sql LIKE '%AUTOINCREMENT%'");
    QByteArray script = "BEGIN;";
    while (resets.Step())
        if (!except.contains(resets.Text(1)))
            script += resets.Text(0).toUtf8();
    database.Run(script + "COMMIT");
}

void WriteWithoutGaps(const QString& source, const QString& path, const QStringList& keptCounters) {
    Database database(source);
    CreateLike(QFile::encodeName(source).constData(), path);
    Statement vacuum(database, "VACUUM INTO ?");
    vacuum.BindText(1, path);
    vacuum.Step();
    Database copy(path);
    ResetCountersOfEmptyTables(copy, keptCounters);
}

/// Gives a database that is about to be replaced a second name, and returns that. Older files of
/// such names stay, since they may hold records that exist nowhere else.
QString KeepOld(const QString& database) {
    const QString old = FreePath(database + u".bak"_s);
    // A deleted file of that name may have left one.
    QFile::remove(DbFile::JournalOf(old));
    const NewFile kept(old);
    KeepAs(kept.Path(), database);
    kept.RequireSynced();
    NameAnew(kept.Path(), old);
    // A journal that could not be used is kept with the old file, which it may still repair.
    QFile::copy(DbFile::JournalOf(database), DbFile::JournalOf(old));
    return old;
}

/// Lets `write` create a new file, which then replaces the target.
void WriteAnew(const QString& target, const std::function<void(const QString& path)>& write) {
    NewFile file(target);
    file.Write(write);
    file.TakePlace();
}

/// Does the same with what `write` makes of an open database. The new file keeps its rights.
void WriteFrom(const Connection& from, const QString& target,
               const std::function<void(const QString& path)>& write) {
    RequireOther(from.Path(), target);
    const auto reserved = ReserveTarget(target);
    NewFile file(target);
    file.Write(write);
    file.TakeName();
}

bool IsDatabase(const QString& path) {
    const DbFile::Kind kind = DbFile::KindOf(path);
    return kind == DbFile::Kind::Ours || kind == DbFile::Kind::Damaged ||
           kind == DbFile::Kind::RealJet;
}

/// Returns true also for a file ".mdb" whose beginning is damaged, for the journal, which may be
/// needed to repair a database, and for the file of locks, without which two programs would not
/// know of each other.
bool BelongsToDatabase(const QString& path) {
    const QString file = RealPath(path);
    if (file.endsWith(".mdb"_L1, Qt::CaseInsensitive) && QFileInfo(file).size() > 0)
        return true;
    if (file.endsWith("-journal"_L1))
        return IsDatabase(file.chopped(8)) || IsDatabase(file);
    if (file.endsWith(".ldb"_L1))
        return IsDatabase(file.chopped(4) + u".mdb"_s) || IsDatabase(file.chopped(4)) ||
               IsDatabase(file);
    return IsDatabase(file);
}

// Other writers of files lie below this library, and must not replace a database either.
[[maybe_unused]] const bool isTestInstalled = (InstallDatabaseTest(BelongsToDatabase), true);

}  // namespace

DbFile::Kind DbFile::KindOf(const QString& path) {
    const QFileInfo file(path);
    if (!file.exists())
        return Kind::Missing;
    if (file.isDir())
        return Kind::Folder;
    if (!file.isReadable())
        return Kind::Unreadable;
    if (!file.isFile())
        return Kind::Unknown;
    if (file.size() == 0)
        return Kind::Empty;

    const Glance glance = LookAt(file.absoluteFilePath());
    if (glance.start.startsWith("SQLite format 3"))
        return glance.damaged ? Kind::Damaged : Kind::Ours;
    const QByteArray name = glance.start.sliced(4);
    const bool jet = name.startsWith("Standard Jet DB") || name.startsWith("Standard ACE DB");
    return jet ? Kind::RealJet : Kind::Unknown;
}

void DbFile::RequireOurs(const QString& path) {
    switch (KindOf(path)) {
        case Kind::Ours:
            return;
        case Kind::Missing:
            throw Failure(u"Файл базы данных \"%1\" не найден."_s, path);
        case Kind::Folder:
            throw Failure(u"\"%1\" — это папка, а не файл базы данных."_s, path);
        case Kind::Unreadable:
            throw Failure(u"Нет прав на чтение файла базы данных \"%1\"."_s, path);
        case Kind::Empty:
            throw Failure(u"Файл \"%1\" пуст: базы данных в нём нет."_s, path);
        case Kind::RealJet:
            throw Failure(
                u"Файл \"%1\" — база данных в формате Jet. Откройте его командой \"Открыть базу "
                u"данных...\": она преобразует его в новый файл."_s,
                path);
        case Kind::Unknown:
            throw Failure(u"Файл \"%1\" не является базой данных этой программы."_s, path);
        case Kind::Damaged:
            throw DbError(DbError::Kind::Damaged,
                          u"Файл базы данных \"%1\" повреждён. Восстановите его из резервной "
                          u"копии."_s.arg(path));
    }
}

bool DbFile::IsDamaged(const QString& path) {
    const Kind kind = KindOf(path);
    if (kind != Kind::Ours)
        return kind == Kind::Damaged;
    try {
        Database database(path, Database::Access::ReadOnly);
        return !IsSound(database);
    } catch (const DbError& error) {
        return error.kind() == DbError::Kind::Damaged || error.kind() == DbError::Kind::Other;
    }
}

bool DbFile::IsSameFile(const QString& path, const QString& otherPath) {
    std::error_code error;
    return std::filesystem::equivalent(QFile::encodeName(path).constData(),
                                       QFile::encodeName(otherPath).constData(), error);
}

void DbFile::Create(const QString& path) {
    RequireFree(path);
    NewFile file(path);
    {
        Database database(file.Path(), Database::Access::Create);
        DatabaseIdentity::New().Write(database);
        WriteCounters::Create(database);
    }
    file.TakeFreeName();
}

void DbFile::Import(const QString& source, const QString& path,
                    const std::function<void(const QString&)>& fill) {
    RequireFree(path);
    NewFile file(path);
    file.Write([&](const QString& draft) {
        CreateLike(QFile::encodeName(source).constData(), draft);
        {
            Database database(draft);
            DatabaseIdentity::New().Write(database);
            WriteCounters::Create(database);
        }
        fill(draft);
    });
    file.TakeFreeName();
}

void DbFile::Copy(Connection& from, const QString& target) {
    WriteFrom(from, target, [&](const QString& path) { CopyPages(from.File(), path); });
}

void DbFile::BackUp(Connection& from, const QString& target, bool byHand) {
    // A file that can't be written can't remember a backup either, but nor does it change.
    const bool canRemember = !sqlite3_db_readonly(from.File().Handle(), "main");
    const qint64 number = byHand || !canRemember ? 0 : DatabaseIdentity::NewBackupNumber();
    qint64 version = 0;
    WriteFrom(from, target, [&](const QString& path) {
        const QDateTime time = Values::Now();
        version = from.DataVersion();
        CopyPages(from.File(), path);
        Database copy(path);
        DatabaseIdentity identity = DatabaseIdentity::Read(copy).value_or(DatabaseIdentity());
        identity.backup = {.path = QFileInfo(from.Path()).absoluteFilePath(),
                           .name = QFileInfo(target).fileName(),
                           .time = time,
                           .byHand = byHand};
        if (number != 0)
            identity.AddBackupNumber(number);
        identity.Write(copy);
        DueCopy::Clear(copy);
    });
    if (!canRemember)
        return;
    try {
        RememberBackup(from, version, number);
    } catch (const DbError&) {
        // The backup is whole. The next one doesn't know it, and takes another name. It is made
        // soon, since it stays due.
    }
}

void DbFile::Derive(Connection& from, const QString& target, Start start,
                    const std::function<void(Database&)>& finish) {
    WriteFrom(from, target, [&](const QString& path) {
        if (start == Start::Copy)
            CopyPages(from.File(), path);
        else
            CreateLike(QFile::encodeName(from.Path()).constData(), path);
        Database draft(path);
        DatabaseIdentity::New().Write(draft);
        finish(draft);
    });
}

void DbFile::Compact(const QString& path, const QStringList& keptCounters) {
    RequireOurs(path);
    const auto reserved = Reserve(path);
    WriteAnew(path, [&](const QString& copy) { WriteWithoutGaps(path, copy, keptCounters); });
}

void DbFile::Compact(const QString& source, const QString& target,
                     const QStringList& keptCounters) {
    RequireOurs(source);
    RequireOther(source, target);
    const auto reserved = ReserveTarget(target);
    WriteAnew(target, [&](const QString& path) { WriteWithoutGaps(source, path, keptCounters); });
}

QString DbFile::Replace(const QString& path, const QString& source) {
    RequireOurs(source);
    RequireOther(source, path);
    const auto reserved = Reserve(path);
    NewFile file(path);
    PlayJournal(source);
    file.Write([&](const QString& copy) {
        {
            Database from(source, Database::Access::ReadOnly);
            CopyPages(from, copy);
        }
        Database database(copy);
        if (std::optional<DatabaseIdentity> identity = DatabaseIdentity::Read(database)) {
            identity->Continue();
            identity->Write(database);
        }
    });
    file.RequireSynced();

    const QString current = RealPath(path);
    if (!QFile::exists(current)) {
        file.TakePlace();
        return {};
    }
    PlayJournal(current);
    const QString old = KeepOld(current);
    try {
        file.TakePlace();
    } catch (const DbError&) {
        QFile::remove(old);
        QFile::remove(JournalOf(old));
        throw;
    }
    return old;
}

QString DbFile::JournalOf(const QString& path) {
    return RealPath(path) + u"-journal"_s;
}
