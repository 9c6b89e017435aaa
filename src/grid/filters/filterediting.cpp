/*
 * Turns the events of the filter grid into edits of its recordset and into a posted notice that
 * the filters have changed. Opening a value cell reads its field into `m_sought`, and the checks
 * made while the user types and when he leaves the cell use that copy. A changed cell fills the
 * empty cells of its row, saves the row once it is whole and moves the cursor on. Saves and
 * deletions post a message to the grid, and `PostEvent` emits `Changed` when it arrives. `Show`
 * must have bound a recordset first, since the handlers find their columns by field name.
 */
#include "grid/filters/filterediting.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "db/tables/fields.h"
#include "grid/cells/celltips.h"
#include "grid/cells/listgrid.h"
#include "grid/columns/layoutstore.h"
#include "grid/opentable.h"
#include "sql/fieldtypes.h"
#include "sql/filters/filteroperator.h"
#include "ui/controls/problemtip.h"
#include "ui/controls/value.h"
#include "ui/forms/columndefaults.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/drawnicon.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Posted, since the grid is in the middle of something when it tells.
enum Message : int { columnMoved = 111, focusLeft = 333, rowsChanged = 334 };

QIcon Hatch(const QColor& color) {
    return DrawnIcon(
        [color](QPainter& painter, const QRect& place) {
            painter.fillRect(place, QBrush(color, Qt::BDiagPattern));
        },
        IconShape::FillsItsPlace);
}

}  // namespace

FilterEditing::FilterEditing(GridControl& conditions, const OpenTable& table,
                             const GridControl& rows)
    : m_conditions(conditions), m_table(table), m_rows(rows) {
    conditions.SetEvents(this);
    conditions.SetAllowAddNew(true);
    conditions.SetAllowUpdate(true);
    conditions.SetAllowDelete(true);
    conditions.SetExtendRightColumn(true);
    // Only the table below has a current record.
    conditions.SetMarqueeStyle(GridControl::FloatingEditor);
}

FilteredTable FilterEditing::Table() const {
    return {m_table.identity.name, &m_rows};
}

// The grid must already have a column for `field`, because the result of the search is
// dereferenced without a test.
GridColumn& FilterEditing::Column(const QString& field) const {
    return *m_conditions.FindColumn(field);
}

// The "Field" cell holds a caption, so it is translated to the field's name before the type is
// looked up.
int FilterEditing::FieldType() const {
    return GetFieldType(m_table.identity.name, Table().FieldOf(Column(u"Field"_s).Text())).type;
}

// Columns.

void FilterEditing::Show(std::shared_ptr<Recordset> conditions) {
    // The clone belongs to the filters shown before. Without the reset, `Drawn` would go on
    // styling the new rows from the old recordset.
    m_drawn.reset();
    // Asked before binding, which gives the grid its columns. Later calls skip the set-up and so
    // keep the widths and the order that the user has chosen.
    const bool isFirst = !m_conditions.HasDataColumns();
    const HoldEvents hold(m_conditions);
    m_conditions.SetDataSource(std::move(conditions));
    if (isFirst)
        SetUpColumns();
}

void FilterEditing::SetUpColumns() {
    struct Look {
        QString field;
        QString caption;
        int width;
        bool shown = false;
        QStringList items = {};
    };
    const std::vector<Look> looks = {
        {u"ID"_s, u"ID"_s, 430},
        {u"TurnOn"_s, u"Включен"_s, 960, true},
        {u"Conj"_s, u"Связь логическая"_s, 1950, false, {u"И"_s, u"ИЛИ"_s, u"И НЕ"_s}},
        {u"LeftBracket"_s, u"Скобка открывающая"_s, 2300, false, {{}, u"("_s}},
        {u"Field"_s, u"Поле"_s, 3000, true},
        {u"Op"_s, u"Условие"_s, 1950, true},
        {u"Value"_s, u"Значение"_s, 2400, true},
        {u"RightBracket"_s, u"Скобка закрывающая"_s, 2300, false, {{}, u")"_s}},
    };
    for (const Look& look : looks) {
        GridColumn& column = Column(look.field);
        column.SetCaption(look.caption);
        column.SetWidth(look.width);
        column.SetVisible(look.shown);
        column.Items().SetPresentation(ValueItems::Combo);
        for (const QString& item : look.items)
            column.Items().Add(item);
        // "Value" is left out of both settings because they depend on the condition:
        // `CompleteDatePhrases` and `SetUpValueCell` decide them for the field and operator of the
        // row.
        column.SetCompleteWhileTyping(look.field != u"Value");
        column.SetOpenWhileTyping(look.field != u"Value");
        column.SetDropDownList(look.field == u"Conj" || look.field == u"Field" ||
                               look.field == u"Op");
    }
    Column(u"TurnOn"_s).Items().SetPresentation(ValueItems::CheckBox);
    // Has `FetchCellStyle` asked about this column. That method doesn't look at which column it
    // gets, so turning this on for another one would hatch its first cell too.
    Column(u"Conj"_s).SetFetchStyle(true);
    m_conditions.SetCol(Column(u"Field"_s).ColIndex());
}

