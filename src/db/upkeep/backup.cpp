#include "db/upkeep/backup.h"

#include "data/dbfile.h"
#include "db/cdb.h"
#include "db/choices.h"
#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/opening/olddatabase.h"
#include "db/opening/serveropening.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/backupfiles.h"
#include "db/upkeep/folders.h"
#include "db/upkeep/serverbackup.h"
#include "db/upkeep/versions.h"
#include "db/users/rights.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/numbers.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

const QString restoreTitle = u"Восстановление резервной копии БД"_s;

void DeleteOldBackups(const QString& newest, int maxFiles) {
    if (maxFiles <= 0)
        return;
    const QFileInfoList backups = OlderBackups(newest);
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

/// Returns the path that the user chooses, or an empty text.
QString AskTarget(const QString& proposed, const QString& database) {
    QString chosen = ChooseTarget(proposed);
    static const QRegularExpression extension(u"\\.[a-z][a-z0-9]*$"_s,
                                              QRegularExpression::CaseInsensitiveOption);
    // Else the dialog that restores a backup would not list it.
    if (!chosen.isEmpty() && !chosen.contains(extension) && !QFileInfo::exists(chosen))
        chosen = PathForBackup(database, chosen + u".mdb"_s);
    const QString refusal = RefuseBackupOver(chosen, database);
    if (refusal.isEmpty())
        return chosen;
    Messages::Installed().ShowMessage(refusal, Messages::Icon::Warning);
    return {};
}

bool AskToRestore(const QString& problem) {
    return Messages::Installed().AskYesNo(
        u"%1\n\nВосстановить базу данных из резервной копии сейчас?"_s.arg(problem), restoreTitle);
}

/// A copy holds every record. Tells the user when some are hidden from him.
bool MayBackUp() {
    if (SeesEverything())
        return true;
    Messages::Installed().ShowMessage(
        u"В резервную копию входят все данные, а часть из них правила доступа от вас скрывают. "
        u"Копию может сделать администратор или тот, от кого правила ничего не скрывают."_s,
        Messages::Icon::Warning, u"Резервное копирование"_s);
    return false;
}

/// Offers a restore to those who may do it.
void TellDamage(const QString& damage, const QString& database, const QString& folder,
                const BackupOptions& options) {
    if (options.endApp && options.mayRestore)
        OfferRestore(database, damage, folder);
    else if (!options.showDialog || !IsAdministrator())
        Messages::Installed().ShowMessage(damage, Messages::Icon::Critical);
    else if (AskToRestore(damage))
        RestoreBackup();
}

/// Returns the path of the copy, or an empty text when none was made.
QString BackUpFile(const QString& database, QString target, const BackupOptions& options) {
    if (!target.isEmpty())
        target = PathForBackup(database, target);
    else if (!options.showDialog)
        Messages::Installed().ShowMessage(
            u"Резервная копия не создана: не удалось вычислить имя её файла. Проверьте формулу "
            u"имени файла в настройках программы."_s,
            Messages::Icon::Warning);
    if (options.showDialog)
        target = AskTarget(target, database);

    const CopyTexts texts = {.statusText = u"Резервное копирование..."_s,
                             .doneText = u"Резервная копия создана"_s,
                             .endApp = options.endApp};
    QString damage;
    const auto copy = [&](const QString& from, const QString& to) {
        // Not the program's own connection: when it ends, that is closed already.
        Connection connection;
        try {
            connection.Open(from);
            DbFile::BackUp(connection, to, options.showDialog);
        } catch (const DbError& error) {
            if (error.kind() == DbError::Kind::Locked &&
                connection.GetState() == Connection::Closed)
                throw DbError(error.kind(), u"Резервная копия не создана. "_s + error.Text());
            if (error.kind() != DbError::Kind::Damaged)
                throw;
            damage = error.Text();
        }
        return damage.isEmpty();
    };
    const bool copied = !target.isEmpty() && CopyFileSafe(database, target, texts, copy);
    if (!damage.isEmpty())
        TellDamage(damage, database, GetFolderOfPath(target), options);
    return copied ? target : QString();
}

QString ChooseBackup(const QString& database, const QString& folder) {
    return Host::Installed().ChooseFileToOpen(
        {.title = restoreTitle,
         .fileName = NewestBackup(folder, database),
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

/// Returns a backup that the user has chosen and that can take the place of the database, or an
/// empty text.
QString BackupToRestore(const QString& database, const QString& folder) {
    QString backup = ChooseBackup(database, folder);
    const auto check = [&] {
        if (DbFile::KindOf(backup) == DbFile::Kind::RealJet)
            backup = ConvertBackup(backup, database);
        if (!backup.isEmpty())
            RequireOpenable(backup, {u"tblMain"_s, u"tblSettings"_s});
    };
    if (backup.isEmpty() || !Try(check) || backup.isEmpty())
        return {};
    const QString question = QuestionBeforeRestore(backup, database);
    const bool agreed = question.isEmpty() || DbFile::IsSameFile(backup, database) ||
                        Messages::Installed().AskDestructive(question, restoreTitle);
    return agreed ? backup : QString();
}

/// Puts the backup in place of a closed database. Returns what the user is to be told then, or an
/// empty text after a failure, which is reported.
QString PutInPlace(const QString& backup, const QString& database) {
    const QString description = DescribeBackup(backup);
    QString text;
    Try([&] {
        const QString old = DbFile::Replace(database, backup);
        text =
            u"База данных \"%1\" восстановлена.\n%2\n\nПрежняя база сохранена в файле \"%3\". "
            u"Удалите его, когда он будет не нужен."_s.arg(QFileInfo(database).fileName(),
                                                           description, old);
    });
    return text;
}

void TellRestored(const QString& text) {
    Messages::Installed().ShowMessage(text, Messages::Icon::Information, restoreTitle);
}

/// Returns false when no backup was chosen.
bool RestoreFile(CDb& db) {
    const QString path = db.DbName();
    const QString backup = BackupToRestore(path, GetBackupFolder());
    // Somebody may have opened the database while the user was choosing.
    if (backup.isEmpty() || !HasExclusiveUse(u"данной операции"_s, restoreTitle))
        return false;
    Messages& messages = Messages::Installed();
    const CDb::User user = db.SignedIn();
    messages.ShowStatus(u"Закрываем базу данных..."_s, 0.8);
    db.CloseConnection();
    // Nothing waits here: a session that ended meanwhile would leave the old database in place, and
    // nobody would learn of it.
    messages.ShowStatus(u"Копируем \"%1\" в \"%2\""_s.arg(backup, path));
    const QString restored = PutInPlace(backup, path);
    messages.ShowStatus(u"Открываем базу данных..."_s, 1);
    db.ConnectToDb({.path = path, .user = user});
    if (!restored.isEmpty())
        TellRestored(restored);
    return true;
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
    if (database.isEmpty() || !MayBackUp())
        return false;
    // The formula is a setting of the database, so a closed one gives no name.
    const QString target =
        options.target.isEmpty() && CDb::Instance().IsOpen() ? GetBackupFileName() : options.target;
    const QString made = CDb::Instance().Con().IsOnServer()
                             ? BackUpOnServer(database, target, options.showDialog)
                             : BackUpFile(database, target, options);
    // A bare name lies in the server's own folder.
    if (IsAbsolutePath(made) && !IsOnRemoteServer())
        DeleteOldBackups(made, options.maxFiles ? *options.maxFiles : MaxFilesSetting());
    if (!made.isEmpty() && !options.remark.isEmpty())
        Messages::Installed().ShowMessage(options.remark, Messages::Icon::Warning,
                                          u"Резервное копирование"_s);
    Messages::Installed().ShowStatus(u"Готово"_s);
    return !made.isEmpty();
}

void RestoreBackup() {
    CDb& db = CDb::Instance();
    Messages& messages = Messages::Installed();
    if (!db.DatabaseIsOpen() || !MayReplaceData(restoreTitle) ||
        !Host::Installed().CommitAllGrids() || !HasExclusiveUse(u"данной операции"_s, restoreTitle))
        return;

    const bool isOnServer = db.Con().IsOnServer();
    if (isOnServer)
        RestoreOnServer(restoreTitle);
    const bool isChosen = isOnServer || RestoreFile(db);
    messages.ShowStatus(u"Готово"_s);
    if (!isChosen)
        messages.ShowNotice(u"Копия не восстановлена, база данных осталась прежней."_s, 4);
}

bool OfferRestore(const QString& database, const QString& problem, const QString& folder) {
    // At the end of the program, both the compaction and the backup meet the damage.
    static QString declinedAtEnd;
    const bool isEnding = Host::Installed().IsShuttingDown();
    if (isEnding && declinedAtEnd == database)
        return false;
    if (!AskToRestore(problem)) {
        declinedAtEnd = isEnding ? database : QString();
        return false;
    }
    CDb::Instance().CloseConnection();
    const QString backup = BackupToRestore(database, folder.isEmpty() ? GetBackupFolder() : folder);
    const QString restored = backup.isEmpty() ? QString() : PutInPlace(backup, database);
    if (!restored.isEmpty())
        TellRestored(restored);
    return !restored.isEmpty();
}
