/*
 * Shows rows of texts in an editable grid and gives them back as rows of texts. `SetRows` copies
 * them into an in-memory `Recordset`, the grid edits that, and `Rows` reads it again; a row still
 * being typed gets there only once it is committed. The grid reports to the overridden event
 * methods, which check cells, fill new rows and pass the rest on as signals. `CurrentChanged`
 * keeps the buttons up to date, so code that moves the cursor or alters the rows has to cause it.
 * Row numbers count from 0 here, but from 1 in the `Recordset`.
 */
#include "grid/dialogs/listeditor.h"

#include "db/rows/rowoperations.h"
#include "grid/cells/listgrid.h"
#include "grid/cells/valuelists.h"
#include "grid/columns/columnlookup.h"
#include "grid/dialogs/listfile.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/text/replace.h"
#include "util/values/adotype.h"
#include "util/values/value.h"

#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct ButtonLook {
    const char* name;
    QStringView caption;
};
// In the order of `ListEditor::Button`.
constexpr ButtonLook buttonLooks[] = {{"cmdAdd", u"Добавить"},
                                      {"cmdDelete", u"Удалить"},
                                      {"cmdMoveUp", u"Наверх"},
                                      {"cmdMoveDown", u"Вниз"}};

QVariant ToCell(const ListColumn& column, const QString& text) {
    if (column.kind == ListColumn::Check)
        return TextToBoolean(text);
    return ReplaceLineBreaks(text, u"\r\n"_s);
}

QString FromCell(const ListColumn& column, const QVariant& value) {
    if (column.kind == ListColumn::Check)
        return value.toBool() ? u"1"_s : u"0"_s;
    return Values::ToText(value);
}

/// Returns why the text can't stand in the column, or an empty text when it can.
QString SeparatorProblem(const ListColumn& column, const QString& text) {
    static const QRegularExpression separators(u"[|~\r\n]"_s);
    const bool isFree = column.kind == ListColumn::FreeText;
    // "a|b" is fine in a `FreeText` column, the last one, but refused elsewhere, as it would be
    // read back as two fields. "a~b" is refused everywhere, since "~" separates the rows.
    if (isFree ? !text.contains(u'~') : !text.contains(separators))
        return {};
    const QString refused = isFree ? u"знак \"~\""_s : u"знаки \"|\" и \"~\" и переносы строк"_s;
    return u"В поле %1 нельзя использовать %2."_s.arg(QuoteValue(column.caption, u'"'), refused);
}

void Warn(const QString& text) {
    Messages::Installed().ShowMessage(text, Messages::Icon::Warning);
}

}  // namespace

ListEditor::ListEditor(const char* gridName, const QString& caption,
                       const QList<ListColumn>& columns, QWidget* parent)
    : QWidget(parent), m_columns(columns), m_grid(Named<GridControl>(gridName)) {
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_grid);
    m_grid->SetTable({.caption = caption});
    // The headings, two rows and a scroll bar.
    m_grid->setMinimumHeight(4 * m_grid->fontMetrics().height() + 30);
    setFocusProxy(m_grid);
    m_grid->SetAllowAddNew(true);
    m_grid->SetAllowUpdate(true);
    m_grid->SetAllowDelete(true);
    m_grid->SetAllowColMove(false);
    m_grid->SetExtendRightColumn(true);
    // The columns come from the fields of the data source, so even an empty list must be set
    // before `SetUpColumns` looks them up. Events are attached last, when the columns are ready.
    SetRows({});
    SetUpColumns();
    m_grid->SetEvents(this);
}

// The grid is a child and is destroyed by the destructor of `QWidget`, after this class's own part
// is gone. Detaching keeps a late event from calling into it.
ListEditor::~ListEditor() {
    m_grid->SetEvents(nullptr);
}

void ListEditor::SetUpColumns() {
    for (const ListColumn& wanted : m_columns) {
        GridColumn& column = Column(wanted.field);
        column.SetCaption(wanted.caption);
        column.SetWidth(wanted.width);
        column.SetVisible(wanted.visible);
        column.SetWrapText(wanted.kind == ListColumn::FreeText);
        column.SetDropDownList(wanted.onlyListed);
        // A check box offers no list. A column with `onlyListed` gets a drop-down even without
        // items, which can then be supplied when `CellOpening` is emitted.
        if (wanted.kind == ListColumn::Check) {
            column.Items().SetPresentation(ValueItems::CheckBox);
        } else if (!wanted.items.isEmpty() || wanted.onlyListed) {
            FillColumnValueItemsWithDisplay(column, wanted.items);
            column.Items().SetPresentation(ValueItems::Combo);
            column.Items().SetTranslate(true);
            column.SetCompleteWhileTyping(true);
        }
    }
}

// `field` must be one of the columns, as the result is used unchecked.
GridColumn& ListEditor::Column(const QString& field) const {
    return *FindFieldColumn(*m_grid, field);
}

