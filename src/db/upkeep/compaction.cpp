#include "db/upkeep/compaction.h"

#include "data/dbfile.h"
#include "data/duecopy.h"
#include "data/presence.h"
#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/exclusiveuse.h"
#include "db/host.h"
#include "db/records/foreignkeys.h"
#include "db/records/recorddeletion.h"
#include "db/tables/tables.h"
#include "db/upkeep/administratoronly.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/emptying.h"
#include "db/upkeep/folders.h"
#include "db/upkeep/serverkeys.h"
#include "db/users/accounts.h"
#include "db/users/rights.h"
#include "db/users/usertables.h"
#include "sql/text/sqlname.h"
#include "util/files/operations.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/values/clock.h"
#include "util/values/format.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

const QString question =
    u"Для уменьшения размера БД и оптимальной производительности необходимо время от времени "
    u"сжимать БД. Сжатие БД никак не повлияет на хранимые в ней данные. Если была очищена "
    u"какая-то таблица, то счетчики ID также очистятся и будут выдавать значения с единицы. Для "
    u"данной операции необходим монопольный доступ (БД открыта только с одного рабочего места)."
    u"\n\nВыполнить сжатие базы данных?"_s;

/// Somebody who asked for the compaction learns whom to wait for. Otherwise a status text is
/// enough.
void TellInUse(const CompactOptions& options) {
    Messages& messages = Messages::Installed();
    if (options.confirm && CDb::Instance().IsOpen()) {
        messages.ShowMessage(
            u"Для сжатия базы данных необходим монопольный доступ. Недопустимо выполнять данную "
            u"операцию, если БД используется другими пользователями. Операция сжатия БД "
            u"отменена.\n\n"_s +
                TellOtherUsers(),
            Messages::Icon::Information);
        return;
    }
    messages.ShowStatus(
        u"Невозможно сжать базу данных, поскольку она используется другим приложением"_s, 2);
    messages.ShowStatus(u"Готово"_s);
}

/// Whether nobody and nothing is against it.
bool MayCompact(CDb& db, const CompactOptions& options) {
    Messages& messages = Messages::Installed();
    // A new file in its place would be open to writing, whatever its owner wanted.
    if (!QFileInfo(db.DbName()).isWritable()) {
        if (options.confirm)
            messages.ShowMessage(u"Файл базы данных защищён от записи. Сжать его нельзя."_s,
                                 Messages::Icon::Information);
        return false;
    }
    if (!db.Con().Users().IsAlone()) {
        TellInUse(options);
        return false;
    }
    if (options.confirm)
        return messages.AskYesNo(question, u"Сжать базу данных"_s);
    return !Host::Installed().IsShuttingDown() ||
           TextToBoolean(db.GetDbSetting(u"SometimesCompact"_s));
}

/// When it is unknown which keys other rows still hold, no counter starts again.
QStringList CountersToKeep() {
    return Quietly(GetTablesList({.views = false, .service = true}),
                   [] { return EmptyTablesWithHeldKeys(); });
}

enum class Outcome { Compacted, InUse, Failed };

/// Reports a failure, except that the file is in use: who uses it can be told only once the
/// database is open again. `backups` is the folder from which the user may restore a damaged
/// database, or empty.
Outcome Compact(const QString& path, const QStringList& keptCounters, const QString& backups) {
    try {
        DbFile::Compact(path, keptCounters);
        return Outcome::Compacted;
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::FileInUse || error.kind() == DbError::Kind::Locked)
            return Outcome::InUse;
        if (error.kind() == DbError::Kind::Damaged && !backups.isEmpty())
            OfferRestore(path, error.Text(), backups);
        else
            Messages::Installed().ShowErrorMessage(u"CDb.CompactDb line 12"_s, error);
        return Outcome::Failed;
    }
}

/// Does for a server what compaction does for a file.
void RestartServerCounters(const QStringList& tables) {
    const QStringList kept = CountersToKeep();
    try {
        for (const QString& table : tables)
            if (!kept.contains(table))
                RestartServerCounter(CDb::Instance().Con(), table);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"CDb.ClearDb"_s, error);
    }
}

