#pragma once

#include <QString>
#include <QVariant>

#include <vector>

/// The condition that a filter sets for one field. `Sql` writes it into a query, and `Matches`
/// tests a value in memory, so that both always find the same rows.
struct FieldTest {
    enum class Kind {
        Nothing,  ///< the filter adds no condition
        Always,
        Never,
        Unreadable,  ///< the value means nothing to this field; matches no row
        IsNull,
        IsNotNull,
        Compare,
        All,
        NotAll,
        Any,
    };
    /// Which part or form of the field's value is compared.
    enum class Subject { Value, Absolute, Format, Without };

    Kind kind = Kind::Nothing;
    std::vector<FieldTest> parts = {};  ///< for All, NotAll and Any

    QStringView op = {};  ///< an SQL operator
    QVariant value = {};  ///< a text, a number or a date
    Subject subject = Subject::Value;
    QString format = {};    ///< for Format
    QString without = {};   ///< for Without: the characters that are left out
    bool withTime = false;  ///< whether the SQL of a date includes its time
    /// A joined or calculated column has Null where a person sees an empty text.
    bool nullIsEmptyText = false;

    /// Conditions on other fields that the user typed behind the value.
    QString tail = {};

    static FieldTest Compare(QStringView op, const QVariant& value) {
        return {.kind = Kind::Compare, .op = op, .value = value};
    }
    /// Compares with an empty filter value, which equals a missing number or date and is less than
    /// any other.
    static FieldTest CompareWithNothing(QStringView op);

    /// Returns the condition, or an empty text for `Kind::Nothing`. `field` is inserted as it is.
    QString Sql(const QString& field) const;
    /// Returns false when the value, or one of its alternatives, can't be read.
    bool IsReadable() const;
    /// Returns false for Null unless the filter looks for missing values, and whenever there is a
    /// `tail`, since other fields are not known here.
    bool Matches(const QVariant& fieldValue) const;

private:
    QString OwnSql(const QString& field) const;
    QString SubjectSql(const QString& field) const;
    bool Holds(const QVariant& fieldValue) const;
    bool HoldsForNull() const;
};
