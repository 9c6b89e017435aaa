#include "commands/duplicates.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/recordview.h"
#include "db/statements.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/sqlname.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

/// Links that lead to the same site.
struct DomainRule {
    QStringView menuCaption;
    QStringView field;
    QStringView level;
};
constexpr DomainRule domainRules[] = {
    {u"Удалить дубли по домену 2 уровня...", u"Domain2LevelUrl", u"2"},
    {u"Удалить дубли по домену 3 уровня...", u"Domain3LevelUrl", u"3"},
};

/// Deletes all but one record of each group. The groups are made once: asking for every record
/// whether it has a double would take hours on a big table. `survivor`: "MIN" or "MAX".
QString DeleteSql(const QString& table, const QStringList& fields, const QString& survivor,
                  const QString& condition) {
    return u"DELETE FROM %1 WHERE ID NOT IN (SELECT %2(ID) FROM %1 GROUP BY %3) AND %4"_s.arg(
        QuoteName(table), survivor, fields.join(u", "), condition);
}

void DeleteDomains(const DomainRule& rule) {
    const QString field = QuoteName(rule.field.toString());
    DeDuplicate(
        u"Все ссылки с одинаковым доменом %1-го уровня будут удалены.\n"
        u"Останутся только их первые версии (по позиции или ID). Продолжить?"_s.arg(rule.level),
        DeleteSql(u"tblMain"_s, {field}, u"MIN"_s, field + u" > ''"_s));
}

/// Two fields tell a record: the second and the third, or a date and a time and what follows them.
QStringList TellingFields(const RecordView& grid) {
    const QStringList fields = grid.DataFields();
    if (fields.size() < 3)
        return {};
    const bool isMoment = fields[1].endsWith(u"Date") && fields[2].endsWith(u"Time");
    return {fields[1], isMoment ? fields.value(4, fields[2]) : fields[2]};
}

void DeleteRecordsOf(const RecordView& grid) {
    const QStringList fields = TellingFields(grid);
    if (fields.isEmpty())
        return;
    QStringList captions;
    QStringList names;
    QStringList filled;
    for (const QString& field : fields) {
        captions += u'"' + grid.FindField(field).value_or(ViewField()).caption + u'"';
        names += QuoteName(field);
        // Two records without a telephone are not the same.
        filled += u"LEN(%1) > 0"_s.arg(names.last());
    }
    DeDuplicate(
        u"Все дублированные записи с одинаковыми значениями полей %1 будут удалены из "
        u"таблицы \"%2\". Останутся только их последние версии (по большему ID). "
        u"Продолжить?"_s.arg(captions.join(u" и "),
                             CDb::Instance().GetTableCaption(grid.DbTable(), true)),
        DeleteSql(GetBaseTable(grid.DbTable()), names, u"MAX"_s, filled.join(u" AND ")));
}

}  // namespace

void DeleteDuplicateAds(const QString& menuCaption) {
    const RecordView* grid = Host::Installed().GetCurrentGrid();
    // Records that others may not see or change would go too.
    if (!grid || !IsAdministrator())
        return;
    for (const DomainRule& rule : domainRules)
        if (menuCaption == rule.menuCaption)
            return DeleteDomains(rule);
    DeleteRecordsOf(*grid);
}

void DeDuplicate(const QString& question, const QString& sql) {
    Messages& messages = Messages::Installed();
    Host& host = Host::Installed();
    if (!host.CommitAllGrids() || !messages.AskYesNo(question))
        return;
    host.CloseCurrentGrid();
    messages.ShowStatus(u"Удаляем дубли..."_s);
    const SqlResult deleted = ExecuteSql(sql);
    const CurrentError error = CurrentError::Last();
    host.OpenCurrentGrid();
    messages.ShowStatus(u"Готово"_s);
    if (!deleted)
        return messages.ShowErrorMessage(u"CDb.DeDuplicate"_s,
                                         DbError(error.kind, error.description, error.sql));
    CDb::Instance().SetCompactNeeded(true);
    messages.ShowMessage(u"Было удалено из базы записей: %1"_s.arg(deleted.rows),
                         Messages::Icon::Information);
}
