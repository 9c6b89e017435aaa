#include "db/upkeep/backup.h"

#include "data/dbfile.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/opening/serveropening.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/folders.h"
#include "db/upkeep/serverbackup.h"
#include "db/upkeep/versions.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/values/date.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

const QString restoreTitle = u"Восстановление резервной копии БД"_s;

void CopyDatabase(const QString& source, const QString& target) {
    // Not the program's own connection: when it ends, that is closed already.
    Connection connection;
    connection.Open(source);
    DbFile::Copy(connection, target);
}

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

/// The older backups in the folder of a new one, the oldest first. What people named themselves is
/// none, nor is a database that anyone has worked with: that leaves a file of locks beside it.
QFileInfoList OlderBackups(const QFileInfo& newest) {
    QFileInfoList files =
        newest.dir().entryInfoList(QDir::Files | QDir::NoSymLinks, QDir::Time | QDir::Reversed);
    const bool areDatabases = !CDb::Instance().Con().IsOnServer();
    files.removeIf([&](const QFileInfo& file) {
        return file == newest || ShapeOf(file.fileName()) != ShapeOf(newest.fileName()) ||
               QFile::exists(Presence::FileOf(file.filePath())) ||
               (areDatabases && DbFile::KindOf(file.filePath()) != DbFile::Kind::Ours);
    });
    return files;
}

void DeleteOldBackups(const QString& newest, int maxFiles) {
    if (maxFiles <= 0)
        return;
    const QFileInfoList backups = OlderBackups(QFileInfo(newest));
    for (const QFileInfo& file : backups.first(qMax(0, backups.size() + 1 - maxFiles)))
        QFile::remove(file.filePath());
}

QString ChooseTarget(const QString& proposed) {
    // The dialog can start only in a folder that exists.
    QDir().mkdir(GetBackupFolder());
    return Host::Installed().ChooseFileToSave({.title = u"Сохранить как"_s,
                                               .fileName = proposed,
                                               .folder = GetBackupFolder(),
                                               .filter = u"Все файлы (*.*)|*.*"_s});
}

/// Returns the path of the copy, or an empty text when none was made.
QString BackUpFile(const QString& database, QString target, const BackupOptions& options) {
    if (options.showDialog)
        target = ChooseTarget(target);
    else if (target.isEmpty())
        Messages::Installed().ShowMessage(
            u"Резервная копия не создана: не удалось вычислить имя её файла. Проверьте формулу "
            u"имени файла в настройках программы."_s,
            Messages::Icon::Warning);

    const CopyTexts texts = {.statusText = u"Резервное копирование..."_s,
                             .doneText = u"Резервная копия создана"_s,
                             .endApp = options.endApp};
    const bool copied = !target.isEmpty() && CopyFileSafe(database, target, texts, CopyDatabase);
    return copied ? target : QString();
}

QString ChooseBackup() {
    const QString folder = GetBackupFolder();
    return Host::Installed().ChooseFileToOpen(
        {.title = restoreTitle,
         .fileName = GetNewestFile(folder, u"mdb"_s),
         .folder = folder,
         .filter = u"Все файлы (*.*)|*.*|Файлы баз данных (*.mdb)|*.mdb"_s,
         .filterIndex = 2});
}

/// Tells what went wrong.
bool Try(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"RestoreBackup"_s, error);
        return false;
    }
}

void ReplaceOpenDatabase(CDb& db, const QString& backup) {
    Messages& messages = Messages::Installed();
    const QString path = db.DbName();
    const CDb::User user = db.SignedIn();
    messages.ShowStatus(u"Закрываем базу данных..."_s, 0.8);
    db.CloseConnection();
    messages.ShowStatus(
        u"Переименовываем файл текущей БД в \"%1.bak\""_s.arg(GetFileNameOfPath(path, true)), 3);
    messages.ShowStatus(u"Копируем \"%1\" в \"%2\""_s.arg(backup, path), 4);
    Try([&] { DbFile::Replace(path, backup); });
    messages.ShowStatus(u"Открываем базу данных..."_s, 1);
    db.ConnectToDb({.path = path, .user = user});
}

void RestoreFile(CDb& db) {
    const QString backup = ChooseBackup();
    if (!backup.isEmpty() && Try([&] {
            RequireOpenable(backup, {u"tblMain"_s, u"tblSettings"_s});
        }))
        ReplaceOpenDatabase(db, backup);
}

}  // namespace

int MaxFilesSetting() {
    CDb& db = CDb::Instance();
    // Without a database the default would delete what the settings keep.
    return db.IsOpen() ? TextToLong(db.GetDbSetting(u"BackupFolderMaxFiles"_s)) : 0;
}

bool DoBackup(const BackupOptions& options) {
    const QString database =
        options.database.isEmpty() ? CDb::Instance().DbName() : options.database;
    if (database.isEmpty())
        return false;
    // The formula is a setting of the database, so a closed one gives no name.
    const QString target =
        options.target.isEmpty() && CDb::Instance().IsOpen() ? GetBackupFileName() : options.target;
    const QString made = CDb::Instance().Con().IsOnServer()
                             ? BackUpOnServer(database, target, options.showDialog)
                             : BackUpFile(database, target, options);
    if (!made.isEmpty() && !IsOnRemoteServer())
        DeleteOldBackups(made, options.maxFiles ? *options.maxFiles : MaxFilesSetting());
    Messages::Installed().ShowStatus(u"Готово"_s);
    return !made.isEmpty();
}

void RestoreBackup() {
    CDb& db = CDb::Instance();
    Messages& messages = Messages::Installed();
    if (!db.DatabaseIsOpen() || !MayReplaceData(restoreTitle) ||
        !Host::Installed().CommitAllGrids() || !HasExclusiveUse(u"данной операции"_s, restoreTitle))
        return;

    if (db.Con().IsOnServer())
        RestoreOnServer(restoreTitle);
    else
        RestoreFile(db);
    messages.ShowStatus(u"Готово"_s);
}
