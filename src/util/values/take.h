#pragma once

#include <QStringView>

/// These functions read a text from the left and remove what they have read.
namespace Values {

/// Removes the character if the text begins with it, and returns whether it did.
inline bool Take(QStringView& text, QChar character) {
    if (!text.startsWith(character))
        return false;
    text = text.sliced(1);
    return true;
}

/// Removes the first digit and returns its value, or returns -1 when the text begins with none.
inline int TakeDigit(QStringView& text) {
    const int digit = text.empty() ? -1 : text[0].unicode() - u'0';
    if (digit < 0 || digit > 9)
        return -1;
    text = text.sliced(1);
    return digit;
}

}  // namespace Values