/// Whole values are completed from the list; a part of one must stay as it was typed.
void FilterEditing::SetUpValueCell() {
    const FilteredTable table = Table();
    const QString field = table.FieldOf(Column(u"Field"_s).Text());
    const QString op = Column(u"Op"_s).Text();
    const int type = FieldType();
    GridColumn& value = Column(u"Value"_s);
    // When the setting or the field can't be read, the cell becomes a plain one without a list.
    const bool hasList = Quietly(false, [&] {
        return IsOnForUser(u"FilterLookups"_s) && HasFilterValues(table.name, field);
    });
    value.Items().SetPresentation(hasList ? ValueItems::Combo : ValueItems::Plain);
    // With "=" on a text field the list opens as the user types. With "Содержит", a typed "Ива" is
    // meant as a part, so the list stays shut until he opens it.
    value.SetOpenWhileTyping(hasList && IsTextFieldType(type) && !IsMemoFieldType(type) &&
                             (op == u"=" || op == u"<>"));
    value.Refresh();
}

// Typing.

void FilterEditing::NewRow(GridControl&) {
    Column(u"TurnOn"_s).SetValue(true);
    // The user may have begun the row by typing in this very cell. Setting the default would then
    // overwrite what he types.
    if (GridColumn& link = Column(u"Conj"_s); !IsOpen(link))
        link.SetValue(u"И"_s);
}

bool FilterEditing::IsOpen(const GridColumn& column) const {
    return m_conditions.EditActive() && m_conditions.Col() == column.ColIndex();
}

void FilterEditing::BeforeColEdit(GridColumn& column, QChar key, bool&) {
    const ReadBatch batch(CDb::Instance().Con());
    const QString field = column.DataField();
    if (field == u"Field")
        FillFilterFields(m_conditions, Table());
    else if (field == u"Op")
        FillFilterOperators(m_conditions, Table());
    // Each opening of a cell allows one reading of the value list, which `ListWanted` then marks
    // as done.
    m_valuesRead = false;
    if (field != u"Value")
        return;
    m_sought = Quietly(FilterField(), [&] {
        return GetFilterField(m_table.identity.name, Table().FieldOf(Column(u"Field"_s).Text()));
    });
    CompleteDatePhrases(column, key, m_sought.type);
}

// The choice is made again at each change, because the first character may have been replaced: in
// a date field "С" turns completion on for "Сегодня", and "0" turns it off for "01.02".
void FilterEditing::Change(GridColumn& column) {
    if (column.DataField() == u"Value")
        CompleteDatePhrases(column, column.Text().left(1), m_sought.type);
}

/// Values are read only when their list is opened or completes what is typed, which takes long in a
/// large table. A whole value is right as it was typed.
void FilterEditing::ListWanted(GridColumn& column, const QString&, bool beginning) {
    // The flag is exchanged last, so a request for another column, or one without `beginning`,
    // doesn't use up the single reading.
    if (column.DataField() == u"Value" && beginning && !std::exchange(m_valuesRead, true))
        FillFilterValueList(m_conditions, Table());
}

/// A value that the field can't be compared with stays open, with the reason below it.
void FilterEditing::BeforeColUpdate(GridColumn& column, const QVariant&, bool& cancel) {
    if (column.DataField() != u"Value")
        return;
    cancel = !ReadFilter(m_sought, Column(u"Op"_s).Text(), column.Text(), GetFilterOptions(true))
                  .IsReadable();
    // The editor of the open cell is the line edit that is visible among the grid's children, and
    // the tip is placed at it.
    for (QLineEdit* box : m_conditions.findChildren<QLineEdit*>()) {
        if (cancel && box->isVisible())
            ProblemTip::Show(*box, UnfitValueText(column.Text(), Column(u"Field"_s).Text()));
    }
}

void FilterEditing::AfterColUpdate(GridColumn& column) {
    const ReadBatch batch(CDb::Instance().Con());
    if (column.DataField() == u"Field")
        FitToField();
    FillEmptyCells();
    // A new condition without its value would only have the table read for nothing.
    const bool isWhole =
        m_conditions.GetAddState() != GridControl::NewRowPending || column.DataField() == u"Value";
    // In a new row, choosing a field moves on without saving, while finishing the value saves
    // first. When `Update` fails, the cursor stays where it is. A click on the check box saves an
    // existing row but doesn't move the cursor.
    if ((!isWhole || m_conditions.Update()) && column.DataField() != u"TurnOn")
        GoOnFrom(column);
}

