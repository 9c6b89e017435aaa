/*
 * Keeps the rules for exported fields as text and applies them to one field's value. Each action
 * code is tied to a function that edits an `ExportedField`, and `Apply` passes one result through
 * the matching rules in turn. Conditions are not tested here: the caller hands in a function for
 * that.
 */
#include "office/word/exportfieldrules.h"

#include <QStringList>

#include <algorithm>

namespace {

using Rule = const ExportFieldRule&;

// This order is the stored format. `FromText` reads the seven parts back by position, so the two
// must change together.
QStringList FieldsOf(Rule rule) {
    return {rule.roolField, rule.field, rule.op, rule.value, rule.action, rule.param1, rule.param2};
}

void Replace(ExportedField& field, Rule rule) {
    // With an empty search text, Qt would insert the replacement around every character.
    if (!rule.param1.isEmpty())
        field.text.replace(rule.param1, rule.param2, Qt::CaseInsensitive);
}

// The stored number has red in its low byte.
void SetColor(ExportedField& field, Rule rule) {
    bool isNumber = false;
    const quint32 stored = rule.param1.toUInt(&isNumber);
    // Other texts and larger numbers leave the colour unset.
    if (isNumber && stored <= 0xFFFFFF)
        field.color = (stored & 0xFF) << 16 | (stored & 0xFF00) | stored >> 16;
}

}  // namespace

// Prefix, suffix and colour are overwritten, so the last matching rule wins, while replacements
// work on the text that earlier ones left. `apply` is a plain function pointer, so the lambdas
// can't capture anything.
const std::vector<ExportFieldAction>& ExportFieldActions() {
    static const std::vector<ExportFieldAction> actions = {
        {u"DoNotShowField", u"Не выводить поле", u"", u"",
         [](ExportedField& field, Rule) { field.shown = false; }},
        {u"AddPrefix", u"Добавить приставку...", u"Приставка", u"",
         [](ExportedField& field, Rule rule) { field.prefix = rule.param1; }},
        {u"AddSuffix", u"Добавить окончание...", u"Окончание", u"",
         [](ExportedField& field, Rule rule) { field.suffix = rule.param1; }},
        {u"AddPrefixAndSuffix", u"Добавить приставку и окончание...", u"Приставка", u"Окончание",
         [](ExportedField& field, Rule rule) {
             field.prefix = rule.param1;
             field.suffix = rule.param2;
         }},
        {u"FindAndReplace", u"Найти и заменить в тексте...", u"Найти", u"Заменить на", Replace},
        {u"FieldInBold", u"Текст поля жирным шрифтом", u"", u"",
         [](ExportedField& field, Rule) { field.bold = true; }},
        {u"FieldByColor", u"Текст поля выделить цветом...", u"Цвет", u"", SetColor}};
    return actions;
}

bool ExportFieldRule::CanBeStored() const {
    return std::ranges::none_of(FieldsOf(*this).join(QString()),
                                [](QChar c) { return c == u'|' || c == u'\r' || c == u'\n'; });
}

ExportFieldRules ExportFieldRules::FromText(const QString& text) {
    ExportFieldRules read;
    for (const QString& line : text.split(u'\r', Qt::SkipEmptyParts)) {
        QStringList parts = line.split(u'|');
        // Makes the indexes below valid for any line: "Name||||FieldInBold" has five parts and
        // gets two empty ones, and surplus parts are cut off.
        parts.resize(7);
        read.rules.push_back(
            {parts[0], parts[1], parts[2], parts[3], parts[4], parts[5], parts[6]});
    }
    return read;
}

QString ExportFieldRules::ToText() const {
    QStringList lines;
    for (Rule rule : rules)
        if (rule.CanBeStored())
            lines << FieldsOf(rule).join(u'|');
    return lines.join(u'\r');
}

ExportedField ExportFieldRules::Apply(const QString& field, const QString& text,
                                      const std::function<bool(Rule)>& holds) const {
    ExportedField result{text};
    for (Rule rule : rules) {
        // The name is compared first, so `holds` runs only for rules of this field.
        if (rule.roolField.compare(field, Qt::CaseInsensitive) != 0 || !holds(rule))
            continue;
        // A code that matches no action leaves the result as it is.
        for (const ExportFieldAction& action : ExportFieldActions())
            if (action.code == rule.action)
                action.apply(result, rule);
    }
    return result;
}
