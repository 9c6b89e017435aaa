#include "db/users/rights.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/formulas/recordcondition.h"
#include "db/rows/delimitedrows.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/matchesfilter.h"
#include "sql/sqlname.h"
#include "util/text/literals.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView hidden = u"NO";
constexpr QStringView readOnly = u"RO";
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

QString FindFieldPermission(const QString& table, const QString& field) {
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
            rules.fields.push_back({rule[0], rule[1], rule[2]});
        for (const QStringList& rule :
             ReadRules(u"RecordsPermissions"_s, u"Table Field Op Value Permission"_s))
            rules.records.push_back({rule[0], rule[1], rule[2], rule[3], rule[4]});
    }
    CDb::Instance().SetPermissions(rules);
}

QString GetFieldPermission(const QString& table, const QString& field, const QString& baseTable) {
    if (IsAdministrator())
        return {};
    return Asked(hidden.toString(), [&] {
        const StoredField stored = GetStoredField(table, field);
        const bool isOfAccount = Values::SameText(stored.table, usersTable);
        if (isOfAccount && Values::SameText(stored.field, u"UserPassword"))
            return hidden.toString();

        QString permission = FindFieldPermission(table, field);
        if (permission.isEmpty())
            permission =
                FindFieldPermission(baseTable.isEmpty() ? GetBaseTable(table) : baseTable, field);
        const bool decidesRights = isOfAccount && (Values::SameText(stored.field, u"UserRole") ||
                                                   Values::SameText(stored.field, u"Dead"));
        return decidesRights && permission != hidden ? readOnly.toString() : permission;
    });
}

bool IsFieldHidden(const QString& table, const QString& field, const QString& baseTable) {
    return GetFieldPermission(table, field, baseTable) == hidden;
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

bool CanEditRecord(Recordset* rows, const QString& table) {
    const std::vector<RecordPermissionRule>& rules = CDb::Instance().Permissions().records;
    if (rules.empty() || !rows || rows->EditMode() == Recordset::NewRow)
        return true;
    return Asked(false, [&] {
        const QString baseTable = GetBaseTable(table);
        return std::ranges::none_of(rules, [&](const RecordPermissionRule& rule) {
            const bool isOfTable =
                Values::SameText(rule.table, table) || Values::SameText(rule.table, baseTable);
            const bool forbids = rule.permission == hidden || rule.permission == readOnly;
            return isOfTable && forbids && IsMet(rule, *rows, baseTable);
        });
    });
}

bool CanAddOrDelete(const QString& table) {
    return IsAdministrator() || !Values::SameText(GetBaseTable(table), usersTable);
}