/// A cell that was left as it was is not told to `AfterColUpdate`.
void FilterEditing::AfterColEdit(GridColumn& column) {
    // The flag is cleared in any case, so one Enter moves the cursor once at most. If
    // `AfterColUpdate` has already moved it, the columns differ and nothing more happens.
    if (std::exchange(m_entered, false) && m_conditions.Col() == column.ColIndex())
        GoOnFrom(column);
}

void FilterEditing::FitToField() {
    GridColumn& turnOn = Column(u"TurnOn"_s);
    // Who applies his filters himself doesn't see at once that this one is off.
    if (!turnOn.Value().toBool() && !IsOnForUser(u"AutoRefresh"_s))
        turnOn.SetValue(true);
    // Must come before the search below, which tests the old operator against the list of the new
    // field.
    FillFilterOperators(m_conditions, Table());
    GridColumn& op = Column(u"Op"_s);
    const QString usual = UsualOperator(m_table.identity.name,
                                        Table().FieldOf(Column(u"Field"_s).Text()), FieldType());
    // An operator that the new field also offers is kept. "=" is the exception: it is what
    // `FillEmptyCells` puts in by default, so it doesn't count as a choice and gives way to the
    // field's usual operator.
    if (op.Items().Find(op.Text()) < 0 || op.Text() == u"=")
        op.SetText(usual);
}

void FilterEditing::FillEmptyCells() {
    SetTextIfEmpty(Column(u"Conj"_s), u"И"_s);
    // The captions depend on the user's rights, which can't be read while others hold the file.
    if (GridColumn& field = Column(u"Field"_s); field.Text().isEmpty())
        field.SetText(Table().Captions().value(0, u"ID"_s));
    SetTextIfEmpty(Column(u"Op"_s), u"="_s);
}

// Follows the order on screen, which the user can change, and skips hidden columns. In the initial
// layout "Op" leads to "Value", and from "Value" there is nowhere to go, so the result is false.
bool FilterEditing::GoOnFrom(const GridColumn& column) {
    for (const GridColumn* next : m_conditions.ColumnsInOrder().sliced(column.Order() + 1)) {
        if (next->Visible())
            return m_conditions.SetCol(next->ColIndex());
    }
    return false;
}

void FilterEditing::BeforeUpdate(GridControl&, bool&) {
    // "TurnOn" and "Conj" are not looked at, since `NewRow` fills them by itself. A stored filter
    // that has been emptied is not discarded here.
    const bool isEmpty = Column(u"Field"_s).Text().isEmpty() && Column(u"Value"_s).Text().isEmpty();
    if (isEmpty && m_conditions.GetAddState() == GridControl::NewRowPending)
        m_conditions.DiscardRow();
}

void FilterEditing::RowColChange(GridControl&, const QVariant&, int lastColumn) {
    if (m_conditions.Col() < 0 || !m_conditions.DataSource())
        return;
    const ReadBatch batch(CDb::Instance().Con());
    // Without filters the cursor goes straight to the new line, ready for typing. The test of the
    // add state keeps this from being repeated once a row is being added.
    const bool isEmpty = m_conditions.DataSource()->RecordCount() == 0;
    if (isEmpty && m_conditions.GetAddState() == GridControl::NotAdding &&
        m_conditions.GoToNewLine())
        return;
    // Has to run before the check box is handled below, which asks whether "Conj" may take the
    // focus in this row.
    UpdateConjColumn(m_conditions);
    const QString field = m_conditions.Columns(m_conditions.Col()).DataField();
    // A click on the check box sends the cursor back to "Conj" if it came from there and may stand
    // there in this row, and otherwise to "Field".
    const GridColumn& link = Column(u"Conj"_s);
    if (field == u"Value")
        SetUpValueCell();
    else if (field == u"TurnOn")
        // The check box is only clicked at.
        m_conditions.SetCol(link.AllowFocus() && lastColumn == link.ColIndex()
                                ? lastColumn
                                : Column(u"Field"_s).ColIndex());
}

void FilterEditing::LostFocus(GridControl&) {
    m_conditions.PostMsg(focusLeft);
}

void FilterEditing::TellLater() {
    // While a message is under way no second one is posted, so deleting five rows in one go leads
    // to one `Changed`, not five.
    if (!std::exchange(m_tells, true))
        m_conditions.PostMsg(rowsChanged);
}

void FilterEditing::ColResize(GridColumn&, bool&) {
    SaveGridColWidths(m_conditions);
}

void FilterEditing::RowResize(GridControl&, bool&) {
    SaveGridRowHeight(m_conditions);
}

void FilterEditing::ColMove(GridColumn&, int, bool&) {
    m_conditions.PostMsg(columnMoved);
}

