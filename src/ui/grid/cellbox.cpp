#include "ui/grid/cellbox.h"

#include "ui/controls/memobox.h"
#include "ui/grid/gridcolumn.h"

#include <QCoreApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QTextBlock>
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

bool IsBlank(QChar maskSign) {
    return maskSign == u'#' || maskSign == u'?';
}

bool Fits(QChar typed, QChar blank) {
    return blank == u'#' ? typed.isDigit() : typed != u' ';
}

int BlankFrom(const QString& mask, int place) {
    while (place < mask.size() && !IsBlank(mask[place]))
        ++place;
    return place;
}

/// The first of the mask's own signs that a caret there may have jumped over.
int JumpedFrom(const QString& mask, int caret) {
    int place = BlankFrom(mask, caret);
    while (place > 0 && !IsBlank(mask[place - 1]))
        --place;
    return place;
}

/// What stands in the mask from `JumpedFrom` on when that is typed at the caret. The mask's own
/// signs may be typed too: "+7944" and "944" begin the same number.
QString IntoMask(const QString& mask, int caret, const QString& typed) {
    const int from = JumpedFrom(mask, caret);
    QString text;
    int next = caret;
    for (const QChar sign : typed) {
        const int place = from + int(text.size());
        const int blank = BlankFrom(mask, place);
        const bool fits = blank < mask.size() && Fits(sign, mask[blank]);
        // One that fits the blank is the mask's only in its turn: the 7 of "+7", but no other.
        const int own = fits ? next : int(mask.indexOf(sign, place));
        if (own >= place && own < blank && mask[own] == sign)
            text += mask.sliced(place, own + 1 - place);
        else if (fits)
            text += mask.sliced(place, blank - place) + sign;
        else if (caret == 0 && sign.isDigit() && typed[0] != mask[0] &&
                 mask.first(BlankFrom(mask, 0)).contains(typed[0]))
            // A digit too many: the first one was the mask's, as in "79441234537".
            return IntoMask(mask, 0, mask.first(mask.indexOf(typed[0])) + typed);
        next = from + int(text.size());
    }
    return text;
}

/// In the box the end of a line is one sign, in its text two.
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
        m_mask = column.EditMask();
        m_line->setInputMask(QtMask(m_mask));
        m_blank = m_line->text();
        m_maxLength = column.DataWidth();
        m_line->installEventFilter(this);
        connect(m_line, &QLineEdit::cursorPositionChanged, this, [this] { m_typed.clear(); });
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
    else if (text.size() == 1 && !m_line->inputMask().isEmpty())
        TypeIntoMask(text[0]);
    else
        m_line->insert(text);
}

void CellBox::TypeIntoMask(QChar sign) {
    if (m_line->hasSelectedText())
        m_line->del();
    if (m_typed.isEmpty())
        m_typedAt = SelStart();
    const QString typed = m_typed + sign;
    m_line->setCursorPosition(JumpedFrom(m_mask, m_typedAt));
    m_line->insert(IntoMask(m_mask, m_typedAt, typed));
    m_typed = typed;
}

bool CellBox::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::KeyPress || m_line->inputMask().isEmpty())
        return false;
    const auto& key = *static_cast<QKeyEvent*>(event);
    const QString typed = key.text();
    if (typed.size() != 1 || !typed[0].isPrint() || key.modifiers() & Qt::ControlModifier)
        return false;
    Type(typed);
    return true;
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
