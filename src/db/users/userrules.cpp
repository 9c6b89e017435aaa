/*
 * Loads, checks and stores the rules that restrict a user, kept as two settings for each user id:
 * one for fields and one for records. Storing doesn't call `FindRuleProblem`, so whoever wants to
 * refuse an incomplete rule has to ask it first. Storing for several users and copying both end in
 * the `StorePermissionRules` for one user, which checks the caller's role and the cells. Their
 * outer transaction holds all users together.
 */
#include "db/users/userrules.h"

#include "db/cdb.h"
#include "db/settings/rereading.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/recordrules.h"
#include "db/users/rights.h"
#include "db/users/signin.h"
#include "sql/filters/filtercondition.h"
#include "util/text/words.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Such a rule would restrict nothing, and the administrator would believe that it does.
constexpr QStringView noPermission = u"Не выбрано ограничение.";

// For user 7 this is "7.FieldsPermissions".
QString FieldRulesName(int userId) {
    return u"%1.FieldsPermissions"_s.arg(userId);
}

QString RecordRulesName(int userId) {
    return u"%1.RecordsPermissions"_s.arg(userId);
}

/// A rule on a table holds for its view too, so the field may be in either.
QString FindFieldProblem(const QString& table, const QString& field) {
    if (table.isEmpty())
        return u"Не выбрана таблица."_s;
    // A name without any columns is taken for a table that doesn't exist.
    if (ColumnsOf(table).empty())
        return u"В базе данных нет таблицы \"%1\"."_s.arg(table);
    if (field.isEmpty())
        return u"Не выбрано поле."_s;
    if (!FieldExistsInTable(table, field) && !FieldExistsInTable(PairName(table), field))
        return u"В таблице \"%1\" нет поля \"%2\"."_s.arg(table, field);
    return {};
}

/// Nothing is escaped in the stored text, so a separator would cut a rule off its permission.
void RefuseSeparators(const QStringList& cells) {
    // Compiled once, at the first call. `filter` keeps the cells that contain one of these
    // characters anywhere, and the message quotes the first of them.
    static const QRegularExpression separators(u"[|\r\n]"_s);
    if (const QStringList refused = cells.filter(separators); !refused.isEmpty())
        throw DbError(DbError::Kind::Mismatch,
                      u"В правилах нельзя использовать знак \"|\" и переносы строк: \"%1\"."_s.arg(
                          refused.first()));
}

// `accounts` must include the disabled ones, or their ids would count as gone.
QString NameOf(const std::vector<Account>& accounts, int userId) {
    const auto account = std::ranges::find(accounts, userId, &Account::id);
    if (account == accounts.end())
        throw DbError::RowGone();
    return account->name;
}

}  // namespace

PermissionRules LoadPermissionRules(int userId) {
    CDb& db = CDb::Instance();
    return PermissionRules::FromText(db.ReadOwnSetting(FieldRulesName(userId)),
                                     db.ReadOwnSetting(RecordRulesName(userId)));
}

QString FindRuleProblem(const FieldPermissionRule& rule) {
    if (rule.permission == Permission::Unset)
        return noPermission.toString();
    // The order of the enum matters: what lies below `ReadOnly` restricts nothing, so its table
    // and field may stay empty.
    if (rule.permission < Permission::ReadOnly)
        return {};
    // Held until the return, so that all lookups of the table and its pair happen under one lock.
    const ReadLock lock(CDb::Instance().Con());
    return FindFieldProblem(rule.table, rule.field);
}

QString FindRuleProblem(const RecordPermissionRule& rule) {
    if (rule.permission == Permission::Unset)
        return noPermission.toString();
    if (rule.permission < Permission::ReadOnly)
        return {};
    const ReadLock lock(CDb::Instance().Con());
    const QString problem = FindFieldProblem(rule.table, rule.field);
    // It is enough that the rule can be applied to the table or to its pair, and then `problem` is
    // still empty. Only when neither works is the reason sought in the operator and value.
    if (!problem.isEmpty() || RecordsSparedBy(rule, rule.table) ||
        RecordsSparedBy(rule, PairName(rule.table)))
        return problem;
    return UnfitRuleText(rule.field, rule.op, rule.value);
}

void StorePermissionRules(int userId, const PermissionRules& rules) {
    if (!IsAdministrator())
        throw DbError::ChangeDenied();
    // All cells are checked before the transaction begins, so a bad last rule stops the call
    // before anything is written.
    for (const FieldPermissionRule& rule : rules.fields)
        RefuseSeparators({rule.table, rule.field});
    for (const RecordPermissionRule& rule : rules.records)
        RefuseSeparators({rule.table, rule.field, rule.op, rule.value});
    CDb& db = CDb::Instance();
    Transaction transaction(db.Con());
    // A write that equals what this program has read earlier would be skipped.
    RereadSettings();
    // Each text replaces the whole earlier setting, so a rule that is absent from `rules` is gone
    // afterwards.
    db.StoreSetting(FieldRulesName(userId), rules.FieldRulesToText());
    db.StoreSetting(RecordRulesName(userId), rules.RecordRulesToText());
    transaction.Commit();
}

// When the third of five users fails, the first two are undone as well, because only the outer
// commit makes them final.
void StorePermissionRules(const std::map<int, PermissionRules>& rulesOfUsers) {
    Transaction transaction(CDb::Instance().Con());
    for (const auto& [userId, rules] : rulesOfUsers)
        StorePermissionRules(userId, rules);
    transaction.Commit();
}

void CopyPermissionRules(int sourceUserId, const std::vector<int>& targetUserIds) {
    Transaction transaction(CDb::Instance().Con());
    const std::vector<Account> accounts = GetAllAccounts();
    const QString sourceName = NameOf(accounts, sourceUserId);
    // Read before the loop, so that writing to a target can't alter what later targets get.
    const PermissionRules source = LoadPermissionRules(sourceUserId);
    for (const int target : targetUserIds) {
        const QString targetName = NameOf(accounts, target);
        // Starts from the source each time. In the previous target's copy the source's name would
        // already be replaced and no longer be found.
        PermissionRules rules = source;
        // When Anna's rules go to Ivan, the value "Anna" becomes "Ivan", while "Annabel" stays.
        // Field rules have no value and are copied unchanged.
        for (RecordPermissionRule& rule : rules.records)
            rule.value = ReplaceWholeWord(rule.value, sourceName, targetName, false);
        StorePermissionRules(target, rules);
    }
    transaction.Commit();
}