// The rows.

RowShape ListEditor::Shape() const {
    // There must be at least one column. The flag marks a last field that may itself contain "|".
    return {int(m_columns.size()), m_columns.last().kind == ListColumn::FreeText};
}

void ListEditor::SetRows(const TextRows& rows) {
    auto list = std::make_shared<Recordset>();
    // The fields are added in the order of `m_columns`, because other methods use a column's
    // `ColIndex` as an index into it.
    for (const ListColumn& column : m_columns)
        list->AppendField(column.field,
                          column.kind == ListColumn::Check ? Ado::Boolean : Ado::LongVarWChar);
    list->Open();
    for (const TextRow& row : rows) {
        list->AddNew();
        // `value` gives an empty text past the end: with three columns, "a|b" gets an empty third
        // field, while a fourth field would be ignored.
        for (int i = 0; i < m_columns.size(); ++i)
            list->Fields(i).SetValue(ToCell(m_columns[i], row.value(i)));
        list->Update();
    }
    if (!rows.isEmpty())
        list->MoveFirst();
    m_grid->DiscardRow();
    m_grid->SetDataSource(std::move(list));
    Q_EMIT CurrentChanged();
}

bool ListEditor::Commit() {
    return m_grid->Update();
}

bool ListEditor::IsUntouched(const TextRow& row) const {
    // Ticks don't count: a row with only a check box set, or only defaults, is untouched and is
    // left out by `Rows`.
    return std::ranges::equal(row, m_columns, [](const QString& text, const ListColumn& column) {
        return column.kind == ListColumn::Check || text.isEmpty() || text == column.defaultValue;
    });
}

TextRows ListEditor::Rows() const {
    const Recordset& list = *m_grid->DataSource();
    TextRows rows;
    // Left-out rows shift the numbers: with "a", an empty row and "b", `CurrentRow` calls the last
    // one 2, but it is at 1 in the result.
    for (qint64 position = 1; position <= list.RecordCount(); ++position) {
        TextRow row;
        for (int i = 0; i < m_columns.size(); ++i)
            row += FromCell(m_columns[i], list.ValueAt(position, i));
        if (!IsUntouched(row))
            rows += row;
    }
    return rows;
}

int ListEditor::RowOf(const QVariant& bookmark) const {
    const Recordset& list = *m_grid->DataSource();
    for (int row = 0; row < list.RecordCount(); ++row) {
        if (list.BookmarkAt(row + 1) == bookmark)
            return row;
    }
    return -1;
}

int ListEditor::CurrentRow() const {
    return m_grid->GetAddState() == GridControl::NotAdding ? RowOf(m_grid->Bookmark()) : -1;
}

QList<int> ListEditor::ChosenRows() const {
    QList<int> rows;
    for (const QVariant& bookmark : m_grid->SelBookmarks())
        rows += RowOf(bookmark);
    if (rows.isEmpty())
        rows += CurrentRow();
    // -1 stands for a new row, which has no place in the list yet, so the result can be empty.
    rows.removeAll(-1);
    std::ranges::sort(rows);
    return rows;
}

void ListEditor::ReplaceRows(const TextRows& rows, int currentRow) {
    // Read before `SetRows` replaces the data. With row 7 current and shown at screen row 2, the
    // top row is 5.
    const int topRow = m_grid->Row() < 0 ? 0 : CurrentRow() - m_grid->Row();
    const int column = m_grid->Col();
    SetRows(rows);
    // Also guards `std::clamp` below, whose upper bound would be -1. With four rows left and
    // `currentRow` 4, it gives 3.
    if (rows.isEmpty())
        return;
    m_grid->Scroll(0, topRow);
    const int row = std::clamp(currentRow, 0, int(rows.size()) - 1);
    m_grid->SetBookmark(m_grid->DataSource()->BookmarkAt(row + 1));
    m_grid->SetCol(column);
}

// Looks.

void ListEditor::FetchCellStyle(GridColumn& column, const QVariant& bookmark, GridStyle& style) {
    if (const int row = RowOf(bookmark); row >= 0)
        Q_EMIT CellStyleWanted(column, row, style);
}

void ListEditor::FetchCellTips(GridColumn& column, int screenRow, QString& text, bool) {
    // A negative screen row is the heading; tips are given there only.
    if (const QString& tip = m_columns[column.ColIndex()].tip; screenRow < 0 && !tip.isEmpty())
        text = tip;
}

// Typing.

void ListEditor::SetCell(const QString& field, const QString& text) {
    GridColumn& column = Column(field);
    const QString problem = SeparatorProblem(m_columns[column.ColIndex()], text);
    if (problem.isEmpty())
        column.SetValue(text);
    else
        Warn(problem);
}

