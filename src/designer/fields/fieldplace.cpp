/*
 * Saves a designed field and brings the grid behind the dialog up to date. The constructor works
 * out two things that may differ: the grid, which is the owner's main one or a sub-table, and the
 * table that holds the field. `Save` writes the field first, then follows it if it went into a
 * view, goes back to the current record and shows the column. The grid is looked up anew instead
 * of being kept, because following a view can change the owner or the sub-table.
 */
#include "designer/fields/fieldplace.h"

#include "db/settings/subtabledefinition.h"
#include "designer/fields/fieldtypeoffer.h"
#include "grid/columns/columnstate.h"
#include "grid/table/commands/shownrecords.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "ui/grid/captionwidth.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/loadedwindows.h"

#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A many-to-many sub-table shows the fields of two tables, which may have the same names.
GridColumn* FindColumnOf(const GridControl& grid, const QString& table, const QString& field) {
    // Without a data source the column is found by the field name alone, and `table` plays no
    // part.
    if (!grid.DataSource())
        return FindFieldColumn(grid, field);
    // The part behind the last dot is compared, so `Clients.Name` and plain `Name` both match the
    // field `Name`; the table then decides between namesakes.
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (column->DataField().section(u'.', -1) == field &&
            ShownField::Of(grid, column->DataField()).table == table)
            return column;
    }
    return nullptr;
}

// Definitions may name a table by its caption, so each is resolved before it is compared. The grid
// is reopened only if a definition changed and the update succeeded.
void ReplaceSubTable(MyGrid& owner, const QString& table, const QString& view) {
    CDb& db = CDb::Instance();
    std::vector<SubTableDefinition> definitions = SubTableDefinition::FromText(owner.SubTables());
    const std::vector<SubTableDefinition> before = definitions;
    for (SubTableDefinition& definition : definitions) {
        if (db.GetTableByCaption(definition.table) == table)
            definition.table = view;
    }
    if (definitions != before &&
        db.UpdateSubTables(db.UserID(), owner.DbTable(), SubTableDefinition::ToText(definitions)))
        owner.OpenGrid();
}

}  // namespace

FieldPlace::FieldPlace(const GridWindowCall& call)
    : m_owner(&call.owner), m_window(call.owner.window()) {
    if (&call.grid != &call.owner.MainGrid())
        m_subTable = call.grid.Table().name;
    // A link table takes precedence over the sub-table, so `m_table` can differ from `m_subTable`.
    // The former says where the field is, the latter which grid shows it.
    m_table = !call.linkTable.isEmpty() ? call.linkTable
              : m_subTable.isEmpty()    ? call.owner.DbTable()
                                        : m_subTable;
}

GridControl* FieldPlace::FindGrid() const {
    if (!m_owner)
        return nullptr;
    return m_subTable.isEmpty() ? &m_owner->MainGrid() : m_owner->SubTablesBelow().Find(m_subTable);
}

std::optional<int> FieldPlace::PositionOf(const FieldDesign& field) const {
    const GridControl* grid = FindGrid();
    if (!grid)
        return {};
    // With 5 columns a new field gets position 6. `Order()` counts from 0, so an existing column
    // of order 2 gets position 3.
    if (field.IsNew())
        return grid->ColumnCount() + 1;
    const GridColumn* column = FindColumnOf(*grid, m_table, field.oldName);
    return column ? std::optional(column->Order() + 1) : std::nullopt;
}

SavedField FieldPlace::Save(const FieldDesign& field, std::optional<int> position) {
    CloseFormByName(u"frmSetFields"_s);
    // The record is read before saving, because the grid may be reopened on the way and lose its
    // place. 0 means that there is no record to return to.
    const qint64 record = m_owner ? m_owner->KeyFieldValue() : 0;
    const SavedField saved = SaveField(field);
    if (saved.table != m_table)
        FollowToView(saved.table);
    if (!m_owner || !m_owner->isVisible())
        return saved;
    if (record != 0)
        m_owner->GoToRecord(QString::number(record));
    if (!m_subTable.isEmpty())
        m_owner->SubTablesBelow().Select(m_subTable);
    ShowColumn(field, saved, position);
    return saved;
}

void FieldPlace::FollowToView(const QString& view) {
    if (!m_subTable.isEmpty()) {
        // When the field belongs to a link table, the sub-table shown is another one and stays as
        // it is.
        if (m_owner && m_subTable == m_table) {
            ReplaceSubTable(*m_owner, m_table, view);
            m_subTable = view;
        }
        return;
    }
    if (m_owner && qobject_cast<frmTable*>(m_window)) {
        m_owner->CloseGrid();
        m_owner->SetDbTable(view);
        m_owner->OpenGrid();
        return;
    }
    // When the view is new, its tab has taken the place of the table's.
    for (MyGrid* grid : m_window ? m_window->findChildren<MyGrid*>() : QList<MyGrid*>()) {
        if (grid->isVisible() && grid->DbTable() == view) {
            m_owner = grid;
            return;
        }
    }
    // If no window opens, the owner becomes null and `Save` ends without showing a column.
    const frmTable* window = OpenTableWindow({.dbTable = view});
    m_owner = window ? &window->Grid() : nullptr;
}

void FieldPlace::ShowColumn(const FieldDesign& field, const SavedField& saved,
                            std::optional<int> position) {
    GridControl* grid = FindGrid();
    GridColumn* column = grid ? FindColumnOf(*grid, saved.table, saved.name) : nullptr;
    if (!column)
        return;
    // A new column is wide enough for both its type and its caption; the width of an existing one
    // is kept.
    if (field.IsNew())
        column->SetWidth(
            std::max(FieldTypeOffer::For(field.type).columnWidth, CaptionWidth(*column)));
    // Positions count from 1 and orders from 0. Among 6 columns, position 9 becomes 6 and thus
    // order 5, while 0 becomes 1 and thus order 0.
    if (position)
        column->SetOrder(std::clamp(*position, 1, grid->ColumnCount()) - 1);
    SetColumnVisible(*column, true);
    SetExtendRightColumn(*grid, false);
    // Qt extends the scroll range for a new width in a timer of its own, which has to come first.
    QTimer::singleShot(1, grid, [grid, index = column->ColIndex()] { grid->SetCol(index); });
    m_owner->SaveGridSettings();
}
