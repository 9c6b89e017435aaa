#pragma once

#include <QString>

#include <vector>

/// A table that is shown below another one, with the records that belong to the current one there.
struct SubTableDefinition {
    static constexpr QStringView oneToMany = u"Один-ко-многим";
    static constexpr QStringView manyToMany = u"Многие-ко-многим";

    /// Its name, in older texts its caption; so is the bound field.
    QString table;
    /// A third table holds the pairs.
    bool isManyToMany = false;
    /// Of the sub-table: holds the value of `mainTableField`.
    QString boundField;
    /// Kept for editors; tables are always linked by equality.
    QString op = QStringLiteral("=");
    QString mainTableField;
    /// "AND [Paid] = 0", "OR [Shared] = 1"; may name fields of the main record: "<City>".
    QString addCondition = {};
    bool readOnly = false;

    /// As they are stored: one a line, fields parted by "|".
    static std::vector<SubTableDefinition> FromText(const QString& text);
    static QString ToText(const std::vector<SubTableDefinition>& subTables);

    bool operator==(const SubTableDefinition&) const = default;
};
