#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Without white space, non-breaking blanks included, and the characters of `more` at both ends.
QString TrimAll(const QString& text, QStringView more = {});

/// One prefix goes, once; the list is tried in its order.
QString CutPrefix(const QString& text, QStringView prefix, bool matchCase = false);
QString CutAnyPrefix(const QString& text, bool matchCase, const QStringList& prefixes);
QString CutSuffix(const QString& text, QStringView suffix, bool matchCase = false,
                  bool trim = false);
QString CutAnySuffix(const QString& text, bool matchCase, const QStringList& suffixes);
/// Each goes once where it stands; the rest is trimmed.
QString CutPrefixAndSuffix(const QString& text, QStringView prefix, QStringView suffix,
                           bool matchCase = false);

/// Every listed text goes, again and again, and the white space between them.
QString StripPrefixes(const QString& text, bool matchCase, const QStringList& prefixes);
/// Leaves a text that ends with none of them as it is, its white space too.
QString StripSuffixes(const QString& text, bool matchCase, const QStringList& suffixes);
QString StripPrefixesAndSuffixes(const QString& text, bool matchCase, const QStringList& strings);

QString ReplacePrefix(const QString& text, QStringView prefix, QStringView replacement,
                      bool matchCase = false);
QString ReplaceSuffix(const QString& text, bool matchCase, QStringView suffix,
                      QStringView replacement);
QString AddSuffixIfMissing(const QString& text, QStringView suffix);

QString TrimTrailingDigits(const QString& text);
