#pragma once

#include "db/settings/formulatext.h"

#include <QString>

#include <vector>

/// Gives a colour or a bold font to the rows whose record meets a condition. The rules of a table
/// are its setting "ColorizeRools".
struct ColourRule {
    static constexpr QStringView textColour = u"ForeColor";
    static constexpr QStringView backColour = u"BackColor";
    static constexpr QStringView bold = u"FontBold";

    QString property;  ///< One of the three above.
    int colour = 0;
    QString column;  ///< A caption or a field name.
    QString op;
    FormulaText value;

    bool operator==(const ColourRule&) const = default;
};
using ColourRules = std::vector<ColourRule>;

/// Reads the stored form, which has a line for each rule: "ForeColor|255|Аллергии|<>|".
ColourRules ColourRulesFromText(const FormulaText& text);
QString ColourRulesToText(const ColourRules& rules);
