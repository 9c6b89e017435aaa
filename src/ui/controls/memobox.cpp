#include "ui/controls/memobox.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QTextOption::WrapMode WrapModeFor(const QString& text) {
    static const QRegularExpression hugeWord(u"(?<!\\S)\\S{1000}"_s);
    return text.contains(hugeWord) ? QTextOption::WrapAnywhere
                                   : QTextOption::WrapAtWordBoundaryOrAnywhere;
}

MemoBox::MemoBox(QWidget* parent) : QPlainTextEdit(parent) {
    setTabChangesFocus(true);
}

QString MemoBox::Text() const {
    return toPlainText().replace(u'\n', u"\r\n"_s);
}

void MemoBox::SetText(const QString& text) {
    if (text == Text())
        return;
    const QTextOption::WrapMode mode = WrapModeFor(text);
    // No huge word may be in the box while the mode is the other one.
    if (mode == QTextOption::WrapAnywhere)
        setWordWrapMode(mode);
    setPlainText(text);
    setWordWrapMode(mode);
}
