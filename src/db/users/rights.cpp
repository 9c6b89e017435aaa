#include "db/users/rights.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/rows/delimitedrows.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/matchesfilter.h"
#include "sql/sqlname.h"
#include "util/text/literals.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr Permission hidden = Permission::Hidden;
constexpr Permission readOnly = Permission::ReadOnly;
constexpr QStringView usersTable = u"tblUsers";
const QString keyField = u"ID"_s;

/// The stricter answer when the file can't be read: a question about its names that failed inside
/// would count as "no such field" and open what is closed.
template <class Answer, class Ask>
Answer Asked(const Answer& stricter, const Ask& ask) {
    return Quietly(stricter, [&] {
        const ReadLock lock(CDb::Instance().Con());
        return ask();
    });
}

/// The rows of one of the user's lists.
std::vector<QStringList> ReadRules(const QString& setting, const QString& columns) {
    CDb& db = CDb::Instance();
    const QString text = db.ReadOwnSetting(QString::number(db.UserID()) + u'.' + setting);
    const auto rows = TextToRecordset(text, {.rowSeparator = u"\r"_s}, {.names = columns});
    std::vector<QStringList> rules;
    for (; !rows->Eof(); rows->MoveNext()) {
        QStringList& rule = rules.emplace_back();
        for (int i = 0; i < rows->FieldCount(); ++i)
            rule += Values::ToText(rows->Fields(i).Value());
    }
    return rules;
}

Permission FindFieldPermission(const QString& table, const QString& field) {
    for (const FieldPermissionRule& rule : CDb::Instance().Permissions().fields)
        if (Values::SameText(rule.table, table) && Values::SameText(rule.field, field))
            return rule.permission;
    return {};
}

/// The condition of a rule on the table that holds the records. Empty when the rule asks nothing or
/// has lost its field.
QString ConditionOf(const RecordPermissionRule& rule, const QString& table) {
    if (!FieldExistsInTable(table, rule.field))
        return {};
    return FilterCondition(GetFilterField(table, rule.field), rule.op, rule.value,
                           GetFilterOptions(true));
}

/// Leaves out what the rule hides. A view may show the records without the field by which they are
/// hidden: their table tells then.
QString WhereWithout(const RecordPermissionRule& rule, const QString& table) {
    QString condition = ConditionOf(rule, table);
    if (condition.isEmpty() && !FieldExistsInTable(table, rule.field)) {
        const QString baseTable = GetBaseTable(table);
        condition = ConditionOf(rule, baseTable);
        if (!condition.isEmpty() && !FieldExistsInTable(table, keyField))
            return matchesNothing.toString();
        if (!condition.isEmpty())
            condition = u"[%1] IN (SELECT [%1] FROM %2 WHERE %3)"_s.arg(
                keyField, QuoteName(baseTable), condition);
    }
    return condition.isEmpty() ? QString() : u"NOT ("_s + condition + u')';
}

QStringList WheresWithoutHidden(const QString& ruledTable, const QString& shownTable) {
    QStringList wheres;
    for (const RecordPermissionRule& rule : CDb::Instance().Permissions().records) {
        if (rule.permission != hidden || !Values::SameText(rule.table, ruledTable))
            continue;
        const QString where = WhereWithout(rule, shownTable);
        if (!where.isEmpty())
            wheres += where;
    }
    return wheres;
}

/// Asked of the table: what is being typed does not count.
bool IsStoredRecordMet(const RecordPermissionRule& rule, Recordset& rows, const QString& table) {
    const QString condition = ConditionOf(rule, table);
    if (condition.isEmpty())
        return false;
    const QString key = ToSqlLiteral(rows.Fields(keyField).Value(), Ado::Integer, u"NULL");
    return CDb::Instance()
               .Con()
               .QueryValue(u"SELECT COUNT(1) FROM %1 WHERE [%2] = %3 AND (%4)"_s.arg(
                   QuoteName(table), keyField, key, condition))
               .toInt() > 0;
}

bool IsMet(RecordPermissionRule rule, Recordset& rows, const QString& baseTable) {
    const FilterField field = GetFilterField(rule.table, rule.field);
    rule.value = Values::ToText(EvaluateRuleValue(rule.value, field.type, rows));
    const int index = rows.FieldIndex(rule.field);
    if (index < 0 || rows.EditMode() != Recordset::NoEdit)
        return IsStoredRecordMet(rule, rows, baseTable);
    const FilterOptions options = GetFilterOptions(true);
    const FieldTest test = ReadFilter(field, rule.op, rule.value, options);
    if (test.HasTail())
        return IsStoredRecordMet(rule, rows, baseTable);
    return test.kind != FieldTest::Kind::Nothing &&
           MatchesFilter(rows.Fields(index).Value(), rule.op, rule.value, field, options);
}

}  // namespace

