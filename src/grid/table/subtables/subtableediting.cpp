#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/columns/columnlookup.h"
#include "grid/editing/rowactions.h"
#include "grid/table/subtables/subtablepage.h"
#include "grid/tablewindow.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QVariantList SplitValues(const QString& text) {
    return QVariant(text.split(u", "_s)).toList();
}

}  // namespace

// Records that belong to one above are typed in the grid. Where many belong to many, they are
// chosen, and what is deleted is only their link.

QLayout* SubTablePage::MakeButtons() {
    auto* column = new QVBoxLayout;
    column->setSpacing(2);
    const auto add = [&](QPushButton& button, const QString& caption, void (SubTablePage::*run)()) {
        button.setText(caption);
        // A click leaves the user in the row that he is typing.
        button.setFocusPolicy(Qt::TabFocus);
        button.setAutoDefault(false);
        column->addWidget(&button);
        if (m_definition.readOnly)
            button.hide();
        connect(&button, &QPushButton::clicked, this, run);
    };
    add(*cmdSubAdd, u"Добавить"_s, &SubTablePage::AddRow);
    add(*cmdSubEdit, u"Изменить"_s, &SubTablePage::EditRow);
    add(*cmdSubDelete, u"Удалить"_s, &SubTablePage::DeleteRows);
    column->addStretch(1);
    return column;
}

// What the user may do.

bool SubTablePage::MayChange() const {
    return m_view.Rows() && IsRecordAbove() && !m_definition.readOnly &&
           !ColumnAbove()->Text().isEmpty() && MayOffer([this] { return ::MayChange(DbTable()); });
}

/// A link that is worked out can't be given to a new row, and to a pair only by linking.
bool SubTablePage::TakesTyping(bool inNewRow) const {
    if (!MayChange() || !m_view.Rows()->Updatable())
        return false;
    if (m_definition.isManyToMany)
        return !inNewRow;
    return !IsCalcField(m_query.boundField) && (!inNewRow || m_holdsLink);
}

bool SubTablePage::OnlyShows() const {
    return m_definition.readOnly || IsCalcField(m_query.boundField);
}

bool SubTablePage::OffersChanges() const {
    return MayChange() && IsSwitchedOn(u"Edit"_s);
}

bool SubTablePage::TakesCopies() const {
    return MayChange() && !m_definition.isManyToMany && m_holdsLink &&
           !IsCalcField(m_query.boundField) && IsSwitchedOn(u"Add"_s) &&
           MayOffer([this] { return MayAdd(DbTable()); });
}

void SubTablePage::EnableButtons() {
    Recordset* rows = m_view.Rows();
    const bool mayChange = MayChange();
    const bool isRow = mayChange && RecordsetPosition(rows, &m_view) > 0;
    const int column = isRow ? GetFirstEditableColumnIndex(*grdSub) : -1;
    const auto mayEditRow = [&] {
        return MayOffer([&] {
            return m_definition.isManyToMany ? ::MayChange(m_query.links.table)
                                             : CanEditRecord(rows, DbTable());
        });
    };
    cmdSubAdd->setEnabled(m_definition.isManyToMany ? mayChange && IsSwitchedOn(u"Add"_s)
                                                    : grdSub->AllowAddNew());
    cmdSubEdit->setEnabled(grdSub->AllowUpdate() && column >= 0 &&
                           !grdSub->Columns(column).Locked() && IsSwitchedOn(u"Edit"_s) &&
                           mayEditRow());
    if (m_editInForm && mayChange && !IsCalcField(m_query.boundField)) {
        cmdSubAdd->setEnabled(m_holdsLink && IsSwitchedOn(u"Add"_s) &&
                              MayOffer([this] { return MayAdd(DbTable()); }));
        cmdSubEdit->setEnabled(isRow && IsSwitchedOn(u"Edit"_s) && mayEditRow());
    }
    const bool isNew = grdSub->GetAddState() == GridControl::NewRowPending;
    cmdSubDelete->setEnabled(
        (isRow || isNew) && IsSwitchedOn(u"Delete"_s) &&
        (m_definition.isManyToMany || MayOffer([this] { return MayDelete(DbTable()); })));
}

// The buttons.

void SubTablePage::AddRow() {
    if (m_definition.isManyToMany)
        Link();
    else if (m_editInForm)
        Q_EMIT WindowWanted(u"Add"_s, *grdSub);
    else
        StartNewRow(*grdSub);
}

void SubTablePage::EditRow() {
    if (m_editInForm)
        Q_EMIT WindowWanted(u"Edit"_s, *grdSub);
    else
        StartEditing(*grdSub);
}

void SubTablePage::DblClick(GridControl&) {
    if (m_editInForm)
        Q_EMIT WindowWanted(cmdSubEdit->isEnabled() ? u"Edit"_s : u"ViewRecord"_s, *grdSub);
}

std::optional<ParentRecord> SubTablePage::Parent() const {
    const GridColumn* above = ColumnAbove();
    if (m_definition.isManyToMany || !above)
        return {};
    return ParentRecord{{m_above.DbTable(), m_definition.mainTableField, m_query.boundField},
                        above->Value()};
}

void SubTablePage::DeleteRows() {
    if (grdSub->GetAddState() != GridControl::NotAdding)
        return grdSub->DiscardRow();
    const qint64 position = grdSub->DataSource()->AbsolutePosition();
    if (m_definition.isManyToMany)
        Unlink();
    else if (DeleteSelectedRows(*grdSub)) {
        grdSub->SetSelBookmarks({});
        ShowRecord();
        ShowChangeAbove();
    }
    // The row behind it.
    if (const std::shared_ptr<Recordset> rows = grdSub->DataSource(); CountRecords(rows.get()) > 0)
        rows->SetAbsolutePosition(std::min(position, rows->RecordCount()));
}

