#include "db/rows/navigation.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/columns/columnstate.h"
#include "grid/gridwindow.h"
#include "grid/rules/totals.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/idlepatience.h"
#include "grid/table/mygridparts.h"
#include "grid/toolbar/gridtoolbar.h"
#include "ui/controls/value.h"
#include "ui/windows/heldinput.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QAction>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longestWaitForTotals = 300ms;
constexpr auto shortestPauseForTotals = 500ms;
constexpr std::chrono::milliseconds longestPauseForTotals = 1min;

}  // namespace

// What follows the current record. A step inside one row asks the database nothing; a step to
// another row reads what its panes show of it, and never counts or adds up the table.

void MyGrid::RowColChange() {
    d->RowColChange(*d->grdMain, {}, 0);
}

void MyGrid::Private::RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) {
    QElapsedTimer time;
    time.start();
    const ReadBatch batch(CDb::Instance().Con());
    TableGrid::RowColChange(*grdMain, lastRow, lastColumn);
    if (grdMain->Col() < 0 || m_table.identity.name.isEmpty())
        return;
    if (grdMain->Col() != lastColumn)
        NameFieldButtons();
    if (grdMain->Bookmark() == lastRow && grdMain->GetAddState() == GridControl::NotAdding)
        return;
    EnableRecordButtons();
    FollowVisibilityRules();
    FollowRecord();
    // The panes still showed what belongs to the former record.
    if (time.hasExpired(HeldInput::longEnoughToClick))
        HeldInput::DropClicksAt({subTables, pictures, rightPanel});
    if (lastColumn == -1 && m_table.chooseMode)
        SetFocusSafe(txtQuickSearch);
}

void MyGrid::Private::FollowRecord() {
    panesAreCurrent = true;
    if (std::exchange(subTablesClosed, false) && !m_table.chooseMode) {
        CDb& db = CDb::Instance();
        subTables->SetDefinitions(db.GetSubTables(db.UserID(), m_table.identity.name));
        Arrange();
    }
    if (owner.ShowsOwnRecords())
        subTables->ShowRecord();
    if (state.pictures)
        pictures->ShowRecord();
    if (state.rightPanel)
        rightPanel->ShowRecord();
    if (grdMain->GetAddState() == GridControl::NotAdding)
        ShowPosition();
}

/// Returns whether the user's toolbar, his role and a typed query all leave him the button. The
/// current record may still disable it.
bool MyGrid::Private::IsButtonOn(const QString& key) const {
    const auto* button = tbrMain->findChild<QAction*>(key);
    return button && IsSwitchedOn(key) && !IsButtonClosedToRole(key, !toolbarText.isEmpty()) &&
           !(owner.IsReadOnlyQuery() && ChangesRecords(key));
}

void MyGrid::Private::EnableButton(const QString& key, bool enable) {
    if (auto* button = tbrMain->findChild<QAction*>(key))
        button->setEnabled(enable && IsButtonOn(key));
}

void MyGrid::Private::EnableRecordButtons() {
    Recordset* rows = m_view.Rows();
    const bool isAdding = grdMain->GetAddState() != GridControl::NotAdding;
    const bool isRecord = !isAdding && CountRecords(rows) > 0;
    const QString& table = m_table.identity.name;
    const bool mayAdd = MayOffer([&] { return MayAdd(table); });
    if (!isAdding || !mayAdd)
        EnableButton(u"Add"_s, mayAdd);
    EnableButton(u"Edit"_s, isRecord && MayOffer([&] { return MayChange(table, *rows); }));
    EnableButton(u"Duplicate"_s, isRecord && mayAdd);
    EnableButton(u"Delete"_s, isRecord && MayOffer([&] { return MayDelete(table); }));
}

void MyGrid::Private::NameFieldButtons() {
    const QString field = QuoteValue(grdMain->Columns(grdMain->Col()).Caption(), u'"');
    lblQuickSearch->setText(u"Поиск в поле %1:"_s.arg(field));
    if (auto* button = tbrMain->findChild<QAction*>(u"FieldDelete"_s))
        button->setToolTip(u"Удалить поле "_s + field);
    if (auto* button = tbrMain->findChild<QAction*>(u"FieldProp"_s))
        button->setToolTip(u"Свойства поля "_s + field);
}

void MyGrid::Private::RowWritten(bool othersChanged) {
    if (othersChanged) {
        owner.Refresh({.keepPoz = true, .afterSave = true});
        return;
    }
    if (!typed)
        Keep(CurrentKey());
    Count();
    ShowTotalsOfAll();
}

// How many there are.

