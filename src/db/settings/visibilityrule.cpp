/*
 * Converts visibility rules between their stored text and `VisibilityRules`, and splits the lists
 * of field names in them.
 */
#include "db/settings/visibilityrule.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QStringList ShownFieldsFromText(const QString& text) {
    static const QRegularExpression betweenNames(u"[, ]+"_s);
    return text.split(betweenNames, Qt::SkipEmptyParts);
}

VisibilityRules VisibilityRulesFromText(const FormulaText& text) {
    VisibilityRules rules;
    // One carriage return anywhere makes "~" an ordinary character. Without any, "~" ends a rule,
    // so "A|=|1|X~B|=|2|Y" holds two.
    const QChar lineEnd = text.Text().contains(u'\r') ? u'\r' : u'~';
    for (const QString& line : text.Text().split(lineEnd)) {
        const QStringList parts = QString(line).remove(u'\n').split(u'|');
        // Drops incomplete lines, among them the empty one that a closing line end leaves behind.
        if (parts.size() >= 4)
            rules.push_back({.field = parts[0],
                             .op = parts[1],
                             .value = text.As(parts[2]),
                             .shown = ShownFieldsFromText(parts[3])});
    }
    return rules;
}

QString VisibilityRulesToText(const VisibilityRules& rules) {
    QStringList lines;
    for (const VisibilityRule& rule : rules)
        lines += QStringList{rule.field, rule.op, rule.value, rule.shown.join(u", ")}.join(u'|');
    // Without a carriage return in the text, a "~" would be read as the end of a rule.
    const bool needsLineEnd = lines.size() == 1 && lines[0].contains(u'~');
    // Two or more rules already have a carriage return between them, so only a single rule may
    // need one added.
    return lines.join(u'\r') + (needsLineEnd ? u"\r"_s : QString());
}
