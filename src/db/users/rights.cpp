/*
 * Decides which fields, records and rows of the history the current user may see and change.
 * LoadPermissions puts his rules into CDb, and the other functions read them there. Fields are
 * judged by the stored fields behind their column, records by SQL conditions in which an empty
 * text means no limit and `noRecords` means none at all. Questions to the database go through
 * AskSurely, which throws when an answer is in doubt, or through AskOr, which then returns the
 * answer given for that case. Locking includes hiding: what is hidden from a user he can't change
 * either.
 */
#include "db/users/rights.h"

#include "data/replica/replica.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/serveranswers.h"
#include "db/tables/columnorigins.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/recordrules.h"
#include "db/users/userrules.h"
#include "db/users/usertables.h"
#include "sql/filters/filtercondition.h"
#include "sql/text/sqlname.h"
#include "util/text/quote.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using RecordRules = std::vector<RecordPermissionRule>;
using Values::SameText;

// The comparisons and maxima below need Unset to be the least permission, and Hidden to be greater
// than ReadOnly.
constexpr Permission hidden = Permission::Hidden;
constexpr Permission readOnly = Permission::ReadOnly;
const QString conflictsTable = Replica::conflictsTable.toString();
// Recognised by its text in AllOf and in MayChange, so it must be passed on unaltered and not be
// wrapped in another condition.
const QString noRecords = matchesNothing.toString();

/// These hold for everybody but administrators, whatever rules are stored.
const FieldPermissionRule builtInRules[] = {{usersTable, u"UserPassword"_s, hidden},
                                            {usersTable, u"UserRole"_s, readOnly},
                                            {usersTable, u"Dead"_s, readOnly},
                                            {conflictsTable, u"LostValue"_s, hidden},
                                            {conflictsTable, u"LostPic"_s, hidden}};

/// Returns the answer of `ask`, and throws when a question inside may have mistaken a failure for
/// "no such field". On a file the lock prevents that, and a locked file costs only one wait.
template <class Ask>
auto AskSurely(const Ask& ask) {
    const ReadLock lock(CDb::Instance().Con());
    // Must exist before the question is asked, so that Require can tell of a failure during it.
    const ServerAnswers answers;
    auto answer = ask();
    answers.Require(u"Не удалось проверить права: сервер не ответил. Повторите действие."_s);
    return answer;
}

/// Returns the answer of `ask`, or `stricter` when it fails. A locked database gives no answer at
/// all, so that nobody takes a colleague's long save for a missing right.
template <class Answer, class Ask>
Answer AskOr(const Answer& stricter, const Ask& ask) {
    try {
        return AskSurely(ask);
    } catch (const DbError& error) {
        if (error.kind() == DbError::Kind::Locked)
            throw;
        LogSkipped(error, std::source_location::current());
        return stricter;
    }
}

// The rules belong to CDb. Whoever wants to filter or extend them takes a copy, as RulesFor does.
const PermissionRules& Rules() {
    return CDb::Instance().Permissions();
}

/// The settings hold the rules themselves, the history tells who did what, and the conflicts of
/// replicas keep the only copy of what was overwritten.
bool IsClosedToUsers(const QString& storedTable) {
    return SameText(storedTable, historyTable) || SameText(storedTable, conflictsTable) ||
           SameText(storedTable, u"tblSettings");
}

// Fields.

Permission FirstRuleOn(const QString& table, const QString& field) {
    // The first match wins, so among several rules on one field the order of loading decides.
    for (const FieldPermissionRule& rule : Rules().fields)
        if (SameText(rule.table, table) && SameText(rule.field, field))
            return rule.permission;
    return Permission::Unset;
}

/// A table and its view share their field rules, as they share their settings.
Permission StrictestOn(const std::vector<StoredField>& fields) {
    // Works on all the fields behind a column. If one is read-only and another hidden, the result
    // is Hidden. The built-in rules are added by maximum as well, so a stored rule can tighten but
    // never loosen them.
    Permission strictest = Permission::Unset;
    for (const auto& [table, field] : fields) {
        strictest =
            std::max({strictest, FirstRuleOn(table, field), FirstRuleOn(PairName(table), field)});
        for (const FieldPermissionRule& rule : builtInRules)
            if (SameText(rule.table, table) && SameText(rule.field, field))
                strictest = std::max(strictest, rule.permission);
    }
    return strictest;
}

