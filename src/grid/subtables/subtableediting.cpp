#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "grid/cells/currentrow.h"
#include "grid/columns/columnlookup.h"
#include "grid/editing/rowactions.h"
#include "grid/subtables/subtablepage.h"
#include "grid/table/frmtable.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/numbers.h"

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

void SubTablePage::ReadSwitchedOff() {
    CDb& db = CDb::Instance();
    const QString toolbar = db.GetToolbarFullString(db.UserID(), Table());
    for (const QString& button : {u"Add"_s, u"Edit"_s, u"Delete"_s})
        if (GetToolbarButtonEnabled(toolbar, button) == u"0")
            m_switchedOff += button;
}

bool SubTablePage::MayChange() const {
    return m_view.Rows() && IsRecordAbove() && !m_definition.readOnly &&
           !m_rowsAbove.FindColumn(m_definition.mainTableField)->Text().isEmpty() &&
           ::MayChange(Table());
}

bool SubTablePage::IsEditedInForm() const {
    return !m_definition.isManyToMany && TextToBoolean(GetTagValue(grdSub, u"EditInForm"_s));
}

/// Its rows are typed where they are shown. A link that is worked out can't be given to a new one.
bool SubTablePage::IsTypedInto() const {
    return MayChange() && m_view.Rows()->Updatable() &&
           (m_definition.isManyToMany || (!IsEditedInForm() && !IsCalcField(m_query.boundField)));
}

bool SubTablePage::OffersChanges() const {
    return MayChange() && IsOn(u"Edit"_s);
}

bool SubTablePage::TakesCopies() const {
    return MayChange() && !m_definition.isManyToMany && m_holdsLink &&
           !IsCalcField(m_query.boundField) && IsOn(u"Add"_s) && MayAdd(Table());
}

void SubTablePage::SetRights() {
    grdSub->SetAllowAddNew(IsTypedInto() && !m_definition.isManyToMany && m_holdsLink &&
                           IsOn(u"Add"_s) && MayAdd(Table()));
    grdSub->SetAllowUpdate(IsTypedInto());
    grdSub->SetAllowDelete(false);
    EnableButtons();
}

void SubTablePage::EnableButtons() {
    Recordset* rows = m_view.Rows();
    const bool isRow = MayChange() && RecordsetPosition(rows, &m_view) > 0;
    const int column = isRow ? GetFirstEditableColumnIndex(*grdSub) : -1;
    cmdSubAdd->setEnabled(m_definition.isManyToMany ? MayChange() && IsOn(u"Add"_s)
                                                    : grdSub->AllowAddNew());
    cmdSubEdit->setEnabled(IsTypedInto() && column >= 0 && !grdSub->Columns(column).Locked() &&
                           IsOn(u"Edit"_s) &&
                           (m_definition.isManyToMany ? ::MayChange(m_query.links.table)
                                                      : CanEditRecord(rows, Table())));
    if (IsEditedInForm() && MayChange() && !IsCalcField(m_query.boundField)) {
        cmdSubAdd->setEnabled(m_holdsLink && IsOn(u"Add"_s) && MayAdd(Table()));
        cmdSubEdit->setEnabled(isRow && IsOn(u"Edit"_s) && CanEditRecord(rows, Table()));
    }
    const bool isNew = grdSub->GetAddState() == GridControl::NewRowPending;
    cmdSubDelete->setEnabled((isRow || isNew) && IsOn(u"Delete"_s) &&
                             (m_definition.isManyToMany || MayDelete(Table())));
}

// The buttons.

void SubTablePage::AddRow() {
    if (m_definition.isManyToMany)
        Link();
    else if (IsEditedInForm())
        Q_EMIT WindowWanted(u"Add"_s, *grdSub);
    else
        StartNewRow(*grdSub);
}

void SubTablePage::EditRow() {
    if (IsEditedInForm())
        Q_EMIT WindowWanted(u"Edit"_s, *grdSub);
    else
        StartEditing(*grdSub);
}

void SubTablePage::DblClick(GridControl&) {
    if (IsEditedInForm())
        Q_EMIT WindowWanted(cmdSubEdit->isEnabled() ? u"Edit"_s : u"ViewRecord"_s, *grdSub);
}

