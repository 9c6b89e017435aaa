/*
 * Creates a new replica file from the open database, converting a plain database into a master
 * first. ConfirmReplica checks and asks; MakeReplica repeats the checks, makes a backup if wanted,
 * converts, creates the file and connects again. The table list and settings taken before the
 * conversion let UndoMaster bring a plain database back when a later step fails. Filters matter
 * only for a partial replica: they are checked one by one and then turned into conditions per
 * table.
 */
#include "db/replicas/newreplica.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/exclusiveuse.h"
#include "db/formulas/filters.h"
#include "db/host.h"
#include "db/replicas/keywidths.h"
#include "db/replicas/replicas.h"
#include "db/schema/linkfields.h"
#include "db/tables/tables.h"
#include "db/upkeep/backup.h"
#include "db/upkeep/folders.h"
#include "db/upkeep/newdatabase.h"
#include "sql/text/sqlname.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

// MakeReplica and UndoMaster must list tables with the same filter. UndoMaster drops each table
// that is missing from the earlier list, so a narrower earlier list would cost existing tables.
constexpr TablesFilter ownTables = {.views = false, .service = true};

// A table name wins over a caption with the same text.
QString TableOf(const ReplicaFilterRow& filter) {
    return TableExists(filter.table) ? filter.table
                                     : CDb::Instance().GetTableByCaption(filter.table, true);
}

/// Returns why the replica can't be made from the open database, or an empty text.
QString ProblemOf(const NewReplica& replica) {
    if (GetRelicaType() == ReplicaType::Partial)
        return u"Из частичной реплики нельзя создать другую реплику: в ней есть не все записи."_s;
    // The filters of a whole replica are skipped, even when some were entered. Messages count from
    // 1, so index 0 is reported as "Фильтр 1".
    for (size_t i = 0; replica.partial && i < replica.filters.size(); ++i) {
        const ReplicaFilterRow& filter = replica.filters[i];
        const QString table = TableOf(filter);
        // Only a real table passes: a filter whose name leads to another kind of object is refused
        // here as well.
        if (GetDbObjectType(table) != u"TABLE")
            return u"Фильтр %1: таблица \"%2\" в базе данных не найдена!"_s.arg(
                QString::number(i + 1), filter.table);
        // Such a filter would leave the table empty in the replica.
        const QString problem = FilterProblem(
            {{.field = filter.field, .op = filter.op, .value = filter.value}}, table, {});
        if (!problem.isEmpty())
            return u"Фильтр %1: %2"_s.arg(QString::number(i + 1), problem);
    }
    return {};
}

// Runs both before the questions and again in MakeReplica, since the state may have changed while
// a question was on screen.
bool CanMake(const NewReplica& replica) {
    if (!MayReplicate() || !CanStoreDbAt(replica.path, replicationTitle))
        return false;
    if (const QString problem = ProblemOf(replica); !problem.isEmpty()) {
        Messages::Installed().ShowMessage(problem, Messages::Icon::Warning, replicationTitle);
        return false;
    }
    // Only the conversion of a plain database needs exclusive use. A database that is a replica
    // already is not converted, so others may keep working in it.
    return GetRelicaType() != ReplicaType::None ||
           HasExclusiveUse(u"преобразования БД в основную реплику"_s, replicationTitle);
}

QString ConversionWarning(bool withBackup) {
    return u"Текущая база данных будет закрыта и преобразована в основную реплику, ко всем "
           u"таблицам добавятся служебные поля. Размер БД при этом возрастет. Значения всех полей "
           u"ID будут выдаваться случайные (а не последовательные).%1 Продолжить создание "
           u"реплики?"_s.arg(
               withBackup ? QString()
                          : u" Обязательно сделайте резервную копию БД перед продолжением."_s);
}

