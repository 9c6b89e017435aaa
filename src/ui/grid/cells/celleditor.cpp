#include "ui/grid/cells/celleditor.h"

#include "ui/controls/problemtip.h"
#include "ui/grid/celltext.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/gridparts.h"
#include "ui/typing/typingaids.h"
#include "ui/windows/heldinput.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

#include <QEvent>
#include <QKeyEvent>
#include <QScopedValueRollback>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the value is no longer the one that the user saw.
bool IsUnseen(const GridColumn& column, const QVariant& seen) {
    return CellText(seen) != CellText(column.Value());
}

/// Returns the value that typing changes. The time in a default was chosen by nobody, so a day that
/// is typed alone must not take it over.
QVariant PresentValue(const Field& field) {
    const QVariant value = field.Value();
    if (!field.IsAutomatic() || value.typeId() != QMetaType::QDateTime)
        return value;
    return QDateTime(value.toDateTime().date(), QTime(0, 0), Qt::UTC);
}

}  // namespace

CellEditor::CellEditor(GridParts& parts) : m_parts(parts), m_list(parts) {
    connect(&m_list, &CellList::Chosen, this, &CellEditor::Choose);
}

bool CellEditor::MayOpen(GridColumn& column, QChar key) {
    const bool allowed =
        m_parts.settings.allowUpdate || m_parts.cursor.OnEmptyLine() || m_parts.row.IsNew();
    if (!allowed || column.Locked() || GridColumns::FieldOf(column) < 0 ||
        m_parts.cursor.Line() < 0 || !m_parts.grid.isEnabled() ||
        !m_parts.model.Rows()->Updatable() || !m_parts.row.ReadAnew())
        return false;
    const int line = m_parts.cursor.Line();
    bool cancel = false;
    const auto ask = [&](GridEvents& events) { events.BeforeColEdit(column, key, cancel); };
    return m_parts.Tell(ask) && !cancel && !IsOpen() && column.ColIndex() >= 0 &&
           m_parts.cursor.Line() == line;
}

bool CellEditor::Open(GridColumn& column, QChar key) {
    if (IsOpenIn(column))
        return true;
    if (column.Items().GetPresentation() == ValueItems::CheckBox || !Close())
        return false;
    const QVariant seen = column.Value();
    if (!MayOpen(column, key))
        return false;
    // What he types was meant for the value that he saw.
    if (IsUnseen(column, seen)) {
        Messages::Installed().ShowMessage(
            u"Это значение тем временем изменилось.\n\nПосмотрите, что теперь в ячейке, "
            u"и введите своё ещё раз, если нужно."_s,
            Messages::Icon::Warning);
        return false;
    }
    Start(column, EditedText(column, column.Value()));
    m_box = new CellBox(column, m_parts.view.viewport());
    m_box->SetText(m_openedText);
    // The box may write line breaks in another way, which must not count as a change.
    m_openedText = m_box->Text();
    m_box->Select(0, int(m_openedText.size()));
    m_box->Field().installEventFilter(this);
    connect(m_box, &CellBox::Typed, this, &CellEditor::Typed);
    connect(m_box, &CellBox::LineCountChanged, this, &CellEditor::PlaceBox);
    m_parts.view.OpenBox(m_index);
    // One key must not replace a page that the user has opened to write on.
    if (m_box && m_box->IsMultiline() && key.isNull())
        m_box->Select(int(m_openedText.size()), 0);
    m_parts.Tell([&](GridEvents& events) { events.ColEdit(column); });
    return IsOpenIn(column);
}

void CellEditor::Start(GridColumn& column, const QString& text) {
    m_column = &column;
    m_index = m_parts.model.index(m_parts.cursor.Line(), column.ColIndex());
    m_openedText = m_text = text;
    m_exact.reset();
    m_list.Begin();
    m_beganRow = false;
}

void CellEditor::Toggle(GridColumn& column, bool wasTicked) {
    if (!Close() || !MayOpen(column, u' '))
        return;
    Start(column, CellText(column.Value()));
    m_parts.Tell([&](GridEvents& events) { events.ColEdit(column); });
    if (IsOpenIn(column)) {
        // If another user has set the tick meanwhile, it stays.
        SetValue(wasTicked ? 0 : -1);
        // The user has seen the error already; `Close` would show it again.
        if (!m_parts.row.Begin())
            return Cancel();
        m_parts.Tell([&](GridEvents& events) { events.Change(column); });
    }
    // A refused tick has no text that should be kept.
    if (!Close())
        Cancel();
}