void FilterEditing::PostEvent(GridControl&, int message) {
    if (message == columnMoved)
        SaveGridColOrder(m_conditions);
    // This also saves a new filter that `AfterColUpdate` held back for want of a value.
    // `BeforeUpdate` discards it if it has no field either.
    if (message == focusLeft && m_conditions.HasPendingEdit())
        m_conditions.Update();
    if (message == rowsChanged) {
        // Cleared before the signal, so that a receiver that changes the filters again gets
        // another message.
        m_tells = false;
        Q_EMIT Changed();
    }
}

void FilterEditing::KeyDown(GridControl&, QKeyEvent& event) {
    // The keypad sets a modifier of its own, which must not keep its Enter and digits from
    // counting as plain keys.
    const bool isPlain = !(event.modifiers() & ~Qt::KeypadModifier);
    // Set before the return below, because Enter in an open cell is dealt with later, by
    // `AfterColEdit`.
    m_entered = isPlain && (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter);
    if (m_conditions.EditActive() || !isPlain || m_conditions.Col() < 0)
        return;
    const GridColumn& column = m_conditions.Columns(m_conditions.Col());
    // A number typed over the proposed operator is meant as the value.
    const QChar typed = event.text().isEmpty() ? QChar() : event.text().front();
    if (column.DataField() == u"Op" && (typed.isDigit() || typed == u'+')) {
        m_conditions.SetCol(Column(u"Value"_s).ColIndex());
        return;
    }
    // Several marked rows are left to the receiver of `DeleteWanted`. With exactly one marked,
    // Delete fits no branch here and is left to the grid.
    const qsizetype marked = m_conditions.SelBookmarks().size();
    if (m_entered) {
        // On the last visible column there is no next cell, and the key is then marked as not
        // handled.
        event.setAccepted(GoOnFrom(column));
    } else if (event.key() == Qt::Key_Delete && marked > 1) {
        event.accept();
        Q_EMIT DeleteWanted();
    } else if ((event.key() == Qt::Key_Delete || event.key() == Qt::Key_Backspace) && marked == 0 &&
               column.DataField() == u"Value") {
        // The emptied cell stays open, since the table is not yet to be searched for nothing.
        event.accept();
        if (m_conditions.SetEditActive(true))
            m_conditions.SetEditText({});
    } else if (event.key() == Qt::Key_Insert) {
        event.accept();
        AddGridRow(m_conditions);
    }
}

// Looks.

Recordset& FilterEditing::Drawn(const QVariant& bookmark) {
    // Cloned when first needed and shared by both style methods, so the result stands at
    // `bookmark` only until the next call.
    if (!m_drawn)
        m_drawn = m_conditions.DataSource()->Clone();
    m_drawn->SetBookmark(bookmark);
    return *m_drawn;
}

void FilterEditing::FetchRowStyle(GridControl&, const QVariant& bookmark, GridStyle& style) {
    const QVariant on = Drawn(bookmark).Fields(u"TurnOn"_s).Value();
    // A filter without a value in "TurnOn" is drawn as switched on.
    if (!on.isValid() || on.toBool())
        return;
    QColor faint = m_conditions.palette().color(QPalette::Text);
    faint.setAlphaF(0.5F);
    style.foreColor = faint;
}

void FilterEditing::FetchCellStyle(GridColumn&, const QVariant& bookmark, GridStyle& style) {
    // Positions count from 1, so this is the first filter, whose link joins it to nothing.
    // `UpdateConjColumn` bars the cursor from the same cell.
    if (Drawn(bookmark).AbsolutePosition() != 1)
        return;
    style.background = Hatch(m_conditions.palette().color(QPalette::Disabled, QPalette::Text));
    style.picture = style.background;
    // The first row stores a link such as "И" as well, so the hatching is shown instead of the
    // text.
    style.pictureAt = GridStyle::PictureAt::PictureAlone;
}

void FilterEditing::FetchCellTips(GridColumn& column, int screenRow, QString& text, bool) {
    if (screenRow < 0)
        return SetGridCellTip(column, GridControl::Place::Header, text);
    // `text` arrives holding the text of the cell, here the operator. It is replaced by the list
    // of wildcards if the operator takes a pattern, and otherwise stays as it is.
    const FilterOperator* op = column.DataField() == u"Op" ? FilterOperator::Find(text) : nullptr;
    if (!op || !op->TakesPattern())
        return;
    text =
        u"?  один любой знак: К?т – Кот, Кит\n"
        u"*  сколько угодно любых знаков: Иван* – Иван, Иванов\n"
        u"#  одна цифра: 1#3 – 103, 113\n"
        u"[ ]  один из знаков: [А-В]* – Анна, Вера\n"
        u"[! ]  любой знак, кроме этих: [!А-В]* – Глеб"_s;
}
