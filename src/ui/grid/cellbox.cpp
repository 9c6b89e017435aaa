#include "ui/grid/cellbox.h"

#include "ui/controls/memobox.h"
#include "ui/grid/gridcolumn.h"

#include <QCoreApplication>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QTextCursor>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// In Qt's signs: a digit or any character may be missing, all others stand for themselves.
QString QtMask(const QString& mask) {
    QString qtMask;
    for (const QChar sign : mask) {
        if (sign == u'#')
            qtMask += u'0';
        else if (sign == u'?')
            qtMask += u'x';
        else
            qtMask += u'\\' + QString(sign);
    }
    return qtMask;
}

}  // namespace

CellBox::CellBox(const GridColumn& column, QWidget* parent) : QWidget(parent) {
    if (column.WrapText()) {
        m_memo = new MemoBox(this);
        m_memo->setFrameShape(QFrame::NoFrame);
        m_memo->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        m_memo->document()->setDocumentMargin(2);
        connect(m_memo, &QPlainTextEdit::textChanged, this, [this] {
            if (!m_setting)
                Q_EMIT Typed();
        });
    } else {
        m_line = new QLineEdit(this);
        m_line->setFrame(false);
        m_line->setInputMask(QtMask(column.EditMask()));
        m_blank = m_line->text();
        m_maxLength = column.DataWidth();
        connect(m_line, &QLineEdit::textEdited, this, &CellBox::Typed);
    }
    setFocusProxy(&Field());
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
}

QWidget& CellBox::Field() const {
    return m_memo ? static_cast<QWidget&>(*m_memo) : *m_line;
}

QString CellBox::Text() const {
    if (m_memo)
        return m_memo->Text();
    const QString text = m_line->text();
    // The signs of the mask alone are no text.
    return !m_line->inputMask().isEmpty() && text == m_blank ? QString() : text;
}

void CellBox::SetText(const QString& text) {
    if (text == Text())
        return;
    const QScopedValueRollback setting(m_setting, true);
    const int caret = SelStart() + SelLength();
    if (m_memo) {
        m_memo->SetText(text);
    } else {
        // A stored text may be longer than what can be typed; none is cut.
        if (m_maxLength > 0)
            m_line->setMaxLength(std::max(m_maxLength, int(text.size())));
        m_line->setText(text);
        if (Text() != text) {
            m_line->setInputMask({});
            m_line->setText(text);
        }
    }
    Select(std::min(caret, int(text.size())), 0);
}

int CellBox::SelStart() const {
    if (m_memo)
        return m_memo->textCursor().selectionStart();
    return m_line->hasSelectedText() ? m_line->selectionStart() : m_line->cursorPosition();
}

int CellBox::SelLength() const {
    if (m_memo)
        return m_memo->textCursor().selectionEnd() - m_memo->textCursor().selectionStart();
    return m_line->selectionLength();
}

void CellBox::Select(int start, int length) {
    if (m_memo) {
        QTextCursor cursor = m_memo->textCursor();
        cursor.setPosition(start);
        cursor.setPosition(start + length, QTextCursor::KeepAnchor);
        m_memo->setTextCursor(cursor);
    } else {
        m_line->setCursorPosition(start);
        if (length > 0)
            m_line->setSelection(start, length);
    }
}

void CellBox::PlaceCaret(QPoint point) {
    const QPoint inField = mapFromParent(point);
    if (m_memo)
        m_memo->setTextCursor(m_memo->cursorForPosition(inField));
    else
        Select(m_line->cursorPositionAt(inField), 0);
}

void CellBox::Type(const QString& text) {
    if (m_memo)
        m_memo->insertPlainText(text);
    else
        m_line->insert(text);
}

void CellBox::inputMethodEvent(QInputMethodEvent* event) {
    // The view sends here what opened the cell.
    QCoreApplication::sendEvent(&Field(), event);
}

void CellBox::resizeEvent(QResizeEvent*) {
    // One line stands at the top of a high row, like the text of the closed cell.
    const int lineHeight = fontMetrics().height() + 3;
    Field().setGeometry(0, 0, width(), m_memo ? height() : std::min(height(), lineHeight));
}
