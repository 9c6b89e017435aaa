#include "db/records/history.h"

#include "db/cdb.h"
#include "db/statements.h"
#include "sql/dateliterals.h"
#include "util/text/quote.h"
#include "util/values/clock.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

bool AddUpdateHistoryRecord(const UpdateHistoryRecord& record) {
    constexpr int columnSize = 255;
    const QChar quote = DateQuote(CDb::Instance().DbEngine());
    QStringList values = {ToSqlDateTimeLiteral(Values::Now(), quote, true)};
    for (const QString& text : {record.table, record.field, record.oldValue, record.newValue})
        values += QuoteValue(text.left(columnSize));
    values += {QString::number(record.key), QString::number(record.userId)};
    return bool(
        ExecuteSql(u"INSERT INTO tblUpdatesHistory (UpdateTime, TableName, FieldName, OldValue, "
                   u"NewValue, KeyFieldID, UserID) VALUES ("_s +
                   values.join(u", ") + u')'));
}

bool WriteUpdateHistory(const RecordChange& change) {
    const CDb& db = CDb::Instance();
    if (!db.UpdatesHistoryOn())
        return true;
    UpdateHistoryRecord record{.table = change.baseTable, .key = change.key, .userId = db.UserID()};
    if (change.isNew) {
        record.field = change.keyField;
        record.oldValue = u"<new>"_s;
        record.newValue = QString::number(change.key);
        return AddUpdateHistoryRecord(record);
    }
    bool written = true;
    for (const RecordChange::FieldChange& field : change.fields) {
        record.field = field.field;
        record.oldValue = Values::ToText(field.oldValue);
        record.newValue = Values::ToText(field.newValue);
        written &= AddUpdateHistoryRecord(record);
    }
    return written;
}
