#pragma once

#include <QStringList>
#include <QStringView>

/// Translates the flag `matchCase` of the text functions into Qt's type.
constexpr Qt::CaseSensitivity CaseOf(bool matchCase) {
    return matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive;
}

/// Every text starts and ends with an empty text, also a null one, for which Qt says no.
bool StartsWith(QStringView text, QStringView prefix, bool matchCase = false);
bool EndsWith(QStringView text, QStringView suffix, bool matchCase = false);
bool StartsAndEndsWith(QStringView text, QStringView prefix, QStringView suffix,
                       bool matchCase = false);

/// Ignores letter case. No text starts with an empty prefix.
bool StartsWithAny(QStringView text, const QStringList& prefixes);
bool EndsWithAny(QStringView text, const QStringList& suffixes);

bool ContainsAny(QStringView text, bool matchCase, const QStringList& parts);
/// Ignores letter case.
bool ContainsAll(QStringView text, const QStringList& parts);
