#pragma once

#include "sql/engine.h"

#include <QString>
#include <QVariant>

#include <vector>

/// What a filter asks of one field. Said once for both roads: written into a query, and tried on a
/// value in memory. So a rule locks in a grid the same rows that it hides in SQL.
struct FieldTest {
    enum class Kind {
        Nothing,  ///< the filter adds no condition
        Always,
        Never,
        IsNull,
        IsNotNull,
        Compare,
        All,
        NotAll,
        Any,
    };
    /// What is compared.
    enum class Subject { Value, Absolute, Year, Format };

    Kind kind = Kind::Nothing;
    std::vector<FieldTest> parts = {};  ///< of All, NotAll and Any

    QStringView op = {};  ///< of SQL
    QVariant value = {};  ///< a text, a number or a date
    Subject subject = Subject::Value;
    QString format = {};
    bool withTime = false;  ///< how the date is written

    /// Conditions on other fields, as they were typed behind the value.
    QString tail = {};

    static FieldTest Compare(QStringView op, const QVariant& value) {
        return {.kind = Kind::Compare, .op = op, .value = value};
    }
    /// An empty filter value equals a missing number or date and lies before all others.
    static FieldTest CompareWithNothing(QStringView op);

    /// `field` as the condition shall write it. Empty when nothing is asked.
    QString Sql(const QString& field, Engine engine) const;
    /// Null meets only what asks for it. A tail can't be tried and never holds.
    bool Matches(const QVariant& fieldValue) const;

private:
    QString OwnSql(const QString& field, Engine engine) const;
    QString SubjectSql(const QString& field) const;
    bool Holds(const QVariant& fieldValue) const;
};
