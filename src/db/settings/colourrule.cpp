/*
 * Converts colour rules between their stored text, one rule per line with parts split by "|", and
 * a list of structs.
 */
#include "db/settings/colourrule.h"

#include "util/values/number.h"

#include <QStringList>

ColourRules ColourRulesFromText(const FormulaText& text) {
    ColourRules rules;
    for (const QString& line : text.Text().split(u'\r')) {
        if (line.trimmed().isEmpty())
            continue;
        const QString property = line.section(u'|', 0, 0).trimmed();
        // The value is everything from the fifth part on, so it may contain "|" itself:
        // "|255|Phone|=|a|b" gives ForeColor, 255, Phone, "=" and "a|b".
        rules.push_back(
            {.property = property.isEmpty() ? ColourRule::textColour.toString() : property,
             .colour = int(qint64(Values::Round(Values::Val(line.section(u'|', 1, 1))))),
             .column = line.section(u'|', 2, 2),
             .op = line.section(u'|', 3, 3),
             .value = text.As(line.section(u'|', 4))});
    }
    return rules;
}

QString ColourRulesToText(const ColourRules& rules) {
    QStringList lines;
    for (const ColourRule& rule : rules)
        lines += QStringList{rule.property, QString::number(rule.colour), rule.column, rule.op,
                             rule.value}
                     .join(u'|');
    return lines.join(u'\r');
}
