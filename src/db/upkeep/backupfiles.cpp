#include "db/upkeep/backupfiles.h"

#include "data/databaseidentity.h"
#include "data/dbfile.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "util/values/date.h"

#include <QDir>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Returns a pattern that matches a number, or the name of a month or weekday as a whole word.
QString DatePartPattern() {
    QStringList names;
    for (int month = 1; month <= 12; ++month)
        names << Values::MonthName(month) << Values::MonthNameGenitive(month)
              << Values::ShortMonthName(month);
    for (int day = 1; day <= 7; ++day)
        names << Values::WeekdayName(day) << Values::ShortWeekdayName(day);
    return u"[0-9]+|(?<!\\p{L})(%1)(?!\\p{L})"_s.arg(names.join(u'|'));
}

/// Returns the name without its date, which is the same for all backups of one formula.
QString ShapeOf(QString name) {
    static const QRegularExpression dateParts(DatePartPattern(),
                                              QRegularExpression::CaseInsensitiveOption);
    return name.replace(dateParts, u"#"_s);
}

/// Returns the name as it was before `PathForBackup` added a number to it.
QString WithoutNumber(QString name) {
    static const QRegularExpression number(u" \\([0-9]+\\)(?=\\.[^.]*$|$)"_s);
    return name.remove(number);
}

/// Returns the identity of a backup that has kept its name. Other files belong to people.
std::optional<DatabaseIdentity> ProgramsBackup(const QFileInfo& file) {
    std::optional<DatabaseIdentity> identity = DatabaseIdentity::Of(file.filePath());
    if (identity && (!identity->backup || identity->backup->name != file.fileName()))
        return {};
    return identity;
}

/// A database that somebody has copied and renamed has the same id.
bool BelongsTo(const DatabaseIdentity& backup, const DatabaseIdentity& database,
               const QString& databaseName) {
    return database.id != 0 && backup.id == database.id && backup.backup &&
           backup.backup->DatabaseName() == databaseName;
}

/// Returns whether the database has seen everything that the backup holds. A copy of the database
/// that was made by other means has not, when the backup is younger.
bool Knows(const DatabaseIdentity& database, const DatabaseIdentity& backup) {
    return backup.branch == database.branch &&
           (backup.backupNumbers.isEmpty() ||
            database.backupNumbers.contains(backup.backupNumbers.last()));
}

bool IsTaken(const QString& path) {
    const QFileInfo file(path);
    return file.exists() || file.isSymLink();
}

enum class BackupOrigin { SameDatabase, OtherFile, OtherDatabase, Unknown };

/// Returns whose backup it is. `OtherFile` is a copy of the same database that lives in another
/// place, or the database itself before it was moved. It is unknown for those of older versions.
BackupOrigin OriginOf(const QString& backup, const QString& database) {
    const DatabaseIdentity found = DatabaseIdentity::Of(backup).value_or(DatabaseIdentity());
    if (found.id == 0)
        return BackupOrigin::Unknown;
    const DatabaseIdentity own = DatabaseIdentity::Of(database).value_or(DatabaseIdentity());
    // A damaged database can't tell who it is, but has kept its name.
    const bool isSame = own.id != 0 ? found.id == own.id
                                    : found.backup && found.backup->DatabaseName() ==
                                                          QFileInfo(database).fileName();
    if (!isSame)
        return BackupOrigin::OtherDatabase;
    const bool isOtherFile = found.backup && QFileInfo(found.backup->path).isAbsolute() &&
                             !DbFile::IsSameFile(found.backup->path, database);
    return isOtherFile ? BackupOrigin::OtherFile : BackupOrigin::SameDatabase;
}

}  // namespace

QString PathForBackup(const QString& database, const QString& wanted) {
    const DatabaseIdentity own = DatabaseIdentity::Of(database).value_or(DatabaseIdentity());
    const QString databaseName = QFileInfo(database).fileName();
    const auto mayReplace = [&](const QString& path) {
        const std::optional<DatabaseIdentity> found = ProgramsBackup(QFileInfo(path));
        return found && BelongsTo(*found, own, databaseName) && Knows(own, *found) &&
               !found->backup->byHand;
    };
    const QString suffix = QFileInfo(wanted).suffix();
    const QString ending = suffix.isEmpty() ? QString() : u'.' + suffix;
    QString path = wanted;
    for (int number = 2; IsTaken(path) && !mayReplace(path); ++number)
        path = wanted.chopped(ending.size()) + u" (%1)"_s.arg(number) + ending;
    return path;
}

