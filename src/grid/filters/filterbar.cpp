/*
 * Shows the filters of an open table as rows of a small grid, or SQL text in its place, and turns
 * them into the condition the table is read with. The recordset behind the grid is the one source
 * of truth: conditions are read from it as `FilterRow`s, changed as a list and put back as a new
 * recordset. Texts of the conditions are kept to tell what was stored, applied and last announced,
 * and decide when to save, mark or signal a change. `Open` must come first, and `MarkApplied`
 * after each reading of the table. The bar doesn't read the table itself but asks for that by
 * signals.
 */
#include "grid/filters/filterbar.h"

#include "db/formulas/filters.h"
#include "db/host.h"
#include "db/queries/viewquery.h"
#include "db/rows/delimitedrows.h"
#include "db/tables/fields.h"
#include "grid/cells/listgrid.h"
#include "grid/columns/gridrecordview.h"
#include "grid/columns/layoutstore.h"
#include "grid/dialogs/listfile.h"
#include "grid/filters/filterediting.h"
#include "grid/filters/quicksearch.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/date.h"
#include "util/values/number.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// Builds a recordset that exists in memory only. The fields have to be appended before `Open`, and
// each row is finished by `Update`. Empty texts are not written, so those fields stay unset, as
// does an ID that does not read as a number.
std::shared_ptr<Recordset> ToRecordset(const std::vector<FilterRow>& conditions) {
    static const QStringList fields =
        u"ID TurnOn Conj LeftBracket Field Op Value RightBracket"_s.split(u' ');
    auto rows = std::make_shared<Recordset>();
    for (const QString& field : fields)
        rows->AppendField(field, GetFieldTypeByName(field));
    rows->Open();
    for (const FilterRow& condition : conditions) {
        rows->AddNew();
        rows->Fields(u"TurnOn"_s).SetValue(condition.turnOn);
        const auto set = [&](const QString& field, const QString& text) {
            if (!text.isEmpty())
                rows->Fields(field).SetValue(text);
        };
        set(u"Conj"_s, condition.conjunction);
        set(u"LeftBracket"_s, condition.leftBracket);
        set(u"Field"_s, condition.field);
        set(u"Op"_s, condition.op);
        set(u"Value"_s, condition.value);
        set(u"RightBracket"_s, condition.rightBracket);
        if (const auto id = Values::ReadNumber(condition.id))
            rows->Fields(u"ID"_s).SetValue(*id);
        rows->Update();
    }
    // There is no first row to go to in an empty recordset.
    if (!conditions.empty())
        rows->MoveFirst();
    return rows;
}

/// Buttons below each other, as many as there is room for: the user may make the bar low.
class ButtonColumn : public QWidget {
public:
    // Asks for no height, so that the buttons never keep the user from making the bar lower.
    QSize sizeHint() const override {
        int width = 0;
        for (const QPushButton* button : findChildren<QPushButton*>())
            width = std::max(width, button->sizeHint().width());
        return {left + width, 0};
    }

protected:
    void resizeEvent(QResizeEvent*) override {
        int top = 0;
        for (QPushButton* button : findChildren<QPushButton*>()) {
            const int bottom = top + button->sizeHint().height();
            // A button that does not fit is put at the lower edge, where the pane clips it. With
            // buttons 24 high and a pane of 60, the first two take 0 to 24 and 27 to 51; the third
            // would end at 78 and so goes to 60. `top` grows all the same, so no later button
            // slips into the gap.
            const bool fits = bottom <= height();
            button->setGeometry(left, fits ? top : height(), width() - left, bottom - top);
            top = bottom + gap;
        }
    }

private:
    static constexpr int left = 6;
    static constexpr int gap = 3;
};

}  // namespace

struct FilterBar::Private {
    // Both are kept as references and must outlive the bar.
    Private(const OpenTable& openTable, GridControl& filteredRows)
        : table(openTable), rows(filteredRows) {}

