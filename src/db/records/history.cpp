/*
 * Turns a RecordChange into rows of the update history. WriteUpdateHistory decides whether to
 * write, how the record is identified and what may be shown, then hands one filled structure after
 * another to AddUpdateHistoryRecord, which builds and runs the INSERT. Keys that are not whole
 * numbers travel inside the text of the new value.
 */
#include "db/records/history.h"

#include "db/cdb.h"
#include "db/records/confidential.h"
#include "db/tables/fields.h"
#include "sql/filters/dateliterals.h"
#include "util/text/literals.h"
#include "util/text/quote.h"
#include "util/values/clock.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

// Both old and new values, and keys as well, pass through here so that no confidential content
// reaches the history.
QString ShownValue(const RecordChange& change, const QString& field, const QVariant& value) {
    return IsConfidentialField(change.table, field) ? maskedValue : Values::ToText(value);
}

}  // namespace

void AddUpdateHistoryRecord(const UpdateHistoryRecord& record) {
    constexpr int columnSize = 255;
    CDb& db = CDb::Instance();
    QStringList values = {ToSqlDateTimeLiteral(Values::Now(), u'#', true)};
    // Texts are cut before they are quoted. Cutting afterwards could remove the closing quote or
    // split a doubled one.
    for (const QString& text : {record.table, record.field, record.oldValue, record.newValue})
        values += QuoteValue(text.left(columnSize));
    values += {ToSqlLiteral(record.key, Ado::Integer, u"NULL"), QString::number(record.userId)};
    db.Con().Execute(
        u"INSERT INTO tblUpdatesHistory (UpdateTime, TableName, FieldName, OldValue, "
        u"NewValue, KeyFieldID, UserID) VALUES ("_s +
        values.join(u", ") + u')');
}

void WriteUpdateHistory(const RecordChange& change) {
    const CDb& db = CDb::Instance();
    if (!db.UpdatesHistoryOn())
        return;
    const bool isNumbered = Ado::IsWhole(GetFieldType(change.table, change.keyField).type);
    UpdateHistoryRecord record{.table = change.baseTable,
                               .key = isNumbered ? change.key : QVariant(),
                               .userId = db.UserID()};
    if (change.isNew) {
        record.field = change.keyField;
        record.oldValue = u"<new>"_s;
        record.newValue = ShownValue(change, change.keyField, change.key);
        return AddUpdateHistoryRecord(record);
    }
    // The history's key column holds whole numbers only, so any other key goes before the value.
    QString prefix;
    // With key field Code and key A7, a new value of 15 is stored as "(Code=A7) 15". The prefix
    // counts towards the column size, so a long text loses its end and not the key.
    if (!isNumbered && Values::HasValue(change.key))
        prefix =
            u"(%1=%2) "_s.arg(change.keyField, ShownValue(change, change.keyField, change.key));
    // One structure is reused for all fields; table, key and user stay as set above.
    for (const RecordChange::FieldChange& field : change.fields) {
        record.field = field.field;
        record.oldValue = ShownValue(change, field.field, field.oldValue);
        record.newValue = prefix + ShownValue(change, field.field, field.newValue);
        AddUpdateHistoryRecord(record);
    }
}