bool CellEditor::Close(bool leavesRow) {
    if (!IsOpen())
        return true;
    const QScopedValueRollback leaving(m_leavesRow, leavesRow);
    // The host is still handling `BeforeColUpdate` for this text.
    if (m_isAsking)
        return false;
    GridColumn& column = *m_column;
    if (const std::optional<CellList::Line> marked = m_list.TakeMarked();
        marked && !Take(marked->value, marked->dropDown))
        return false;
    const bool isBeginning = m_box && m_box->Ending().IsOpen();
    const bool hasOtherText = isBeginning || Text() != m_openedText;
    // A row that was begun for this cell may hold the chosen value already, as its default.
    const bool isFirst = m_beganRow && m_parts.row.IsNew();
    const bool changed = (isFirst && hasOtherText) ||
                         (m_exact ? CellText(*m_exact) != CellText(Stored()) : hasOtherText);
    if (changed && !Store()) {
        if (m_box && !m_box->Field().hasFocus())
            ReturnToText();
        return false;
    }
    End(!changed);
    if (changed)
        m_parts.Tell([&](GridEvents& events) { events.AfterColUpdate(column); });
    m_parts.Tell([&](GridEvents& events) { events.AfterColEdit(column); });
    return true;
}

bool CellEditor::TakeFromList() {
    GridColumn& column = *m_column;
    const QString own = OwnText();
    if (m_exact || own.isEmpty() || !CellList::Exists(column))
        return true;
    const bool isBeginning = m_box && m_box->Ending().IsOpen();
    const bool mayBeNew = !column.IsJoined() && !column.DropDownList() && !isBeginning;
    ListedAnswer answer = m_list.AnswerFor(column, own, false);
    const bool isWhole = answer.kind != ListedAnswer::None;
    if (!isWhole && !mayBeNew)
        answer = m_list.AnswerFor(column, own, true, TextWithoutList());
    if (!IsOpenIn(column))
        return false;
    if (answer.kind == ListedAnswer::None)
        return !column.IsJoined() || RefuseUnlisted();
    if (answer.kind == ListedAnswer::Several) {
        const QString several = isWhole
                                    ? u"Значение '%1' есть в списке поля '%2' несколько раз."_s
                                    : u"С '%1' начинаются несколько значений в списке поля '%2'."_s;
        return Refuse(several.arg(own, column.Caption()) + u" Выберите нужную строку списка."_s,
                      true);
    }
    GridDropDown* list = answer.isOnly ? column.DropDown() : nullptr;
    if (list && list->Find(answer.text, false))
        return Take(list->Value(), list);
    SetText(answer.text);
    return true;
}

QString CellEditor::TextWithoutList() const {
    const bool showsList =
        m_column->OpenWhileTyping() || m_column->DropDownList() || m_column->IsJoined();
    return showsList || OwnText() == Text() ? QString() : Text();
}

bool CellEditor::RefuseUnlisted() {
    return Refuse(UnlistedText(Text(), m_column->Caption()));
}

bool CellEditor::Store() {
    GridColumn& column = *m_column;
    if (!TakeFromList())
        return false;
    bool cancel = false;
    {
        const QScopedValueRollback asking(m_isAsking, true);
        const QVariant old = HostValue(Stored());
        const auto ask = [&](GridEvents& events) { events.BeforeColUpdate(column, old, cancel); };
        cancel = !m_parts.Tell(ask) || cancel;
    }
    if (cancel || !IsOpenIn(column))
        return false;
    if (column.DropDownList())
        m_list.Read(column, Text(), false);
    if (!m_exact && !Text().isEmpty()) {
        m_exact = m_list.ValueOf(column, Text());
        if (!m_exact && column.DropDownList())
            return RefuseUnlisted();
    }
    const Values::TypedValue typed = Read();
    if (!typed.problem.isEmpty()) {
        // Else "1.500", Tab, "950" would be stored as 1.50095. A text is corrected letter by
        // letter.
        if (!Ado::IsText(GridColumns::TypeOf(column)))
            ReturnToText();
        return Refuse(typed.problem);
    }
    if (!m_parts.row.Begin())
        return false;
    const std::optional<DbError> error = m_parts.row.Put(column, typed.value);
    return !error || m_parts.Refuse(*error);
}

