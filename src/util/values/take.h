#pragma once

#include <QStringView>

/// Reading a text from the left: what fits is taken off it.
namespace Values {

inline bool Take(QStringView& text, QChar character) {
    if (!text.startsWith(character))
        return false;
    text = text.sliced(1);
    return true;
}

/// Takes a digit and tells its value; -1 when the text does not begin with one.
inline int TakeDigit(QStringView& text) {
    const int digit = text.empty() ? -1 : text[0].unicode() - u'0';
    if (digit < 0 || digit > 9)
        return -1;
    text = text.sliced(1);
    return digit;
}

}  // namespace Values
