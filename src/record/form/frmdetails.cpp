#include "record/form/frmdetails.h"

#include "db/currenterror.h"
#include "db/host.h"
#include "db/queries/lookupsource.h"
#include "db/rows/navigation.h"
#include "db/schema/views.h"
#include "db/users/rights.h"
#include "grid/boxes/mybox.h"
#include "grid/editing/rowactions.h"
#include "grid/table/commands/recordcommands.h"
#include "grid/table/frmtable.h"
#include "grid/table/mygrid.h"
#include "grid/table/subtables/subtablespane.h"
#include "record/form/boxpage.h"
#include "sql/filters/filterrows.h"
#include "ui/boxes/messagebox.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/looks/tags.h"
#include "ui/windows/formposition.h"
#include "ui/windows/keys.h"
#include "ui/windows/runlater.h"
#include "util/messages.h"
#include "util/values/value.h"

#include <QAction>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QToolBar>
#include <QVBoxLayout>
#include <QWindow>

using namespace Qt::StringLiterals;

void OpenDetailsForm(const GridWindowCall& call, frmDetails::Mode mode) {
    Recordset* rows = call.grid.DataSource().get();
    if (!rows || (mode != frmDetails::Mode::Add && RecordsetPosition(rows) == 0))
        return;
    frmDetails* form = nullptr;
    Messages::Installed().ShowStatus(u"Загрузка..."_s);
    const bool isLoaded = RunRecordOperation(u"frmDetails.FormOpen"_s, [&] {
        const ReadBatch batch(CDb::Instance().Con());
        // Throws when nothing can be read: without its settings, the form has no tabs and lists.
        { const ReadLock lock(CDb::Instance().Con()); }
        form = new frmDetails(call, mode);
    });
    Messages::Installed().ShowStatus(u"Готово"_s);
    if (isLoaded && form->OpenModal())
        form->Unload();
}

QList<GridWindow> RecordFormWindows() {
    const auto opener = [](frmDetails::Mode mode) {
        return [mode](const GridWindowCall& call) { OpenDetailsForm(call, mode); };
    };
    return {{u"Add"_s, opener(frmDetails::Mode::Add)},
            {u"Edit"_s, opener(frmDetails::Mode::Edit)},
            {u"ViewRecord"_s, opener(frmDetails::Mode::View)}};
}

frmDetails::frmDetails(const GridWindowCall& call, Mode mode)
    : AppWindow(call.owner.ParentForm()),
      m_host(&call.owner),
      m_grid(&call.grid),
      m_isSubTable(&call.grid != &call.owner.MainGrid()),
      m_parent(call.owner.SubTablesBelow().ParentOf(call.grid)),
      m_readOnly(mode == Mode::View || (!m_isSubTable && call.owner.IsReadOnlyQuery())),
      m_settings(call.grid.Table().name),
      m_layout(FormLayout::FromText(m_settings.Value(u"EditProperties"_s),
                                    int(call.grid.ColumnsInOrder().size()))),
      m_record(m_settings, *call.grid.DataSource()) {
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(tbsEdit = Named<QTabWidget>("tbsEdit"), 1);
    CreateFieldControls();
    rows->addLayout(MakeButtons());
    if (mode == Mode::Add)
        LoadNewRecord();
    else
        LoadCurrentRow();
    FillToolbar();
    ApplyLayout();
    ShowRecordState();
    Place();

    FocusFirstBox(AddNewMode() ? QString() : call.field);
}

frmDetails::~frmDetails() {
    // The boxes refer to the form and its settings.
    delete tbsEdit;
}

bool frmDetails::AboutToClose() {
    return m_closesUnasked || Host::Installed().IsShuttingDown() || MayLeaveRecord();
}

void frmDetails::CloseUnasked() {
    m_closesUnasked = true;
    Unload();
}

bool frmDetails::MayLeaveRecord() {
    if (!m_mayWrite || !m_record.HasInput())
        return true;
    const auto answer =
        MsgBox({.text = u"Сохранить изменения?"_s,
                .icon = QMessageBox::Question,
                .buttons = QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel});
    return answer == QMessageBox::No || (answer == QMessageBox::Yes && Save());
}

/// Esc closes the form as its close box does, and so asks first. "Отмена" does not ask.
void frmDetails::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape || event->modifiers() || event->isAutoRepeat() ||
        !m_layout.IsOn(u"CancelByEscape"_s))
        return AppWindow::keyPressEvent(event);
    close();
}

