#pragma once

#include <QString>

#include <vector>

/// Defines a sub-table, which shows the records linked to the current record of another table.
struct SubTableDefinition {
    static constexpr QStringView oneToMany = u"Один-ко-многим";
    static constexpr QStringView manyToMany = u"Многие-ко-многим";

    /// The table's name. Older texts hold captions here and in `boundField`.
    QString table;
    /// The links are stored in a third table.
    bool isManyToMany = false;
    /// The sub-table's field that holds the value of `mainTableField`.
    QString boundField;
    /// Kept for editors; tables are always linked by equality.
    QString op = QStringLiteral("=");
    QString mainTableField;
    /// A further condition: "AND [Paid] = 0", "OR [Shared] = 1". It may refer to fields of the main
    /// record: "<City>".
    QString addCondition = {};
    bool readOnly = false;

    /// Reads the stored form: one definition per line, with fields separated by "|".
    static std::vector<SubTableDefinition> FromText(const QString& text);
    static QString ToText(const std::vector<SubTableDefinition>& subTables);

    bool operator==(const SubTableDefinition&) const = default;
};
