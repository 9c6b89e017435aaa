/*
 * Fills a drop-down with rows of a lookup source and queries again only when the rows at hand
 * cannot answer the typed text. `Read` decides that by `m_read`, the last search; `ReadAgain` runs
 * this search through `Open` and hands the rows to `Show`, which sets up the columns the first
 * time. What the user does to the columns comes back through the grid's events and is stored under
 * names made from the user and the table. The stored sort is read anew for each query.
 */
#include "grid/editing/lookuplist.h"

#include "db/currenterror.h"
#include "db/queries/sort.h"
#include "db/records/confidential.h"
#include "db/settings/tablesettings.h"
#include "db/statements.h"
#include "db/tables/tables.h"
#include "grid/columns/columnlayout.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/columns/layoutstore.h"
#include "grid/columns/sortmarks.h"
#include "grid/menus/columnitems.h"
#include "sql/text/clauses.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Nobody looks through more; typing finds the others.
constexpr int mostRows = 1000;
/// Of the columns together, until the user pulls them wider.
constexpr int usualWidth = 9000;
constexpr int columnsChanged = 111;
// `IsMasked` tells a confidential column by this format alone, and `FormatText` replaces the text
// of whatever column asks for it.
const QString maskedFormat = u"FormatText Event"_s;

bool IsMasked(const GridColumn& column) {
    return column.NumberFormat() == maskedFormat;
}

}  // namespace

LookupList::LookupList() {
    m_dropDown.setObjectName(u"drpDropDown1"_s);
    m_rows.SetEvents(this);
    OfferColumnMenu(m_rows, {.changed = [this] { m_rows.PostMsg(columnsChanged); }});
}

bool LookupList::LastSearch::Answers(const QString& wanted, bool asBeginning) const {
    // A complete read for a beginning holds the matches of longer texts too: after 40 rows for
    // "an", "ann" needs no query. After a cut read it does, as its rows may be among those left
    // out.
    return (wanted == text && asBeginning == beginning) ||
           (!isCut && beginning && BeginsAsTyped(wanted, text));
}

void LookupList::Clear() {
    m_read.reset();
    m_rows.SetDataSource(nullptr);
    m_rows.ClearFields();
}

void LookupList::Read(const LookupSource& source, const QString& text, bool beginning) {
    if (source != m_source) {
        m_source = source;
        Clear();
    }
    // A short table is read whole, so that the user sees the neighbours too.
    if (!m_read) {
        // With 300 rows in the table this read is complete and answers whatever is typed later.
        // With 5000 it is cut, and a typed text leads to the second read below.
        m_read = {.beginning = true};
        ReadAgain();
    }
    if (!m_read->Answers(text, beginning)) {
        m_read = {text, beginning};
        ReadAgain();
    }
}

void LookupList::ReadAgain() {
    const std::shared_ptr<Recordset> rows = Open();
    if (!rows) {
        // Told once, not at each letter.
        Messages::Installed().ShowNotice(
            u"Список не прочитан: "_s + CurrentError::Last().description, 3);
        // An uncut search for the empty beginning answers every text, so `Read` sends no more
        // queries until `Forget`, `Clear` or another source resets it.
        m_read = {.beginning = true, .isCut = false};
        return;
    }
    // Exactly 1000 rows count as cut, since nothing tells whether another would have followed.
    m_read->isCut = rows->RecordCount() >= mostRows;
    Show(rows);
}

