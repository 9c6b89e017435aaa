#pragma once

#include <QString>

struct InputBoxText {
    QString prompt;
    QString title = {};  ///< Empty: the program's.
    QString text = {};
    bool hidden = false;  ///< Typed letters are not shown.
};

/// Empty when it was cancelled.
QString InputBox(const InputBoxText& box);
