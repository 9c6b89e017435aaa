#include "db/upkeep/dailybackup.h"

#include "data/duecopy.h"
#include "data/presence.h"
#include "db/cdb.h"
#include "db/openingscreen.h"
#include "db/upkeep/folders.h"
#include "db/users/rights.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"
#include "util/messages.h"
#include "util/text/dates.h"
#include "util/text/numbers.h"
#include "util/values/clock.h"

#include <QElapsedTimer>
#include <QFileInfo>
#include <QStorageInfo>
#include <QThread>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

/// The day of the last backup on a server.
const QString lastBackup = u"LastBackup"_s;
/// How long the last backup on this machine took, in milliseconds, and of which file it was:
/// "640|/home/anna/База.mdb".
const QString lastDuration = u"BackupDuration"_s;
/// The state of the file that was backed up last on this machine, see `StateOf`.
const QString lastState = u"BackupState"_s;

bool IsOn(const QString& setting) {
    return TextToBoolean(CDb::Instance().GetDbSetting(setting));
}

/// Runs `read` when others don't lock the file. Returns false, after telling the user, when they do
/// so for long.
bool ReadWhenFree(const std::function<void()>& read) {
    Messages& messages = Messages::Installed();
    // Only the first try waits for the lock itself, for five seconds.
    for (int tries = 0; tries < 12; ++tries) {
        try {
            const ReadLock lock(CDb::Instance().Con());
            read();
            return true;
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Locked)
                throw;
        }
        messages.ShowStatus(u"База данных занята другим пользователем, ждём..."_s);
        QThread::msleep(250);
    }
    messages.ShowMessage(
        u"Резервная копия не создана: база данных занята другим пользователем или программой."_s,
        Messages::Icon::Warning);
    return false;
}

/// On a server, only administrators can be expected to have the right to make a backup. Where
/// nobody signs in, everybody counts as one, and the server would refuse most of them.
bool MayMakeBackup() {
    CDb& db = CDb::Instance();
    return db.Con().IsOnServer() ? db.Multiuser() && IsAdministrator() : SeesEverything();
}

/// Returns a text that changes with every write to the file.
QString StateOf(const QString& file) {
    return QFileInfo(file).lastModified().toString(Qt::ISODateWithMs) + u'|' + file;
}

bool IsDue() {
    CDb& db = CDb::Instance();
    if (db.Con().IsOnServer())
        return TextToDate(db.ReadOwnSetting(lastBackup)) != Values::Today();
    // A file that this user can't write stays due after his backup.
    return DueCopy::Since(db.Con().File()) && GetRegSetting(lastState) != StateOf(db.DbName());
}

std::optional<DueBackup> ReadDueBackup() {
    if (!IsDue() || !IsOn(u"DoBackup"_s))
        return {};
    return DueBackup{.options = {.database = CDb::Instance().DbName(),
                                 .target = GetBackupFileName(),
                                 .endApp = true,
                                 .mayRestore = IsAdministrator(),
                                 .remark = RefuseStoredBackupFolder(),
                                 .maxFiles = MaxFilesSetting()},
                     .asksFirst = IsOn(u"ConfirmBackup"_s)};
}

void NoteDuration(qint64 milliseconds, const QString& file) {
    SaveRegSetting(lastDuration, QString::number(milliseconds) + u'|' + file);
}

/// Makes the backup, and notes how long it took and what it holds. Returns whether it succeeded.
bool MakeBackup(const BackupOptions& options) {
    CDb& db = CDb::Instance();
    const QString state = StateOf(options.database);
    QElapsedTimer timer;
    timer.start();
    if (!DoBackup(options))
        return false;
    if (db.Con().IsOnServer())
        db.StoreOwnSetting(lastBackup, Values::Today().toString(u"yyyy-MM-dd"_s));
    else {
        NoteDuration(timer.elapsed(), options.database);
        SaveRegSetting(lastState, state);
    }
    return true;
}

