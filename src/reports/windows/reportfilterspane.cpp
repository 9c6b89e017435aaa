/*
 * Shows a report's filter rows in an editable grid and gives them back as FilterRow values. Show
 * stores the field list, the source name and the marker mode first, because the column setup, the
 * lists and the completion of cells read them. After that the list editor's signals drive the
 * work: a move to another row updates the columns, an opening cell gets its list, and a changed
 * cell fills gaps in its row. When the SQL text has filter markers, rows can't be added or deleted
 * and most of this help is off. Commit comes before Rows when a cell may still be in editing.
 */
#include "reports/windows/reportfilterspane.h"

#include "db/currenterror.h"
#include "grid/dialogs/listeditor.h"
#include "grid/filters/filterlists.h"
#include "reports/model/filtermarkers.h"
#include "sql/filters/filteroperator.h"
#include "sql/text/clauses.h"
#include "ui/controls/enabling.h"
#include "ui/controls/find.h"
#include "ui/forms/columndefaults.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

/// In the order of a stored row's fields.
QList<ListColumn> FilterColumns() {
    // The empty item beside the sign lets the user take a bracket out again, as the column accepts
    // listed items only.
    const auto bracket = [](const QString& field, const QString& sign, const QString& tip) {
        return ListColumn{.field = field,
                          .caption = sign,
                          .width = 500,
                          .items = {{}, sign},
                          .onlyListed = true,
                          .tip = tip};
    };
    return {
        {.field = u"ID"_s, .caption = u"ID"_s, .visible = false},
        {.field = u"TurnOn"_s,
         .caption = u"Включен"_s,
         .width = 1050,
         .kind = ListColumn::Check,
         .defaultValue = u"1"_s},
        {.field = u"Conj"_s,
         .caption = u"Связь"_s,
         .width = 850,
         .items = {u"И"_s, u"ИЛИ"_s},
         .onlyListed = true,
         .defaultValue = u"И"_s,
         .tip = u"Связь логическая"_s},
        bracket(u"LeftBracket"_s, u"("_s, u"Скобка открывающая"_s),
        {.field = u"Field"_s, .caption = u"Поле"_s, .width = 2300},
        {.field = u"Op"_s, .caption = u"Условие"_s, .width = 1700, .onlyListed = true},
        {.field = u"Value"_s, .caption = u"Значение"_s, .width = 2500, .selectsOnClick = true},
        bracket(u"RightBracket"_s, u")"_s, u"Скобка закрывающая"_s),
    };
}

// The cells must stand in the order of FilterColumns, since they are matched by position: eight of
// them, beginning with the ID.
TextRow ToTextRow(const FilterRow& row) {
    return {row.id,          row.turnOn ? u"1"_s : u"0"_s,
            row.conjunction, row.leftBracket,
            row.field,       row.op,
            row.value,       row.rightBracket};
}

QPushButton* MakeListButton(ListEditor& list, ListEditor::Button kind, const char* name,
                            const QString& icon) {
    // The text serves as tooltip and accessible name before it is cleared, so these calls can't
    // change places. Afterwards the button shows its icon only.
    QPushButton* button = list.MakeButton(kind);
    button->setObjectName(name);
    button->setToolTip(button->text());
    button->setAccessibleName(button->text());
    button->setText({});
    button->setIcon(GetIcon(icon));
    button->setFlat(true);
    button->setFixedSize(24, 22);
    return button;
}

void OfferItems(GridColumn& column, const QStringList& texts) {
    // The old items go first, because the same column is filled again each time one of its cells
    // opens.
    column.Items().Clear();
    for (const QString& text : texts)
        column.Items().Add(text);
}

/// An SQL text with a condition of its own takes no new filter rows.
bool TakesFilters(const ReportDefinition& report) {
    if (!report.sourceIsSql)
        return !report.SourceName().isEmpty();
    // For example, "select a from t" takes filters, while "select a from t where a > 1" does not.
    // A blank text doesn't either.
    return !report.sql.trimmed().isEmpty() && SplitSelectClauses(report.sql).where.isEmpty();
}

}  // namespace

