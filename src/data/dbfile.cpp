#include "data/dbfile.h"

#include "data/connection.h"
#include "data/presence.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>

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

/// What a name leads to, through any links; the name itself where there is no file yet.
QString RealPath(const QString& path) {
    const QString file = QFileInfo(path).canonicalFilePath();
    return file.isEmpty() ? QFileInfo(path).absoluteFilePath() : file;
}

void RequireOther(const QString& source, const QString& target) {
    if (DbFile::IsSameFile(source, target))
        throw Failure(u"Файл \"%1\" не может быть заменён своей же копией."_s, target);
}

/// Puts a file's bytes, or a folder's names, on the disk.
bool Sync(const QString& path) {
    const int file = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    const bool synced = file >= 0 && ::fsync(file) == 0;
    if (file >= 0)
        ::close(file);
    return synced;
}

void SyncFolderOf(const QString& path) {
    // Some network shares refuse this; they keep names in their own way.
    Sync(QFileInfo(path).path());
}

/// Gives a file a name that nothing has yet; the old name may remain. A plain rename would
/// overwrite, so it is left to file systems without links.
void NameAnew(const QString& file, const QString& name) {
    const QByteArray from = QFile::encodeName(file);
    const QByteArray to = QFile::encodeName(name);
    if (::link(from.constData(), to.constData()) == 0)
        return;
    if (errno == EEXIST || ::rename(from.constData(), to.constData()) != 0)
        throw Failure(u"Не удаётся создать файл \"%1\"."_s, name);
}

/// Gives a file a second name, so that it can be replaced under the first one without ever being
/// missing there. Where the file system knows no links, the second name gets a copy.
void KeepAs(const QString& name, const QString& file) {
    if (::link(QFile::encodeName(file).constData(), QFile::encodeName(name).constData()) != 0 &&
        !QFile::copy(file, name))
        throw Failure(u"Не удаётся создать файл \"%1\"."_s, name);
}

/// Plays back the journal that a crash left beside the file. One that can't be played stays.
void PlayJournal(const QString& path) {
    if (!QFile::exists(DbFile::JournalOf(path)) || !QFile::exists(path))
        return;
    try {
        Database(path).Run("BEGIN IMMEDIATE; COMMIT");
    } catch (const DbError&) {
    }
}

/// The lock that keeps everybody out of a file whose place will be taken: they would go on writing
/// into a file that has no name any more.
std::unique_ptr<Presence> Reserve(const QString& path) {
    auto presence = std::make_unique<Presence>(path);
    presence->TakeExclusively();
    return presence;
}

/// The same for the target of a copy. Without a lock file nobody has it open, and none is made:
/// folders of backups are kept to a number of files.
std::unique_ptr<Presence> ReserveTarget(const QString& path) {
    return QFile::exists(Presence::FileOf(path)) ? Reserve(path) : nullptr;
}

/// A database in the making, beside the place that it will take. It goes away with this object
/// unless it got there.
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
    }
    Q_DISABLE_COPY_MOVE(NewFile)

    const QString& Path() const { return m_path; }

    /// `write` is given the path. Raises unless every page can be read afterwards and makes sense.
    void Write(const std::function<void(const QString& path)>& write) const {
        try {
            write(m_path);
            Check();
        } catch (const DbError& error) {
            // A full disk or a damaged page sounds as if the user's own work were lost.
            const QString text =
                u"Копия базы данных в папке \"%1\" не создана, сама база осталась без изменений. "_s;
            throw DbError(error.kind(), text.arg(QFileInfo(m_target).path()) + error.Text());
        }
    }

    /// Takes the target's name in one step. The journal there belongs to the old file and would
    /// spoil the new one.
    void TakePlace() {
        InheritRights();
        TakeName();
    }
    /// The same with its own rights.
    void TakeName() {
        RequireSynced();
        PlayJournal(m_target);
        QFile::remove(DbFile::JournalOf(m_target));
        if (::rename(QFile::encodeName(m_path).constData(),
                     QFile::encodeName(m_target).constData()) != 0)
            throw Failure(u"Не удаётся записать файл \"%1\"."_s, m_target);
        SyncFolderOf(m_target);
    }

    void RequireSynced() const {
        if (!Sync(m_path))
            throw Failure(u"Не удаётся записать файл \"%1\" на диск."_s, m_target);
    }

private:
    void Check() const {
        Database database(m_path, Database::Access::ReadOnly);
        Statement check(database, "PRAGMA quick_check(1)");
        if (!check.Step() || check.Text(0) != u"ok")
            throw database.Error(SQLITE_CORRUPT);
    }

    /// Those of programs that were killed. Younger ones may still be written.
    void RemoveLeftovers() const {
        const QFileInfo target(m_target);
        const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
        for (const QFileInfo& file : target.dir().entryInfoList(QDir::Files))
            if (file.fileName().startsWith(target.fileName() + ending) &&
                file.lastModified() < yesterday)
                QFile::remove(file.filePath());
    }

    /// Who could open the old file can open the new one.
    void InheritRights() const {
        struct stat old;
        if (::stat(QFile::encodeName(m_target).constData(), &old) != 0)
            return;
        const QByteArray path = QFile::encodeName(m_path);
        std::ignore = ::chown(path.constData(), uid_t(-1), old.st_gid);
        ::chmod(path.constData(), old.st_mode & 0777);
    }

    static constexpr QLatin1StringView ending = ".tempdb"_L1;
    QString m_target;
    QString m_path;
};

