#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// What separates the items of a list text: CR LF, CR or "~", whichever is most frequent, else ";"
/// or "," (", " when a blank follows each), else `fallback`.
QString DetectListSeparator(const QString& listText, const QString& fallback = {});

/// The first item, or the last one, that matches the wildcard pattern when trimmed.
QString GetListPartLike(const QString& list, QStringView pattern, const QString& separator,
                        bool last = false);

QString JoinNonEmpty(const QStringList& texts, const QString& separator);

/// Base and parts joined, or nothing when one of them is empty.
QString AppendAllOrNothing(const QString& base, const QStringList& parts);

/// The items joined by blanks. An excluded one leaves its place empty.
QString ExcludeArrayItems(const QStringList& items, const QStringList& excludedItems);