/// A join must not become a way round the rights on whole accounts, settings and the history.
bool WritesGuardedTable(const ColumnOrigin& column, const QString& baseTable) {
    // A column that writes to the base table itself is left out here, since MayChange and
    // ChangeableRecordsWhere judge that table as a whole.
    return std::ranges::any_of(column.writes, [&](const StoredField& written) {
        return written.table != baseTable &&
               (IsClosedToUsers(written.table) || SameText(written.table, usersTable));
    });
}

// A rule on the column's name in `table` goes before one in its base table, and the stored fields
// behind the column can only make the result stricter. What the column shows decides on hiding,
// what it writes on locking. A calculated column is thus hidden as soon as one field it shows is
// hidden.
Permission PermissionOf(const ColumnOrigin& column, const QString& table,
                        const QString& baseTable) {
    Permission own = FirstRuleOn(table, column.name);
    if (own == Permission::Unset)
        own = FirstRuleOn(baseTable, column.name);
    if (own == hidden || StrictestOn(column.shows) == hidden)
        return hidden;
    const bool isLocked =
        StrictestOn(column.writes) >= readOnly || WritesGuardedTable(column, baseTable);
    return isLocked ? readOnly : own;
}

// Records.

/// The rules of a view and those of its table both hold.
bool BindsRecordsOf(const QString& table, const QString& baseTable,
                    const RecordPermissionRule& rule) {
    return SameText(rule.table, table) || SameText(rule.table, baseTable) ||
           SameText(rule.table, PairName(baseTable));
}

// With `hidden` as the least permission it returns the rules for seeing, with `readOnly` those for
// changing, which include the hiding ones.
RecordRules RulesFor(const QString& table, Permission least) {
    const QString baseTable = GetBaseTable(table);
    RecordRules rules = Rules().records;
    std::erase_if(rules, [&](const RecordPermissionRule& rule) {
        return rule.permission < least || !BindsRecordsOf(table, baseTable, rule);
    });
    return rules;
}

/// Tests for a view of a server that may show any table's records, some of which are hidden.
bool MayShowHiddenRecords(const QString& table) {
    // Without a rule that hides records there is nothing to give away, and such views stay open.
    if (std::ranges::count(Rules().records, hidden, &RecordPermissionRule::permission) == 0)
        return false;
    const SchemaView* view = CDb::Instance().Cat().FindView(table);
    // With neither a query to look into nor a base table, it can't be told which rules bind its
    // records.
    return view && !view->query && GetBaseTable(table).isEmpty();
}

/// A rule that can't be read spares no record.
QStringList SparedByEach(const RecordRules& rules, const QString& table) {
    QStringList conditions;
    // No result and an empty text differ: the first becomes `noRecords`, the second limits
    // nothing.
    for (const RecordPermissionRule& rule : rules)
        conditions += RecordsSparedBy(rule, table).value_or(noRecords);
    return conditions;
}

// Joins "", "A", "A" and "B" to "A AND B", and an empty list to an empty text. A single
// `noRecords` makes that the whole result, so callers can compare with it. A condition with an OR
// must bring its own parentheses.
QString AllOf(QStringList conditions) {
    conditions.removeAll(QString());
    conditions.removeDuplicates();
    return conditions.contains(noRecords) ? noRecords : conditions.join(u" AND ");
}

// The history. Its rows name a table, a field and a key, and are hidden with what they name.

QString IsRowOfTable(const QString& table) {
    // A change may have been recorded under the name of the table or of its view, so all the names
    // are compared.
    QStringList names = {table, PairName(table), GetBaseTable(table)};
    names.removeAll(QString());
    names.removeDuplicates();
    for (QString& name : names)
        name = QuoteValue(name);
    return u"[TableName] IN (%1)"_s.arg(names.join(u", "));
}

