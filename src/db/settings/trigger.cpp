/*
 * Converts a table's triggers between the XML kept in a setting and `Triggers`, with a recordset
 * as the step in between. Each trigger is one row, and both directions must use the same five
 * field names. Older Russian words are still understood on reading, but only the current English
 * ones are written.
 */
#include "db/settings/trigger.h"

#include "db/rows/fieldtexts.h"
#include "db/rows/formstate.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

struct WhenWords {
    Trigger::When when;
    QStringView stored;
    QStringView older;
};
// Both directions search this table, so a new event needs an entry here to be read and written.
constexpr WhenWords whenWords[] = {
    {Trigger::When::Insert, u"WhenInsert", u"При добавлении записи"},
    {Trigger::When::Update, u"WhenUpdate", u"При изменении записи"},
    {Trigger::When::FieldUpdate, u"WhenFieldUpdate", u"При изменении поля"},
};

Trigger::When WhenFromText(const QString& text) {
    for (const WhenWords& words : whenWords)
        if (text == words.stored || text == words.older)
            return words.when;
    return Trigger::When::Unknown;
}

// `Unknown` has no entry and gives an empty text, which `WhenFromText` reads back as `Unknown`.
QString WhenToText(Trigger::When when) {
    for (const WhenWords& words : whenWords)
        if (when == words.when)
            return words.stored.toString();
    return {};
}

// An empty type counts as SQL. Any word other than the two for SQL, not just "OpenFile", means a
// file.
Trigger::Operation OperationFromText(const QString& text) {
    const bool isSql = text.isEmpty() || text == u"SQL" || text == u"SQL команда";
    return isSql ? Trigger::Operation::Sql : Trigger::Operation::OpenFile;
}

}  // namespace

Triggers TriggersFromText(const QString& text) {
    Triggers triggers;
    for (const auto rows = XmlToRecordset(text); !rows->Eof(); rows->MoveNext()) {
        const auto textOf = [&](const QString& field) {
            return Values::ToText(GetFieldText(rows.get(), field));
        };
        triggers.push_back({.turnOn = GetFieldText(rows.get(), u"TurnOn"_s).toBool(),
                            .when = WhenFromText(textOf(u"When"_s)),
                            .field = textOf(u"Field"_s),
                            .operation = OperationFromText(textOf(u"OperationType"_s)),
                            .sql = textOf(u"Sql"_s)});
    }
    return triggers;
}

QString TriggersToText(const Triggers& triggers) {
    if (triggers.empty())
        return {};
    // These rows exist only in memory. Their fields must all be appended before `Open`, since an
    // open recordset takes no new ones.
    Recordset rows;
    rows.AppendField(u"TurnOn"_s, Ado::Boolean);
    for (const QString& field : {u"When"_s, u"Field"_s, u"OperationType"_s, u"Sql"_s})
        rows.AppendField(field, Ado::LongVarWChar);
    rows.Open();
    for (const Trigger& trigger : triggers) {
        rows.AddNew();
        rows.Fields(u"TurnOn"_s).SetValue(trigger.turnOn);
        rows.Fields(u"When"_s).SetValue(WhenToText(trigger.when));
        rows.Fields(u"Field"_s).SetValue(trigger.field);
        rows.Fields(u"OperationType"_s)
            .SetValue(trigger.operation == Trigger::Operation::Sql ? u"SQL"_s : u"OpenFile"_s);
        rows.Fields(u"Sql"_s).SetValue(trigger.sql);
        // Completes the row begun by `AddNew`, before the next one is added or the rows are turned
        // into XML.
        rows.Update();
    }
    return RecordsetToXml(&rows, {.recordTag = u"Trigger"_s, .withDeclaration = true});
}