bool CellEditor::Refuse(const QString& problem, bool opensList) {
    m_parts.errorText = problem;
    m_parts.view.scrollTo(m_index);
    if (m_box)
        ProblemTip::Show(*m_box, problem);
    if (HeldInput::WasClick() || m_leavesRow) {
        if (std::exchange(m_untold, problem).isEmpty())
            HeldInput::AfterClick(*this, [this, opensList] { TellProblem(opensList); });
    } else if (opensList) {
        m_list.Open(*m_column, OwnText());
    }
    return false;
}

/// Shows the reason in a message: whoever goes elsewhere types on there and may not look at the
/// tip.
void CellEditor::TellProblem(bool opensList) {
    // Empty when the cell has closed.
    const QString problem = m_untold;
    if (problem.isEmpty())
        return;
    // The click may have closed the window, for instance by its button "Отмена".
    if (m_parts.grid.isVisible())
        Messages::Installed().ShowMessage(problem, Messages::Icon::Critical);
    m_untold.clear();
    ReturnToText();
    if (opensList && IsOpen())
        m_list.Open(*m_column, OwnText());
}

bool CellEditor::Refuses(const GridColumn& column, const QKeyEvent& key) {
    // The texts of a list may stand for numbers.
    return !CellList::Exists(column) && !column.Items().Translate() &&
           RefusesKey(TypedFieldOf(column), key);
}

void CellEditor::Cancel() {
    if (!IsOpen())
        return;
    GridColumn& column = *m_column;
    End(true);
    m_parts.Tell([&](GridEvents& events) { events.AfterColEdit(column); });
}

void CellEditor::End(bool unchanged) {
    m_column = nullptr;
    m_untold.clear();
    m_list.Unmark();
    m_list.Close();
    RemoveBox();
    const bool beganRow = std::exchange(m_beganRow, false);
    if (unchanged && beganRow && (m_parts.row.IsNew() || !m_parts.row.IsChanged()))
        m_parts.row.Discard();
}

void CellEditor::RemoveBox() {
    if (!m_box)
        return;
    m_text = m_box->Text();
    // The box exists until the program is idle and may still receive a key.
    m_box->disconnect(this);
    m_parts.view.CloseBox(*std::exchange(m_box, nullptr));
}

void CellEditor::TakeFocus() {
    if (!m_box || m_box->Field().hasFocus())
        return;
    m_box->Field().setFocus();
    m_box->Select(m_selection.first, m_selection.second);
}

void CellEditor::ReturnToText() {
    TakeFocus();
    if (!m_box)
        return;
    m_box->Ending().Hide();
    // One key must not erase a page.
    if (m_box->IsMultiline())
        return;
    // Another window may have the focus still.
    m_selection = {0, int(Text().size())};
    m_box->Select(m_selection.first, m_selection.second);
}

QVariant CellEditor::Stored() const {
    return m_parts.model.Value(m_index.row(), GridColumns::FieldOf(*m_column));
}

Values::TypedValue CellEditor::Read() const {
    const QString text = Text();
    if (m_exact)
        return {.value = *m_exact};
    if (text == m_openedText)
        return {.value = Stored()};
    if (text.isEmpty())
        return {.value = EmptyValue(*m_column)};
    if (const std::optional<QVariant> listed = ListedValue(*m_column, text))
        return {.value = *listed};
    const Field& field = m_parts.model.Rows()->Fields(GridColumns::FieldOf(*m_column));
    return ReadTyped(text, TypedFieldOf(*m_column), PresentValue(field));
}

QVariant CellEditor::Value() const {
    const Values::TypedValue typed = Read();
    return typed.problem.isEmpty() ? typed.value : Text();
}

void CellEditor::SetText(const QString& text) {
    m_exact.reset();
    m_list.Unmark();
    if (m_box) {
        m_box->Ending().Clear();
        m_box->SetText(text);
    } else {
        m_text = text;
    }
}