qint64 RecordsIn(const QStringList& tables) {
    qint64 count = 0;
    for (const QString& table : tables)
        count += CDb::Instance()
                     .Con()
                     .QueryValue(u"SELECT COUNT(*) FROM "_s + QuoteName(table))
                     .toLongLong();
    return count;
}

/// Asks unless there is nothing to delete, and tells which records would lose those that they
/// belong to.
bool ConfirmClearing(const QStringList& tables, const QString& title) {
    Messages& messages = Messages::Installed();
    try {
        messages.ShowStatus(u"Проверяем связи таблиц..."_s);
        const qint64 count = RecordsIn(tables);
        const QString question =
            u"Очистить указанные таблицы (%1)? Записей в них: %2. Все они будут удалены."_s;
        return count == 0 ||
               messages.AskDestructive(
                   question.arg(tables.size()).arg(Values::Format(count, u"#,##0"_s)) +
                       BuildRemainingRowsWarning(RowsNamingRecordsOf(tables), true),
                   title);
    } catch (const DbError& error) {
        messages.ShowErrorMessage(u"CDb.ClearDb"_s, error);
        return false;
    }
}

}  // namespace

bool CompactDb(const CompactOptions& options) {
    CDb& db = CDb::Instance();
    if (!db.IsOpen() || db.Con().IsOnServer() ||
        (options.reconnect && !Host::Installed().CommitAllGrids()) || !MayCompact(db, options))
        return false;

    Messages& messages = Messages::Installed();
    messages.ShowStatus(u"Идет сжатие базы данных..."_s, 0.8);
    const QString path = db.DbName();
    const CDb::User user = db.SignedIn();
    const qint64 sizeBefore = GetFileSize(path, SizeUnit::Kb);
    Step([&] {
        const ProgramNotes notes(db.Con());
        db.StoreOwnSetting(u"LastCompact"_s, Values::Now().toString(u"yyyy-MM-dd"));
    });
    const QStringList keptCounters = CountersToKeep();
    const QString backups = IsAdministrator() ? GetBackupFolder() : QString();
    db.CloseConnection();

    const Outcome outcome = Compact(path, keptCounters, backups);
    if (outcome == Outcome::Compacted)
        db.SetCompactNeeded(false);
    if (options.reconnect)
        db.ConnectToDb({.path = path, .user = user});
    if (outcome == Outcome::InUse)
        TellInUse(options);
    if (outcome != Outcome::Compacted || !db.IsOpen())
        return false;

    messages.ShowStatus(u"Готово"_s);
    if (options.tellSuccess)
        messages.ShowMessage(
            u"Сжатие и восстановление базы данных прошло успешно.\n"
            u"Размер базы данных до сжатия: %1 Кб, после: %2 Кб."_s.arg(sizeBefore)
                .arg(GetFileSize(path, SizeUnit::Kb)),
            Messages::Icon::Information, u"Сжатие базы данных"_s);
    return true;
}

bool ClearDb(const QStringList& tables) {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    Messages& messages = Messages::Installed();
    const QString title = u"Очистка базы данных"_s;
    if (tables.isEmpty()) {
        messages.ShowMessage(u"Отметьте таблицы, которые нужно очистить."_s,
                             Messages::Icon::Information, title);
        return false;
    }
    if (!MayReplaceData(title) || !HasExclusiveUse(u"очистки базы данных"_s, title) ||
        !host.CommitAllGrids() || !ConfirmClearing(tables, title))
        return false;
    messages.ShowStatus(u"Очищаем таблицы..."_s, 1);
    host.CloseCurrentGrid();
    const bool cleared = AllOrNothing(u"CDb.ClearDb"_s, [&] {
        EmptyTables(db.Con(), tables);
        if (tables.contains(usersTable, Qt::CaseInsensitive))
            RequireActiveAdministrator();
        db.SetCompactNeeded(true);
    });
    db.RefreshDictionary();
    if (cleared && db.Con().IsOnServer())
        RestartServerCounters(tables);
    // Opening the database anew shows its tables too.
    if (!cleared || !CompactDb())
        host.OpenCurrentGrid();
    messages.ShowStatus(u"Готово"_s);
    if (cleared)
        messages.ShowMessage(u"Указанные таблицы базы данных были успешно очищены."_s,
                             Messages::Icon::Information, title);
    return cleared;
}