struct Glance {
    QByteArray start = QByteArray(24, '\0');
    bool damaged = false;
};

/// Reads through SQLite: closing a descriptor of our own would drop the locks that this process
/// holds on an open database.
Glance LookAt(const QString& path) {
    Glance glance;
    sqlite3* database = nullptr;
    sqlite3_file* file = nullptr;
    if (sqlite3_open_v2(path.toUtf8(), &database, SQLITE_OPEN_READONLY, nullptr) == SQLITE_OK &&
        sqlite3_file_control(database, "main", SQLITE_FCNTL_FILE_POINTER, &file) == SQLITE_OK)
        file->pMethods->xRead(file, glance.start.data(), int(glance.start.size()), 0);
    // A lock or a journal in the way says nothing of damage.
    const int code =
        sqlite3_exec(database, "SELECT 1 FROM sqlite_schema", nullptr, nullptr, nullptr);
    glance.damaged = code == SQLITE_CORRUPT || code == SQLITE_NOTADB;
    sqlite3_close(database);
    return glance;
}

/// Creates an empty file with the mode and group of `source`, so that a copy is at no moment open
/// to more people than the original.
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

/// Copies all pages in one go, so that no write comes between.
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

/// An emptied table starts at 1 again, as people expect of one that they cleared.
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

/// A file that takes the target's place once `write` has made it whole.
void WriteAnew(const QString& target, const std::function<void(const QString& path)>& write) {
    NewFile file(target);
    file.Write(write);
    file.TakePlace();
}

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
                u"Файл \"%1\" — база данных в формате Jet. Программа хранит данные в "
                u"другом формате и открыть его не может; файл остался без изменений."_s,
                path);
        case Kind::Unknown:
            throw Failure(u"Файл \"%1\" не является базой данных этой программы."_s, path);
        case Kind::Damaged:
            throw Failure(
                u"Файл базы данных \"%1\" повреждён. Восстановите его из резервной "
                u"копии."_s,
                path);
    }
}

bool DbFile::IsSameFile(const QString& path, const QString& otherPath) {
    std::error_code error;
    return std::filesystem::equivalent(QFile::encodeName(path).constData(),
                                       QFile::encodeName(otherPath).constData(), error);
}

void DbFile::Create(const QString& path) {
    if (QFileInfo::exists(path))
        throw Failure(u"Файл \"%1\" уже существует."_s, path);
    NewFile file(path);
    // SQLite writes the first page only when there is something to keep.
    Database(file.Path(), Database::Access::Create).Run("PRAGMA user_version = 1");
    file.RequireSynced();
    // What a deleted database left behind.
    QFile::remove(JournalOf(path));
    NameAnew(file.Path(), path);
    SyncFolderOf(path);
}

void DbFile::Copy(Connection& from, const QString& target) {
    RequireOther(from.Path(), target);
    const auto reserved = ReserveTarget(target);
    NewFile file(target);
    file.Write([&](const QString& path) { CopyPages(from.File(), path); });
    file.TakeName();
}

void DbFile::Derive(Connection& from, const QString& target, Start start,
                    const std::function<void(Database&)>& finish) {
    RequireOther(from.Path(), target);
    const auto reserved = ReserveTarget(target);
    NewFile file(target);
    file.Write([&](const QString& path) {
        if (start == Start::Copy)
            CopyPages(from.File(), path);
        else
            CreateLike(QFile::encodeName(from.Path()).constData(), path);
        Database draft(path);
        finish(draft);
    });
    file.TakeName();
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

void DbFile::Replace(const QString& path, const QString& source) {
    RequireOurs(source);
    RequireOther(source, path);
    const auto reserved = Reserve(path);
    NewFile file(path);
    PlayJournal(source);
    file.Write([&](const QString& copy) {
        Database from(source, Database::Access::ReadOnly);
        CopyPages(from, copy);
    });

    const QString current = RealPath(path);
    if (QFile::exists(current)) {
        const QString old = current + u".bak"_s;
        const auto reservedOld = ReserveTarget(old);
        PlayJournal(current);
        NewFile kept(old);
        KeepAs(kept.Path(), current);
        file.RequireSynced();
        // The old ".bak" may be the source, so it goes when only names are left to be taken.
        kept.TakeName();
        // A journal that can't be played goes with the old file: it may still save it.
        QFile::copy(JournalOf(current), JournalOf(old));
    }
    file.TakePlace();
}

QString DbFile::JournalOf(const QString& path) {
    return RealPath(path) + u"-journal"_s;
}
