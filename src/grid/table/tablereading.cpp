#include "db/queries/sort.h"
#include "db/records/rowset.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "grid/boxes/fieldlink.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/columns/layoutstore.h"
#include "grid/columns/sortmarks.h"
#include "grid/rules/totals.h"
#include "grid/table/tablegrid.h"
#include "util/values/value.h"

#include <QScopeGuard>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

// A table on screen is read here: its rows, its columns with their sort, and its totals.

TableGrid::OpenedRows TableGrid::OpenRows() {
    std::shared_ptr<Recordset> rows;
    const auto open = [&](const QString& sql) {
        rows = std::make_shared<Recordset>();
        const bool isOpen = OpenRecordset(*rows, sql);
        // Without a key field the rows are read only now, and the user may stop that.
        if (isOpen)
            (void)rows->RecordCount();
        return isOpen;
    };
    if (open(RowsSql()))
        return {rows};
    const CurrentError first = CurrentError::Last();
    // While others write, or when the user did not want to wait, nothing is wrong with the query.
    const bool isFault =
        first.kind != DbError::Kind::Locked && first.kind != DbError::Kind::Stopped;
    for (QString sql = isFault ? SimplerRowsSql() : QString(); !sql.isEmpty();
         sql = SimplerRowsSql()) {
        if (!open(sql))
            continue;
        m_table.sort.clear();
        return {rows, first};
    }
    throw DbError(first.kind, first.description, first.sql);
}

bool TableGrid::ShowRows(std::shared_ptr<Recordset> rows, const QString& matchingSql) {
    const bool areNewColumns = rows && !m_grid->HasDataColumns();
    m_drawn.reset();
    // New columns show everything until the user's rights are read.
    std::optional<ReadLock> lock;
    if (areNewColumns)
        lock.emplace(CDb::Instance().Con());
    if (!m_grid->SetDataSource(std::move(rows)))
        return false;
    m_view.SetMatchingSql(matchingSql);
    if (areNewColumns)
        SetUpColumns();
    return true;
}

std::optional<QVariantList> TableGrid::RowsOnScreen() const {
    const std::shared_ptr<Recordset> rows = m_grid->DataSource();
    if (!rows)
        return {};
    return Quietly(QVariantList(), [&] {
        const int line = m_grid->Row();
        QVariantList bookmarks;
        for (int i = 0; line >= 0 && i < m_grid->VisibleRows(); ++i)
            bookmarks += rows->BookmarkAt(rows->AbsolutePosition() - line + i);
        return bookmarks.isEmpty() ? bookmarks : bookmarks << m_grid->Bookmark();
    });
}

QVariantList TableGrid::MarksIn(const std::shared_ptr<Recordset>& rows) const {
    QVariantList marked = m_grid->SelBookmarks();
    if (marked.isEmpty() || rows == m_grid->DataSource())
        return marked;
    // A click at the left edge marks a row too, which counts only as long as it is the current one.
    if (marked.size() == 1 && marked.front() != m_grid->Bookmark())
        return {};
    if (!rows || !CDb::Instance().Con().Describe(rows->Source()).keyed)
        return {};
    QSet<QString> missing;
    for (const QVariant& bookmark : std::as_const(marked))
        missing += bookmark.toString();
    for (qint64 row = 1; row <= rows->RecordCount() && !missing.isEmpty(); ++row)
        missing.remove(rows->BookmarkAt(row).toString());
    marked.removeIf([&](const QVariant& each) { return missing.contains(each.toString()); });
    return marked;
}

std::shared_ptr<Recordset> TableGrid::ReadMatchingRows() const {
    auto rows = std::make_shared<Recordset>();
    rows->Open(m_view.MatchingSql(), CDb::Instance().Con(), Recordset::Keyset,
               Recordset::ReadOnlyLock);
    return rows;
}

void TableGrid::WithMatchingRows(const std::function<void()>& work) {
    const std::shared_ptr<Recordset> shown = m_grid->DataSource();
    const QString matchingSql = m_view.MatchingSql();
    const QVariant place = m_grid->Bookmark();
    const bool wasOnNewLine = m_grid->GetAddState() == GridControl::OnEmptyLine;
    const int line = m_grid->Row();
    const int leftColumn = m_grid->LeftCol();
    const KeptFooter footer(*m_grid);
    const HoldEvents hold(*m_grid);
    // Others can't write between the rows and their totals.
    std::optional<ReadLock> lock(CDb::Instance().Con());
    const std::shared_ptr<Recordset> matching = ReadMatchingRows();
    if (!ShowRows(matching))
        return;
    const auto showFormer = qScopeGuard([&] {
        // Whoever was asked something may have closed the table.
        if (m_grid->DataSource() != matching)
            return;
        ShowRows(shown, matchingSql);
        if (wasOnNewLine)
            m_grid->GoToNewLine();
        else if (m_grid->SetBookmark(place) && line >= 0)
            m_grid->Scroll(0, m_grid->Row() - line);
        if (m_grid->LeftCol() != leftColumn)
            m_grid->SetLeftCol(leftColumn);
        footer.Restore();
    });
    ShowTotals();
    lock.reset();
    work();
}