void MyGrid::Private::Count() {
    const int shown = CountRecords(m_view.Rows());
    const std::optional<int> counted =
        owner.ShowsOwnRecords() ? CDb::Instance().CountTotal(m_table.identity.name, sums) : shown;
    isTotalUnknown = !counted && CurrentError::Last().kind == DbError::Kind::Locked;
    total = counted.value_or(std::max(total, shown));
    ShowPosition();
    if (isTotalUnknown)
        ReadSumsWhenFree();
}

void MyGrid::Private::ShowPosition() {
    if (m_view.Rows())
        captions->SetCount(isTotalUnknown ? CaptionRow::Count() : CountText());
}

CaptionRow::Count MyGrid::Private::CountText() const {
    const int place = RecordsetPosition(m_view.Rows(), &m_view);
    const int shown = CountRecords(m_view.Rows());
    const bool showsKept = !typed && !kept.IsEmpty();
    if (shown >= total && !showsKept)
        return {u"%1/%2"_s.arg(place).arg(shown)};

    const QColor green(0, 128, 0);
    const QColor crimson(220, 20, 60);
    if (showsKept)
        return {
            .text = u"%1/%2 (%3)  всего %4"_s.arg(place).arg(shown).arg(
                kept.Has(CurrentKey()) ? u"запись не подходит под фильтр"_s
                                       : u"не все записи подходят под фильтр"_s,
                QString::number(total)),
            .tip =
                u"Только что сохранённые записи видны до обновления таблицы, даже если уже не подходят под фильтры или ветку дерева. Итоги, печать и действия со всеми записями их не включают"_s,
            .colour = crimson};
    const bool isFiltered = filters->ActiveCount() > 0;
    CaptionRow::Count count{
        .text = u"%1/%2 (отфильтровано)  всего %3"_s.arg(place).arg(shown).arg(total),
        .colour = green};
    if (shown == 0 && isFiltered) {
        count.tip = u"В результате применения фильтров записей нет"_s;
        if (!state.filterBar)
            count.tip += u". Таблица с фильтрами скрыта!"_s;
        count.colour = state.filterBar ? crimson : QColor(Qt::red);
        // An empty history is no alarm.
        if (state.filterBar && m_table.identity.name == u"tblUpdatesHistory")
            count.colour = {};
    } else if (!isFiltered && MayOffer([&] {
                   return !GetRecordsPermissionWhere(m_table.identity.name).isEmpty();
               })) {
        count.tip =
            u"Отфильтровано с учетом заданных правил горизонтальной фильтрации для пользователя"_s;
    } else if (isFiltered && !state.filterBar && !m_table.chooseMode) {
        count.tip = u"Таблица с включенными фильтрами скрыта!"_s;
        count.colour = crimson;
    } else if (!isFiltered && !m_table.query.branch.isEmpty() &&
               (state.filterBar || m_table.chooseMode)) {
        count.tip = u"Отфильтровано по ветке дерева"_s;
    }
    return count;
}

void MyGrid::Private::ShowTotalsOfAll() {
    const auto isFormula = [](const auto& total) {
        return total.operation.Text().contains(u"FORMULA");
    };
    // A pick list opens fast.
    if (m_table.chooseMode && std::ranges::any_of(m_totals, isFormula))
        return;
    readTotals.setInterval(shortestPauseForTotals);
    ReadTotals(areTotalsSlow ? 0ms : longestWaitForTotals);
}

/// Totals that take longer come when the user pauses, and their place is empty until then.
void MyGrid::Private::ReadTotals(std::chrono::milliseconds longest) {
    // Whoever stops a statement undoes its transaction.
    if (CDb::Instance().Con().InTransaction())
        return ShowTotals(&sums);
    const bool isRead = [&] {
        const IdlePatience patience(longest);
        ShowTotals(&sums);
        return !patience.IsLost();
    }();
    if (isRead || owner.IsClosed())
        return readTotals.stop();
    areTotalsSlow = true;
    ReserveTotals(*grdMain, m_totals, m_view);
    // While many people save, trying again and again would slow them down for nothing.
    readTotals.start(std::min(2 * readTotals.intervalAsDuration(), longestPauseForTotals));
}

int MyGrid::RecordCount() const {
    return CountRecords(d->m_view.Rows());
}

int MyGrid::TotalCount() const {
    return d->total;
}

int MyGrid::AbsolutePozition() const {
    return RecordsetPosition(d->m_view.Rows(), &d->m_view);
}

// Its records.

bool MyGrid::CommitPending() {
    if (!d->filters->Commit() || !d->subTables->Commit())
        return false;
    const bool isSaved = d->grdMain->Update();
    // Esc takes back the row that was refused.
    if (!isSaved && !d->grdMain->isAncestorOf(QApplication::focusWidget()))
        SetFocusSafe(d->grdMain);
    return isSaved;
}

bool MyGrid::HasPendingEdit() const {
    return d->grdMain->HasPendingEdit() || d->filters->HasPendingEdit() ||
           d->subTables->HasPendingEdit();
}

