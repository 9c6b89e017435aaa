#include "ui/grid/cells/cellbox.h"

#include "ui/controls/memobox.h"
#include "ui/grid/gridcolumn.h"
#include "util/messages.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTextBlock>
#include <QTextCursor>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Converts the mask to Qt's notation. Digits and characters are optional, and all other signs
/// stand for themselves.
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

/// Returns the place of the first fixed sign of the mask that the caret may have skipped on its way
/// to `caret`.
int JumpedFrom(const QString& mask, int caret) {
    int place = BlankFrom(mask, caret);
    while (place > 0 && !IsBlank(mask[place - 1]))
        --place;
    return place;
}

/// Returns the text that the mask contains from `JumpedFrom` on after the user has typed `typed` at
/// the caret. He may also type the fixed signs of the mask: "+7944" and "944" begin the same
/// number.
QString IntoMask(const QString& mask, int caret, const QString& typed) {
    const int from = JumpedFrom(mask, caret);
    QString text;
    int next = caret;
    for (const QChar sign : typed) {
        const int place = from + int(text.size());
        const int blank = BlankFrom(mask, place);
        const bool fits = blank < mask.size() && Fits(sign, mask[blank]);
        // A sign that fits the next blank is taken for a fixed one only if it is next in the mask.
        // So the first 7 in "+7" is fixed, and any other is not.
        const int own = fits ? next : int(mask.indexOf(sign, place));
        if (own >= place && own < blank && mask[own] == sign)
            text += mask.sliced(place, own + 1 - place);
        else if (fits)
            text += mask.sliced(place, blank - place) + sign;
        else if (caret == 0 && sign.isDigit() && typed[0] != mask[0] &&
                 mask.first(BlankFrom(mask, 0)).contains(typed[0]))
            // There is one digit too many, since the first one was the fixed sign of the mask, as
            // in "79441234537".
            return IntoMask(mask, 0, mask.first(mask.indexOf(typed[0])) + typed);
        next = from + int(text.size());
    }
    return text;
}

/// Tells the user that a digit or letter was refused. Punctuation is dropped silently, since the
/// mask contains its own.
void TellNoPlace(QChar sign, const QString& mask) {
    if (!sign.isLetterOrNumber())
        return;
    QApplication::beep();
    Messages::Installed().ShowNotice(
        sign.isDigit() ? u"Цифра %1 не поместилась в маску ввода %2"_s.arg(sign).arg(mask)
                       : u"Не допустимый символ!"_s,
        5);
}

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
        m_mask = column.EditMask();
        m_line->setInputMask(QtMask(m_mask));
        m_blank = m_line->text();
        m_maxLength = column.DataWidth();
        m_line->installEventFilter(this);
        connect(m_line, &QLineEdit::cursorPositionChanged, this, [this] { m_typed.clear(); });
        connect(m_line, &QLineEdit::selectionChanged, this, [this] { m_typed.clear(); });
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
    // Without any input, the box contains only the signs of the mask.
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
        // A stored text may be longer than `m_maxLength` and must not be cut.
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
    } else if (m_line->inputMask().isEmpty()) {
        m_line->insert(text);
    } else {
        for (const QChar sign : text)
            TypeIntoMask(sign);
    }
}

void CellBox::TypeIntoMask(QChar sign) {
    if (m_typed.isEmpty())
        m_typedAt = SelStart();
    const QString typed = m_typed + sign;
    const QString text = IntoMask(m_mask, m_typedAt, typed);
    if (text == IntoMask(m_mask, m_typedAt, m_typed))
        return TellNoPlace(sign, m_mask);
    const int from = JumpedFrom(m_mask, m_typedAt);
    // Typing only fixed signs is no input yet, so the selected value stays until a blank is filled.
    if (!m_line->hasSelectedText() || from + text.size() > BlankFrom(m_mask, from)) {
        if (m_line->hasSelectedText())
            m_line->del();
        m_line->setCursorPosition(from);
        m_line->insert(text);
    }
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
    // The view sends the event that opened the cell to this widget.
    QCoreApplication::sendEvent(&Field(), event);
}

void CellBox::resizeEvent(QResizeEvent*) {
    // In a high row, a single line stands at the top, as the text does in a closed cell.
    const int lineHeight = fontMetrics().height() + 3;
    Field().setGeometry(0, 0, width(), m_memo ? height() : std::min(height(), lineHeight));
    if (m_memo) {
        // Lines that were scrolled away before the box grew are visible again.
        m_memo->verticalScrollBar()->setValue(0);
        m_memo->ensureCursorVisible();
    }
}
