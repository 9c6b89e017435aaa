#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Removes white space, non-breaking blanks included, and the characters of `more` from both ends.
QString TrimAll(const QString& text, QStringView more = {});

/// Returns the text that is meant when it was pasted with blanks, tabs or line ends behind it.
/// Those of a text that has nothing else stay.
QString WithoutBlanksBehind(const QString& text);

/// Removes a prefix once. `CutAnyPrefix` removes only the first one in the list that fits.
QString CutPrefix(const QString& text, QStringView prefix, bool matchCase = false);
QString CutAnyPrefix(const QString& text, bool matchCase, const QStringList& prefixes);
QString CutSuffix(const QString& text, QStringView suffix, bool matchCase = false,
                  bool trim = false);
QString CutAnySuffix(const QString& text, bool matchCase, const QStringList& suffixes);
/// Removes the prefix and the suffix once each, if the text has them, and trims the rest.
QString CutPrefixAndSuffix(const QString& text, QStringView prefix, QStringView suffix,
                           bool matchCase = false);

/// Removes the listed prefixes as often as the text begins with one, and the white space between
/// them.
QString StripPrefixes(const QString& text, bool matchCase, const QStringList& prefixes);
/// Does the same at the end. A text without any of the suffixes keeps its white space.
QString StripSuffixes(const QString& text, bool matchCase, const QStringList& suffixes);
QString StripPrefixesAndSuffixes(const QString& text, bool matchCase, const QStringList& strings);

QString ReplacePrefix(const QString& text, QStringView prefix, QStringView replacement,
                      bool matchCase = false);
QString ReplaceSuffix(const QString& text, bool matchCase, QStringView suffix,
                      QStringView replacement);
QString AddSuffixIfMissing(const QString& text, QStringView suffix);

QString TrimTrailingDigits(const QString& text);
