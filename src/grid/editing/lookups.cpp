#include "grid/editing/lookups.h"

#include "db/rows/navigation.h"
#include "db/schema/linkfields.h"
#include "db/settings/tablesettings.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "grid/boxes/fieldlink.h"
#include "grid/cells/otherrecord.h"
#include "grid/cells/valuelists.h"
#include "grid/columns/columnstate.h"
#include "grid/editing/lookuplist.h"
#include "sql/text/sqlname.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/values/value.h"

#include <QPointer>

#include <utility>

using namespace Qt::StringLiterals;

Lookups::Lookups() = default;
Lookups::~Lookups() = default;

void Lookups::SetUp(GridControl& grid, const TableSettings& settings, const RecordView& view) {
    m_settings = &settings;
    m_view = &view;
    Clear();
    for (GridColumn* column : grid.ColumnsInOrder())
        SetUpColumn(*column);
}

void Lookups::Clear() {
    Forget();
    if (m_list)
        m_list->Clear();
}

void Lookups::SetUpColumn(GridColumn& column) {
    const bool hasButton = LinkKindOf(column) != LinkKind::None;
    const bool isTick = column.Items().GetPresentation() == ValueItems::CheckBox;
    const LookupSource source = LookupSourceOf(column, *m_settings);
    if (column.Locked() || hasButton || isTick || source.IsEmpty())
        return;
    if (column.IsJoined()) {
        const GridColumn* key = KeyColumnOf(column);
        if (!key || key->Access() == ColumnAccess::ReadOnly)
            return column.SetLocked(true);
    }
    if (source.multiple)
        return column.SetCellButton(QIcon());
    if (source.HasColumns()) {
        if (!m_list) {
            m_list = std::make_unique<LookupList>();
            m_list->chosen = [this](GridColumn& cell) { Choose(cell); };
        }
        column.SetDropDown(&m_list->DropDown());
    } else {
        column.Items().SetPresentation(ValueItems::Combo);
    }
    column.SetOpenWhileTyping(true);
    column.SetCompleteWhileTyping(true);
    // Of a lent column the record is looked for, which tells more.
    column.SetDropDownList(source.onlyListed && !column.IsJoined());
}

// Reading.

void Lookups::Forget() {
    m_read = m_chosen = nullptr;
    if (m_list)
        m_list->Forget();
}

/// A query may name values of the current record.
LookupSource Lookups::SourceOf(const GridColumn& column) const {
    LookupSource source = LookupSourceOf(column, *m_settings);
    if (!source.query.isEmpty())
        source.query = GetSqlLinkField(source.query, *m_view);
    return source;
}

namespace {

/// Marks the record that the row has now, which may be the second of two with the same name.
void MarkPresentRecord(const GridColumn& cell, GridDropDown& list) {
    const GridColumn* key = cell.IsJoined() ? KeyColumnOf(cell) : nullptr;
    Recordset* rows = list.DataSource().get();
    if (!key || !rows || !list.HasChoice())
        return;
    const QString found = list.Text();
    if (found != cell.Grid().EditText())
        return;
    const QVariant place = rows->Bookmark();
    if (!FindRecordByKey(rows, cell.Join().key, key->Value()) || list.Text() != found)
        rows->SetBookmark(place);
}

}  // namespace

void Lookups::Read(GridColumn& column, const QString& text, bool beginning) {
    if (!m_settings)
        return;
    const LookupSource source = SourceOf(column);
    if (source.HasColumns()) {
        m_list->Read(source, text, beginning);
        m_list->shown = [this, cell = QPointer(&column)] {
            if (cell)
                MarkPresentRecord(*cell, m_list->DropDown());
        };
    } else if (std::exchange(m_read, &column) != &column) {
        ReadValues(column, source);
    }
}

void Lookups::ReadValues(GridColumn& column, const LookupSource& source) {
    if (source.texts.isEmpty())
        FillColumnValueItemsFromSql(column, source.ValuesSql());
    else
        FillColumnValueItems(column, source.OwnValues());
}

// Choosing.

namespace {

bool SetKey(GridColumn& key, const QVariant& value) {
    if (!key.SetValue(value)) {
        Messages::Installed().ShowMessage(key.Grid().ErrorText(), Messages::Icon::Critical);
        return false;
    }
    ShowOtherRecord(key);
    return true;
}

/// Nothing without a key.
std::unique_ptr<Recordset> RecordOf(const LookupSource& source, const QString& keyField,
                                    const QVariant& key) {
    if (!Values::HasValue(key) || keyField.isEmpty() || source.table.isEmpty())
        return nullptr;
    const int type = GetFieldType(source.table, keyField).type;
    const QString condition = QuoteName(keyField) + u" = "_s + ToSqlLiteral(key, type);
    return GetRecordset(source.Sql({.condition = condition, .most = 1}),
                        {.cursor = Recordset::Static});
}

/// Returns whether a choice in another cell may write into this column.
bool TakesFromOthers(const GridColumn& column) {
    return column.Grid().DataSource()->FieldIndex(column.DataField()) >= 0 && !column.Locked() &&
           !column.IsJoined() && !IsCalcField(column.DataField()) &&
           !IsOwnField(column.DataField()) && !IsColumnForbidden(column);
}

bool NamesRecord(const GridColumn& column) {
    return column.DataField().endsWith(u"ID");
}

}  // namespace

