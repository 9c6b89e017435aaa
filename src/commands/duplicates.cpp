/*
 * Finds repeated records, asks, and deletes them. The menu caption selects either a domain rule
 * for `tblMain` or the telling fields of the current grid; both paths end in `DeDuplicate` with a
 * text for the user and a description of the search. That text and that description are built side
 * by side and must say the same.
 */
#include "commands/duplicates.h"

#include "db/cdb.h"
#include "db/host.h"
#include "db/records/repeatedrecords.h"
#include "db/recordview.h"
#include "db/users/rights.h"
#include "grid/editing/rowactions.h"
#include "util/messages.h"

#include <QScopeGuard>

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

// `Keep::First` is what the second sentence of the text promises; change them together.
void DeleteDomains(const DomainRule& rule) {
    DeDuplicate(
        u"Все ссылки с одинаковым доменом %1-го уровня будут удалены.\n"
        u"Останутся только их первые версии (по позиции или ID)."_s.arg(rule.level),
        {.table = u"tblMain"_s,
         .fields = {rule.field.toString()},
         .keep = RepeatedRecords::Keep::First});
}

/// Two fields tell a record: the second and the third, or a date and a time and what follows them.
QStringList TellingFields(const RecordView& grid) {
    const QStringList fields = grid.DataFields();
    if (fields.size() < 3)
        return {};
    // For the fields ID, VisitDate, VisitTime, A, B the result is VisitDate and B. Without a fifth
    // field it is VisitDate and VisitTime, and without a date and time simply the second and
    // third.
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
        u"таблицы \"%2\". Останутся только их последние версии (по большему ID)."_s.arg(
            captions.join(u" и "), CDb::Instance().GetTableCaption(grid.DbTable(), true)),
        {.table = grid.DbTable(), .fields = fields});
}

}  // namespace

void DeleteDuplicateAds(const QString& menuCaption) {
    const RecordView* grid = Host::Installed().GetCurrentGrid();
    // Records that others may not see or change would go too.
    if (!grid || !IsAdministrator())
        return;
    // A caption that matches no domain rule falls through to the fields of the current grid.
    for (const DomainRule& rule : domainRules)
        if (menuCaption == rule.menuCaption)
            return DeleteDomains(rule);
    DeleteRecordsOf(*grid);
}

void DeDuplicate(const QString& rule, const RepeatedRecords& repeated) {
    Messages& messages = Messages::Installed();
    Host& host = Host::Installed();
    // Rows still being edited must be stored before the search reads the table; a refused row ends
    // the operation.
    if (!host.CommitAllGrids())
        return;
    RunRecordOperation(u"CDb.DeDuplicate"_s, [&] {
        // The guard resets the status on each way out, including a cancelled question and an
        // exception.
        auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
        messages.ShowStatus(u"Ищем дубли..."_s);
        RepeatedDeletion found = FindRepeatedRecords(repeated);
        // Adds a line about doubles that other records refer to, or nothing when there are none.
        // `found` is captured by reference, so the text fits the same search as the counts beside
        // it.
        const auto staying = [&](const QString& stay) {
            return found.namedCount == 0
                       ? QString()
                       : u"\n%1 дублей, на которые ссылаются другие записи: %2"_s.arg(stay).arg(
                             found.namedCount);
        };
        // Nothing to delete can still mean that doubles exist, all of them referred to; the
        // message tells the two cases apart.
        if (found.records.Count() == 0)
            return messages.ShowMessage(found.namedCount == 0
                                            ? u"Дублей нет."_s
                                            : u"Удалять нечего."_s + staying(u"Осталось"_s),
                                        Messages::Icon::Information);
        if (!messages.AskDestructive(u"%1\n\nБудет удалено записей: %2%3\n\nПродолжить?"_s.arg(
                rule, QString::number(found.records.Count()), staying(u"Останется"_s))))
            return;
        // Others may have added a visit, which keeps its patient, or another double meanwhile.
        if (FindRepeatedRecords(repeated).records.Count() != found.records.Count())
            return DeDuplicate(rule, repeated);
        // The inner function ends the life of `reopen` before the result is reported: the grid is
        // open again when the message appears, and also when the deletion throws.
        const int count = [&] {
            host.CloseCurrentGrid();
            const auto reopen = qScopeGuard([&] { host.OpenCurrentGrid(); });
            messages.ShowStatus(u"Удаляем дубли..."_s);
            return found.records.Run().records;
        }();
        CDb::Instance().SetCompactNeeded(true);
        messages.ShowMessage(
            u"Было удалено из базы записей: %1"_s.arg(count) + staying(u"Осталось"_s),
            Messages::Icon::Information);
    });
}
