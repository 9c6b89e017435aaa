#include "grid/subtables/subtablepage.h"

#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/rows/navigation.h"
#include "db/schema/linkfields.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/columns/columnlookup.h"
#include "grid/columns/columnstate.h"
#include "grid/columns/fieldcolumns.h"
#include "grid/columns/layoutstore.h"
#include "grid/columns/sortmarks.h"
#include "ui/controls/find.h"
#include "ui/looks/tags.h"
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
                           const QString& caption, const OpenTable& above, GridControl& rowsAbove)
    : m_definition(definition),
      m_caption(caption),
      m_above(above),
      m_rowsAbove(rowsAbove),
      m_table{.name = table},
      lblProblem(Named<ProblemLabel>("lblSubProblem")),
      grdSub(Named<GridControl>("grdSub")),
      cmdSubAdd(Named<QPushButton>("cmdSubAdd")),
      cmdSubEdit(Named<QPushButton>("cmdSubEdit")),
      cmdSubDelete(Named<QPushButton>("cmdSubDelete")),
      m_view(m_table, *grdSub) {
    setObjectName(u"picContSubGrid"_s);
    auto* rows = new QVBoxLayout;
    rows->setSpacing(0);
    rows->addWidget(lblProblem);
    rows->addWidget(grdSub, 1);
    auto* all = new QHBoxLayout(this);
    // Without a pane beside it the buttons stand at the edge of the window.
    all->setContentsMargins(0, 0, definition.readOnly ? 0 : 4, 0);
    all->addLayout(rows, 1);
    all->addLayout(MakeButtons());
    // The page needs a policy for its place in the tab order. It comes before the proxy, which
    // would inherit it and no longer take the focus on a click.
    setFocusPolicy(Qt::TabFocus);
    setFocusProxy(grdSub);

    TagGrid();
    PrepareUnboundGrid(*grdSub);
    SetRights();
    grdSub->SetEvents(this);
    m_totalsDelay.setSingleShot(true);
    m_totalsDelay.setInterval(150ms);
    connect(&m_totalsDelay, &QTimer::timeout, this, &SubTablePage::ShowTotals);
}

/// By these others learn what the grid shows, and its layout is stored.
void SubTablePage::TagGrid() {
    const QStringView relation =
        m_definition.isManyToMany ? SubTableDefinition::manyToMany : SubTableDefinition::oneToMany;
    grdSub->SetTable({.name = Table(), .caption = m_caption});
    SetTags(grdSub, {{{u"MainTable"_s, m_above.identity.name},
                      {u"RelationType"_s, relation.toString()},
                      {u"BoundField"_s, m_definition.boundField},
                      {u"MainTableField"_s, m_definition.mainTableField},
                      {u"AdditionalCondition"_s, m_definition.addCondition},
                      {u"ReadOnly"_s, m_definition.readOnly ? u"1"_s : u"0"_s}}});
}

SubTablePage::~SubTablePage() {
    grdSub->SetEvents(nullptr);
}

QString SubTablePage::Place() const {
    const int place = RecordsetPosition(m_view.Rows(), &m_view);
    return place > 0 ? u"%1/%2"_s.arg(place).arg(CountRecords(m_view.Rows())) : QString();
}

QString SubTablePage::TotalsLine(const QString& gridSql) const {
    return GetTotalsLine(*grdSub, m_totals, m_view, gridSql);
}

// What is read once.

void SubTablePage::Prepare() {
    const bool isRead = Step([&] {
        const ReadLock lock(CDb::Instance().Con());
        const QString problem = LinkToRecord();
        if (problem.isEmpty())
            ReadLooks();
        lblProblem->ShowProblem(problem);
        m_state = problem.isEmpty() ? State::Ready : State::Broken;
    });
    if (!isRead)
        ShowReadError();
}

