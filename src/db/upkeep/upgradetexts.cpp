/*
 * Rewrites setting texts stored by older versions into the current format, working on the texts
 * alone. Delimited lists go through ConvertItems, which hands each item to a converter and returns
 * the original text when no item changed. The converters recognise the old form by its number of
 * fields or its first words, and let anything else pass. Some steps depend on order:
 * AddOperationTypes looks for the layout that UpgradeTriggers writes, and AddClearDbItem looks for
 * XML tags, which are gone once UpgradeMenu has converted the menu.
 */
#include "db/upkeep/upgradetexts.h"

#include "data/jet/tokens.h"
#include "db/rows/fieldtexts.h"
#include "db/rows/formstate.h"
#include "db/statements.h"
#include "sql/filters/filteroperator.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "util/text/lists.h"
#include "util/text/match.h"
#include "util/text/patterns.h"
#include "util/text/trim.h"
#include "util/values/value.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Cut at each ";" outside literals.
QStringList SplitStatements(const QString& text) {
    // The End token closes the last statement, which therefore needs no ";" of its own: "a; b"
    // gives "a" and "b".
    const Jet::Tokens tokens(text);
    QStringList statements;
    qsizetype start = 0;
    for (const Jet::Token& token : tokens.All()) {
        if (token.kind != Jet::Token::Kind::End && !tokens.IsSymbol(token, u";"))
            continue;
        statements += TrimAll(text.sliced(start, token.start - start));
        start = token.start + token.length;
    }
    return statements;
}

// Turns six fields into nine: "a|b|c|GENERATE x|e|f.doc" becomes "a|b|c|NEW
// x|e|1|OpenFile|f.doc|". A converted button no longer has six fields, so a second run leaves it
// alone. Without a file, the command stays empty too.
QString UpgradeToolbarButton(const QString& button) {
    QStringList fields = button.trimmed().split(u'|');
    if (fields.size() != 6)
        return button;
    const QString file = fields.takeLast();
    fields[3] = ReplacePrefix(fields[3], u"GENERATE", u"NEW");
    fields += {u"1"_s, file.isEmpty() ? QString() : u"OpenFile"_s, file, QString()};
    return fields.join(u'|');
}

// Drops the period, splits the condition in two and puts "1" in front: "a|b|Раз в день|< 5|e|f"
// becomes "1|a|b|<|5|e|f". The seven fields of the result keep it from being converted again.
QString UpgradeReminder(const QString& rule) {
    static const QStringList periods = {u"Раз в минуту"_s, u"Раз в день"_s};
    static const QStringList operators = {u"="_s, u"<"_s, u">"_s, u"LIKE"_s};
    const QStringList fields = rule.split(u'|');
    if (fields.size() != 6 || !periods.contains(fields[2]))
        return rule;
    QString condition = fields[3].trimmed();
    // A condition without an operator meant equality, and was relative to NOW unless it named NOW
    // itself: "+ 3" becomes "= NOW + 3", hence the operator "=" and the value "NOW + 3".
    // Afterwards the text begins with an operator, which the cut by its length below relies on.
    if (!StartsWithAny(condition, operators)) {
        const bool hasNow = condition.contains(u"NOW", Qt::CaseInsensitive);
        condition.prepend(hasNow ? u"= "_s : u"= NOW "_s);
    }
    const QString comparison = GetConditionOperator(condition);
    const QString value = condition.sliced(comparison.size()).trimmed();
    return QStringList{u"1"_s, fields[0], fields[1], comparison, value, fields[4], fields[5]}.join(
        u'|');
}

template <class Convert>
QString ConvertItems(const QString& list, const QString& separator, Convert&& convert,
                     const QString& newSeparator) {
    QStringList items = list.split(separator);
    const QStringList before = items;
    for (QString& item : items)
        item = convert(item);
    // An unchanged list keeps its old separators as well; `newSeparator` is used only when at
    // least one item was converted.
    return items == before ? list : items.join(newSeparator);
}

}  // namespace

