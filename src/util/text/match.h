#pragma once

#include <QStringList>
#include <QStringView>

/// The flag `matchCase` of the text functions, as Qt says it.
constexpr Qt::CaseSensitivity CaseOf(bool matchCase) {
    return matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive;
}

/// An empty prefix or suffix belongs to every text; Qt denies it to a null one.
bool StartsWith(QStringView text, QStringView prefix, bool matchCase = false);
bool EndsWith(QStringView text, QStringView suffix, bool matchCase = false);
bool StartsAndEndsWith(QStringView text, QStringView prefix, QStringView suffix,
                       bool matchCase = false);

/// Letter case does not count. An empty text starts with nothing.
bool StartsWithAny(QStringView text, const QStringList& prefixes);
bool EndsWithAny(QStringView text, const QStringList& suffixes);

bool ContainsAny(QStringView text, bool matchCase, const QStringList& parts);
/// Letter case does not count.
bool ContainsAll(QStringView text, const QStringList& parts);
