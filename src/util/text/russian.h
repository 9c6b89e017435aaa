#pragma once

#include <QString>

struct AmountOptions {
    /// Writes "00 копеек" when there are no kopecks.
    bool zeroKopecks = false;
    /// Writes an amount of money in roubles and kopecks, not a plain number.
    bool roubleWord = false;
};
/// Returns an amount in words, such as "Двадцать один рубль 05 копеек", up to 999 999 999 999,99.
/// Returns any other text unchanged, also an amount that is in words already.
QString AmountInWords(const QString& text, AmountOptions options = {});

/// Returns the form of "раз" that follows this number: "раз" or "раза".
QString TimesWord(int count);

/// Returns what one row of a table is called: "Клиент" for "Клиенты".
QString SingularCaption(const QString& caption);
/// Does the same for an internal name, from which link fields get their names: "City" for "Cities".
QString SingularName(const QString& name);