    std::vector<FilterRow> Conditions() const {
        return GetFilterRows(grdFilters->DataSource().get());
    }
    void SetConditions(const std::vector<FilterRow>& conditions);
    QString SwitchedOn() const;
    QString TextToStore() const;
    QString StoredKey() const { return table.chooseMode ? u"ChooseMode.Filters"_s : u"Filters"_s; }
    void ShowCaptions();

    const OpenTable& table;
    GridControl& rows;

    QLabel* lblFilters = Named<QLabel>("lblFilters");
    QLabel* lblFiltersCount = Named<QLabel>("lblFiltersCount");
    GridControl* grdFilters = Named<GridControl>("grdFilters");
    MemoBox* txtSql = Named<MemoBox>("txtSql");
    QWidget* buttons = nullptr;
    // This and `view` use `grdFilters` in their initializers, so they must stay declared below it.
    FilterEditing editing{*grdFilters, table, rows};
    GridRecordView view{table.identity, *grdFilters};

    bool sqlVisible = false;
    // Set by `ShowGiven` and reset only by `Open`. While it is true, `Save` stores nothing.
    bool areGiven = false;
    /// Of the file that the conditions came from, until they are changed.
    QString fileName;
    /// The conditions as they were when they were read or stored.
    QString stored;
    /// The searches that were empty when the table was opened.
    std::vector<FilterRow> searches;
    /// The switched-on ones with which the table was read, and those that were told last.
    QString applied;
    // Kept apart from `applied`, so that one change is not announced twice before the table is
    // read again.
    QString told;
    /// The conditions whose contradictions the user was asked about.
    QString asked;
};

FilterBar::FilterBar(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent), d(std::make_unique<Private>(table, rows)) {
    d->lblFiltersCount->setContentsMargins(0, 0, 3, 0);
    d->txtSql->setLineWrapMode(QPlainTextEdit::WidgetWidth);
    d->txtSql->hide();
    // Qt has separate codes for the main Enter key and the one on the keypad. The shortcut works
    // only while the SQL box itself has the focus.
    for (const Qt::Key enter : {Qt::Key_Return, Qt::Key_Enter}) {
        auto* run =
            new QShortcut(Qt::CTRL | enter, d->txtSql, nullptr, nullptr, Qt::WidgetShortcut);
        connect(run, &QShortcut::activated, this, [this] { Q_EMIT CommandWanted(u"Refresh"_s); });
    }

    d->buttons = MakeButtons();
    d->buttons->hide();

    auto* all = new QGridLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(d->lblFilters, 0, 0);
    all->addWidget(d->lblFiltersCount, 0, 1, Qt::AlignRight);
    // The grid and the SQL box share one cell; `SetSqlVisible` shows one and hides the other.
    all->addWidget(d->grdFilters, 1, 0, 1, 2);
    all->addWidget(d->txtSql, 1, 0, 1, 2);
    all->addWidget(d->buttons, 1, 2);
    all->setRowStretch(1, 1);
    all->setColumnStretch(0, 1);

    connect(&d->editing, &FilterEditing::DeleteWanted, this,
            [this] { Q_EMIT CommandWanted(u"FilterDelete"_s); });
    // Covers what the user types into the grid. Methods that replace the conditions by code call
    // `TellChange` themselves where it is wanted.
    connect(&d->editing, &FilterEditing::Changed, this, &FilterBar::TellChange);
    d->ShowCaptions();
}

/// Each does what the button of the toolbar with the same key does.
QWidget* FilterBar::MakeButtons() {
    struct Button {
        const char* name;
        QString caption;
        QString tip;
        QString command;
    };
    const Button buttons[] = {
        {"cmdRefresh", u"Обновить"_s, u"Применить фильтры (F5)"_s, u"Refresh"_s},
        {"cmdFilterAdd", u"Добавить фильтр"_s, {}, u"FilterAdd"_s},
        {"cmdFilterDelete", u"Удалить фильтр"_s, {}, u"FilterDelete"_s},
        {"cmdFiltersDelete", u"Удалить все..."_s, {}, u"FiltersDelete"_s},
    };
    // Made without a parent; the layout in the constructor adopts it.
    auto* pane = new ButtonColumn;
    for (const Button& each : buttons) {
        // The name matters: `SetSqlVisible` finds the refresh button by it.
        auto* button = Named<QPushButton>(each.name, each.caption, pane);
        button->setToolTip(each.tip);
        // In a dialog, Enter would otherwise press the button.
        button->setAutoDefault(false);
        // The command is copied into the lambda, since the array is gone when the button is
        // clicked.
        connect(button, &QPushButton::clicked, this,
                [this, command = each.command] { Q_EMIT CommandWanted(command); });
    }
    return pane;
}

