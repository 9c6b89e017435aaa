#include "grid/table/subtables/subtablepage.h"

#include "db/formulas/fieldreferences.h"
#include "db/rows/navigation.h"
#include "db/serveranswers.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/layoutstore.h"
#include "grid/rules/totals.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/windows/heldinput.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QVBoxLayout>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// Posted, since it waits for the end of the present event.
constexpr int focusLeft = 333;
/// The two fields that every table of pairs has.
const QString mainLink = u"MainTableID"_s;
const QString boundLink = u"BoundID"_s;

QString InQuotes(const QString& text) {
    return QuoteValue(text, u'"');
}

}  // namespace

SubTablePage::SubTablePage(const SubTableDefinition& definition, const QString& table,
                           const QString& caption, const TableGrid& above)
    : TableGrid("grdSub", "lblSubProblem"),
      m_definition(definition),
      m_above(above),
      cmdSubAdd(Named<QPushButton>("cmdSubAdd")),
      cmdSubEdit(Named<QPushButton>("cmdSubEdit")),
      cmdSubDelete(Named<QPushButton>("cmdSubDelete")) {
    setObjectName(u"picContSubGrid"_s);
    m_table.identity = {.name = table};
    m_table.caption = caption;
    m_sortPlace = {&above.Table().settings, table + u".GridSort"_s};
    NameTable();
    auto* all = new QHBoxLayout(this);
    // Without a pane beside it the buttons stand at the edge of the window.
    all->setContentsMargins(0, 0, definition.readOnly ? 0 : 4, 0);
    all->addLayout(MakeLayout(), 1);
    all->addLayout(MakeButtons());
    // The page needs a policy for its place in the tab order. It comes before the proxy, which
    // would inherit it and no longer take the focus on a click.
    setFocusPolicy(Qt::TabFocus);
    setFocusProxy(grdSub);
    EnableButtons();
    m_totalsDelay.setSingleShot(true);
    m_totalsDelay.setInterval(150ms);
    connect(&m_totalsDelay, &QTimer::timeout, this, &SubTablePage::ShowTotalsNow);
}

/// By this others learn what the grid shows, and its layout is stored.
void SubTablePage::NameTable() {
    grdSub->SetTable({.name = DbTable(),
                      .baseTable = m_table.identity.baseTable,
                      .caption = Caption(),
                      .mainTable = m_above.DbTable(),
                      .isManyToMany = m_definition.isManyToMany});
}

QString SubTablePage::Place() const {
    const int place = RecordsetPosition(m_view.Rows(), &m_view);
    return place > 0 ? u"%1/%2"_s.arg(place).arg(CountRecords(m_view.Rows())) : QString();
}

// What is read once.

void SubTablePage::Prepare() {
    try {
        const ReadLock lock(CDb::Instance().Con());
        const ServerAnswers answers;
        const QString problem = LinkToRecord();
        if (problem.isEmpty())
            ReadSettings();
        answers.Require(u"Сервер не ответил. Нажмите F5."_s);
        m_problem->ShowProblem(problem);
        m_state = problem.isEmpty() ? State::Ready : State::Broken;
    } catch (const DbError& error) {
        ShowReadError(error);
    }
}

QString SubTablePage::LinkToRecord() {
    const OpenTable& above = m_above.Table();
    if (DbTable().isEmpty())
        return u"Подчиненная таблица "_s + QuoteValue(m_definition.table) +
               u" в базе данных не найдена! Проверьте настройку подчиненных таблиц для таблицы "_s +
               InQuotes(above.caption) + u'.';
    if (!ColumnAbove())
        return u"Не найдено поле %1 в таблице %2 (%3)!!!\n"
               "Проверьте настройки подчиненных таблиц в свойствах таблицы %2 (%3)."_s.arg(
                   InQuotes(m_definition.mainTableField), InQuotes(above.caption),
                   above.identity.name);

    const std::optional<SubTableQuery> query =
        SubTableQuery::For(above.identity.name, DbTable(), m_definition);
    if (!query)
        return u"ОШИБКА: Не найдено связанное поле %1 в таблице %2! Проверьте настройку "
               "подчиненных таблиц в свойствах таблицы %3 (%4)!"_s.arg(
                   QuoteValue(m_definition.boundField), QuoteValue(DbTable()),
                   QuoteValue(above.identity.name), above.caption);
    m_query = *query;
    return {};
}

