#include "db/cdb.h"
#include "db/choices.h"
#include "db/host.h"
#include "db/upkeep/compaction.h"
#include "grid/editing/rowactions.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "grid/table/tablegrid.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QScopeGuard>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Of a many-to-many tab only the links are deleted, and the name says so.
QString Named(const LinkedTable& linked) {
    return QuoteValue(linked.caption, u'"') + (linked.isLinkTable ? u" (ссылки)"_s : QString());
}

// The current record.

/// Returns the sub-tables whose rows go with the record, or null when the user cancels. Link
/// tables are not offered, since a link is of no use without its record.
std::optional<std::vector<LinkedTable>> ConfirmCurrent(const QString& question, const QString& news,
                                                       const RecordDeletion& record) {
    const std::vector<LinkedTable> all = record.LinkedTables();
    const QString remaining = BuildRemainingRowsWarning(record, all);
    std::vector<LinkedTable> chosen, offered;
    for (const LinkedTable& each : all) {
        if (each.isLinkTable)
            chosen.push_back(each);
        else if (record.HasRowsIn(each))
            offered.push_back(each);
    }
    if (offered.empty())
        return ConfirmDeletion(question + remaining, 1, news) ? std::optional(chosen)
                                                              : std::nullopt;

    ChecklistChoice choice{
        .title = u"Подтверждение удаления записи"_s,
        .descriptions = {question,
                         u"ВНИМАНИЕ! Имеются связанные записи в подчиненных таблицах! "
                         "В неотмеченных таблицах они останутся."_s +
                             remaining + news,
                         u"Удалить связанные записи в подчиненных таблицах:"_s},
        .isDestructive = true};
    for (const LinkedTable& each : offered) {
        choice.ticked.push_back(int(choice.items.size()));
        choice.items += each.caption;
    }
    const std::optional<Checked> checked = Host::Installed().ChooseChecked(choice);
    if (!checked)
        return {};
    for (const int item : checked->items)
        chosen.push_back(offered[item]);
    return chosen;
}

void DeleteCurrent(MyGrid& grid) {
    GridControl& rows = grid.MainGrid();
    const int position = grid.AbsolutePozition();
    const int line = rows.Row();
    RecordDeletion record = PrepareDeletion(rows, {rows.Bookmark()});
    const QString question = BuildDeleteConfirmation(rows);
    std::optional<std::vector<LinkedTable>> linked;
    const auto ask = [&](const QString& news) {
        linked = ConfirmCurrent(question, news, record);
        return linked.has_value();
    };
    if (!AskWithLinks(record, ask))
        return;
    // Unsaved typing in the record and in its sub-tables goes with it.
    for (GridControl* below : grid.SubGrids())
        below->DiscardRow();
    rows.DiscardRow();
    record.Run(*linked);

    grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true});
    // The next row becomes current, on the same line of the screen.
    if (const int count = grid.RecordCount(); count > 0) {
        grid.MainRecordset()->SetAbsolutePosition(std::min(position, count));
        if (line >= 0)
            rows.Scroll(0, rows.Row() - line);
    }
    Messages::Installed().ShowNotice(u"Запись удалена"_s, 2);
}

// Many records.

QString QuestionFor(const MyGrid& grid, const RecordDeletion& records, const QString& which,
                    const std::vector<LinkedTable>& linked) {
    QString question = u"Удалить %1 записи из таблицы %2 (всего %3)?"_s.arg(
        which, QuoteValue(grid.TableCaption(), u'"'), QString::number(records.Count()));
    if (records.ProtectedCount() > 0)
        question += u"\n\nЗаписи, которые Вам запрещено изменять, останутся (всего %1)."_s.arg(
            records.ProtectedCount());
    QStringList tables;
    for (const LinkedTable& each : linked)
        tables += Named(each);
    if (!linked.empty())
        question +=
            u"\n\nВНИМАНИЕ! Все связанные записи в подчиненных таблицах (%1) также будут "
            "удалены."_s.arg(tables.join(u", "));
    return question + BuildRemainingRowsWarning(records, linked);
}