/// Returns why no copy could be made there now, or an empty text when nothing seems to be wrong.
QString FindProblem(const BackupOptions& options) {
    if (options.target.isEmpty())
        return u"Формула имени её файла в настройках программы не даёт имени."_s;
    const QString folder = GetFolderOfPath(options.target);
    // A missing folder is made inside an existing one.
    const QString existing = QFileInfo(folder).isDir() ? folder : GetParentFolder(folder);
    if (!QFileInfo(existing).isDir())
        return u"Папка для копий \"%1\" не найдена."_s.arg(folder);
    if (!QFileInfo(existing).isWritable())
        return u"В папку для копий \"%1\" нельзя записывать."_s.arg(folder);
    const QStorageInfo disk(existing);
    // Some network folders don't tell their size.
    if (disk.bytesTotal() > 0 && disk.bytesAvailable() < QFileInfo(options.database).size())
        return u"На диске с папкой для копий \"%1\" не хватает места."_s.arg(folder);
    return {};
}

/// A day in the future comes from a computer whose clock is wrong, so nobody knows how long it is.
void TellOverdue(const QDate& since, const QString& problem) {
    const qint64 days = since.daysTo(Values::Today().date());
    if (days >= 0 && days < 3)
        return;
    const QString start =
        days < 0
            ? u"Последних изменений в базе данных нет ни в одной резервной копии."_s
            : u"Изменений, внесённых в базу данных с %1, нет ни в одной резервной копии."_s.arg(
                  since.toString(u"dd.MM.yyyy"_s));
    Messages::Installed().ShowMessage(
        start + (problem.isEmpty() ? QString() : u"\n\n"_s + problem) +
            u"\n\nСделайте копию сейчас командой \"Файл → Создать резервную копию...\"."_s,
        Messages::Icon::Warning, u"Резервное копирование"_s);
}

}  // namespace

std::optional<DueBackup> PlanBackup() {
    std::optional<DueBackup> due;
    const bool isRead = MayMakeBackup() && ReadWhenFree([&] { due = ReadDueBackup(); });
    return isRead ? due : std::nullopt;
}

void MakeDueBackup(const DueBackup& due) {
    if (!due.asksFirst || Messages::Installed().AskYesNo(u"Создать резервную копию базы данных?"_s))
        MakeBackup(due.options);
}

void MakeQuickBackup() {
    CDb& db = CDb::Instance();
    constexpr int longest = 2000;
    constexpr qint64 smallFile = 20'000'000;
    const QString last = GetRegSetting(lastDuration);
    const bool isMeasured = last.section(u'|', 1) == db.DbName();
    const bool isQuick = isMeasured ? TextToLong(last.section(u'|', 0, 0)) < longest
                                    : QFileInfo(db.DbName()).size() < smallFile;
    if (!isQuick || db.Con().IsOnServer() || !MayMakeBackup())
        return;
    std::optional<DueBackup> due = ReadDueBackup();
    if (!due || !FindProblem(due->options).isEmpty())
        return;
    due->options.mayRestore = false;
    due->options.remark.clear();
    // If the system kills the program meanwhile, the next shutdown must not wait for it again.
    NoteDuration(longest, db.DbName());
    if (!MakeBackup(due->options))
        SaveRegSetting(lastDuration, last);
}

void CatchUpOnBackup() {
    CDb& db = CDb::Instance();
    if (db.Con().IsOnServer() || !MayMakeBackup())
        return;
    const std::optional<QDate> since = DueCopy::Since(db.Con().File());
    std::optional<DueBackup> due = since ? ReadDueBackup() : std::nullopt;
    if (!due)
        return;
    const QString problem = FindProblem(due->options);
    if (!problem.isEmpty() || !db.Con().Users().IsAlone())
        return TellOverdue(*since, problem);
    OpeningScreen::Installed().ShowProgressStep(u"Резервное копирование..."_s);
    // The database is open, so it can't be replaced.
    due->options.mayRestore = false;
    MakeDueBackup(*due);
}
