#include "ui/typing/typingaids.h"

#include "util/messages.h"

#include <QApplication>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

bool RefusesKey(const Values::TypedField& field, const QKeyEvent& key) {
    const QString text = key.text();
    if (text.isEmpty() || !text[0].isPrint() || key.modifiers() & Qt::ControlModifier ||
        MayBeTyped(text[0], field))
        return false;
    QApplication::beep();
    Messages::Installed().ShowNotice(u"Не допустимый символ!"_s, 2);
    return true;
}