FilterBar::~FilterBar() {
    // The grid is a child widget, destroyed by the base class after `d` and the `editing` in it.
    // Without this it could still call a handler that is gone.
    d->grdFilters->SetEvents(nullptr);
}

// Its conditions.

void FilterBar::Open() {
    d->grdFilters->SetFont(d->rows.font());
    // Gives the grid its recordset, which everything below reads. The key depends on `chooseMode`,
    // so a table opened for choosing has filters of its own.
    SetFullString(d->table.settings.UserValue(d->StoredKey()));
    d->areGiven = false;
    d->searches = d->Conditions();
    // Keeps only the searches without a value; `TextToStore` puts these back.
    std::erase_if(d->searches, std::not_fn(&FilterRow::IsEmptySearch));
    // Taken from the rows and not from the settings' text, so that a mere difference in notation
    // does not count as a change. `applied` is left alone until `MarkApplied`.
    d->stored = FullString();
    d->told = d->SwitchedOn();
    LoadGridColWidths(*d->grdFilters);
    LoadGridColOrder(*d->grdFilters);
    LoadGridColVisible(*d->grdFilters);
    LoadGridRowHeight(*d->grdFilters);
    // After the stored visibility is loaded, which could show the column again.
    d->grdFilters->FindColumn(u"ID"_s)->SetVisible(false);
    // A row that waits for its value is ready to be typed into.
    if (const GridColumn* value = d->grdFilters->FindColumn(u"Value"_s);
        Count() > 0 && value->Text().isEmpty())
        d->grdFilters->SetCol(value->ColIndex());
}

// Stores nothing. `Save` has to be called before, because it does nothing once the data source is
// gone.
void FilterBar::Close() {
    d->grdFilters->DiscardRow();
    d->grdFilters->SetDataSource(nullptr);
    d->grdFilters->ClearFields();
    d->txtSql->clear();
    SetSqlVisible(false);
    d->fileName = d->stored = d->applied = d->told = d->asked = QString();
    // `SetSqlVisible` has drawn the captions already, but before the texts were cleared.
    d->ShowCaptions();
}

bool FilterBar::IsOpen() const {
    return d->grdFilters->DataSource() != nullptr;
}

GridControl& FilterBar::Grid() const {
    return *d->grdFilters;
}

// Writes the row being typed and returns false if that fails. Needed before conditions are read in
// order to be replaced, since `SetConditions` discards that row.
bool FilterBar::Commit() {
    return d->grdFilters->Update();
}

bool FilterBar::HasPendingEdit() const {
    // The cursor may well stand on the empty line.
    return d->grdFilters->EditActive() || d->grdFilters->RowIsChanged();
}

// Tells nobody of the change: callers that want the `Changed` signal call `TellChange` afterwards.
void FilterBar::Private::SetConditions(const std::vector<FilterRow>& conditions) {
    // All rows are replaced, the one being typed too.
    grdFilters->DiscardRow();
    editing.Show(ToRecordset(conditions));
    ShowCaptions();
}

QString FilterBar::Private::SwitchedOn() const {
    std::vector<FilterRow> conditions = Conditions();
    std::erase_if(conditions, [](const FilterRow& condition) { return !condition.turnOn; });
    return FilterRowsToText(conditions);
}

