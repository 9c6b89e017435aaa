#pragma once

#include "db/settings/formulatext.h"

#include <QString>
#include <QStringList>

#include <vector>

/// Of the records that meet a condition only these fields are shown.
struct VisibilityRule {
    QString field;
    QString op;
    FormulaText value;
    QStringList shown;

    bool operator==(const VisibilityRule&) const = default;
};
using VisibilityRules = std::vector<VisibilityRule>;

/// Reads field names that are separated by commas or blanks.
QStringList ShownFieldsFromText(const QString& text);
/// Reads the stored form, which has a line for each rule: "Kind|=|Поставщик|Name, Phone".
VisibilityRules VisibilityRulesFromText(const FormulaText& text);
QString VisibilityRulesToText(const VisibilityRules& rules);