Replica::Options OptionsOf(const NewReplica& replica) {
    Replica::Options options{.readOnly = replica.readOnly, .partial = replica.partial};
    // Returning early keeps filters out of a whole replica, in line with ProblemOf, which has not
    // checked them.
    if (!replica.partial)
        return options;
    for (const ReplicaFilterRow& row : replica.filters) {
        const QString table = TableOf(row);
        const QString condition = BuildFilterCondition(
            {.field = row.field, .op = row.op, .value = row.value}, table, {}, true);
        // An empty condition restricts nothing, so the row adds no filter.
        if (!condition.isEmpty())
            options.filters.push_back({table, condition});
    }
    return options;
}

void DescribeConflictsTable(CDb& db) {
    static const std::pair<QString, QString> captions[] = {
        {u"TableName"_s, u"Таблица"_s},
        {u"KeyFieldID"_s, u"Код записи"_s},
        {u"FieldName"_s, u"Поле"_s},
        {u"LostValue"_s, u"Замененное значение"_s},
        {u"LostPic"_s, u"Замененная картинка"_s},
        {u"ConflictTime"_s, u"Время изменения"_s},
    };
    const QString table = Replica::conflictsTable.toString();
    db.StoreTableCaption(table, u"Конфликты репликации"_s);
    for (const auto& [field, caption] : captions)
        db.StoreFieldCaption(table, field, caption);
    // The name follows the pattern of stored layouts, user ID, table and "GridColWidth", so this
    // width applies to the administrator's grid.
    db.StoreSetting(u"%1.%2.GridColWidth"_s.arg(db.AdminUserID()).arg(table), u"LostValue=3600"_s);
}

/// The conversion can't be undone, so the copy made before it has a name of its own. Under the
/// usual one the next backup of that day would replace it.
QString LastPlainBackupPath() {
    const QString usual = GetBackupFileName();
    // An empty path is passed on as it is. Building a name from it would give a file called only "
    // до репликации.mdb".
    if (usual.isEmpty())
        return {};
    const QFileInfo file(usual);
    // A usual path ending in "Clinic.mdb" becomes "Clinic до репликации.mdb" in the same folder.
    return CombinePath(file.path(), file.completeBaseName() + u" до репликации.mdb"_s);
}

// The conversion itself runs outside the transaction, so a failure in a later step rolls back
// captions, widths and middle tables but leaves the database a master. The caller has to follow
// such a failure with UndoMaster.
void MakeMaster(CDb& db) {
    Messages::Installed().ShowStatus(u"Делаем БД реплицируемой..."_s, 1);
    Replica::MakeReplicable(db.Con());
    db.ForgetCachedValues();
    Transaction transaction(db.Con());
    DescribeConflictsTable(db);
    WidenKeyColumns();
    const SettingsList settings = db.Settings();
    for (const auto& [name, definitions] : settings) {
        // The table is the last part but one of the name: "1.Patients.SubTables" gives "Patients".
        if (name.endsWith(u".SubTables"))
            CreateMiddleTablesInMaster(name.section(u'.', -2, -2), definitions);
    }
    transaction.Commit();
}

/// Turns a database that has just become a master into a plain one again. `tables` and `settings`
/// are those that it had before.
void UndoMaster(CDb& db, const QStringList& tables, const SettingsList& settings) {
    // Leaving the set comes before the transaction, so if the cleanup below fails, the database is
    // no longer a replica but may keep added tables and changed settings.
    Replica::LeaveSet(db.Con());
    db.ForgetCachedValues();
    Transaction transaction(db.Con());
    // Whatever was not there before came with the conversion, such as the middle tables made by
    // MakeMaster.
    for (const QString& table : GetTablesList(ownTables))
        if (!tables.contains(table))
            db.Con().Execute(u"DROP TABLE "_s + QuoteName(table));
    const SettingsList present = db.Settings();
    // Only values that differ are written, which takes back the widened key columns.
    for (const auto& [name, value] : present)
        if (settings.Value(name) != value)
            db.StoreOwnSetting(name, settings.Value(name));
    transaction.Commit();
}