/// What is typed into an empty search is not stored. Else the table would open next morning with
/// the patient of last evening only.
QString FilterBar::Private::TextToStore() const {
    std::vector<FilterRow> conditions = Conditions();
    for (FilterRow& condition : conditions) {
        // Field and operator identify a search. The whole row is put back, so its switch, brackets
        // and conjunction also return to what they were at opening. A search that was opened with
        // a value is not in `searches`, and a new value for it is stored.
        const auto search = std::ranges::find_if(searches, [&](const FilterRow& each) {
            return each.field == condition.field && each.op == condition.op;
        });
        if (search != searches.end() && !condition.value.isEmpty())
            condition = *search;
    }
    return FilterRowsToText(conditions);
}

QString FilterBar::FullString() const {
    return FilterRowsToText(d->Conditions());
}

void FilterBar::SetFullString(const QString& text) {
    d->SetConditions(FilterRowsFromText(text));
}

int FilterBar::Count() const {
    return int(d->Conditions().size());
}

int FilterBar::ActiveCount() const {
    return int(std::ranges::count_if(d->Conditions(), &FilterRow::turnOn));
}

// Asks at most once in a row about the same conditions: reading the table again gives the same
// text, and null is passed instead of the view. The text includes switched-off conditions, so
// changing one of those allows the question again.
QString FilterBar::Condition() {
    const QString conditions = FullString();
    const bool asks = std::exchange(d->asked, conditions) != conditions;
    return UserFiltersWhere(d->grdFilters->DataSource().get(), d->table.identity.name,
                            asks ? &d->view : nullptr);
}

QString FilterBar::Problem() const {
    return UserFiltersProblem(d->grdFilters->DataSource().get(), d->table.identity.name);
}

// Call this after `Open`, which would replace the conditions with the user's own. Later edits of
// given conditions are not stored either, so the user's own stay as they were.
void FilterBar::ShowGiven(const QString& text) {
    d->areGiven = true;
    SetFullString(text);
}

// Returns true also when there is nothing to store; false means only that writing failed. `stored`
// is then left as it was, so the next call tries again.
bool FilterBar::Save() const {
    const QString text = d->TextToStore();
    if (!IsOpen() || d->areGiven || text == d->stored || Host::Installed().IsStarting())
        return true;
    if (!d->table.settings.SaveUserValue(d->StoredKey(), text))
        return false;
    d->stored = text;
    return true;
}

// Whether the table was read with them.

void FilterBar::MarkApplied() {
    // `told` follows, so that the next change is measured against what the table now shows.
    d->applied = d->told = d->SwitchedOn();
    d->ShowCaptions();
}

bool FilterBar::AreApplied() const {
    return d->SwitchedOn() == d->applied;
}

// Signals only when the switched-on conditions differ from both the last told and the applied
// ones. If A is applied, a change to B signals, going back to A does not, and B after that signals
// again. Editing a switched-off condition only updates the captions.
void FilterBar::TellChange() {
    d->fileName.clear();
    d->ShowCaptions();
    const QString now = d->SwitchedOn();
    if (std::exchange(d->told, now) != now && now != d->applied)
        Q_EMIT Changed();
}

void FilterBar::Private::ShowCaptions() {
    const std::vector<FilterRow> conditions = Conditions();
    const auto on = std::ranges::count_if(conditions, &FilterRow::turnOn);
    // Five conditions with three switched on give "всего 5 (включено 3)". The star is added while
    // the table was read with other conditions than those now switched on.
    QString count = u"всего %1"_s.arg(conditions.size());
    if (!conditions.empty())
        count += u" (включено %1)"_s.arg(on);
    if (SwitchedOn() != applied)
        count += u" *"_s;
    lblFiltersCount->setText(count);
    lblFiltersCount->setVisible(!sqlVisible);
    lblFilters->setText(sqlVisible           ? u"SQL:"_s
                        : fileName.isEmpty() ? u"Фильтры:"_s
                                             : u"Фильтры: "_s + QuoteValue(fileName, u'"'));
}

// Its looks.