bool IsAdministrator() {
    return CDb::Instance().UserRole() == CDb::administratorRole;
}

void LoadPermissions() {
    PermissionRules rules;
    if (!IsAdministrator()) {
        for (const QStringList& rule :
             ReadRules(u"FieldsPermissions"_s, u"Table Field Permission"_s))
            rules.fields.push_back({rule[0], rule[1], PermissionFromText(rule[2])});
        for (const QStringList& rule :
             ReadRules(u"RecordsPermissions"_s, u"Table Field Op Value Permission"_s))
            rules.records.push_back(
                {rule[0], rule[1], rule[2], rule[3], PermissionFromText(rule[4])});
    }
    CDb::Instance().SetPermissions(rules);
}

bool IsGuest() {
    return CDb::Instance().UserRole() == CDb::guestRole;
}

Permission FieldPermission(const QString& table, const QString& field) {
    if (IsAdministrator())
        return Permission::Unset;
    return Asked(hidden, [&] {
        const StoredField stored = GetStoredField(table, field);
        const bool isOfAccount = Values::SameText(stored.table, usersTable);
        if (isOfAccount && Values::SameText(stored.field, u"UserPassword"))
            return hidden;

        Permission permission = FindFieldPermission(table, field);
        if (permission == Permission::Unset)
            permission = FindFieldPermission(GetBaseTable(table), field);
        const bool decidesRights = isOfAccount && (Values::SameText(stored.field, u"UserRole") ||
                                                   Values::SameText(stored.field, u"Dead"));
        return decidesRights ? std::max(permission, readOnly) : permission;
    });
}

QString GetFieldPermission(const QString& table, const QString& field) {
    return PermissionToText(FieldPermission(table, field));
}

bool IsFieldHidden(const QString& table, const QString& field) {
    return FieldPermission(table, field) == hidden;
}

QString GetRecordsPermissionWhere(const QString& table) {
    if (CDb::Instance().Permissions().records.empty())
        return {};
    return Asked(matchesNothing.toString(), [&] {
        QStringList wheres = WheresWithoutHidden(table, table);
        if (wheres.isEmpty())
            wheres = WheresWithoutHidden(GetBaseTable(table), table);
        return wheres.join(u" AND ");
    });
}

bool MayAdd(const QString& table) {
    return MayChange(table) &&
           (IsAdministrator() || !Values::SameText(GetBaseTable(table), usersTable));
}

bool MayChange(const QString& table) {
    return !table.isEmpty() && !IsGuest();
}

bool MayChange(const QString& table, Recordset& rows) {
    if (rows.EditMode() == Recordset::NewRow)
        return MayAdd(table);
    const std::vector<RecordPermissionRule>& rules = CDb::Instance().Permissions().records;
    if (!MayChange(table) || rules.empty())
        return MayChange(table);
    return Asked(false, [&] {
        const QString baseTable = GetBaseTable(table);
        return std::ranges::none_of(rules, [&](const RecordPermissionRule& rule) {
            const bool isOfTable =
                Values::SameText(rule.table, table) || Values::SameText(rule.table, baseTable);
            return isOfTable && rule.permission >= readOnly && IsMet(rule, rows, baseTable);
        });
    });
}

bool MayChange(const QString& table, const QVariant& key) {
    return Asked(false, [&] {
        Recordset rows;
        rows.Open(u"SELECT * FROM %1 WHERE %2"_s.arg(QuoteName(table), KeyCondition(table, key)),
                  CDb::Instance().Con());
        return !rows.Eof() && MayChange(table, rows);
    });
}

bool CanEditRecord(Recordset* rows, const QString& table) {
    return rows ? MayChange(table, *rows) : MayChange(table);
}

bool MayChangeField(const QString& table, const QString& field) {
    return MayChange(table) && FieldPermission(table, field) < readOnly;
}

bool MayDelete(const QString& table) {
    return MayAdd(table);
}

bool MayDelete(const QString& table, Recordset& rows) {
    return MayDelete(table) && MayChange(table, rows);
}

bool MayDelete(const QString& table, const QVariant& key) {
    return MayDelete(table) && MayChange(table, key);
}
