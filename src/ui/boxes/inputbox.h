#pragma once

#include <QString>

struct InputBoxText {
    QString prompt;
    QString title = {};  ///< Empty for the program's name.
    QString text = {};
    bool hidden = false;  ///< Hides the typed characters, as for a password.
};

/// Returns the typed text, or an empty one when the user cancelled.
QString InputBox(const InputBoxText& box);