RecordLinks SubTablePage::LinksOfRecordAbove() const {
    return {.table = m_above.DbTable(),
            .mainField = m_definition.mainTableField,
            .mainValue = ColumnAbove()->Value(),
            .subTable = DbTable(),
            .boundField = m_query.boundField};
}

void SubTablePage::Link() {
    // While he chooses, the table above may be read anew and show another record.
    const RecordLinks links = LinksOfRecordAbove();
    const QString chosen = ChooseFromTable(
        {.dbTable = DbTable(), .returnField = m_query.boundField, .multiselectDelimiter = u", "_s});
    if (chosen.isEmpty() || m_state != State::Ready)
        return;
    if (!RunRecordOperation(u"AddMiddleTableLinks"_s, [&] { links.Add(SplitValues(chosen)); }))
        return;
    // The first link has created the link table, which brings columns of its own.
    if (m_query.links.table.isEmpty()) {
        grdSub->SetDataSource(nullptr);
        grdSub->ClearFields();
        LinkToRecord();
    }
    Read();
    FindRecordByKey(m_view.Rows(), m_query.boundField, chosen.section(u", "_s, 0, 0));
}

void SubTablePage::Unlink() {
    const RecordLinks links = LinksOfRecordAbove();
    const QVariantList values =
        SplitValues(GetChosenValues(*grdSub, {.name = m_query.boundField}, u", "_s));
    int count = 0;
    if (!RunRecordOperation(u"DeleteMiddleTableLink"_s, [&] { count = links.Count(values); }) ||
        !ShowSingleMark(*grdSub))
        return;
    QString question = BuildDeleteConfirmation(
        *grdSub, true, grdSub->SelBookmarks().isEmpty() ? m_query.links.table : QString());
    if (count > values.size())
        question += u"\n\nПовторные ссылки удалятся тоже (всего ссылок: %1)."_s.arg(count);
    if (ConfirmDeletion(question, std::max<qsizetype>(count, values.size())) &&
        RunRecordOperation(u"DeleteMiddleTableLink"_s, [&] { links.Remove(values); }))
        ShowRecord();
}

// A row is typed and written.

bool SubTablePage::Commit() {
    // What is told while it is written lets events run.
    if (m_isCommitting)
        return false;
    const QScopedValueRollback committing(m_isCommitting, true);
    return grdSub->Update();
}

/// It belongs to the record that is current above now, wherever the user goes before it is written.
void SubTablePage::NewRow(GridControl&) {
    Field& link = grdSub->DataSource()->Fields(m_query.boundField);
    link.SetValue(ColumnAbove()->Value());
    link.MarkAutomatic();
    TableGrid::NewRow(*grdSub);
    EnableButtons();
}

SaveOptions SubTablePage::NewRowOptions() const {
    const QVariant link = ColumnAbove()->Value();
    return {.automatic = {{m_query.boundField, link}}, .parent = Target().parent};
}

SaveTarget SubTablePage::Target() const {
    SaveTarget target = TableGrid::Target();
    if (m_definition.isManyToMany)
        target.linkTable = m_query.links.table;
    else
        target.parent = {m_above.DbTable(), m_definition.mainTableField, m_query.boundField};
    return target;
}

void SubTablePage::RowWritten(bool othersChanged) {
    ShowTotalsNow();
    Q_EMIT PlaceChanged();
    if (!othersChanged)
        return ShowChangeAbove();
    // What they show of the record at once; the rest when the user is done here.
    m_above.Grid().Refresh();
    m_recordsChanged = true;
    grdSub->PostMsg(recordsChanged);
}

/// The record above may show the date of its last row here, or their number.
void SubTablePage::ShowChangeAbove() {
    if (m_above.Table().identity.sql.contains(m_table.identity.baseTable, Qt::CaseInsensitive))
        m_above.Grid().Refresh();
}

void SubTablePage::TellRecordsChanged() {
    if (grdSub->HasPendingEdit() || !std::exchange(m_recordsChanged, false))
        return;
    const QVariant rowAbove = m_above.Grid().Bookmark();
    const QVariant row = grdSub->Bookmark();
    Q_EMIT RecordsChanged();
    const auto isGone = [](const GridControl& grid, const QVariant& chosen) {
        return grid.DataSource() && Values::HasValue(chosen) && grid.Bookmark() != chosen;
    };
    // The user may have clicked at that record just now, and goes on typing.
    if (isGone(m_above.Grid(), rowAbove) || isGone(*grdSub, row))
        Messages::Installed().ShowMessage(DbError::ChosenRowGone().Text(), Messages::Icon::Warning);
}

void SubTablePage::RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) {
    TableGrid::RowColChange(*grdSub, lastRow, lastColumn);
    EnableButtons();
    Q_EMIT PlaceChanged();
    if (m_recordsChanged)
        grdSub->PostMsg(recordsChanged);
}

void SubTablePage::KeyDown(GridControl&, QKeyEvent& event) {
    // The grid does so after this, and tells nobody.
    if (event.key() == Qt::Key_Escape)
        grdSub->PostMsg(rowDropped);
    if (event.key() != Qt::Key_Delete || grdSub->EditActive() || grdSub->SelBookmarks().isEmpty())
        return TableGrid::KeyDown(*grdSub, event);
    event.accept();
    cmdSubDelete->click();
}
