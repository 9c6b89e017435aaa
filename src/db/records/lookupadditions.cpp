#include "db/records/lookupadditions.h"

#include "data/replica/replica.h"
#include "db/queries/lookupsource.h"
#include "db/records/confidential.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

#include <map>

using namespace Qt::StringLiterals;

namespace {

/// Adds the values of one record to their lists. Its functions throw when a value can't be added.
class Additions {
public:
    explicit Additions(const TableSettings& settings) : m_settings(settings) {}

    void Add(const QString& field, const LookupSource& source, const QString& value);

    ListAdditions result;

private:
    void AddToOwnList(const QString& field, const QString& value);
    void AddToTable(const QString& shownTable, const QString& shownField, const QString& value);

    const TableSettings& m_settings;
    /// Values that go to different fields of one lookup table share one new row there.
    struct AddedRow {
        qint64 key = 0;  ///< 0 in a table without a counter, where the row can't be found again.
        QStringList fields = {};
    };
    std::map<QString, AddedRow> m_lastAdded;
};

void Additions::Add(const QString& field, const LookupSource& source, const QString& value) {
    if (!source.texts.isEmpty())
        AddToOwnList(field, value);
    else if (!source.table.isEmpty())
        AddToTable(source.table,
                   source.field.isEmpty() ? GetFirstTextField(source.table) : source.field, value);
}

void Additions::AddToOwnList(const QString& field, const QString& value) {
    CDb& db = CDb::Instance();
    // A table and its view share their settings, so the list may be stored under either name.
    QString table = m_settings.Table();
    if (m_settings.All().Value(table + u'.' + field + u".Lookups"_s).isEmpty())
        table = PairName(table);
    // The list may have grown since the table was opened.
    const QString list = db.GetLookups(table, field);
    const QString grown = LookupSource{.texts = list}.TextsWith(value);
    if (list.isEmpty() || grown == list)
        return;
    db.StoreLookups(table, field, grown);
    result.settingsChanged = true;
}

void Additions::AddToTable(const QString& shownTable, const QString& shownField,
                           const QString& value) {
    const StoredField stored = GetStoredField(shownTable, shownField);
    // A partial replica can't tell a new value from one that it lacks, and a second row with that
    // value would stop the next exchange.
    if (stored.field.isEmpty() || CDb::Instance().ReplicaType() == ReplicaType::Partial)
        return;
    Connection& connection = CDb::Instance().Con();
    const QString table = QuoteName(stored.table);
    const QString field = QuoteName(stored.field);
    const QString literal = ValueToSqlForField(value, stored.table, stored.field);
    if (Values::HasValue(
            connection.QueryValue(u"SELECT 1 FROM %1 WHERE %2 = %3"_s.arg(table, field, literal))))
        return;
    if (!MayAdd(shownTable) || !MayAdd(stored.table) || !MayChangeField(shownTable, shownField))
        throw ChangeRefusal();

    AddedRow& added = m_lastAdded[stored.table];
    if (added.key != 0 && !added.fields.contains(stored.field)) {
        connection.Execute(u"UPDATE %1 SET %2 = %3 WHERE %4"_s.arg(
            table, field, literal, KeyCondition(stored.table, added.key)));
        added.fields += stored.field;
    } else {
        connection.Execute(u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(table, field, literal));
        added = {connection.Identity(), {stored.field}};
    }
}

}  // namespace

ListAdditions AddIntoLookupList(const RecordChange& change, const TableSettings& settings) {
    Additions additions(settings);
    for (const RecordChange::FieldChange& each : change.fields) {
        const QString text = Values::ToText(each.newValue).trimmed();
        if (text.isEmpty() || !settings.IsFieldOn(each.field, u"AddIntoList"_s))
            continue;
        const LookupSource source = LookupSource::Of(each.field, settings);
        try {
            for (const QString& value : source.multiple ? text.split(u", "_s) : QStringList{text})
                additions.Add(each.field, source, value);
        } catch (const DbError& error) {
            additions.result.failures += u"Значение не добавлено в список поля \"%1\". %2"_s.arg(
                CaptionOf(change.table, each.field),
                WithoutSecret(error, change.table, each.field).Text());
        }
    }
    return additions.result;
}
