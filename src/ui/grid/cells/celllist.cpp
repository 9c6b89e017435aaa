#include "ui/grid/cells/celllist.h"

#include "ui/grid/cells/itempopup.h"
#include "ui/grid/celltext.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/gridparts.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QWindow>

#include <algorithm>
#include <utility>

QRect PlaceAtCell(const QRect& cell, QSize wanted) {
    const QScreen* screen = QGuiApplication::screenAt(cell.center());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    const int below = room.bottom() - cell.bottom();
    const int above = cell.top() - room.top();
    const bool isBelow = wanted.height() <= below || below >= above;
    const int width = std::min(std::max(wanted.width(), cell.width()), room.width());
    const int height = std::min(wanted.height(), isBelow ? below : above);
    return {std::clamp(cell.left(), room.left(), room.right() + 1 - width),
            isBelow ? cell.bottom() + 1 : cell.top() - height, width, height};
}

void PassClickOn(const QMouseEvent& click) {
    QWidget* target = QApplication::widgetAt(click.globalPosition().toPoint());
    const QWidget* modal = QApplication::activeModalWidget();
    if (!target || (modal && target->window() != modal->window()))
        return;
    target->activateWindow();
    QWindow* window = target->window()->windowHandle();
    QMouseEvent passed(click.type(), window->mapFromGlobal(click.globalPosition()),
                       click.globalPosition(), click.button(), click.buttons(), click.modifiers());
    // Without its time, the next click would not make a double one of it.
    passed.setTimestamp(click.timestamp());
    QCoreApplication::sendEvent(window, &passed);
}

bool CellList::Exists(const GridColumn& column) {
    return column.DropDown() || column.Items().IsCombo();
}

CellPopup* CellList::Popup() const {
    return m_dropDown ? m_dropDown.data() : m_items.get();
}

bool CellList::IsOpen() const {
    return Popup() && Popup()->Window().isVisible();
}

void CellList::Read(GridColumn& column, const QString& text, bool beginning) {
    if (!Exists(column))
        return;
    m_readFor = &column;
    m_parts.Tell([&](GridEvents& events) { events.ListWanted(column, text, beginning); });
}

void CellList::Begin() {
    m_marked.reset();
    m_isTyped = m_goesOn = false;
}

void CellList::Open(GridColumn& column, const QString& typed) {
    if (!Exists(column) || !m_parts.cell.Open(column) || IsOpen())
        return;
    const QString text = m_parts.cell.OwnText();
    if (!m_marked)
        Read(column, m_isTyped ? text : typed, true);
    if (!m_parts.cell.IsOpenIn(column))
        return;
    m_dropDown = column.DropDown();
    // The old list may still be handling the click that opens the new one.
    m_parts.KeepForHandlers(std::move(m_items));
    if (!m_dropDown)
        m_items = std::make_shared<ItemPopup>(column.Items());
    CellPopup& popup = *Popup();
    popup.clicked = [this] { Choose(); };
    QWidget& window = popup.Window();
    window.setFont(m_parts.grid.font());
    window.installEventFilter(this);
    // `CloseByClick` does it, but not for the cell's button, which would open the list again.
    window.setAttribute(Qt::WA_NoMouseReplay);
    window.setGeometry(PlaceAtCell(m_parts.grid.CellOnScreen(column), popup.WantedSize()));
    const bool isListed = popup.Find(text, false);
    m_goesOn = isListed && (m_marked || !m_isTyped);
    if (!isListed) {
        popup.Find(text, !text.isEmpty());
        popup.Unmark();
    }
    // Keys that come when the list has just closed are meant for the cell.
    window.winId();
    window.windowHandle()->setTransientParent(m_parts.grid.window()->windowHandle());
    window.show();
    if (!m_dropDown)
        return;
    m_dropDown->TellShown();
    if (m_marked && m_marked->rows == m_dropDown->DataSource())
        m_dropDown->List().SetBookmark(m_marked->bookmark);
}

void CellList::Close() {
    if (IsOpen())
        Popup()->Window().hide();
}

void CellList::Follow(GridColumn& column, const QString& typed) {
    m_marked.reset();
    m_isTyped = true;
    m_goesOn = false;
    if (!IsOpen() && column.OpenWhileTyping())
        Open(column, typed);
    if (!IsOpen())
        return;
    const ListedAnswer answer = AnswerFor(column, typed, true);
    if (!Popup()->Find(typed, false) && !Popup()->Find(typed, true) && !answer.text.isEmpty())
        Popup()->Find(answer.text, false);
    if (answer.kind != ListedAnswer::One)
        Popup()->Unmark();
}

QStringList CellList::Texts(GridColumn& column, const QString& typed, bool beginning) {
    if (!Exists(column))
        return {};
    Read(column, typed, beginning);
    return column.DropDown() ? column.DropDown()->TextsBeginning(typed)
                             : column.Items().TextsBeginning(typed);
}