std::shared_ptr<Recordset> LookupList::Open() {
    // A source without a field is searched by the column that the drop-down chooses from, which is
    // known only once it has rows.
    const QString field =
        m_source.field.isEmpty() && m_rows.DataSource() ? m_dropDown.DataField() : m_source.field;
    OfferedRows wanted{.sort = SortFromText(CDb::Instance().GetDbSetting(SortName())),
                       .most = mostRows};
    if (!m_read->text.isEmpty() && !field.isEmpty())
        wanted.condition = TextCondition(
            field, m_read->text, m_read->beginning ? TypedMatch::Beginning : TypedMatch::Whole);
    auto rows = std::make_shared<Recordset>();
    const RowsOptions options{.cursor = Recordset::Static};
    const bool isSorted = !wanted.sort.empty();
    // If the query fails with the stored sort, it is tried without. Only when that works is the
    // stored sort wiped; when both fail it is kept, and the caller gets null.
    if (isSorted && OpenRecordset(*rows, m_source.Sql(wanted), options))
        return rows;
    wanted.sort.clear();
    if (!OpenRecordset(*rows, m_source.Sql(wanted), options))
        return nullptr;
    // It was the sort that failed, not the file or the table.
    if (isSorted)
        Step([&] { CDb::Instance().StoreOwnSetting(SortName(), {}); });
    // Sorted here, since of a long table all rows would have to be read for it.
    if (rows->FieldIndex(field) >= 0 && SplitSelectClauses(m_source.query).orderBy.isEmpty())
        rows->SetSort(QuoteName(field));
    return rows;
}

QString LookupList::SortName() const {
    return u"%1.GridDropDown.%2.Sort"_s.arg(CDb::Instance().UserID()).arg(m_source.BaseName());
}

void LookupList::Show(std::shared_ptr<Recordset> rows) {
    // Asked before the new rows are set, because they bring columns with them.
    const bool isNew = !m_rows.HasDataColumns();
    // `ColResize` and `ColMove` lead to `SaveLayout`, which is meant for the user's changes and
    // not for the ones made here.
    const HoldEvents hold(m_rows);
    m_rows.SetDataSource(std::move(rows));
    if (isNew)
        SetUpColumns();
    ShowSort(m_rows, SortFromText(CDb::Instance().GetDbSetting(SortName())));
}

// Its columns.

void LookupList::SetUpColumns() {
    const QString table = m_source.BaseName();
    // This comes first, since the names of the settings read below depend on the table's name.
    m_rows.SetTable({.name = table, .baseTable = GetBaseTable(table)});
    LoadGridSettings(m_rows, TableSettings(table));
    if (CDb::Instance().GetDbSetting(GetGridSettingName(m_rows, u"GridColVisible"_s)).isEmpty())
        ShowAsInItsTable();
    // Must precede `MarkValueColumn`, which passes over masked columns when it looks for the one
    // to choose from.
    MaskConfidentialColumns();

    GridColumn* value = m_source.field.isEmpty() ? nullptr : m_rows.FindColumn(m_source.field);
    m_dropDown.SetDataField(value ? value->DataField() : QString());
    // A stored layout may have hidden it.
    if (value)
        SetColumnVisible(*value, true);
    MarkValueColumn();
    const QString caption = m_rows.Columns(0).Caption();
    // A single column gets a header only if its caption has a Cyrillic letter: "Имя" is shown,
    // "Name" is not.
    m_rows.SetColumnHeaders(m_rows.ColumnCount() > 1 || std::ranges::any_of(caption, [](QChar c) {
                                return IsCyrillicChar(c);
                            }));
    m_rows.SetExtendRightColumn(true);
    m_rows.SetLeftCol(m_rows.ColumnsInOrder().first()->ColIndex());
}

/// The table's settings know its own columns only, not those that a query renames or joins.
void LookupList::MaskConfidentialColumns() {
    for (GridColumn* column : m_rows.ColumnsInOrder()) {
        const Field& field = m_rows.DataSource()->Fields(column->DataField());
        // The origin counts, not the name in the query: a confidential "Phone" selected as
        // "Contact" is masked too.
        const QString table = field.Property(u"BASETABLENAME"_s).toString();
        if (!table.isEmpty() &&
            IsConfidentialField(table, field.Property(u"BASECOLUMNNAME"_s).toString()))
            column->SetNumberFormat(maskedFormat);
    }
}