QVariantList TableGrid::MatchingRows() const {
    const Recordset& shown = *m_grid->DataSource();
    const std::shared_ptr<Recordset> matching = ReadMatchingRows();
    // After a DISTINCT, for example, a bookmark is only the number of a row.
    const bool isKeyed = CDb::Instance().Con().Describe(m_view.MatchingSql()).keyed;
    const int key = isKeyed ? -1 : shown.FieldIndex(UniqueFieldOf(DbTable()));
    const auto identify = [&](const Recordset& rows, qint64 row) {
        return Values::ToText(key < 0 ? rows.BookmarkAt(row) : rows.ValueAt(row, key));
    };
    QSet<QString> wanted;
    for (qint64 row = 1; row <= matching->RecordCount(); ++row)
        wanted += identify(*matching, row);
    QVariantList bookmarks;
    for (qint64 row = 1; row <= shown.RecordCount(); ++row) {
        if (wanted.contains(identify(shown, row)))
            bookmarks += shown.BookmarkAt(row);
    }
    return bookmarks;
}

// Columns and sort.

void TableGrid::SetUpColumns() {
    // Without it every look at the schema would lock the file anew.
    const ReadLock lock(CDb::Instance().Con());
    LoadGridSettings(*m_grid, m_table.settings);
    m_defaults.SetUp(*m_grid, m_table.settings, m_view);
    SetUpLookups();
    for (GridColumn* column : m_grid->ColumnsInOrder()) {
        if (const LinkKind kind = LinkKindOf(*column); kind != LinkKind::None)
            column->SetCellButton(LinkIcon(kind));
    }
    AdjustColumns();
    ShowSortMarks();
    SetExtendRightColumn(*m_grid, false);
    const int column = GetFirstVisibleColumn(*m_grid).ColIndex();
    m_grid->SetCol(column);
    m_grid->SetLeftCol(column);
}

void TableGrid::SetUpLookups() {
    if (m_editInForm)
        m_lookups.Clear();
    else
        m_lookups.SetUp(*m_grid, m_table.settings, m_view);
}

void TableGrid::FollowVisibilityRules() {
    if (ApplyConditionalVisibility(*m_grid, m_visibilityRules))
        SetExtendRightColumn(*m_grid, true);
}

Sort TableGrid::UsableSort(const QStringList& otherFields) const {
    const QStringList fields = GetTableFieldNames(DbTable()) + otherFields;
    Sort sort = WithoutHiddenFields(m_table.sort, DbTable());
    std::erase_if(sort, [&](const SortField& each) { return !fields.contains(each.field); });
    return sort;
}

void TableGrid::SetSort(const Sort& sort) {
    m_table.sort = sort;
    m_sortPlace.settings->SaveUserValue(m_sortPlace.key, SortToText(sort));
}

void TableGrid::ForgetSort() {
    SetSort({});
    ShowSortMarks();
}

void TableGrid::SortBy(const Sort& sort) {
    if (!sort.empty() && sort == m_table.sort)
        return;
    // The clicked headings are marked already.
    if (!Commit())
        return ShowSort(*m_grid, m_table.sort);
    SetSort(sort);
    ReadSorted();
}

void TableGrid::ShowSortMarks() {
    ShowSort(*m_grid, m_table.sort);
    ApplyColumnMerge(*m_grid, DbTable());
}

// Totals.

void TableGrid::ShowTotals(QueryCache* cache) {
    const ReadBatch batch(CDb::Instance().Con());
    // A total that can't be read is skipped, and then only the last error tells of the lock.
    CurrentError& error = CurrentError::Last();
    error.Clear();
    try {
        RefreshTotals(*m_grid, m_totals, m_view, cache);
    } catch (const DbError& thrown) {
        error.Set(thrown);
        if (error.kind != DbError::Kind::Locked)
            throw;
    }
    if (error.kind != DbError::Kind::Locked)
        return;
    ClearTotals(*m_grid);
    ReadSumsWhenFree();
}

void TableGrid::ReadSumsWhenFree() {
    m_areSumsMissing = true;
    m_readAgain.start();
}

QString TableGrid::TotalsLine(const QString& gridSql) const {
    return GetTotalsLine(*m_grid, m_totals, m_view, gridSql);
}