void SubTablePage::ReadSettings() {
    m_table.settings = TableSettings(DbTable());
    m_table.identity.baseTable = GetBaseTable(DbTable());
    m_holdsLink = FieldExistsInTable(m_table.identity.baseTable, m_query.boundField);
    NameTable();
    ApplyLooks();
    grdSub->SetMarqueeStyle(m_above.Grid().GetMarqueeStyle());
    // A pair has few fields of its own, which are typed here.
    m_editInForm &= !m_definition.isManyToMany;
    ReadToolbar();
    m_table.sort = SortFromText(m_sortPlace.settings->UserValue(m_sortPlace.key));
    m_table.sort = UsableSort(GetTableFieldNames(m_query.links.table));
}

void SubTablePage::ReadToolbar() {
    CDb& db = CDb::Instance();
    SetToolbar(db.GetToolbarFullString(db.UserID(), DbTable()));
}

void SubTablePage::RebuildToolbar() {
    if (m_state != State::Ready)
        return;
    ReadToolbar();
    SetRights();
    EnableButtons();
}

// The rows.

SubTablePage* SubTablePage::Of(const GridControl& grid) {
    return qobject_cast<SubTablePage*>(grid.parentWidget());
}

void SubTablePage::ShowRecord() {
    m_readAgain.stop();
    m_areSumsMissing = false;
    if (m_state == State::New && m_above.Grid().DataSource())
        Prepare();
    if (m_state == State::Ready)
        Read();
}

GridColumn* SubTablePage::ColumnAbove() const {
    return m_above.Grid().FindColumn(m_definition.mainTableField);
}

bool SubTablePage::IsRecordAbove() const {
    const GridControl& above = m_above.Grid();
    return ColumnAbove() && Values::HasValue(above.Bookmark()) &&
           above.GetAddState() == GridControl::NotAdding;
}

QString SubTablePage::RowsSql() {
    m_query.value.clear();
    if (IsRecordAbove())
        m_query.SetMainValue(ColumnAbove()->Value());
    m_query.addCondition =
        ResolveFieldReferences(m_definition.addCondition, {.context = &m_above.View()});
    m_query.sort = m_table.sort;
    return m_query.Sql();
}

/// Nothing but the sort may be left out: without the link other records would show.
QString SubTablePage::SimplerRowsSql() {
    return std::exchange(m_query.sort, {}).empty() ? QString() : m_query.Sql();
}

void SubTablePage::Read() {
    const std::shared_ptr<Recordset> former = grdSub->DataSource();
    std::shared_ptr<Recordset> rows;
    QVariantList marked;
    bool isSortLost = false;
    bool isSameQuery = false;
    try {
        const ReadLock lock(CDb::Instance().Con());
        const OpenedRows opened = OpenRows();
        rows = opened.rows;
        isSortLost = opened.problem.has_value();
        // Another record above, or another sort, gives another query.
        isSameQuery = former && former->Source() == rows->Source();
        // A click that only chose a row has marked it too, so a single mark doesn't stay.
        if (isSameQuery && grdSub->SelBookmarks().size() > 1)
            marked = MarksIn(rows);
        m_problem->ShowProblem(GetRecordRulesProblem(DbTable()));
    } catch (const DbError& error) {
        ShowReadError(error);
    }
    if (isSortLost) {
        ForgetSort();
        Messages::Installed().ShowNotice(u"Отключаем сортировку..."_s, 2);
    }
    const bool isFirst = !grdSub->HasDataColumns();
    const HoldEvents hold(*grdSub);
    const QVariant place = grdSub->Bookmark();
    const int line = grdSub->Row();
    const std::optional<QVariantList> before = RowsOnScreen();
    ClearTotals(*grdSub);
    try {
        if (!ShowRows(rows))
            return;
    } catch (const DbError& error) {
        return ShowReadError(error);
    }
    // Rows that can't be written through their view can still be written by their keys.
    if (rows && !rows->Updatable() && !m_definition.isManyToMany)
        m_editInForm = true;
    SetRights();
    EnableButtons();
    if (!rows)
        return;
    // The second half of a double click must not hit another row.
    if (grdSub->SetBookmark(place) && line >= 0 && grdSub->underMouse())
        grdSub->Scroll(0, grdSub->Row() - line);
    // Who has clicked at a row meanwhile meant the rows before.
    if (isSameQuery && HeldInput::WasLongEnoughToClick() && RowsOnScreen() != before)
        HeldInput::DropClicksAt({grdSub});
    grdSub->SetSelBookmarks(marked);
    // They cost a query of their own, which waits until the user stays on a record.
    if (isFirst)
        ShowTotalsNow();
    else if (!m_totals.empty())
        m_totalsDelay.start();
}

