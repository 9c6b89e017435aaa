#include "ui/grid/cells/celllist.h"

#include "ui/grid/cells/itempopup.h"
#include "ui/grid/celltext.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/gridparts.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>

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
    // Otherwise a click on the cell's button would close the list and open it again.
    window.setAttribute(Qt::WA_NoMouseReplay);
    window.setGeometry(PlaceAtCell(m_parts.grid.CellOnScreen(column), popup.WantedSize()));
    const QString text = m_parts.cell.Text();
    if (!popup.Find(text, false) && !text.isEmpty())
        popup.Find(text, true);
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
    Read(column, typed, true);
    Popup()->Find(typed, true);
}

QString CellList::Completion(GridColumn& column, const QString& typed) {
    Read(column, typed, true);
    if (GridDropDown* dropDown = column.DropDown())
        return dropDown->Find(typed, true) ? dropDown->Text() : QString();
    const int item = column.Items().IsCombo() ? column.Items().FindBeginning(typed) : -1;
    return item < 0 ? QString() : column.Items().ShownText(item);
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
            // If no line is chosen, the typed text stays and Enter closes the cell.
            return Choose();
        default:
            return false;
    }
    return true;
}

void CellList::MoveBy(int lines) {
    m_isMoved = true;
    Popup()->MoveBy(lines);
}

bool CellList::Choose() {
    Close();
    const bool hasChoice = Popup()->HasChoice();
    if (hasChoice)
        Q_EMIT Chosen(Popup()->Value(), m_dropDown);
    return hasChoice;
}

bool CellList::eventFilter(QObject*, QEvent* event) {
    // An open popup receives the keys that are meant for the cell.
    if (event->type() != QEvent::KeyPress || !m_parts.cell.Box())
        return false;
    QCoreApplication::sendEvent(&m_parts.cell.Box()->Field(), event);
    return true;
}