std::optional<ParentRecord> SubTablePage::Parent() const {
    const GridColumn* above = m_rowsAbove.FindColumn(m_definition.mainTableField);
    if (m_definition.isManyToMany || !above)
        return {};
    return ParentRecord{{m_above.identity.name, m_definition.mainTableField, m_query.boundField},
                        above->Value()};
}

void SubTablePage::DeleteRows() {
    if (grdSub->GetAddState() != GridControl::NotAdding)
        return grdSub->DiscardRow();
    const qint64 position = grdSub->DataSource()->AbsolutePosition();
    if (m_definition.isManyToMany)
        Unlink();
    else if (DeleteSelectedRows(*grdSub))
        ShowRecord();
    // The row behind it.
    if (const std::shared_ptr<Recordset> rows = grdSub->DataSource(); CountRecords(rows.get()) > 0)
        rows->SetAbsolutePosition(std::min(position, rows->RecordCount()));
}

RecordLinks SubTablePage::LinksOfRecordAbove() const {
    return {.table = m_above.identity.name,
            .mainField = m_definition.mainTableField,
            .mainValue = m_rowsAbove.FindColumn(m_definition.mainTableField)->Value(),
            .subTable = Table(),
            .boundField = m_query.boundField};
}

void SubTablePage::Link() {
    // While he chooses, the table above may be read anew and show another record.
    const RecordLinks links = LinksOfRecordAbove();
    const QString chosen = ChooseFromTable(
        {.dbTable = Table(), .returnField = m_query.boundField, .multiselectDelimiter = u", "_s});
    if (chosen.isEmpty() || m_state != State::Ready)
        return;
    if (!RunRecordOperation(u"AddMiddleTableLinks"_s, [&] { links.Add(SplitValues(chosen)); }))
        return;
    // The first link has created the link table, which brings columns of its own.
    if (m_query.links.table.isEmpty()) {
        grdSub->SetDataSource(nullptr);
        grdSub->ClearFields();
        const Sort sort = m_query.sort;
        LinkToRecord();
        m_query.sort = sort;
    }
    Read();
    FindRecordByKey(m_view.Rows(), m_query.boundField, chosen.section(u", "_s, 0, 0));
}

void SubTablePage::Unlink() {
    const RecordLinks links = LinksOfRecordAbove();
    const QVariantList values =
        SplitValues(GetChosenValues(*grdSub, {.name = m_query.boundField}, u", "_s));
    const QString question = BuildDeleteConfirmation(
        *grdSub, true, grdSub->SelBookmarks().isEmpty() ? m_query.links.table : QString());
    if (ConfirmDeletion(question, values.size()) &&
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
    link.SetValue(m_rowsAbove.FindColumn(m_definition.mainTableField)->Value());
    link.MarkAutomatic();
    RowEditHandler::NewRow(*grdSub);
    EnableButtons();
}

SaveOptions SubTablePage::NewRowOptions() const {
    const QVariant link = m_rowsAbove.FindColumn(m_definition.mainTableField)->Value();
    return {.automatic = {{m_query.boundField, link}}, .parent = SaveTargetOf(*grdSub).parent};
}

SaveTarget SubTablePage::SaveTargetOf(const GridControl& grid) const {
    SaveTarget target = RowEditHandler::SaveTargetOf(grid);
    if (m_definition.isManyToMany)
        target.linkTable = m_query.links.table;
    else
        target.parent = {m_above.identity.name, m_definition.mainTableField, m_query.boundField};
    return target;
}

void SubTablePage::RowWritten(GridControl&, bool othersChanged) {
    ShowTotals();
    Q_EMIT PlaceChanged();
    if (!othersChanged)
        return;
    // What they show of the record at once; the rest when the user is done here.
    m_rowsAbove.Refresh();
    m_recordsChanged = true;
    grdSub->PostMsg(recordsChanged);
}

void SubTablePage::TellRecordsChanged() {
    if (!grdSub->HasPendingEdit() && std::exchange(m_recordsChanged, false))
        Q_EMIT RecordsChanged();
}

void SubTablePage::RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) {
    RowEditHandler::RowColChange(*grdSub, lastRow, lastColumn);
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
        return RowEditHandler::KeyDown(*grdSub, event);
    event.accept();
    cmdSubDelete->click();
}