std::shared_ptr<Recordset> MyGrid::MainRecordset() const {
    return d->grdMain->DataSource();
}

GridControl& MyGrid::MainGrid() const {
    return *d->grdMain;
}

QToolBar& MyGrid::MainToolbar() const {
    return *d->tbrMain;
}

void MyGrid::MoveFirst() {
    if (d->subTables->Commit())
        RecordsetMoveFirst(d->m_view.Rows());
}

void MyGrid::MovePrevious() {
    if (d->subTables->Commit())
        RecordsetMovePrevious(d->m_view.Rows());
}

void MyGrid::MoveNext() {
    if (d->subTables->Commit())
        RecordsetMoveNext(d->m_view.Rows());
}

void MyGrid::MoveLast() {
    if (d->subTables->Commit())
        RecordsetMoveLast(d->m_view.Rows());
}

QString MyGrid::KeyField() const {
    return d->typed ? d->typed->key : d->m_table.query.key;
}

bool MyGrid::ShowsOwnRecords() const {
    return !d->typed || !d->typed->key.isEmpty();
}

bool MyGrid::IsReadOnlyQuery() const {
    return d->typed && !d->typed->mayBeChanged;
}

qint64 MyGrid::KeyFieldValue() const {
    const QString key = KeyField();
    return key.isEmpty() || AbsolutePozition() == 0
               ? 0
               : MainRecordset()->Fields(key).Value().toLongLong();
}

int MyGrid::KeyFieldType() const {
    return GetFieldTypeInRecordset(d->m_view.Rows(), KeyField());
}

bool MyGrid::GoToRecord(const QString& keyFieldValue) {
    return !KeyField().isEmpty() && d->subTables->Commit() &&
           FindRecordByKey(d->m_view.Rows(), KeyField(), keyFieldValue);
}

bool MyGrid::RecordsetUpdatable() const {
    if (!d->updatable && d->m_view.Rows())
        d->updatable = IsUpdatableSource(d->m_view.Rows()->Source());
    return d->updatable.value_or(false) && !IsReadOnlyQuery();
}

bool MyGrid::EditInForm() const {
    return d->m_editInForm;
}

void MyGrid::SetEditInForm(bool on) {
    d->m_editInForm = on;
    SetAllowAddNewAndUpdatable();
}

void MyGrid::SetAllowAddNewAndUpdatable() {
    d->SetRights();
    if (IsClosed())
        return;
    SetEnable(true);
    d->captions->SetType(TableType(), DbTable(),
                         d->m_editInForm || RecordsetUpdatable() || IsReadOnlyQuery());
    if (IsReadOnlyQuery())
        SetTableTypeCaption(u"(результат запроса, только просмотр)"_s);
}

void MyGrid::RebuildToolbar() {
    if (IsClosed())
        return;
    d->ReadToolbar();
    SetAllowAddNewAndUpdatable();
    d->EnableRecordButtons();
    if (d->grdMain->Col() >= 0)
        d->NameFieldButtons();
    d->subTables->RebuildToolbars();
    Resize();
}

// The mouse, and what the user changes by it.

void MyGrid::Private::GroupColMove(GridControl&) {
    Sort sort;
    for (const GridColumn* column : grdMain->GroupColumns())
        sort.push_back({column->DataField()});
    SortBy(sort);
}

void MyGrid::Private::DblClick(GridControl&) {
    if (m_table.chooseMode)
        return owner.Choose();
    if (!m_editInForm || owner.RecordCount() == 0 || !owner.ShowsOwnRecords())
        return;
    const auto* button = tbrMain->findChild<QAction*>(u"Edit"_s);
    if (!button->isVisible())
        Messages::Installed().ShowNotice(u"Изменение запрещено (кнопка изменения скрыта)"_s, 2);
    else if (button->isEnabled())
        RunToolbarButton(owner, u"Edit"_s);
    else
        OpenGridWindow(u"ViewRecord"_s, GridWindowCall::AtCurrentColumn(owner, *grdMain));
}

void MyGrid::Private::KeyDown(GridControl&, QKeyEvent& event) {
    // The grid would discard the changes too, but tell nobody that the old values are back.
    if (event.key() == Qt::Key_Escape && !grdMain->EditActive() && grdMain->RowIsChanged()) {
        event.accept();
        grdMain->DiscardRow();
        return FollowVisibilityRules();
    }
    const auto* button = tbrMain->findChild<QAction*>(u"Delete"_s);
    if (event.key() != Qt::Key_Delete || grdMain->EditActive() ||
        grdMain->SelBookmarks().isEmpty() || !button->isVisible())
        return TableGrid::KeyDown(*grdMain, event);
    event.accept();
    RunToolbarButton(owner, u"Delete"_s);
}