QStringList CellList::Fitting(GridColumn& column, const QString& typed) {
    return TextsFor(typed, Texts(column, typed, true), {true, column.IsJoined()});
}

ListedAnswer CellList::AnswerFor(GridColumn& column, const QString& typed, bool beginning,
                                 const QString& proposed) {
    return ::AnswerFor(typed, Texts(column, typed.trimmed(), beginning),
                       {beginning, column.IsJoined()}, proposed);
}

std::optional<QVariant> CellList::ValueOf(const GridColumn& column, const QString& text) const {
    GridDropDown* dropDown = column.DropDown();
    if (!dropDown)
        return ListedValue(column, text);
    return m_readFor == &column && dropDown->Find(text, false) ? std::optional(dropDown->Value())
                                                               : std::nullopt;
}

bool CellList::Press(const QKeyEvent& event) {
    if (!IsOpen())
        return false;
    const int page = 7;
    switch (event.key()) {
        case Qt::Key_Escape:
            BringBackTyped();
            Close();
            break;
        case Qt::Key_F4:
            Close();
            break;
        case Qt::Key_Up:
            if (event.modifiers() & Qt::AltModifier)
                Close();
            else
                MoveBy(-1);
            break;
        case Qt::Key_Down:
            // Alt+Down opens the list, which is open already.
            if (!(event.modifiers() & Qt::AltModifier))
                MoveBy(1);
            break;
        case Qt::Key_PageUp:
            MoveBy(-page);
            break;
        case Qt::Key_PageDown:
            MoveBy(page);
            break;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (!m_marked)
                return false;
            m_parts.cell.Close();
            break;
        default:
            return false;
    }
    return true;
}

void CellList::MoveBy(int lines) {
    CellPopup& popup = *Popup();
    // A typed text that fits no line is a new value or a mistake, and never the first line.
    if (m_isTyped && !m_marked && !popup.HasChoice())
        return;
    CellBox* box = m_parts.cell.Box();
    if (!m_marked && box)
        m_before = {m_parts.cell.OwnText(), box->SelStart(), box->SelLength()};
    // The first step down marks the line that the typed text led to.
    popup.MoveBy(m_goesOn || lines < 0 ? lines : lines - 1);
    if (!popup.HasChoice())
        return;
    m_goesOn = true;
    const QVariant value = popup.Value();
    m_parts.cell.SetValue(value);
    if (box)
        box->Select(0, int(box->Text().size()));
    m_marked = {value, m_dropDown ? m_dropDown->DataSource() : nullptr,
                m_dropDown ? m_dropDown->Bookmark() : QVariant()};
}

void CellList::BringBackTyped() {
    CellBox* box = m_parts.cell.Box();
    if (!m_marked || !box)
        return;
    m_parts.cell.SetText(m_before.text);
    const int start = std::min(m_before.selStart, int(m_before.text.size()));
    box->Select(start, std::min(m_before.selLength, int(m_before.text.size()) - start));
}

std::optional<CellList::Line> CellList::TakeMarked() {
    const std::optional<Marked> marked = std::exchange(m_marked, {});
    if (!marked)
        return {};
    Close();
    if (!marked->rows)
        return Line{marked->value};
    if (!m_dropDown || m_dropDown->DataSource() != marked->rows) {
        // The list was read again, as for another sort, so the text has to tell the record.
        m_parts.cell.SetText(m_parts.cell.Text());
        return {};
    }
    m_dropDown->List().SetBookmark(marked->bookmark);
    return Line{marked->value, m_dropDown};
}

void CellList::Choose() {
    Close();
    m_marked.reset();
    if (Popup()->HasChoice())
        Q_EMIT Chosen(Popup()->Value(), m_dropDown);
}

bool CellList::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress)
        return CloseByClick(*static_cast<QMouseEvent*>(event));
    // An open popup receives the keys that are meant for the cell.
    if (event->type() != QEvent::KeyPress || !m_parts.cell.Box())
        return false;
    QCoreApplication::sendEvent(&m_parts.cell.Box()->Field(), event);
    return true;
}

/// Closes the list when the click is outside it, and gives the click to what it was aimed at.
/// Returns false for a click inside.
bool CellList::CloseByClick(const QMouseEvent& click) {
    const QPoint place = click.globalPosition().toPoint();
    if (Popup()->Window().frameGeometry().contains(place))
        return false;
    Close();
    const GridColumn* column = m_parts.cursor.Column();
    const QPoint inRows = m_parts.view.viewport()->mapFromGlobal(place);
    if (!column || !m_parts.painter.ButtonRect(*column).contains(inRows))
        PassClickOn(click);
    return true;
}