std::optional<LookupTableAndField> SplitLookupSource(const QString& text) {
    // Two dots, as in a formula joining two fields, are refused. The pattern asks for a table
    // prefix such as "tbl" or "qdf", at least one more character before the dot and at least one
    // after it.
    if (text.count(u'.') != 1 || !IsLike(text, u"[qt][db][fl]*?.?*", true))
        return {};
    return LookupTableAndField{text.section(u'.', 0, 0).trimmed(), text.section(u'.', 1)};
}

QString UpgradeTreeLevels(const QString& levels,
                          const std::function<QString(const QString& caption)>& fieldOf) {
    const auto convert = [&](const QString& level) {
        const QString caption = level.section(u'|', 1, 1);
        const QString field = caption.isEmpty() ? QString() : fieldOf(caption);
        // A level without a known caption stays as it is. A current level has its sort order in
        // second place, so it survives as long as `fieldOf` knows no caption of that name.
        if (field.isEmpty())
            return level;
        // Any order other than this one counts as descending.
        const bool ascends = level.section(u'|', -1) == u"По возрастанию";
        return field + (ascends ? u"|Ascending|FromTable"_s : u"|Descending|FromTable"_s);
    };
    return ConvertItems(levels, u"\r"_s, convert, u"\r"_s);
}

QString UpgradeTriggers(const QString& triggers) {
    static const std::pair<QString, QString> events[] = {{u"FOR INSERT DO"_s, u"WhenInsert"_s},
                                                         {u"FOR UPDATE DO"_s, u"WhenUpdate"_s}};
    // Text that is already XML stops here. The check also means that the first statement sets
    // `when` before it is used.
    if (!StartsWithAny(triggers, {events[0].first, events[1].first}))
        return triggers;
    QString xml = u"<?xml version=\"1.0\" encoding=\"cp1251\"?>"_s;
    QString when;
    // A statement without a phrase of its own belongs to the event before it: "FOR INSERT DO A; B;
    // FOR UPDATE DO C" gives WhenInsert for A and B, and WhenUpdate for C.
    for (QString statement : SplitStatements(triggers)) {
        for (const auto& [phrase, event] : events) {
            if (!StartsWith(statement, phrase))
                continue;
            when = event;
            statement = TrimAll(statement.sliced(phrase.size()));
            break;
        }
        // Both values go into one call of arg, so a "%1" or "%2" inside the statement is not taken
        // for a placeholder.
        xml +=
            u"\r\n<Trigger>\r\n<TurnOn>-1</TurnOn>\r\n<When>%1</When>\r\n<Field></Field>\r\n"
            u"<Sql>%2</Sql>\r\n</Trigger>"_s.arg(when, statement);
    }
    return xml;
}

QString AddOperationTypes(const QString& triggers) {
    // Once the new tag stands between the two, the sought text no longer occurs, so a second run
    // changes nothing.
    return QString(triggers).replace(u"</Field>\r\n<Sql>"_s,
                                     u"</Field>\r\n<OperationType>SQL</OperationType>\r\n<Sql>"_s);
}

LinkKind GuessLinkButton(const QString& field) {
    // The order decides when several kinds match: "WebFile" is a file, not a web page. "Document#"
    // takes a single digit at the end, as in "Document1".
    static const std::pair<LinkKind, QStringList> kinds[] = {
        {LinkKind::File, {u"*Path*"_s, u"*File*"_s, u"*Doc"_s, u"Document#"_s}},
        {LinkKind::Web, {u"*web*"_s, u"*site*"_s, u"*www*"_s, u"*URL"_s}},
        {LinkKind::Email, {u"*mail*"_s}},
        {LinkKind::Phone, {u"*Phone*"_s, u"*Fax*"_s}},
    };
    for (const auto& [kind, patterns] : kinds)
        if (IsLikeAny(field, false, patterns))
            return kind;
    return LinkKind::File;
}