/// As the user sees the table itself, but not more than fits under a cell.
void LookupList::ShowAsInItsTable() {
    const QString layout = u"%1.%2."_s.arg(CDb::Instance().UserID()).arg(m_rows.Table().name);
    LoadGridColVisible(m_rows, {.name = layout + u"GridColVisible"_s});
    LoadGridColOrder(m_rows, {.name = layout + u"GridColOrder"_s});
    LoadGridColWidths(m_rows, {.name = layout + u"GridColWidth"_s});
    // In first place it is also the first to be counted against the width limit below.
    if (GridColumn* value = m_rows.FindColumn(m_source.field))
        value->SetOrder(0);
    // The first column shown is the one that is chosen, and users choose by text.
    GridColumn* key = m_rows.FindColumn(u"ID"_s);
    if (key && m_source.field.isEmpty() && m_rows.ColumnCount() > 1)
        key->SetVisible(false);
    // The sum never shrinks, so after the first column beyond the limit the later ones are hidden
    // too: of 4000, 3000, 2500 and 1000 the first two stay. A value column that is too wide by
    // itself is shown again by `SetUpColumns`.
    int width = 0;
    for (GridColumn* column : m_rows.ColumnsInOrder()) {
        if (column->Visible())
            width += column->Width();
        if (width > usualWidth)
            column->SetVisible(false);
    }
}

/// The others explain it.
void LookupList::MarkValueColumn() {
    // Without a field to choose the first column shown is taken, so that must be no secret.
    for (GridColumn* column : m_rows.ColumnsInOrder()) {
        if (!m_source.field.isEmpty() || (column->Visible() && !IsMasked(*column)))
            break;
        column->SetVisible(false);
    }
    // Asked after the loop, since hiding columns can change which one is shown first.
    const QString field = m_dropDown.DataField();
    for (GridColumn* column : m_rows.ColumnsInOrder())
        column->SetNotByHand(column->DataField() != field);
}

QVariant LookupList::Value(const QString& field) const {
    // Reads the current row, so rows must have been read before. A field that they lack gives an
    // invalid `QVariant`.
    Recordset& rows = *m_rows.DataSource();
    return rows.FieldIndex(field) < 0 ? QVariant() : rows.Fields(field).Value();
}

QString LookupList::FieldByCaption(const QString& caption) const {
    const QList<GridColumn*> columns = m_rows.ColumnsInOrder();
    // The first column with the caption decides. If it is forbidden or masked the result is empty,
    // and `Lookups` copies nothing from it.
    const auto found = std::ranges::find(columns, caption, &GridColumn::Caption);
    return found == columns.end() || IsColumnForbidden(**found) || IsMasked(**found)
               ? QString()
               : (*found)->DataField();
}

/// Only confidential columns ask for this.
void LookupList::FormatText(GridColumn&, QString& text, const QVariant&, bool) {
    text = maskedValue;
}

// What the user does in it.

void LookupList::ListShown(GridDropDown&) {
    if (shown)
        shown();
    if (m_read && m_read->isCut)
        Messages::Installed().ShowNotice(
            u"В списке первые %1 записей. Начните вводить значение, чтобы найти остальные"_s.arg(
                mostRows),
            3);
}

void LookupList::RowChosen(GridDropDown&, GridColumn& cell) {
    if (chosen)
        chosen(cell);
}

void LookupList::HeadClick(GridColumn& column) {
    CDb& db = CDb::Instance();
    const Sort sort = SortByField(SortFromText(db.GetDbSetting(SortName())), column.DataField());
    // Stored before reading, because `Open` takes the sort from the settings. Sorting the rows at
    // hand would not do: of a long table another sort brings other rows.
    Step([&] { db.StoreSetting(SortName(), SortToText(sort)); });
    ReadAgain();
}

void LookupList::ColResize(GridColumn&, bool&) {
    SaveLayout();
}

/// As a whole: what is missing comes from the table.
void LookupList::SaveLayout() {
    // Once this is stored, `SetUpColumns` no longer borrows the table's layout, so widths and
    // order must be stored along with it.
    SaveGridColVisible(m_rows);
    SaveGridColWidths(m_rows);
    SaveGridColOrder(m_rows);
}

void LookupList::ColMove(GridColumn&, int, bool&) {
    m_rows.PostMsg(columnsChanged);
}

void LookupList::PostEvent(GridControl&, int message) {
    if (message != columnsChanged)
        return;
    // Saved first, so that columns which `MarkValueColumn` hides are not stored as hidden. That
    // call is needed because a move can bring another column to the front.
    SaveLayout();
    MarkValueColumn();
}