/// `newMaster` is the path of a database that has just become one, else empty.
QString SuccessText(const NewReplica& replica, const QString& newMaster) {
    const QString start =
        newMaster.isEmpty()
            ? u"Была создана"_s
            : u"Текущая база данных \"%1\" была преобразована в основную реплику, а также была "
              u"создана"_s.arg(newMaster);
    return u"%1%2 простая реплика \"%3\"%4.\nИзменение структуры БД допускается только в основной "
           u"реплике! Изменение данных допускается в любой реплике. Основную реплику нельзя "
           u"переименовывать!"_s.arg(start, replica.partial ? u" частичная"_s : QString(),
                                     replica.path,
                                     replica.readOnly ? u" только для чтения"_s : QString());
}

}  // namespace

QString ProposedReplicaPath() {
    const QString ending = u".mdb"_s;
    QString name = QFileInfo(CDb::Instance().DbName()).fileName();
    // "Clinic.MDB" becomes "Clinic_replica.mdb". A name with another ending is offered unchanged,
    // in the data folder.
    if (name.endsWith(ending, Qt::CaseInsensitive))
        name = name.chopped(ending.size()) + u"_replica"_s + ending;
    return CombinePath(GetDataFolder(), name);
}

bool ConfirmReplica(const NewReplica& replica) {
    Messages& messages = Messages::Installed();
    if (!CanMake(replica))
        return false;
    if (QFileInfo::exists(replica.path) &&
        !messages.AskDestructive(u"Файл \"%1\" уже существует. Заместить его?"_s.arg(replica.path)))
        return false;
    // The warning about the conversion is the last question and comes up only for a plain
    // database.
    return GetRelicaType() != ReplicaType::None ||
           messages.AskYesNo(ConversionWarning(replica.backup), replicationTitle);
}

bool MakeReplica(const NewReplica& replica) {
    CDb& db = CDb::Instance();
    Host& host = Host::Installed();
    Messages& messages = Messages::Installed();
    if (!CanMake(replica) || !host.CommitAllGrids())
        return false;
    // Must be remembered now: after MakeMaster the type is no longer None, yet the backup name,
    // the undo and the final text depend on what it was.
    const bool isPlain = GetRelicaType() == ReplicaType::None;
    if (replica.backup)
        DoBackup({.target = isPlain ? LastPlainBackupPath() : QString()});
    const Replica::Options options = OptionsOf(replica);

    messages.ShowStatus(u"Закрываем текущую базу данных..."_s, 1);
    host.CloseCurrentGrid();
    // Both lists describe the state before the conversion and are what UndoMaster restores, so
    // they can't be read any later.
    const QStringList tables = GetTablesList(ownTables);
    const SettingsList settings = db.Settings();
    try {
        if (isPlain)
            MakeMaster(db);
        Replica::CreateReplica(
            db.Con(), replica.path, options,
            ShowProgress(replica.partial ? u"Создаем частичную реплику"_s : u"Создаем реплику"_s));
    } catch (const std::exception& error) {
        // The order of the operands matters. The undo runs only for a database that was plain and
        // has become a replica; if the conversion failed before that, there is nothing to undo.
        // The result is true only when the undo itself did not succeed.
        const bool staysMaster = isPlain && GetRelicaType() != ReplicaType::None &&
                                 !Step([&] { UndoMaster(db, tables, settings); });
        // The grid was closed above and cached values may be outdated, so the screen is restored
        // before the error is shown.
        RereadDatabase();
        messages.ShowErrorMessage(
            u"frmCreateReplica.cmdOK_Click"_s, error,
            {.suffix = staysMaster
                           ? u"Открытая база данных стала основной репликой и останется ею."_s
                           : QString()});
        return false;
    }
    // Kept in a variable because the success text still needs it after the reconnection.
    const QString path = db.DbName();
    messages.ShowStatus(u"Открываем базу данных..."_s, 1);
    db.ConnectToDb({.path = path, .user = db.SignedIn()});
    messages.ShowMessage(SuccessText(replica, isPlain ? path : QString()),
                         Messages::Icon::Information, replicationTitle);
    return true;
}