QString SubTablePage::LinkToRecord() {
    const QString& above = m_above.identity.name;
    if (Table().isEmpty())
        return u"Подчиненная таблица "_s + QuoteValue(m_definition.table) +
               u" в базе данных не найдена! Проверьте настройку подчиненных таблиц для таблицы "_s +
               InQuotes(m_above.caption) + u'.';
    if (!m_rowsAbove.FindColumn(m_definition.mainTableField))
        return u"Не найдено поле %1 в таблице %2 (%3)!!!\n"
               "Проверьте настройки подчиненных таблиц в свойствах таблицы %2 (%3)."_s.arg(
                   InQuotes(m_definition.mainTableField), InQuotes(m_above.caption), above);

    const std::optional<SubTableQuery> query = SubTableQuery::For(above, Table(), m_definition);
    if (!query)
        return u"ОШИБКА: Не найдено связанное поле %1 в таблице %2! Проверьте настройку "
               "подчиненных таблиц в свойствах таблицы %3 (%4)!"_s.arg(
                   QuoteValue(m_definition.boundField), QuoteValue(Table()), QuoteValue(above),
                   m_above.caption);
    m_query = *query;
    SetTagValue(grdSub, u"BoundField"_s, m_query.boundField);
    return {};
}

void SubTablePage::ReadLooks() {
    m_table.baseTable = GetBaseTable(Table());
    m_settings = TableSettings(Table());
    SetColourRules(m_settings.Value(u"ColorizeRools"_s));
    m_totals = TotalsFromText(m_settings.Value(u"Totals"_s));
    m_holdsLink = FieldExistsInTable(m_table.baseTable, m_query.boundField);
    ReadSwitchedOff();
    grdSub->SetTable({.name = Table(), .baseTable = m_table.baseTable, .caption = m_caption});
    SetTagValue(grdSub, u"EditInForm"_s,
                m_settings.Value(u"EditInForm"_s, m_settings.CommonValue(u"EditInForm"_s)));

    LoadGridFont(*grdSub, m_settings);
    grdSub->SetTipDelay(m_rowsAbove.TipDelay());
    grdSub->SetMarqueeStyle(m_rowsAbove.GetMarqueeStyle() == GridControl::FloatingEditor
                                ? GridControl::FloatingEditor
                                : GridControl::RaisedCellMarquee);

    const QStringList fields =
        GetTableFieldNames(Table()) + GetTableFieldNames(m_query.links.table);
    m_query.sort = WithoutHiddenFields(
        SortFromText(m_above.settings.UserValue(Table() + u".GridSort"_s)), Table());
    std::erase_if(m_query.sort,
                  [&](const SortField& each) { return !fields.contains(each.field); });
    SetTagValue(grdSub, u"Sort"_s, SortToText(m_query.sort));
}

// The rows.

SubTablePage* SubTablePage::Of(const GridControl& grid) {
    return qobject_cast<SubTablePage*>(grid.parentWidget());
}

void SubTablePage::ShowRecord() {
    if (m_state == State::New && m_rowsAbove.DataSource())
        Prepare();
    if (m_state == State::Ready)
        Read();
}

bool SubTablePage::IsRecordAbove() const {
    return m_rowsAbove.FindColumn(m_definition.mainTableField) &&
           Values::HasValue(m_rowsAbove.Bookmark()) &&
           m_rowsAbove.GetAddState() == GridControl::NotAdding;
}

/// False: `CurrentError` has the reason.
bool SubTablePage::Open(Recordset& rows) {
    return Guarded(false, [&] {
        const ReadLock lock(CDb::Instance().Con());
        m_query.value.clear();
        if (IsRecordAbove())
            m_query.SetMainValue(m_rowsAbove.FindColumn(m_definition.mainTableField)->Value());
        m_query.addCondition =
            ResolveFieldReferences(m_definition.addCondition, {.context = &m_viewAbove});
        if (OpenRecordset(rows, m_query.Sql()))
            return true;
        // Nothing else may be left out: without it other records would show.
        SubTableQuery unsorted = m_query;
        unsorted.sort.clear();
        if (m_query.sort.empty() || !OpenRecordset(rows, unsorted.Sql()))
            return false;
        m_query = unsorted;
        ShowSortMarks();
        return true;
    });
}

void SubTablePage::Read() {
    auto rows = std::make_shared<Recordset>();
    if (Open(*rows)) {
        lblProblem->ShowProblem(GetRecordRulesProblem(Table()));
    } else {
        ShowReadError();
        rows.reset();
    }
    const bool isFirst = !grdSub->HasDataColumns();
    const HoldEvents hold(*grdSub);
    const QVariant place = grdSub->Bookmark();
    ForgetDrawn();
    if (!grdSub->SetDataSource(rows))
        return;
    SetRights();
    if (!rows)
        return;
    if (isFirst)
        SetUpColumns();
    grdSub->SetBookmark(place);
    if (isFirst)
        ShowTotals();
    else
        ShowTotalsSoon();
}

