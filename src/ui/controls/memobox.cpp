#include "ui/controls/memobox.h"

using namespace Qt::StringLiterals;

MemoBox::MemoBox(QWidget* parent) : QPlainTextEdit(parent) {
    setTabChangesFocus(true);
}

QString MemoBox::Text() const {
    return toPlainText().replace(u'\n', u"\r\n"_s);
}

void MemoBox::SetText(const QString& text) {
    if (text != Text())
        setPlainText(text);
}
