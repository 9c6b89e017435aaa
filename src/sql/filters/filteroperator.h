#pragma once

#include <QString>
#include <QStringList>

/// An operator of the filter bar, which stands between the field and the value. The program has no
/// other list of them: what offers, tests or translates operators reads this one.
struct FilterOperator {
    /// Kinds of fields. Text fields offer the operators for `TextLast` after all others.
    enum Fields {
        Text = 1,
        TextLast = 2,
        Number = 4,
        Date = 8,
        YesNo = 16,
        All = Text | Number | Date | YesNo
    };

    QStringView word;  ///< As filters store it.
    QStringView sql;
    int suits;  ///< The kinds of fields that offer it.
    /// Whether the value may have other text before or behind it.
    bool anyBefore = false;
    bool anyBehind = false;

    /// Ignores letter case and blanks around the word, and takes an empty one for "=". Returns null
    /// when there is no such operator.
    static const FilterOperator* Find(const QString& word);
    /// Returns the operator that writes this SQL.
    static const FilterOperator* FindBySql(QStringView sql, bool anyBefore = false,
                                           bool anyBehind = false);
    /// Returns the words that suit a field of that ADO type. Pictures have none.
    static QStringList WordsFor(int adoType);

    bool IsLike() const { return sql.endsWith(u"LIKE"); }
    /// Whether the value is a pattern with the program's wildcards.
    bool TakesPattern() const { return IsLike() && !anyBefore && !anyBehind; }
    /// Whether a missing value meets it, since it differs from any other.
    bool IsNegative() const { return sql == u"<>" || sql.startsWith(u"NOT"); }
    /// Whether one of several alternatives is enough. Otherwise all of them must match.
    bool OneIsEnough() const { return sql == u"=" || sql == u"LIKE"; }
};