// The two buttons are made by the list editor, so m_list must be initialised before them. Members
// are initialised in the order of their declaration in the class, which therefore has to keep
// m_list ahead of the buttons.
ReportFiltersPane::ReportFiltersPane()
    : m_list(new ListEditor("grdFilters", u"Фильтры"_s, FilterColumns())),
      lblFilters(Named<QLabel>("lblFilters", u"Фильтры:"_s)),
      cmdFiltersAdd(MakeListButton(*m_list, ListEditor::Button::Add, "cmdFiltersAdd", u"Add"_s)),
      cmdFiltersDelete(
          MakeListButton(*m_list, ListEditor::Button::Delete, "cmdFiltersDelete", u"Delete"_s)) {
    auto* heading = new QHBoxLayout;
    heading->addWidget(lblFilters, 1);
    heading->addWidget(cmdFiltersAdd);
    heading->addWidget(cmdFiltersDelete);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(2);
    rows->addLayout(heading);
    rows->addWidget(m_list, 1);
    // The Ignored policy set next disregards the size hint, so this minimum is what keeps the list
    // from shrinking to nothing in a low window.
    m_list->setMinimumHeight(m_list->minimumSizeHint().height());
    m_list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);

    connect(m_list, &ListEditor::CurrentChanged, this, &ReportFiltersPane::UpdateColumns);
    // Lists are filled when a cell opens and not in Show, because they depend on the field of the
    // current row.
    connect(m_list, &ListEditor::CellOpening, this, [this](GridColumn& column, QChar key) {
        FillList(column);
        CompletePhrase(column, key);
    });
    // Only the first character goes on, in the same form as the key that opens a cell: "abc" is
    // passed as "a".
    connect(m_list, &ListEditor::CellTyped, this,
            [this](GridColumn& column) { CompletePhrase(column, column.Text().left(1)); });
    connect(m_list, &ListEditor::CellChanged, this, &ReportFiltersPane::CompleteRow);
}

void ReportFiltersPane::Show(const ReportDefinition& report, const ReportFieldList& source) {
    m_source = source;
    m_sourceName = report.SourceName();
    m_hasMarkers = report.sourceIsSql && HasFilterMarkers(report.sql);
    // Forgetting the field makes the next opening of "Value" read its list again, even if the new
    // source has a field of the same name.
    m_listedField.clear();

    // Rows that are there take part in the report, so the user must be able to change them.
    const bool enabled = m_hasMarkers || TakesFilters(report) || !report.filters.empty();
    GridControl& grid = m_list->Grid();
    // With markers the number of rows is given by the SQL text, so neither adding nor deleting is
    // allowed.
    grid.SetAllowAddNew(enabled && !m_hasMarkers);
    grid.SetAllowDelete(!m_hasMarkers);
    EnableGrid(grid, enabled);
    SetUpColumns();
    TextRows rows;
    for (const FilterRow& row : report.filters)
        rows += ToTextRow(row);
    m_list->SetRows(rows);
    // The cursor starts in the column the user fills in first, which is the value when the markers
    // have settled the rest.
    grid.SetCol(m_list->Column(m_hasMarkers ? u"Value"_s : u"Field"_s).ColIndex());

    cmdFiltersAdd->setVisible(!m_hasMarkers);
    cmdFiltersDelete->setVisible(!m_hasMarkers);
    lblFilters->setEnabled(enabled);
    SetBold(lblFilters, m_hasMarkers);
    // Starting from a fresh palette drops the red that an earlier report with markers may have
    // left on the label.
    QPalette colours;
    if (m_hasMarkers)
        colours.setColor(QPalette::WindowText,
                         LegibleOn(colours.color(QPalette::Window), QColor(148, 0, 0)));
    lblFilters->setPalette(colours);
    SetTip(lblFilters, m_hasMarkers ? u"Фильтры для SQL"_s
                                    : u"Заданные фильтры будут применены к источнику данных отчета "
                                      u"(таблица или SQL запрос) при выводе данных, в результате "
                                      u"общее количество записей будет уменьшено"_s);
}

bool ReportFiltersPane::Commit() {
    return m_list->Commit();
}

// Reverses ToTextRow by way of the stored form: the cells 7, 1, И, empty, Сумма, >, 100 and empty
// are joined to "7|1|И||Сумма|>|100|", which FromText parses.
std::vector<FilterRow> ReportFiltersPane::Rows() const {
    std::vector<FilterRow> rows;
    for (const TextRow& row : m_list->Rows())
        rows.push_back(FilterRow::FromText(row.join(u'|')));
    return rows;
}

