#include "db/allornothing.h"
#include "db/choices.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/records/linkedtables.h"
#include "db/schema/indexes.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/upkeep/compaction.h"
#include "db/users/rights.h"
#include "grid/subtables/subtablespane.h"
#include "grid/table/commands/rowcommands.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// Records that the user wants to be gone and may delete, by what finds them and their linked rows
/// in the database.
class RecordDeletion {
public:
    /// `key`: the field that tells them apart, if the table that holds them agrees.
    RecordDeletion(const GridControl& grid, const QString& key,
                   const std::vector<LinkedTable>& linked = {});

    void Add(const QVariant& bookmark);
    void AddAll();

    int Count() const { return m_count; }
    /// The rules keep them from the user.
    int Protected() const { return m_protected; }
    /// What `GetLinkedRows` wants of them.
    QString LiteralsFor(const LinkedTable& linked) const {
        return m_literals.at(linked.mainField).join(u", ");
    }
    /// In a transaction. Raises.
    int Delete();

private:
    void AddCurrent();

    const QString m_table;
    const std::unique_ptr<Recordset> m_rows;
    /// Empty: nothing but the rows themselves tells one from the other.
    QString m_key;
    std::map<QString, QStringList> m_literals;  ///< by field
    QList<QVariant> m_bookmarks;                ///< without a key
    int m_count = 0;
    int m_protected = 0;
};

RecordDeletion::RecordDeletion(const GridControl& grid, const QString& key,
                               const std::vector<LinkedTable>& linked)
    : m_table(grid.Table().name), m_rows(grid.DataSource()->Clone()) {
    if (TellsRowsApart(GetBaseTable(m_table), key) && m_rows->FieldIndex(key) >= 0)
        m_literals[m_key = key];
    for (const LinkedTable& each : linked)
        m_literals[each.mainField];
}

void RecordDeletion::Add(const QVariant& bookmark) {
    Step([&] {
        m_rows->SetBookmark(bookmark);
        AddCurrent();
    });
}

void RecordDeletion::AddAll() {
    for (m_rows->MoveFirst(); !m_rows->Eof(); m_rows->MoveNext())
        Step([this] { AddCurrent(); });
}

/// Raises when another user has deleted it meanwhile: then there is nothing to do.
void RecordDeletion::AddCurrent() {
    if (!MayAdd(m_table) || !CanEditRecord(m_rows.get(), m_table)) {
        ++m_protected;
        return;
    }
    for (auto& [name, literals] : m_literals) {
        const Field& field = m_rows->Fields(name);
        literals += ToDbLiteral(field.Value(), field.Type());
    }
    ++m_count;
    if (m_key.isEmpty())
        m_bookmarks += m_rows->Bookmark();
}

int RecordDeletion::Delete() {
    if (!m_key.isEmpty())
        return CDb::Instance().DeleteChosen({m_table, m_key, m_literals[m_key].join(u", ")});
    for (const QVariant& bookmark : std::as_const(m_bookmarks)) {
        m_rows->SetBookmark(bookmark);
        m_rows->Delete();
    }
    return int(m_bookmarks.size());
}

bool IsAllowed(const RecordDeletion& records) {
    if (records.Count() == 0)
        Messages::Installed().ShowNotice(
            records.Protected() > 0 ? u"Удаление запрещено"_s : u"Запись уже удалена"_s, 2);
    return records.Count() > 0;
}

/// Everything or nothing. How many went of each linked table, and last of the records; nothing when
/// it failed, which was told.
std::optional<std::vector<int>> DeleteWithLinked(GridControl& grid, RecordDeletion& records,
                                                 const std::vector<LinkedTable>& linked = {}) {
    grid.DiscardRow();
    std::vector<int> counts;
    const bool deleted = AllOrNothing(u"DeleteRows"_s, [&] {
        // A view may need the record to find what belongs to it.
        for (const LinkedTable& each : linked)
            counts.push_back(
                CDb::Instance().DeleteChosen(GetLinkedRows(each, records.LiteralsFor(each))));
        counts.push_back(records.Delete());
    });
    return deleted ? std::optional(counts) : std::nullopt;
}

/// Records that many share stay: nobody should fear for them.
QString Named(const LinkedTable& linked) {
    return QuoteValue(linked.caption, u'"') + (linked.holdsPairs ? u" (ссылки)"_s : QString());
}

// The current record.