QString RefuseBackupOver(const QString& chosen, const QString& database) {
    if (DbFile::KindOf(chosen) != DbFile::Kind::Ours || DbFile::IsSameFile(chosen, database))
        return {};
    const std::optional<DatabaseIdentity> found = DatabaseIdentity::Of(chosen);
    const bool isInUse = found ? !found->backup : QFile::exists(Presence::FileOf(chosen));
    if (isInUse)
        return u"Файл \"%1\" — это база данных, с которой работают, а не резервная копия. Выберите "
               u"для копии другое имя."_s.arg(chosen);
    if (OriginOf(chosen, database) == BackupOrigin::OtherDatabase)
        return u"Файл \"%1\" — это копия другой базы данных (\"%2\"). Выберите для копии другое "
               u"имя."_s.arg(chosen, found->backup->DatabaseName());
    return {};
}

QFileInfoList OlderBackups(const QString& newest) {
    const QFileInfo made(newest);
    const bool isFile = !CDb::Instance().Con().IsOnServer();
    const auto shape = [&](const QString& name) {
        return ShapeOf(isFile ? WithoutNumber(name) : name);
    };
    const DatabaseIdentity own =
        isFile ? DatabaseIdentity::Of(newest).value_or(DatabaseIdentity()) : DatabaseIdentity();
    const auto isSibling = [&](const QFileInfo& file) {
        const std::optional<DatabaseIdentity> found = ProgramsBackup(file);
        return found && own.backup && BelongsTo(*found, own, own.backup->DatabaseName());
    };
    QFileInfoList files =
        made.dir().entryInfoList(QDir::Files | QDir::NoSymLinks, QDir::Time | QDir::Reversed);
    files.removeIf([&](const QFileInfo& file) {
        return file == made || shape(file.fileName()) != shape(made.fileName()) ||
               QFile::exists(Presence::FileOf(file.filePath())) || (isFile && !isSibling(file));
    });
    return files;
}

QString NewestBackup(const QString& folder, const QString& database) {
    const QFileInfoList files =
        folder.isEmpty() ? QFileInfoList()
                         : QDir(folder).entryInfoList({u"*.mdb"_s}, QDir::Files, QDir::Time);
    QString fromOtherFile;
    for (const QFileInfo& file : files) {
        const BackupOrigin origin = OriginOf(file.filePath(), database);
        if (origin == BackupOrigin::SameDatabase || origin == BackupOrigin::Unknown)
            return file.filePath();
        if (origin == BackupOrigin::OtherFile && fromOtherFile.isEmpty())
            fromOtherFile = file.filePath();
    }
    return fromOtherFile;
}

QString QuestionBeforeRestore(const QString& backup, const QString& database) {
    const QString name = QFileInfo(database).fileName();
    const QString text = DescribeBackup(backup) + u"\n\n"_s;
    switch (OriginOf(backup, database)) {
        case BackupOrigin::SameDatabase:
            return {};
        case BackupOrigin::OtherFile:
            return text +
                   u"Она сделана с файла \"%1\", а не с \"%2\". Записи в них могут "
                   u"различаться. Всё равно заместить ею \"%2\"?"_s.arg(
                       DatabaseIdentity::Of(backup)->backup->path, database);
        case BackupOrigin::OtherDatabase:
            return text +
                   u"Это другая база данных, а не \"%1\". Всё равно заместить ею \"%1\"?"_s.arg(
                       database);
        case BackupOrigin::Unknown:
            break;
    }
    return text + u"Чья это копия, в ней не записано. Заместить ею базу данных \"%1\"?"_s.arg(name);
}

QString DescribeBackup(const QString& backup) {
    const std::optional<DatabaseIdentity> identity = DatabaseIdentity::Of(backup);
    const auto text = [](const QDateTime& time) { return time.toString(u"dd.MM.yyyy HH:mm"_s); };
    if (identity && identity->backup)
        return u"Файл \"%1\" — копия базы данных \"%2\" от %3."_s.arg(
            backup, identity->backup->DatabaseName(), text(identity->backup->time));
    return u"Файл \"%1\" последний раз изменён %2."_s.arg(backup,
                                                          text(QFileInfo(backup).lastModified()));
}