bool Lookups::Accept(GridColumn& column) {
    if (!column.IsJoined() || !KeyColumnOf(column) || m_chosen == &column)
        return true;
    return column.Text().trimmed().isEmpty() && Unlink(column);
}

bool Lookups::Unlink(GridColumn& joined) {
    GridColumn& key = *KeyColumnOf(joined);
    const LookupSource source = SourceOf(joined);
    const QVariant former = key.Value();
    if (!SetKey(key, Values::Null()))
        return false;
    // The price of a stored visit may be paid already.
    if (joined.Grid().DataSource()->EditMode() != Recordset::NewRow)
        return true;
    if (const auto record = RecordOf(source, joined.Join().key, former)) {
        // Its columns tell which fields belong together.
        m_list->Read(source, {}, true);
        GiveBack(joined, record);
    }
    return true;
}

void Lookups::Choose(GridColumn& cell) {
    const LookupSource source = SourceOf(cell);
    GridColumn* key = cell.IsJoined() ? KeyColumnOf(cell) : nullptr;
    const QString theirKey = key ? cell.Join().key : source.field;
    const QString ourKey = key ? key->DataField() : cell.DataField();
    // The cell itself shows the chosen text already. It may have been emptied before the choice.
    const Field& link = cell.Grid().DataSource()->Fields(ourKey);
    const QVariant former = Values::HasValue(link.Value()) ? link.Value() : link.OriginalValue();
    if (key && !SetKey(*key, m_list->Value(theirKey)))
        return;
    m_chosen = &cell;
    m_brought.remove(ourKey);
    TakeOver(cell, RecordOf(source, theirKey, former));
}

/// Returns the list's field that a choice in `cell` copies into `column`, or an empty text. Cells
/// before it follow only a joined column.
QString Lookups::TheirField(const GridColumn& cell, const GridColumn& column) const {
    const bool mayFollow = cell.IsJoined() || column.ColIndex() > cell.ColIndex();
    return &column != &cell && mayFollow && TakesFromOthers(column)
               ? m_list->FieldByCaption(column.Caption())
               : QString();
}

bool Lookups::IsBrought(const GridColumn& column) const {
    const auto brought = m_brought.find(column.DataField());
    return column.Grid().DataSource()->EditMode() == Recordset::NewRow &&
           brought != m_brought.end() && *brought == column.Value();
}

/// Returns whether the column holds what it got from this record. A key in a stored row may be the
/// user's own choice even then.
bool Lookups::HoldsValueOf(const std::unique_ptr<Recordset>& record, const QString& theirs,
                           const GridColumn& column) const {
    return record && !record->Eof() && (!NamesRecord(column) || IsBrought(column)) &&
           CellText(record->Fields(theirs).Value()) == CellText(column.Value());
}

/// Gives the row what its columns have in common with the list. Later cells are replaced. Earlier
/// ones keep what was typed there. A key that names another record stays, unless an earlier choice
/// brought it along: choosing a doctor must not move the visit to another patient.
void Lookups::TakeOver(GridColumn& cell, const std::unique_ptr<Recordset>& former) {
    const bool isNew = cell.Grid().DataSource()->EditMode() == Recordset::NewRow;
    for (GridColumn* column : cell.Grid().ColumnsInOrder()) {
        const QString theirs = TheirField(cell, *column);
        if (theirs.isEmpty())
            continue;
        const bool follows = column->ColIndex() > cell.ColIndex() && !NamesRecord(*column);
        const bool isFree = isNew && column->Text().trimmed().isEmpty();
        if ((follows || isFree || IsBrought(*column) || HoldsValueOf(former, theirs, *column)) &&
            column->SetValue(m_list->Value(theirs))) {
            m_brought[column->DataField()] = column->Value();
            ShowOtherRecord(*column);
        }
    }
}

/// Empties what the row still has from the record that it no longer names.
void Lookups::GiveBack(const GridColumn& cell, const std::unique_ptr<Recordset>& former) {
    for (GridColumn* column : cell.Grid().ColumnsInOrder()) {
        const QString theirs = TheirField(cell, *column);
        if (!theirs.isEmpty() && HoldsValueOf(former, theirs, *column) &&
            column->SetValue(Values::Null()))
            ShowOtherRecord(*column);
    }
}