bool FilterBar::ButtonsVisible() const {
    // `isVisible` would also be false whenever the bar or its window is hidden; this tells only
    // what was set for the buttons.
    return !d->buttons->isHidden();
}

void FilterBar::SetButtonsVisible(bool visible) {
    d->buttons->setVisible(visible);
}

bool FilterBar::SqlVisible() const {
    return d->sqlVisible;
}

void FilterBar::SetSqlVisible(bool visible) {
    d->sqlVisible = visible;
    d->grdFilters->setVisible(!visible);
    d->txtSql->setVisible(visible);
    if (visible)
        d->txtSql->setFocus();
    // The other buttons add or delete conditions, which cannot be seen while the SQL is shown.
    for (auto* button : d->buttons->findChildren<QPushButton*>())
        button->setVisible(!visible || button->objectName() == u"cmdRefresh");
    d->ShowCaptions();
}

QString FilterBar::Sql() const {
    return d->txtSql->Text();
}

void FilterBar::SetSql(const QString& sql) {
    d->txtSql->SetText(sql);
}

// Commands.

void FilterBar::AddFilter() {
    if (IsOpen())
        AddGridRow(*d->grdFilters);
}

void FilterBar::DeleteFilters() {
    GridControl& grid = *d->grdFilters;
    const QList<QVariant> marked = grid.SelBookmarks();
    // With nothing marked, the cursor has to be on a real row.
    if (marked.isEmpty() && grid.GetAddState() == GridControl::OnEmptyLine)
        return Messages::Installed().ShowNotice(u"Выберите фильтр, который нужно удалить"_s, 3);
    // Only several marked rows need a confirmation.
    if (marked.size() > 1 &&
        !Messages::Installed().AskYesNo(
            u"Удалить выделенные фильтры (всего %1)?"_s.arg(marked.size()), u"Подтверждение"_s))
        return;
    DeleteGridRecords(grid);
    Save();
}

// Returns false both when there is nothing to delete and when the user declines. The empty list is
// saved before `TellChange`, so whoever handles `Changed` comes after the saving.
bool FilterBar::DeleteAllFilters() {
    if (Count() == 0 || !Messages::Installed().AskYesNo(
                            u"Удалить все фильтры (всего %1)?"_s.arg(Count()), u"Подтверждение"_s))
        return false;
    SetFullString({});
    Save();
    TellChange();
    return true;
}

void FilterBar::SwitchAll(bool on) {
    // Otherwise the row being typed would be lost when the rows are replaced.
    if (!Commit())
        return;
    std::vector<FilterRow> conditions = d->Conditions();
    for (FilterRow& condition : conditions)
        condition.turnOn = on;
    d->SetConditions(conditions);
    TellChange();
}

bool FilterBar::SaveToFile() const {
    ListFile::Section filters{u"Filters"_s};
    // Switched-off conditions are written too, one line each.
    for (const FilterRow& condition : d->Conditions())
        filters.rows += condition.ToText();
    if (!SaveListFile({{filters}}, u"Filters.ini"_s))
        return false;
    Messages::Installed().ShowNotice(u"Фильтры сохранены"_s, 2);
    return true;
}

bool FilterBar::LoadFromFile() {
    const std::optional<NamedListFile> file = LoadListFile();
    if (!file)
        return false;
    const QStringList conditions = file->lists.Rows(u"Filters"_s);
    // The present conditions stay when the file has none.
    if (conditions.isEmpty()) {
        Messages::Installed().ShowMessage(
            u"В файле %1 фильтров нет."_s.arg(QuoteValue(file->name, u'"')),
            Messages::Icon::Warning);
        return false;
    }
    // The lines are joined into the one text that `FilterRowsFromText` splits again.
    SetFullString(conditions.join(u'~'));
    // Set after the conditions and without calling `TellChange`, which would clear the name. The
    // captions must be drawn again because `SetFullString` drew them before the name was known.
    d->fileName = file->name;
    d->ShowCaptions();
    Q_EMIT CommandWanted(u"Refresh"_s);
    Messages::Installed().ShowNotice(u"Фильтры из файла %1 успешно загружены"_s.arg(file->name), 2);
    return true;
}