QStringList HistoryWithoutHiddenFields() {
    std::vector<FieldPermissionRule> rules = Rules().fields;
    rules.insert(rules.end(), std::begin(builtInRules), std::end(builtInRules));
    QStringList conditions;
    for (const auto& [table, field, permission] : rules) {
        // A hiding rule may stand behind another one on the same field that wins, so the effective
        // permission is asked again.
        if (permission != hidden || !IsFieldHidden(table, field))
            continue;
        QStringList names = {QuoteValue(field)};
        // A view may show the field under another name than the table stores it, and the history
        // may have either.
        if (const StoredField stored = GetStoredField(table, field);
            !stored.field.isEmpty() && stored.table == GetBaseTable(table))
            names += QuoteValue(stored.field);
        conditions +=
            u"NOT (%1 AND [FieldName] IN (%2))"_s.arg(IsRowOfTable(table), names.join(u", "));
    }
    return conditions;
}

/// The history of a deleted record is left out too, since the rule can't be tested on it.
QString HistoryOfRecordsSparedBy(const RecordPermissionRule& rule) {
    const QString table = GetBaseTable(rule.table);
    const QString key = KeyFieldOf(table);
    const std::optional<QString> spared = RecordsSparedBy(rule, table);
    const QString ofOtherTables = u"NOT (%1)"_s.arg(IsRowOfTable(rule.table));
    // Without a usable rule or a whole key no row can be matched with its record, so all rows
    // about this table are left out.
    if (!spared || !Ado::IsWhole(GetFieldType(table, key).type))
        return ofOtherTables;
    if (spared->isEmpty())
        return {};
    // Rows about other tables pass. A row about this one passes only while its record exists and
    // the rule spares it. The outer parentheses keep the OR together when AllOf adds further
    // conditions.
    return u"(%1 OR EXISTS (SELECT 1 FROM %2 WHERE %2.%3 = [KeyFieldID] AND %4))"_s.arg(
        ofOtherTables, QuoteName(table), QuoteName(key), *spared);
}

/// `table` is the history or a view of it.
QString VisibleHistory(const QString& table) {
    QStringList conditions = HistoryWithoutHiddenFields();
    // Rules on the history itself are passed over, since GetRecordsPermissionWhere already applies
    // them through RulesFor.
    for (const RecordPermissionRule& rule : Rules().records)
        if (rule.permission == hidden && !SameText(GetBaseTable(rule.table), historyTable))
            conditions += HistoryOfRecordsSparedBy(rule);
    if (SameText(table, historyTable))
        return AllOf(conditions);
    // A view may lack the columns that the conditions name, so its row is looked up in the history
    // by key and tested there. Without a key it shows nothing.
    const QString key = KeyFieldOf(table);
    if (key.isEmpty())
        return noRecords;
    return u"EXISTS (SELECT 1 FROM %1 WHERE %1.[ID] = %2.%3 AND %4)"_s.arg(
        historyTable, QuoteName(table), QuoteName(key), AllOf(conditions));
}

// Changing.

DbError RefusalOr(const DbError& byRights) {
    // On a database open for reading only, that is the reason to give, whatever the rights are.
    if (CDb::Instance().IsReadOnly())
        return {DbError::Kind::Denied,
                byRights.Text() + u": эта база данных открыта только для чтения"_s};
    return byRights;
}

// Without a key field the own account can't be told from others, so no record is left.
QString OwnAccount(const QString& table) {
    const QString key = KeyFieldOf(table);
    return key.isEmpty() ? noRecords
                         : u"%1.%2 = %3"_s.arg(QuoteName(table), QuoteName(key),
                                               QString::number(CDb::Instance().UserID()));
}

