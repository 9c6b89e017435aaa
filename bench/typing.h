#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

/// Types the text into the control that has the focus. A line feed presses Enter.
inline void Type(const QString& text) {
    for (const QChar letter : text) {
        const bool isEnter = letter == u'\n';
        QKeyEvent event(QEvent::KeyPress, isEnter ? Qt::Key_Return : Qt::Key_unknown, {},
                        isEnter ? QStringLiteral("\r") : QString(letter));
        QApplication::sendEvent(QApplication::focusWidget(), &event);
    }
}