void ListEditor::NewRow(GridControl&) {
    for (const ListColumn& column : m_columns) {
        GridColumn& cell = Column(column.field);
        // The row begins with the first letter or choice in a cell, which stays as the user made
        // it.
        const bool isTyped = m_grid->EditActive() && m_grid->Col() == cell.ColIndex();
        if (!column.defaultValue.isEmpty() && !isTyped)
            cell.SetValue(ToCell(column, column.defaultValue));
    }
    Q_EMIT CurrentChanged();
}

void ListEditor::BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) {
    // The typed text is judged before it is written. Cancelling makes `Commit` fail as well.
    const QString problem = SeparatorProblem(m_columns[column.ColIndex()], column.Text());
    cancel = !problem.isEmpty();
    if (cancel)
        Warn(problem);
}

void ListEditor::MouseUp(GridControl&, Qt::MouseButton button, QPoint) {
    if (button == Qt::LeftButton && m_grid->EditActive() && m_columns[m_grid->Col()].selectsOnClick)
        m_grid->SetSelection(0, int(m_grid->EditText().size()));
}

void ListEditor::AfterUpdate(GridControl&) {
    Q_EMIT RowWritten();
    Q_EMIT CurrentChanged();
}

/// Who went through the cells with the Tab key sees the beginning of the rows again.
void ListEditor::LostFocus(GridControl&) {
    m_grid->SetLeftCol(m_grid->ColumnsInOrder().first()->ColIndex());
}

/// The grid has its new height only after this event.
void ListEditor::RowResize(GridControl&, bool&) {
    // Comes back later as `PostEvent`, which emits `RowHeightChanged` and ignores the number.
    m_grid->PostMsg(0);
}

// Buttons.

QPushButton* ListEditor::MakeButton(Button button) {
    const ButtonLook& look = buttonLooks[size_t(button)];
    auto* made = Named<QPushButton>(look.name, look.caption.toString());
    // A click leaves the keyboard in the list.
    made->setFocusPolicy(Qt::TabFocus);
    made->setEnabled(CanRun(button));
    connect(made, &QPushButton::clicked, this, [=, this] { Run(button); });
    connect(this, &ListEditor::CurrentChanged, made,
            [=, this] { made->setEnabled(CanRun(button)); });
    return made;
}

bool ListEditor::CanRun(Button button) const {
    const Recordset& list = *m_grid->DataSource();
    const GridControl::AddState state = m_grid->GetAddState();
    // Stays 0 on a new row, which has no position yet.
    const qint64 position = state == GridControl::NotAdding ? list.AbsolutePosition() : 0;
    switch (button) {
        case Button::Add:
            return m_grid->AllowAddNew();
        case Button::Delete:
            return m_grid->AllowDelete() && (position > 0 || state == GridControl::NewRowPending);
        case Button::MoveUp:
            // A pending new row has no record below it, so it can move up when the list holds a
            // record, but not down.
            return position > 1 || (state == GridControl::NewRowPending && list.RecordCount() > 0);
        case Button::MoveDown:
            return position > 0 && position < list.RecordCount();
    }
    return false;
}

void ListEditor::Run(Button button) {
    SetFocusSafe(m_grid);
    // The two moves need a committed row and don't happen when `Commit` refuses it. Deleting does
    // not commit here, so it can be used on a row still being typed.
    if (button == Button::Add)
        AddGridRow(*m_grid);
    else if (button == Button::Delete)
        DeleteGridRecords(*m_grid);
    else if (Commit())
        (button == Button::MoveUp ? MoveRecordUp : MoveRecordDown)(m_grid->DataSource().get(), {});
    Q_EMIT CurrentChanged();
}

// Files.

bool ListEditor::SaveGridToFile(const QString& fileName, const QString& section) {
    if (!Commit())
        return false;
    ListFile::Section list{section};
    for (const TextRow& row : Rows())
        list.rows += row.join(u'|');
    return SaveListFile({{list}}, fileName);
}

bool ListEditor::LoadGridFromFile() {
    const std::optional<NamedListFile> file = LoadListFile();
    if (!file)
        return false;
    // "grdTotals" looks for the rows of "Totals".
    const QStringList lines = file->lists.Rows(m_grid->objectName().mid(3));
    const auto isRow = [&](const QString& line) {
        // A line must split into fields, unless there is just one column, and must not hold "~",
        // which would make two rows of it when the lines are joined below.
        return (m_columns.size() == 1 || line.contains(u'|')) && !line.contains(u'~') &&
               !line.contains(QChar::Null);
    };
    // One unsuitable line rejects the whole file, and the list on screen stays untouched.
    if (lines.isEmpty() || !std::ranges::all_of(lines, isRow)) {
        Warn(u"В файле %1 нет подходящего списка."_s.arg(QuoteValue(file->name, u'"')));
        return false;
    }
    SetText(lines.join(u'~'));
    return true;
}