/// Leaves only the tables whose rows shall go with it; their links always go. False: nothing shall.
bool ConfirmCurrent(const MyGrid& grid, const RecordDeletion& record,
                    std::vector<LinkedTable>& linked) {
    const QString title = u"Подтверждение удаления записи"_s;
    const QString question = BuildDeleteConfirmation(grid.MainGrid());
    std::vector<LinkedTable> links, offered;
    for (const LinkedTable& each : linked) {
        if (each.holdsPairs)
            links.push_back(each);
        else if (HasLinkedRows(each, record.LiteralsFor(each)))
            offered.push_back(each);
    }
    linked = links;
    if (offered.empty())
        return Messages::Installed().AskYesNo(question, title);

    ChecklistChoice choice{
        .title = title,
        .descriptions = {question, u"ВНИМАНИЕ! Имеются связанные записи в подчиненных таблицах!"_s,
                         u"Удалить связанные записи в подчиненных таблицах:"_s}};
    for (const LinkedTable& each : offered) {
        choice.ticked.push_back(int(choice.items.size()));
        choice.items += each.caption;
    }
    const std::optional<Checked> checked = Host::Installed().ChooseChecked(choice);
    for (const int item : checked.value_or(Checked()).items)
        linked.push_back(offered[item]);
    return checked.has_value();
}

void DeleteCurrent(MyGrid& grid) {
    GridControl& rows = grid.MainGrid();
    const int position = grid.AbsolutePozition();
    const int line = rows.Row();
    std::vector<LinkedTable> linked = GetLinkedTables(grid.Table().settings);
    RecordDeletion record(rows, grid.KeyField(), linked);
    record.Add(rows.Bookmark());
    if (!IsAllowed(record) || !ConfirmCurrent(grid, record, linked))
        return;
    // What is typed below belongs to it.
    for (GridControl* below : grid.SubGrids())
        below->DiscardRow();
    if (!DeleteWithLinked(rows, record, linked))
        return;

    grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true});
    // The row behind it, on the same line of the screen.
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
    if (records.Protected() > 0)
        question += u"\n\nЗаписи, которые Вам запрещено изменять, останутся (всего %1)."_s.arg(
            records.Protected());
    QStringList tables;
    for (const LinkedTable& each : linked)
        tables += Named(each);
    if (!linked.empty())
        question +=
            u"\n\nВНИМАНИЕ! Все связанные записи в подчиненных таблицах (%1) также будут "
            "удалены."_s.arg(tables.join(u", "));
    return question;
}

void TellDeleted(const QString& caption, const std::vector<LinkedTable>& linked,
                 const std::vector<int>& counts, bool othersAreLeft) {
    QString text = u"Операция удаления записей успешно завершена. Всего было удалено записей из "_s;
    if (othersAreLeft) {
        text += u"таблицы: %1"_s.arg(counts.back());
    } else {
        text +=
            u"таблиц: \n"_s + QuoteValue(caption, u'"') + u": "_s + QString::number(counts.back());
        for (size_t i = 0; i < linked.size(); ++i)
            text += u", "_s + Named(linked[i]) + u": "_s + QString::number(counts[i]);
    }
    Messages::Installed().ShowMessage(text, Messages::Icon::Information, u"Удаление записей"_s);
}

/// The marked ones, or all that are shown.
void DeleteMany(MyGrid& grid, bool all) {
    const std::vector<LinkedTable> linked = GetLinkedTables(grid.Table().settings);
    const QString caption = grid.TableCaption();
    RecordDeletion records(grid.MainGrid(), grid.KeyField(), linked);
    if (all)
        records.AddAll();
    else
        for (const QVariant& bookmark : grid.MainGrid().SelBookmarks())
            records.Add(bookmark);
    if (!IsAllowed(records))
        return;

    const bool isFiltered = grid.RecordCount() < grid.TotalCount();
    const QString which = !all ? u"выделенные"_s : isFiltered ? u"все показанные"_s : u"ВСЕ"_s;
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(QuestionFor(grid, records, which, linked),
                           u"Подтверждение удаления записей"_s))
        return;
    messages.ShowStatus(u"Удаление..."_s);
    const std::optional<std::vector<int>> counts =
        DeleteWithLinked(grid.MainGrid(), records, linked);
    messages.ShowStatus(u"Готово"_s);
    if (!counts)
        return;
    grid.Refresh({.statusText = u"Обновление..."_s, .refreshTree = true});
    CDb::Instance().SetCompactNeeded(true);

    const bool othersAreLeft = all && grid.TotalCount() > 0;
    if (all || !linked.empty())
        TellDeleted(caption, linked, *counts, othersAreLeft);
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
            DeleteMany(grid, false);
    } else if (grid.AbsolutePozition() > 0) {
        DeleteCurrent(grid);
    }
}

void DeleteAllRows(MyGrid& grid) {
    if (grid.RecordCount() > 0 && !grid.IsReadOnlyQuery())
        DeleteMany(grid, true);
}

bool DeleteRowsBelow(GridControl& grid) {
    QList<QVariant> rows = grid.SelBookmarks();
    if (rows.isEmpty())
        rows = {grid.Bookmark()};
    RecordDeletion records(grid, u"ID"_s);
    for (const QVariant& bookmark : std::as_const(rows))
        records.Add(bookmark);
    return IsAllowed(records) &&
           Messages::Installed().AskYesNo(BuildDeleteConfirmation(grid),
                                          u"Подтверждение удаления записи"_s) &&
           DeleteWithLinked(grid, records);
}
