#include "commands/duplicates.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/host.h"
#include "db/records/repeatedrecords.h"
#include "db/recordview.h"
#include "db/users/rights.h"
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

void DeleteDomains(const DomainRule& rule) {
    DeDuplicate(
        u"Все ссылки с одинаковым доменом %1-го уровня будут удалены.\n"
        u"Останутся только их первые версии (по позиции или ID). Продолжить?"_s.arg(rule.level),
        {.table = u"tblMain"_s,
         .fields = {rule.field.toString()},
         .keep = RepeatedRecords::Keep::First});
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
    for (const QString& field : fields)
        captions += u'"' + grid.FindField(field).value_or(ViewField()).caption + u'"';
    DeDuplicate(
        u"Все дублированные записи с одинаковыми значениями полей %1 будут удалены из "
        u"таблицы \"%2\". Останутся только их последние версии (по большему ID). "
        u"Продолжить?"_s.arg(captions.join(u" и "),
                             CDb::Instance().GetTableCaption(grid.DbTable(), true)),
        {.table = grid.DbTable(), .fields = fields});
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

void DeDuplicate(const QString& question, const RepeatedRecords& repeated) {
    Messages& messages = Messages::Installed();
    Host& host = Host::Installed();
    if (!host.CommitAllGrids() || !messages.AskDestructive(question))
        return;
    host.CloseCurrentGrid();
    messages.ShowStatus(u"Удаляем дубли..."_s);
    int count = 0;
    const bool deleted =
        AllOrNothing(u"CDb.DeDuplicate"_s, [&] { count = DeleteRepeatedRecords(repeated); });
    host.OpenCurrentGrid();
    messages.ShowStatus(u"Готово"_s);
    if (deleted)
        messages.ShowMessage(u"Было удалено из базы записей: %1"_s.arg(count),
                             Messages::Icon::Information);
}