void CellEditor::SetValue(const QVariant& value) {
    SetText(EditedText(*m_column, value));
    m_exact = value;
}

void CellEditor::Typed() {
    GridColumn& column = *m_column;
    m_exact.reset();
    m_parts.view.scrollTo(m_index);
    if (!m_parts.row.Begin())
        return Cancel();
    if (!IsOpenIn(column))
        return;
    const QString typed = Text();
    if (m_box->Ending().Follow(typed) && column.CompleteWhileTyping())
        m_box->Ending().Propose(typed, m_list.Fitting(column, typed).value(0));
    m_parts.Tell([&](GridEvents& events) { events.Change(column); });
    if (IsOpenIn(column))
        m_list.Follow(column, typed);
}

void CellEditor::Choose(const QVariant& value, GridDropDown* dropDown) {
    if (IsOpen() && Take(value, dropDown))
        Close();
}

bool CellEditor::Take(const QVariant& value, GridDropDown* dropDown) {
    GridColumn& column = *m_column;
    SetValue(value);
    if (!m_parts.row.Begin()) {
        Cancel();
        return false;
    }
    if (dropDown)
        dropDown->TellChosen(column);
    else
        m_parts.Tell([&](GridEvents& events) { events.ComboSelect(column); });
    return IsOpenIn(column);
}

QWidget* CellEditor::createEditor(QWidget*, const QStyleOptionViewItem&, const QModelIndex&) const {
    return m_box;
}

void CellEditor::destroyEditor(QWidget* editor, const QModelIndex&) const {
    // The editor may be in use: one of its key handlers may have opened the message box that closes
    // it.
    DestroyWhenIdle(editor);
}

void CellEditor::updateEditorGeometry(QWidget*, const QStyleOptionViewItem&,
                                      const QModelIndex&) const {
    PlaceBox();
}

/// Keeps the caret visible: the box ends at the edge of the grid, and grows with its lines.
void CellEditor::PlaceBox() const {
    if (!m_column || !m_box)
        return;
    const QRect room = m_parts.view.viewport()->rect();
    QRect rect = m_parts.painter.BoxRect(*m_column, Line());
    if (m_box->IsMultiline())
        rect.adjust(-1, -1, 1, 1);
    if (rect.intersects(room)) {
        rect.setLeft(std::max(rect.left(), room.left()));
        rect.setRight(std::min(rect.right(), room.right()));
        if (m_box->IsMultiline()) {
            rect.setHeight(
                std::min(std::max(rect.height(), m_box->HeightOfLines()), room.height()));
            rect.moveBottom(std::min(rect.bottom(), room.bottom()));
        }
    }
    m_box->setGeometry(rect);
}

bool CellEditor::eventFilter(QObject*, QEvent* event) {
    if (!m_box)
        return false;
    switch (event->type()) {
        case QEvent::FocusOut: {
            const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
            // It would look as if the user had chosen it. An open list is part of the cell.
            if (reason != Qt::PopupFocusReason)
                m_box->Ending().Hide();
            m_selection = {m_box->SelStart(), m_box->SelLength()};
            // A click inside the grid closes the cell, and is told then.
            if (reason == Qt::MouseFocusReason && !HeldInput::WasClickIn(m_parts.grid))
                if (const QString problem = Read().problem; !problem.isEmpty())
                    Refuse(problem);
            return false;
        }
        case QEvent::MouseButtonDblClick:
            // The first click has opened the cell already.
            m_parts.Tell([&](GridEvents& events) { events.DblClick(m_parts.grid); });
            // Another text of the list replaces the whole, not the word under the mouse.
            if (m_box && CellList::Exists(*m_column))
                m_box->DoubleClicked();
            return !m_box;
        case QEvent::ShortcutOverride:
            // Esc closes the cell, not the window.
            if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
                event->accept();
            return false;
        case QEvent::KeyPress: {
            auto& key = *static_cast<QKeyEvent*>(event);
            // What comes before the message was meant for the place to which he has gone.
            if (!m_untold.isEmpty() && key.key() != Qt::Key_Escape)
                return true;
            m_box->Ending().Press(key);
            return m_parts.keys.Press(key) || !m_box || Refuses(*m_column, key);
        }
        default:
            return false;
    }
}
