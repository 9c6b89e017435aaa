#pragma once

#include <QString>
#include <QStringView>

/// An operator of the filter bar, which stands between the field and the value.
struct FilterOperator {
    QStringView word;  ///< as filters store it
    QStringView sql;
    /// Whether the value may have other text before or behind it.
    bool anyBefore = false;
    bool anyBehind = false;

    /// Ignores letter case and blanks around the word. Returns null when there is no such operator.
    static const FilterOperator* Find(const QString& word);

    bool Is(QStringView other) const { return word == other; }
    /// Whether the value is a pattern with the program's wildcards.
    bool TakesPattern() const { return Is(u"LIKE") || Is(u"NOT LIKE"); }
    /// Whether one of several alternatives is enough. Otherwise all of them must match.
    bool OneIsEnough() const { return sql == u"=" || sql == u"LIKE"; }
};
