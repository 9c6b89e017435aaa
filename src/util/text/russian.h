#pragma once

#include <QString>

struct AmountOptions {
    /// Tells the kopecks also when there are none: "00 копеек".
    bool zeroKopecks = false;
    /// An amount of money, not a plain number.
    bool roubleWord = false;
};
/// "Двадцать один рубль 05 копеек", up to 999 999 999 999,99. What is no such number comes back
/// unchanged, and so does an amount that stands in words already.
QString AmountInWords(const QString& text, AmountOptions options = {});

/// "раз" or "раза", as the count wants it.
QString TimesWord(int count);

/// What one row of a table is called: "Клиенты" gives "Клиент".
QString SingularCaption(const QString& caption);
/// The same for an internal name, from which link fields are named: "Cities" gives "City".
QString SingularName(const QString& name);
