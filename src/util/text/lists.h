#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// Returns what separates the items of a text: CR LF, CR or "~", whichever is most frequent,
/// otherwise ";" or ",". When every comma is followed by a blank, the separator is ", ". A text
/// without any of them gives `fallback`.
QString DetectListSeparator(const QString& listText, const QString& fallback = {});

/// Returns the first item, or the last one, that matches the wildcard pattern. Items are trimmed.
QString GetListPartLike(const QString& list, QStringView pattern, const QString& separator,
                        bool last = false);

QString JoinNonEmpty(const QStringList& texts, const QString& separator);

/// Joins base and parts without a separator. Returns an empty text when any of them is empty.
QString AppendAllOrNothing(const QString& base, const QStringList& parts);

/// Joins the items with blanks. An excluded item becomes empty, but its blank stays.
QString ExcludeArrayItems(const QStringList& items, const QStringList& excludedItems);

/// Returns which column of a table tells its rows apart, so names rather than towns: the first with
/// at least half as many different texts as the most varied one. Returns -1 when there is none.
qsizetype FindNamingColumn(const QList<QStringList>& columns);