void TellDeleted(const QString& caption, const std::vector<LinkedTable>& linked,
                 const RecordDeletion::Result& counts, bool othersAreLeft) {
    QString text = u"Операция удаления записей успешно завершена. Всего было удалено записей из "_s;
    if (othersAreLeft) {
        text += u"таблицы: %1"_s.arg(counts.records);
    } else {
        text +=
            u"таблиц: \n"_s + QuoteValue(caption, u'"') + u": "_s + QString::number(counts.records);
        for (size_t i = 0; i < linked.size(); ++i)
            text += u", "_s + Named(linked[i]) + u": "_s + QString::number(counts.linkedRows[i]);
    }
    Messages::Installed().ShowMessage(text, Messages::Icon::Information, u"Удаление записей"_s);
}

/// Deletes the selected records, or all that are shown and match the filters.
void DeleteMany(MyGrid& grid, bool all) {
    GridControl& rows = grid.MainGrid();
    const TableGrid& table = TableGrid::Of(rows);
    const QVariantList chosen = all ? table.MatchingRows() : rows.SelBookmarks();
    Messages& messages = Messages::Installed();
    if (chosen.isEmpty())
        return messages.ShowMessage(BuildKeptRowsText(grid.RecordCount()).trimmed(),
                                    Messages::Icon::Information);
    RecordDeletion records = PrepareDeletion(rows, chosen);
    if (!all && !ShowSingleMark(rows))
        return;
    const std::vector<LinkedTable> linked = records.LinkedTables();
    const QString caption = grid.TableCaption();

    const bool isFiltered = grid.RecordCount() < grid.TotalCount();
    const QString which = !all ? u"выделенные"_s : isFiltered ? u"все показанные"_s : u"ВСЕ"_s;
    const qsizetype kept = all ? grid.RecordCount() - chosen.size() : 0;
    const QString name = !all && chosen.size() == 1 ? FirstValues(rows) : QString();
    const auto ask = [&](const QString& news) {
        return messages.AskDestructive(QuestionFor(grid, records, which, linked) + name +
                                           BuildKeptRowsText(kept) + news,
                                       u"Подтверждение удаления записей"_s) &&
               // The question lets events run, which may have closed the table.
               (!all || rows.DataSource());
    };
    if (!AskWithLinks(records, ask))
        return;
    // Others may have changed the records meanwhile.
    if (all && table.MatchingRows() != chosen)
        return DeleteMany(grid, true);
    messages.ShowStatus(u"Удаление..."_s);
    auto idle = qScopeGuard([&] { messages.ShowStatus(u"Готово"_s); });
    rows.DiscardRow();
    const RecordDeletion::Result counts = records.Run(linked);
    idle.dismiss();
    grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true});
    CDb::Instance().SetCompactNeeded(true);

    const bool othersAreLeft = all && grid.TotalCount() > 0;
    if (all || !linked.empty())
        TellDeleted(caption, linked, counts, othersAreLeft);
    else
        messages.ShowNotice(records.Count() > 1 ? u"Записи удалены"_s : u"Запись удалена"_s, 2);
    // Closes all tables, this one too.
    if (all && !othersAreLeft)
        CompactDb({.confirm = true, .tellSuccess = true});
}

}  // namespace

void DeleteRows(MyGrid& grid) {
    if (grid.IsReadOnlyQuery())
        return;
    GridControl& rows = grid.MainGrid();
    if (rows.GetAddState() != GridControl::NotAdding) {
        rows.DiscardRow();
        grid.MoveLast();
    } else if (!rows.SelBookmarks().isEmpty()) {
        if (grid.SubTablesBelow().Commit())
            RunRecordOperation(u"DeleteRows"_s, [&] { DeleteMany(grid, false); });
    } else if (grid.AbsolutePozition() > 0) {
        RunRecordOperation(u"DeleteRows"_s, [&] { DeleteCurrent(grid); });
    }
}

void DeleteAllRows(MyGrid& grid) {
    if (grid.RecordCount() > 0 && !grid.IsReadOnlyQuery())
        RunRecordOperation(u"DeleteRows"_s, [&] { DeleteMany(grid, true); });
}