/// The key of the toolbar's button "Добавить" works in the form as it does in the table behind it.
bool frmDetails::KeyDown(QKeyEvent& event) {
    const QString name = HotKeyName(event);
    const auto* add = m_host ? m_host->MainToolbar().findChild<QAction*>(u"Add"_s) : nullptr;
    if (name.isEmpty() || !add || !add->isVisible() || GetTagValue(add, u"HotKey"_s) != name)
        return false;
    if (event.isAutoRepeat())
        return true;
    const bool isSwitchedOn = m_isSubTable || add->isEnabled();
    if (isSwitchedOn && m_grid && TakesCopies(*m_host, *m_grid))
        AddAnother();
    else
        Messages::Installed().ShowNotice(u"Добавить сюда запись вам нельзя"_s, 5);
    return true;
}

void frmDetails::AddAnother() {
    if (!MayLeaveRecord() || !m_host || !m_grid)
        return;
    RunLater(m_grid, [host = m_host, grid = m_grid] {
        if (host && !host->IsClosed())
            OpenDetailsForm({*host, *grid}, Mode::Add);
    });
    // What was typed since is not meant for the table.
    windowHandle()->setTransientParent(nullptr);
    CloseUnasked();
}

void frmDetails::Unloading() {
    SaveFormPosition(*this, {.key = PositionKey()});
}

void frmDetails::LoadNewRecord() {
    setWindowIcon(GetIcon(u"Add"_s));
    m_mayWrite = !m_readOnly && MayAdd(DbTable());
    FieldValues given;
    // Without it the new record would not show in its view.
    if (const std::optional<ViewDefault> wanted = GetQueryDefaultValue(DbTable()))
        given.emplace_back(wanted->field, wanted->value);
    if (m_parent)
        given.emplace_back(m_parent->link.linkField, m_parent->value);
    m_record.LoadNew(given);

    // The joined boxes show the records that the new one points to from the start.
    for (const auto& [field, value] : m_record.Presets())
        if (std::ranges::count(m_record.AllBoxes(), field, &MyBox::ForeignKey) > 0)
            LinkToRecord(*this, field, Values::ToText(value));
}

void frmDetails::LoadCurrentRow() {
    const std::shared_ptr<Recordset> rows = m_grid->DataSource();
    // A colleague may have changed the record since the grid read it.
    rows->Resync();
    const bool mayWrite = !m_readOnly && MayChange(DbTable(), *rows);
    const bool before = std::exchange(m_mayWrite, mayWrite);
    try {
        m_record.Load(*rows);
        m_unanswered.reset();
    } catch (...) {
        m_mayWrite = before;
        throw;
    }
}

/// Returns the bookmark of the next or previous row, or Null when there is none.
QVariant frmDetails::Neighbour(int step) const {
    Recordset* rows = m_grid && step != 0 ? m_grid->DataSource().get() : nullptr;
    const qint64 position = rows ? rows->AbsolutePosition() + step : 0;
    return position > 0 && position <= CountRecords(rows) ? rows->BookmarkAt(position)
                                                          : Values::Null();
}

void frmDetails::Move(void (*move)(Recordset*), int step) {
    // A save may give the record another place in the list, with other neighbours.
    const QVariant neighbour = Neighbour(step);
    if (!MayLeaveRecord())
        return;
    // A save has read the rows again.
    Recordset* rows = m_grid ? m_grid->DataSource().get() : nullptr;
    if (CountRecords(rows) == 0)
        return;
    const QVariant place = rows->Bookmark();
    if (!Values::HasValue(neighbour) || !Step([&] { rows->SetBookmark(neighbour); }))
        move(rows);
    if (!RunRecordOperation(u"frmDetails.Move"_s, [this] { LoadCurrentRow(); })) {
        // The next visit would go to another patient than the one whose card is open.
        rows->SetBookmark(place);
        return;
    }
    ShowRecordState();
    for (const MyBox* box : m_record.ShownBoxes())
        if (box->isAncestorOf(focusWidget()))
            PlaceCaret(*box);
}

void frmDetails::ShowRecordState() {
    setWindowTitle(Caption());
    cmdOK->setEnabled(!IsGuest());
    cmdApply->setEnabled(m_mayWrite && AddNewMode());
    for (MyBox* box : m_record.AllBoxes())
        box->FillCheckedListBox();
    if (m_record.ApplyConditionalVisibility())
        Arrange();
}