namespace {

int TypeOf(const GridColumn& column) {
    return GetFieldTypeInRecordset(column.Grid().DataSource().get(), column.DataField());
}

bool HasLetter(const QString& text) {
    return std::ranges::any_of(text, [](QChar character) { return character.isLetter(); });
}

/// Letters typed over a column of numbers, such as the one where a doctor's room was just entered,
/// search the first text.
const GridColumn& SearchedColumn(const GridColumn& current, const QString& typed) {
    // In a column of numbers "12" stays there, while "12a" goes to the first visible text column.
    // If there is none, the current column is searched after all.
    if (IsNumericFieldType(TypeOf(current)) && HasLetter(typed)) {
        for (const GridColumn* column : current.Grid().ColumnsInOrder()) {
            if (column->Visible() && IsTextFieldType(TypeOf(*column)))
                return *column;
        }
    }
    return current;
}

/// Returns all digits of the number. One more behind "1,125" tells it from thousands.
QString ExactNumber(const QVariant& value) {
    // Only one to three digits without a leading zero can be mistaken for thousands: "1,125"
    // becomes "1,1250", but "0,125", "12,5" and "1234,125" stay as they are.
    static const QRegularExpression thousandths(u"^-?[1-9]\\d{0,2},\\d{3}$"_s);
    const QString text = ToSqlLiteral(value, Ado::Double).replace(u'.', u',');
    return text.contains(thousandths) ? text + u'0' : text;
}

/// Returns the value of the current cell as a filter reads it. The shown text would not do: it may
/// be rounded, carry a currency sign, or stand for a key.
QString FilterValueOf(const GridColumn& column) {
    const QVariant value = column.Value();
    if (TypeOf(column) == Ado::Boolean)
        return value.toBool() ? u"Да"_s : u"Нет"_s;
    // Goes by the type of the value, not of the field; whole numbers are left to `CellText`.
    if (value.typeId() == QMetaType::Double)
        return ExactNumber(value);
    // A date that is shown without its time finds the whole day.
    const QString shown = column.Formatted(value);
    // A date format whose text does not read back as a date falls back to `CellText`.
    return IsDateFieldType(TypeOf(column)) && Values::ReadDate(shown) ? shown : CellText(value);
}

}  // namespace

// Replaces all conditions by the one search; an empty text just removes them. Does nothing when
// the bar is closed or the rows have no such column.
void FilterBar::SearchFor(const QString& text, const QString& dataField) {
    const GridColumn* current = d->rows.FindColumn(dataField);
    if (!IsOpen() || !current)
        return;
    const GridColumn& column = SearchedColumn(*current, text);
    const SearchedField field{column.DataField(), column.Caption(), TypeOf(column),
                              GetFilterField(d->table.identity.name, column.DataField()).mask};
    // Moves the cursor along when the search went to another column than the one typed in.
    d->rows.SetCol(column.ColIndex());
    d->SetConditions(text.isEmpty() ? std::vector<FilterRow>()
                                    : std::vector{QuickSearchRow(field, text)});
    TellChange();
}

void FilterBar::FilterByCellValue() {
    // `Commit` stands last, so the typed row is written only when there is a cell to filter by.
    if (!IsOpen() || d->rows.Col() < 0 || !Commit())
        return;
    const GridColumn& column = d->rows.Columns(d->rows.Col());
    std::vector<FilterRow> conditions = d->Conditions();
    // Added to the present conditions, unlike in `SearchFor`, so repeated use narrows the rows
    // further.
    conditions.push_back(CellTextRow(column.Caption(), FilterValueOf(column)));
    d->SetConditions(conditions);
    d->ShowCaptions();
    // The bar may be too low to show all filters.
    d->grdFilters->DataSource()->MoveLast();
    // Applied even for who applies his filters himself.
    Q_EMIT CommandWanted(u"Refresh"_s);
}
