#pragma once

#include <QString>
#include <QStringView>

/// The word between the field and the value of a filter row.
struct FilterOperator {
    QStringView word;  ///< as filters store it
    QStringView sql;
    /// Something may stand before the value, or behind it.
    bool anyBefore = false;
    bool anyBehind = false;

    /// Letter case and blanks around the word do not count. Nothing when there is no such word.
    static const FilterOperator* Find(const QString& word);

    bool Is(QStringView other) const { return word == other; }
    /// The value is a pattern with the program's wildcards.
    bool TakesPattern() const { return Is(u"LIKE") || Is(u"NOT LIKE"); }
    /// Of several alternatives one is enough; else all must hold.
    bool OneIsEnough() const { return sql == u"=" || sql == u"LIKE"; }
};