void SubTablePage::ReadSorted() {
    // What is told while a row is written may end with the grid closed.
    if (m_state != State::Ready)
        return;
    Read();
    ShowSortMarks();
}

void SubTablePage::Forget() {
    m_totalsDelay.stop();
    m_readAgain.stop();
    if (grdSub->DataSource())
        ShowRows(nullptr);
}

void SubTablePage::Close(bool savesLayout) {
    // The reason is shown; whoever closes decides what is lost.
    if (!grdSub->Update())
        grdSub->DiscardRow();
    if (savesLayout)
        SaveLayout();
    m_state = State::Closed;
    grdSub->SetEvents(nullptr);
    Forget();
}

// Its columns.

void SubTablePage::AdjustColumns() {
    if (!m_query.links.table.isEmpty())
        SetUpLinkColumns();
    else
        LockLink();
    if (m_definition.readOnly)
        for (GridColumn* column : grdSub->ColumnsInOrder())
            column->SetNotByHand(true);
}

/// The link is the same in all rows and comes from the record above. A digit typed there would move
/// the row to another one.
void SubTablePage::LockLink() {
    for (GridColumn* column : grdSub->ColumnsInOrder()) {
        const bool isLink = column->DataField() == m_query.boundField;
        if (isLink)
            column->SetNotByHand(true);
        if (isLink || column->Join().foreignKey == m_query.boundField)
            column->SetLocked(true);
    }
}

/// What belongs to a pair, not to the record, is told by the table of the pairs.
void SubTablePage::SetUpLinkColumns() {
    const QStringList ownFields = GetTableFieldNames(DbTable());
    for (GridColumn* column : grdSub->ColumnsInOrder()) {
        const QString field = column->DataField();
        if (field == mainLink || field == boundLink) {
            SetColumnVisible(*column, false);
        } else if (ownFields.contains(field)) {
            column->SetLocked(true);
            column->SetNotByHand(true);
        } else {
            column->SetCaption(CDb::Instance().GetFieldCaption(
                m_query.links.table, field, {.returnFieldIfNotFound = true, .tryPairTable = true}));
        }
    }
    MarkGridColVisibleUnchanged(*grdSub);
}

void SubTablePage::ShowTotalsNow() {
    if (m_totals.empty())
        return;
    ShowTotals();
    // They were chosen for the table's own tab, where other columns may be shown.
    const auto isSeen = [](const GridColumn* column) {
        return column->Visible() && !column->FooterText().isEmpty();
    };
    if (std::ranges::none_of(grdSub->ColumnsInOrder(), isSeen))
        grdSub->SetColumnFooters(false);
}

// What the user does with the grid.

/// Without records there is no current cell, so what is typed would go nowhere.
void SubTablePage::GotFocus(GridControl&) {
    if (grdSub->GetAddState() != GridControl::NotAdding || CountRecords(m_view.Rows()) > 0 ||
        !grdSub->GoToNewLine())
        return;
    const int editable = GetFirstEditableColumnIndex(*grdSub);
    if (editable >= 0 && grdSub->Col() >= 0 && grdSub->Columns(grdSub->Col()).Locked())
        grdSub->SetCol(editable);
}

void SubTablePage::LostFocus(GridControl&) {
    grdSub->PostMsg(focusLeft);
}

void SubTablePage::PostEvent(GridControl&, int message) {
    const bool isLeft = message == focusLeft && !m_isCommitting &&
                        !grdSub->isAncestorOf(QApplication::focusWidget());
    // Esc takes back the row that was refused, not one above.
    if (isLeft && !Commit())
        SetFocusSafe(grdSub);
    if (message == recordsChanged)
        TellRecordsChanged();
    if (message == rowDropped)
        EnableButtons();
    TableGrid::PostEvent(*grdSub, message);
}
