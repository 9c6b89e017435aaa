#include "ui/grid/cells/celllist.h"

#include "ui/grid/cells/itempopup.h"
#include "ui/grid/celltext.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/gridparts.h"
#include "util/text/listedtexts.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QWindow>

#include <algorithm>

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

void CellList::Open(GridColumn& column, const QString& typed) {
    if (!Exists(column) || !m_parts.cell.Open(column) || IsOpen())
        return;
    Read(column, typed, true);
    if (!m_parts.cell.IsOpenIn(column))
        return;
    m_isMoved = false;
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
    const QString text = m_parts.cell.OwnText();
    m_isMarked = popup.Find(text, false);
    if (!m_isMarked) {
        popup.Find(text, !text.isEmpty());
        popup.Unmark();
    }
    window.show();
    if (m_dropDown)
        m_dropDown->TellShown();
}

void CellList::Close() {
    if (IsOpen())
        Popup()->Window().hide();
}

void CellList::Follow(GridColumn& column, const QString& typed) {
    m_isMoved = false;
    if (!IsOpen() && column.OpenWhileTyping())
        Open(column, typed);
    if (!IsOpen())
        return;
    m_isMarked = IsAnswer(column, Fitting(column, typed, true));
    if (!Popup()->Find(typed, false))
        Popup()->Find(typed, true);
    if (!m_isMarked)
        Popup()->Unmark();
}

QStringList CellList::Fitting(GridColumn& column, const QString& typed, bool beginning) {
    if (!Exists(column))
        return {};
    Read(column, typed, beginning);
    return TextsFor(typed,
                    column.DropDown() ? column.DropDown()->TextsBeginning(typed)
                                      : column.Items().TextsBeginning(typed),
                    beginning);
}

bool CellList::IsAnswer(const GridColumn& column, const QStringList& fitting) {
    return column.IsJoined() ? fitting.size() == 1 : AreOneText(fitting);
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
            MoveBy(1);
            break;
        case Qt::Key_PageUp:
            MoveBy(-page);
            break;
        case Qt::Key_PageDown:
            MoveBy(page);
            break;
        case Qt::Key_Tab:
        case Qt::Key_Backtab:
            // Takes the chosen line if the user moved to it, and goes on to the next cell.
            return m_isMoved && Choose() && m_parts.cell.IsOpen();
        case Qt::Key_Return:
        case Qt::Key_Enter:
            // Otherwise the typed text decides when the cell closes, not the line that it led to.
            return m_isMoved && Choose();
        default:
            return false;
    }
    return true;
}

void CellList::MoveBy(int lines) {
    // The first step down marks the line that the typed text led to.
    const bool marksFound = !m_isMarked && lines > 0;
    m_isMoved = m_isMarked = true;
    Popup()->MoveBy(marksFound ? lines - 1 : lines);
}

bool CellList::Choose() {
    Close();
    const bool hasChoice = Popup()->HasChoice();
    if (hasChoice)
        Q_EMIT Chosen(Popup()->Value(), m_dropDown);
    return hasChoice;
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