void SubTablePage::Forget() {
    m_totalsDelay.stop();
    ForgetDrawn();
    if (grdSub->DataSource())
        grdSub->SetDataSource(nullptr);
}

void SubTablePage::ApplySort(const QString& gridSort) {
    const Sort sort = SortFromText(gridSort);
    // What is told while the row is written may end with the grid closed.
    if (!grdSub->Update() || m_state != State::Ready || sort == m_query.sort)
        return;
    m_query.sort = sort;
    SetTagValue(grdSub, u"Sort"_s, gridSort);
    m_above.settings.SaveUserValue(Table() + u".GridSort"_s, gridSort);
    Read();
    ShowSortMarks();
}

void SubTablePage::Close(bool savesLayout) {
    // The reason is shown; whoever closes decides what is lost.
    if (!grdSub->Update())
        grdSub->DiscardRow();
    if (savesLayout && grdSub->HasDataColumns()) {
        SaveGridColWidths(*grdSub);
        SaveGridColVisible(*grdSub);
        SaveGridColOrder(*grdSub);
        SaveGridRowHeight(*grdSub);
    }
    m_state = State::Closed;
    grdSub->SetEvents(nullptr);
    Forget();
}

// Its columns.

void SubTablePage::SetUpColumns() {
    const ReadLock lock(CDb::Instance().Con());
    LoadGridSettings(*grdSub, m_settings);
    SetUpLookups(*grdSub, m_settings);
    if (!m_query.links.table.isEmpty())
        SetUpLinkColumns();
    // It is the same in all rows, and comes from the record above.
    else if (GridColumn* bound = grdSub->FindColumn(m_query.boundField))
        bound->SetNotByHand(true);
    if (m_definition.readOnly)
        for (GridColumn* column : grdSub->ColumnsInOrder())
            column->SetNotByHand(true);
    ShowSortMarks();
    SetExtendRightColumn(*grdSub, false);
    grdSub->SetCol(GetFirstVisibleColumn(*grdSub).ColIndex());
}

/// What belongs to a pair, not to the record, is told by the table of the pairs.
void SubTablePage::SetUpLinkColumns() {
    const QStringList ownFields = GetTableFieldNames(Table());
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

void SubTablePage::ShowSortMarks() {
    ShowSort(*grdSub, m_query.sort);
    ApplyColumnMerge(*grdSub, Table());
}

void SubTablePage::ShowTotals() {
    if (m_totals.empty())
        return;
    RefreshTotals(*grdSub, m_totals, m_view);
    // They were chosen for the table's own tab, where other columns may be shown.
    const auto isSeen = [](const GridColumn* column) {
        return column->Visible() && !column->FooterText().isEmpty();
    };
    if (std::ranges::none_of(grdSub->ColumnsInOrder(), isSeen))
        grdSub->SetColumnFooters(false);
}

/// They cost a query of their own, which waits until the user stays on a record.
void SubTablePage::ShowTotalsSoon() {
    if (m_totals.empty())
        return;
    // Those of other rows go at once; the footer keeps its height.
    for (GridColumn* column : grdSub->ColumnsInOrder())
        column->SetFooterText(QString(column->FooterText().count(u'\r'), u'\r'));
    m_totalsDelay.start();
}

void SubTablePage::ShowReadError() {
    lblProblem->ShowProblem(u"Не удаётся прочитать таблицу: "_s + CurrentError::Last().description);
}

// What the user does with the grid, and its looks.

void SubTablePage::Unreadable(GridControl&, const DbError& error) {
    lblProblem->ShowProblem(u"Не удаётся прочитать таблицу: "_s + error.Text());
}

/// Without records there is no current cell, so what is typed would go nowhere.
void SubTablePage::GotFocus(GridControl&) {
    if (grdSub->GetAddState() == GridControl::NotAdding && CountRecords(m_view.Rows()) == 0)
        grdSub->GoToNewLine();
}

void SubTablePage::LostFocus(GridControl&) {
    grdSub->PostMsg(focusLeft);
}

void SubTablePage::PostEvent(GridControl&, int message) {
    if (message == focusLeft && !grdSub->isAncestorOf(QApplication::focusWidget()))
        Commit();
    if (message == recordsChanged)
        TellRecordsChanged();
    if (message == rowDropped)
        EnableButtons();
    TableRows::PostEvent(*grdSub, message);
}