void frmDetails::BoxChanged(const MyBox& changed) {
    cmdApply->setEnabled(m_mayWrite);
    for (MyBox* box : m_record.AllBoxes())
        if (box != &changed)
            box->FillCheckedListBox();
    if (m_record.ApplyConditionalVisibility())
        Arrange();
}

void frmDetails::FocusBox(MyBox& box) {
    for (BoxPage* page : m_pages) {
        if (page->isAncestorOf(&box)) {
            tbsEdit->setCurrentWidget(page);
            page->ensureWidgetVisible(&box);
        }
    }
    box.setFocus();
}

/// Whoever opens the form from a cell wants to change that field. Otherwise returns the first box
/// that can be written, but none with the name of another record: that is the last thing that
/// somebody wants to type over. Returns null when there is none.
MyBox* frmDetails::FirstBox(const QString& wantedField) const {
    const QList<MyBox*> boxes = m_record.ShownBoxes();
    const auto isFree = [&](const MyBox* box) {
        const bool namesRecord = !box->ForeignKey().isEmpty() &&
                                 !(AddNewMode() && Values::ToText(box->Value()).isEmpty());
        return box->IsEditable() && m_pages.first()->isAncestorOf(box) && !namesRecord;
    };
    auto first = std::ranges::find(boxes, wantedField, &MyBox::DataField);
    if (first == boxes.end())
        first = std::ranges::find_if(boxes, isFree);
    return first == boxes.end() ? nullptr : *first;
}

void frmDetails::FocusFirstBox(const QString& wantedField) {
    MyBox* first = FirstBox(wantedField);
    if (!first)
        return cmdCancel->setFocus();
    FocusBox(*first);
    PlaceCaret(*first);
}

/// In a new record typing replaces a default. In a stored one it goes on behind the text, since one
/// key must not replace a surname. But a number, a date, the name of another record and a value
/// from a list are replaced as a whole: a town typed behind another would be a new one.
void frmDetails::PlaceCaret(const MyBox& box) {
    const MyBox::Type type = box.MainType();
    const bool isWhole = AddNewMode() || type == MyBox::Date || Ado::IsNumber(box.FieldType()) ||
                         !box.ForeignKey().isEmpty() ||
                         !LookupSource::Of(box.DataField(), m_settings).IsEmpty();
    if (auto* memo = qobject_cast<QPlainTextEdit*>(box.MainControl()))
        memo->moveCursor(QTextCursor::End);
    else if (type != MyBox::Text && type != MyBox::DropDown && type != MyBox::Date)
        return;
    else if (isWhole)
        SetFocusSafe(box.MainControl(), {.selectAll = true});
    else if (auto* line = qobject_cast<QLineEdit*>(box.MainControl()))
        line->end(false);
}

void frmDetails::ShowHistory() {
    const QString history = u"tblUpdatesHistory"_s;
    const auto equals = [&](const QString& field, const QString& value) {
        return FilterRow{.conjunction = u"И"_s,
                         .field = CDb::Instance().GetFieldCaption(
                             history, field, {.returnFieldIfNotFound = true, .tryPairTable = true}),
                         .op = u"="_s,
                         .value = value};
    };
    std::vector<FilterRow> filters{equals(u"TableName"_s, m_record.BaseDbTable())};
    if (Values::HasValue(Key()))
        filters.push_back(equals(u"KeyFieldID"_s, Values::ToText(Key())));
    OpenTableWindow(
        {.dbTable = history, .filtersFullString = FilterRowsToText(filters), .modal = true});
}

QList<FieldBox> frmDetails::Boxes() const {
    QList<FieldBox> boxes;
    for (const MyBox* box : m_record.ShownBoxes())
        boxes += {box->DataField(), box->Caption(),    box->FieldType(),
                  box->Value(),     box->IsEditable(), box->ForeignKey()};
    return boxes;
}

void frmDetails::Fill(const QString& dataField, const QString& text) {
    if (MyBox* box = m_record.BoxOf(dataField))
        box->SetValue(text);
}

void frmDetails::SetForeignKey(const QString& field, const QString& key) {
    m_record.Assign(field, key);
    cmdApply->setEnabled(m_mayWrite);
    if (m_record.ApplyConditionalVisibility())
        Arrange();
}