QString UpgradeToolbar(const QString& toolbar) {
    // A comma in the tip of a single button divides nothing.
    const bool isSingle = toolbar.count(u'|') <= 8;
    return ConvertItems(toolbar, isSingle ? u"~"_s : DetectListSeparator(toolbar, u"~"_s),
                        UpgradeToolbarButton, u"~"_s);
}

QString UpgradeReminders(const QString& rules) {
    return ConvertItems(rules, u"~"_s, UpgradeReminder, u"~"_s);
}

QString AddReadOnlyFlag(const QString& subTables) {
    // Five bars are six fields. With the flag there are six bars, so it is not added twice.
    return subTables.count(u'|') == 5 ? subTables + u"|0"_s : subTables;
}

QString UpgradeRecordRules(
    const QString& rules, const std::function<QStringList(const RecordPermissionRule&)>& soughtBy) {
    // Finds "%", "_" or a closed pair of brackets such as "[a-c]"; a lone "[" does not count.
    static const QRegularExpression wildcard(u"[%_]|\\[[^]]*\\]"_s);
    PermissionRules upgraded = PermissionRules::FromText({}, rules);
    bool isChanged = false;
    for (RecordPermissionRule& rule : upgraded.records) {
        // Only operators that look for a part of a text and add the wildcards themselves are of
        // interest. A rule with an unknown operator is kept as it is.
        const FilterOperator* op = FilterOperator::Find(rule.op);
        if (!op || !op->IsLike() || op->TakesPattern())
            continue;
        QStringList sought = soughtBy(rule);
        // Without wildcards the rule finds the same as before and can stay. One text with a
        // wildcard is enough to convert all texts of the rule, because they share its operator.
        if (sought.filter(wildcard).isEmpty())
            continue;
        // This must come before the asterisks are added, or an empty text could become "**" and
        // match everything.
        sought.removeAll(QString());
        for (QString& text : sought)
            text = (op->anyBefore ? u"*"_s : QString()) + ToProgramWildcards(text) +
                   (op->anyBehind ? u"*"_s : QString());
        // The new operator takes a pattern as written, so the asterisks that the former one
        // implied are now part of the value.
        rule.op = FilterOperator::FindBySql(op->sql)->word.toString();
        rule.value = sought.join(u';');
        isChanged = true;
    }
    return isChanged ? upgraded.RecordRulesToText() : rules;
}

QString AddClearDbItem(const QString& menu) {
    const QString caption = u"Очистить базу данных..."_s;
    // The caption shows that the item is already there, which makes a second run harmless.
    if (menu.contains(caption, Qt::CaseInsensitive))
        return menu;
    // The new item takes over the name of the separator, which moves on to mnuFileItems4. The
    // replacement ends inside the separator's tag, so its remaining attributes still follow. A
    // menu without this separator stays unchanged.
    return QString(menu).replace(
        u"<Menu Name=\"mnuFileItems3\" Caption=\"-\""_s,
        u"<Menu Name=\"mnuFileItems3\" Caption=\"%1\" Visible=\"1\" Enabled=\"1\" "
        u"Command=\"ClearDb\" "
        u"Parameter=\"\" />\r\n<Menu Name=\"mnuFileItems4\" Caption=\"-\""_s.arg(caption));
}

QString UpgradeMenu(const QString& menu) {
    if (!menu.startsWith(u'<'))
        return menu;
    // The order of these names is the order of the fields in the converted line.
    static const QStringList names =
        u"Name Visible Enabled Caption Command Parameter"_s.split(u' ');
    const std::unique_ptr<Recordset> rows = XmlToRecordset(menu, true);
    QStringList items;
    // The check for an open recordset has to come before Eof. If the XML gave no rows, `items`
    // stays empty and the old menu is returned.
    for (; RecordsetIsOpen(rows.get()) && !rows->Eof(); rows->MoveNext()) {
        QStringList fields;
        for (const QString& name : names)
            fields += Values::ToText(GetFieldText(rows.get(), name));
        items += fields.join(u'|');
    }
    return items.isEmpty() ? menu : items.join(u"\r\n"_s);
}
