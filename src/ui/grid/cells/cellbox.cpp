#include "ui/grid/cells/cellbox.h"

#include "ui/controls/memobox.h"
#include "ui/grid/gridcolumn.h"
#include "util/text/editmask.h"

#include <QAbstractTextDocumentLayout>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextCursor>

#include <algorithm>
#include <limits>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Converts a position in the box to one in its text, where a line break has two characters.
int PlaceInText(const MemoBox& memo, int place) {
    return place + memo.document()->findBlock(place).blockNumber();
}

int PlaceInBox(const MemoBox& memo, int place) {
    return place - int(memo.Text().left(place).count(u'\r'));
}

}  // namespace

CellBox::CellBox(const GridColumn& column, QWidget* parent) : QWidget(parent) {
    if (column.WrapText()) {
        m_memo = new MemoBox(this);
        // The box needs a frame of its own, since it covers the rows below when it grows.
        m_memo->setFrameStyle(QFrame::Box | QFrame::Plain);
        QPalette colours = m_memo->palette();
        colours.setColor(QPalette::WindowText, colours.color(QPalette::Highlight));
        m_memo->setPalette(colours);
        m_memo->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // Qt shows one for a line that only just fits, and in a low row it would cover the text.
        m_memo->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        m_memo->document()->setDocumentMargin(2);
        connect(m_memo->document()->documentLayout(),
                &QAbstractTextDocumentLayout::documentSizeChanged, this, &CellBox::LineCountChanged,
                Qt::QueuedConnection);
        connect(m_memo, &QPlainTextEdit::textChanged, this, [this] {
            if (!m_setting)
                Q_EMIT Typed();
        });
    } else {
        m_line = new QLineEdit(this);
        m_line->setFrame(false);
        m_line->setPlaceholderText(EditMaskExample(column.EditMask()));
        // Qt would cut a longer text without a word.
        m_line->setMaxLength(std::numeric_limits<int>::max());
        connect(m_line, &QLineEdit::textEdited, this, &CellBox::Typed);
        m_line->installEventFilter(this);
    }
    setFocusProxy(&Field());
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
}

QWidget& CellBox::Field() const {
    return m_memo ? static_cast<QWidget&>(*m_memo) : *m_line;
}

QString CellBox::Text() const {
    return m_memo ? m_memo->Text() : m_line->text();
}

void CellBox::SetText(const QString& text) {
    if (text == Text())
        return;
    const QScopedValueRollback setting(m_setting, true);
    const int caret = SelStart() + SelLength();
    if (m_memo)
        m_memo->SetText(text);
    else
        m_line->setText(text);
    Select(std::min(caret, int(text.size())), 0);
}

int CellBox::SelStart() const {
    if (m_memo)
        return PlaceInText(*m_memo, m_memo->textCursor().selectionStart());
    return m_line->hasSelectedText() ? m_line->selectionStart() : m_line->cursorPosition();
}

int CellBox::SelLength() const {
    if (m_memo)
        return PlaceInText(*m_memo, m_memo->textCursor().selectionEnd()) - SelStart();
    return m_line->selectionLength();
}

void CellBox::Select(int start, int length) {
    if (m_memo) {
        QTextCursor cursor = m_memo->textCursor();
        cursor.setPosition(PlaceInBox(*m_memo, start));
        cursor.setPosition(PlaceInBox(*m_memo, start + length), QTextCursor::KeepAnchor);
        m_memo->setTextCursor(cursor);
    } else {
        m_line->setCursorPosition(start);
        if (length > 0)
            m_line->setSelection(start, length);
    }
}

bool CellBox::IsTyped() const {
    return m_memo ? m_memo->document()->isModified() : m_line->isModified();
}

void CellBox::ShowTyped(const QString& text, int selStart) {
    SetText(text);
    Select(selStart, int(text.size()) - selStart);
    if (m_memo)
        m_memo->document()->setModified(true);
    else
        m_line->setModified(true);
}

void CellBox::Clicked(QPoint point) {
    m_isFirstClick = false;
    if (m_memo)
        m_memo->setTextCursor(m_memo->cursorForPosition(mapFromParent(point)));
}

int CellBox::HeightOfLines() const {
    // The layout of a plain text measures its height in lines.
    const QTextDocument& text = *m_memo->document();
    return int(text.size().height()) * m_memo->fontMetrics().lineSpacing() +
           2 * (int(text.documentMargin()) + m_memo->frameWidth() + 1);
}

void CellBox::Type(const QString& text) {
    if (m_memo) {
        m_memo->insertPlainText(text);
        m_memo->ensureCursorVisible();
    } else {
        m_line->insert(text);
    }
}

void CellBox::inputMethodEvent(QInputMethodEvent* event) {
    // The view sends the event that opened the cell to this widget.
    QCoreApplication::sendEvent(&Field(), event);
}

void CellBox::resizeEvent(QResizeEvent*) {
    // In a high row, a single line stands at the top, as the text does in a closed cell.
    const int lineHeight = fontMetrics().height() + 3;
    Field().setGeometry(0, 0, width(), m_memo ? height() : std::min(height(), lineHeight));
    ShowFromFirstLine();
}

void CellBox::showEvent(QShowEvent*) {
    // The box of a hidden text has not had its size yet.
    ShowFromFirstLine();
}

/// Shows the lines again that were scrolled away before the box grew.
void CellBox::ShowFromFirstLine() {
    if (!m_memo)
        return;
    m_memo->verticalScrollBar()->setValue(0);
    m_memo->ensureCursorVisible();
}

/// Whoever opened the cell by a key or button and clicks at it wants to type over its text, as if
/// the click had opened it.
bool CellBox::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress)
        m_selectsOnRelease = std::exchange(m_isFirstClick, false) && !m_line->isModified() &&
                             m_line->selectedText() == m_line->text();
    else if (event->type() == QEvent::MouseButtonRelease &&
             std::exchange(m_selectsOnRelease, false) &&
             (std::exchange(m_selectsWord, false) || !m_line->hasSelectedText()))
        m_line->selectAll();
    return false;
}