/// Returns whether there is a record with this key and it meets the condition. Where the key is not
/// unique, all such records must.
bool RecordMeets(const QString& table, const QVariant& key, const QString& condition) {
    // SQL Server takes no sub-select inside a total, and the condition may hold one.
    const QString sql =
        u"SELECT MIN(Met) FROM (SELECT IIF(%1, 1, 0) AS Met FROM %2 WHERE %3) AS Tested"_s.arg(
            condition.isEmpty() ? u"TRUE"_s : condition, QuoteName(table),
            KeyCondition(table, key));
    // Two records with Met 1 and 0 give 0, so both must meet the condition. No record gives Null,
    // which becomes 0 and counts as a refusal.
    return CDb::Instance().Con().QueryValue(sql).toInt() == 1;
}

}  // namespace

void LoadPermissions() {
    CDb& db = CDb::Instance();
    // An administrator gets an empty set, so functions that don't ask for the role, such as
    // SeesEverything, find no rule for him either. Call this again when the user, his role or the
    // rules change, since the kept set is what counts.
    db.SetPermissions(IsAdministrator() ? PermissionRules() : LoadPermissionRules(db.UserID()));
}

bool IsAdministrator() {
    return CDb::Instance().UserRole() == CDb::administratorRole;
}

bool IsGuest() {
    return CDb::Instance().UserRole() == CDb::guestRole;
}

bool SeesEverything() {
    return SeesEverything(Rules());
}

// Looks only at the rules it is given. The built-in ones, such as that on the password, are not
// among them.
bool SeesEverything(const PermissionRules& rules) {
    return std::ranges::count(rules.fields, hidden, &FieldPermissionRule::permission) == 0 &&
           std::ranges::count(rules.records, hidden, &RecordPermissionRule::permission) == 0;
}

Permission FieldPermission(const QString& table, const QString& field) {
    if (IsAdministrator())
        return Permission::Unset;
    // When the origin of the column can't be found out, the field counts as hidden.
    return AskOr(hidden, [&] {
        const QString baseTable = GetBaseTable(table);
        for (const ColumnOrigin& column : GetColumnOrigins(table))
            if (SameText(column.name, field))
                return PermissionOf(column, table, baseTable);
        // A name that is no column of the table is judged by the stored rules on that name alone.
        return PermissionOf({.name = field}, table, baseTable);
    });
}

QString GetFieldPermission(const QString& table, const QString& field) {
    return PermissionToText(FieldPermission(table, field));
}

bool IsFieldHidden(const QString& table, const QString& field) {
    return FieldPermission(table, field) == hidden;
}

QStringList GetHiddenFields(const QString& table) {
    if (IsAdministrator())
        return {};
    // Throws on failure instead of returning a substitute, as an empty list would mean that
    // nothing is hidden.
    return AskSurely([&] {
        const QString baseTable = GetBaseTable(table);
        QStringList names;
        for (const ColumnOrigin& column : GetColumnOrigins(table))
            if (PermissionOf(column, table, baseTable) == hidden)
                names += column.name;
        return names;
    });
}

QStringList GetHiddenQueryColumns(const QString& query) {
    if (IsAdministrator())
        return {};
    QStringList names;
    // A query has no name that a rule could refer to, so only the stored fields behind its columns
    // decide.
    for (const ColumnOrigin& column : AskSurely([&] { return GetQueryColumnOrigins(query); }))
        if (StrictestOn(column.shows) == hidden)
            names += column.name;
    return names;
}

QString GetRecordsPermissionWhere(const QString& table) {
    if (IsAdministrator())
        return {};
    return AskOr(noRecords, [&] {
        // Both cases are settled before any rule is looked at: conflicts are for administrators
        // only, and a view of unknown origin can't be tested.
        if (SameText(GetBaseTable(table), conflictsTable) || MayShowHiddenRecords(table))
            return noRecords;
        QStringList conditions = SparedByEach(RulesFor(table, hidden), table);
        // Comes on top of the rules on the history itself, so a row must pass both.
        if (SameText(GetBaseTable(table), historyTable))
            conditions += VisibleHistory(table);
        return AllOf(conditions);
    });
}

