#pragma once

#include <QString>

#include <functional>
#include <optional>
#include <vector>

/// Changes the line of one field in an export to Word, in the records that meet a condition.
struct ExportFieldRule {
    /// The field whose line is changed.
    QString roolField;
    /// The condition, on any field of the same record.
    QString field = {};
    QString op = QStringLiteral("=");
    QString value = {};
    /// The code of one of `ExportFieldActions`.
    QString action = {};
    QString param1 = {};
    QString param2 = {};

    bool operator==(const ExportFieldRule&) const = default;
    /// The stored text has no way to hold a "|" or a line break, so an editor must refuse them.
    bool CanBeStored() const;
};

/// How one field of one record is written.
struct ExportedField {
    QString text;
    bool shown = true;
    QString prefix = {};
    QString suffix = {};
    bool bold = false;
    std::optional<quint32> color = {};  ///< 0xRRGGBB.
};

struct ExportFieldAction {
    QStringView code;
    QStringView caption;
    /// The headings of the parameters; empty for one that the action does not use.
    QStringView param1;
    QStringView param2;
    void (*apply)(ExportedField& field, const ExportFieldRule& rule);
};
/// In the order in which an editor offers them.
const std::vector<ExportFieldAction>& ExportFieldActions();

/// The rules of one table, in the order in which they were added.
struct ExportFieldRules {
    std::vector<ExportFieldRule> rules = {};

    /// The stored text has a line for each rule: "Diagnosis|Urgent|=|Да|AddPrefix|Срочно:|".
    static ExportFieldRules FromText(const QString& text);
    /// Leaves out rules that can't be stored; they would shift the fields of the others.
    QString ToText() const;

    /// Applies the field's rules whose condition `holds`, one after the other.
    ExportedField Apply(const QString& field, const QString& text,
                        const std::function<bool(const ExportFieldRule&)>& holds) const;
};