/// A marker takes only the value of its row: the SQL text has the rest.
void ReportFiltersPane::SetUpColumns() {
    // "Conj" is not among these, since its visibility also depends on the number of rows and is
    // set in UpdateColumns.
    for (const QString& field : {u"TurnOn"_s, u"LeftBracket"_s, u"Op"_s, u"RightBracket"_s})
        m_list->Column(field).SetVisible(!m_hasMarkers);
    // Items of the previous source are dropped here; FillList brings new ones when a cell opens.
    // "Value" is never completed while typing.
    for (const QString& field : {u"Field"_s, u"Op"_s, u"Value"_s}) {
        GridColumn& column = m_list->Column(field);
        column.Items().Clear();
        column.Items().SetPresentation(m_hasMarkers ? ValueItems::Plain : ValueItems::Combo);
        column.SetCompleteWhileTyping(!m_hasMarkers && field != u"Value");
    }
}

void ReportFiltersPane::UpdateColumns() {
    const GridControl& grid = m_list->Grid();
    const bool isAdding = grid.GetAddState() != GridControl::NotAdding;
    // A row being added is counted on top of the stored ones. One stored row and a new one give 1
    // + 1 = 2, so the link column appears; a single row has nothing to be linked with.
    const qint64 rowCount = grid.DataSource()->RecordCount() + isAdding;
    m_list->Column(u"Conj"_s).SetVisible(!m_hasMarkers && rowCount > 1);
}

QStringList ReportFiltersPane::Captions() const {
    QStringList captions;
    for (const ReportField& field : m_source.fields) {
        if (!field.hidden)
            captions += field.caption;
    }
    return captions;
}

// Returns null when the cell's text names no field of the source, so each caller has to test the
// result.
const ReportField* ReportFiltersPane::CurrentField() const {
    return m_source.Find(m_list->Column(u"Field"_s).Text());
}

QStringList ReportFiltersPane::CurrentOperators() const {
    return FilterOperator::WordsFor(CurrentField() ? CurrentField()->type : 0);
}

void ReportFiltersPane::FillList(GridColumn& column) {
    if (m_hasMarkers)
        return;
    if (column.DataField() == u"Field")
        return OfferItems(column, Captions());
    if (column.DataField() == u"Op")
        return OfferItems(column, CurrentOperators());

    // The value list is kept as long as the field stays the same: going from one row to another
    // with the same field reads nothing, while a row with a different field replaces the list.
    const QString field = CurrentField() ? CurrentField()->name : QString();
    if (column.DataField() != u"Value" || field == m_listedField)
        return;
    // The name is noted before the read, so a read that throws is not repeated at each opening of
    // the cell.
    m_listedField = field;
    column.Items().Clear();
    Step([&] { OfferItems(column, FilterValues(m_sourceName, field)); });
}

void ReportFiltersPane::CompletePhrase(GridColumn& column, const QString& typed) {
    if (column.DataField() == u"Value" && !m_hasMarkers)
        CompleteDatePhrases(column, typed, CurrentField() ? CurrentField()->type : 0);
}

void ReportFiltersPane::CompleteRow(const GridColumn& changed) {
    // Emptying a cell must not fill in the others, or the user could not clear a row cell by cell.
    if (m_hasMarkers || changed.Text().isEmpty())
        return;
    // The field comes first because the operator below is chosen by it. "ID" is the fallback for a
    // source without visible fields.
    SetTextIfEmpty(m_list->Column(u"Field"_s), Captions().value(0, u"ID"_s));
    GridColumn& op = m_list->Column(u"Op"_s);
    // After a change of field, ">" stays if the new field offers it too. An "=" always gives way
    // to the new field's usual operator, as does one that the field doesn't offer.
    const bool isOfOther = changed.DataField() == u"Field" &&
                           (op.Text() == u"=" || !CurrentOperators().contains(op.Text()));
    if (op.Text().isEmpty() || isOfOther)
        op.SetText(CurrentField() ? CurrentField()->usualOp : u"="_s);
}