QString GetRecordRulesProblem(const QString& table) {
    if (Rules().records.empty())
        return {};
    // This only explains why records are missing. If the question fails, there is no explanation,
    // and GetRecordsPermissionWhere still limits the records by itself.
    return AskOr(QString(), [&] {
        // Rules that only lock are left out, since they never make a record disappear.
        for (const RecordPermissionRule& rule : RulesFor(table, hidden)) {
            if (RecordsSparedBy(rule, table))
                continue;
            // A field that is gone has no caption.
            const QString caption = CaptionOf(rule.table, rule.field);
            return u"Записи скрыты: не удаётся применить правило доступа по полю %1. "
                   u"Обратитесь к администратору."_s.arg(
                       QuoteValue(caption.isEmpty() ? rule.field : caption, u'"'));
        }
        return QString();
    });
}

bool MayAdd(const QString& table) {
    // Other users may change their own account but not add one, hence the extra test on the table
    // of users.
    return MayChange(table) && (IsAdministrator() || AskOr(false, [&] {
                                    return !SameText(GetBaseTable(table), usersTable);
                                }));
}

bool MayChange(const QString& table) {
    // These tests need no question to the database, and a database open for reading only stops
    // administrators too.
    if (table.isEmpty() || IsGuest() || CDb::Instance().IsReadOnly())
        return false;
    return IsAdministrator() || AskOr(false, [&] {
               const QString baseTable = GetBaseTable(table);
               // A table whose base table is unknown can't be compared with the closed ones, so it
               // isn't changed.
               return !baseTable.isEmpty() && !IsClosedToUsers(baseTable);
           });
}

QString ChangeableRecordsWhere(const QString& table) {
    if (!MayChange(table))
        return noRecords;
    if (IsAdministrator())
        return {};
    return AskOr(noRecords, [&] {
        // Hidden records are excluded with the locked ones, as RulesFor returns both kinds for
        // `readOnly`.
        QStringList conditions = SparedByEach(RulesFor(table, readOnly), table);
        // User 7 can thus change only the account with the key 7, and only while the other rules
        // spare it.
        if (SameText(GetBaseTable(table), usersTable))
            conditions += OwnAccount(table);
        return AllOf(conditions);
    });
}

bool MayChange(const QString& table, Recordset& rows) {
    // A new row isn't stored yet, so no condition could be tested on it, and the right to add
    // decides.
    if (rows.EditMode() == Recordset::NewRow)
        return MayAdd(table);
    const QString changeable = ChangeableRecordsWhere(table);
    // With no limit or no record left the answer is known without a query.
    if (changeable.isEmpty() || changeable == noRecords)
        return changeable.isEmpty();
    return AskOr(false, [&] {
        // The original key is used, because the row may hold an edited one that the stored record
        // doesn't have yet.
        return RecordMeets(table, rows.Fields(KeyFieldOf(table)).OriginalValue(), changeable);
    });
}

bool MayChange(const QString& table, const QVariant& key) {
    // The record is looked up even when there is no limit, so a key without a record gives false
    // for administrators too.
    return AskOr(false, [&] { return RecordMeets(table, key, ChangeableRecordsWhere(table)); });
}

bool CanEditRecord(Recordset* rows, const QString& table) {
    return rows ? MayChange(table, *rows) : MayChange(table);
}

bool MayChangeField(const QString& table, const QString& field) {
    // Says nothing about a single record: one that is locked by a rule is found only by the forms
    // of MayChange that take a record.
    return MayChange(table) && FieldPermission(table, field) < readOnly;
}

bool MayDelete(const QString& table) {
    // Deleting goes with adding, so users who are no administrators can't delete their own account
    // either.
    return MayAdd(table);
}

bool MayDelete(const QString& table, Recordset& rows) {
    return MayDelete(table) && MayChange(table, rows);
}

bool MayOffer(const std::function<bool()>& right) {
    try {
        return right();
    } catch (const DbError& error) {
        if (error.kind() != DbError::Kind::Locked)
            throw;
        // While the database is locked the command is offered all the same. This answer is only
        // for showing it: before the change itself the right must be asked without MayOffer.
        return true;
    }
}

DbError ChangeRefusal() {
    return RefusalOr(DbError::ChangeDenied());
}

DbError DeletionRefusal() {
    return RefusalOr(DbError::DeletionDenied());
}
