#include "db/records/lookupadditions.h"

#include "db/queries/lookupsource.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/sqlname.h"
#include "util/values/value.h"

#include <map>

using namespace Qt::StringLiterals;

namespace {

/// One pass over the fields of a record.
class Additions {
public:
    explicit Additions(const TableSettings& settings) : m_settings(settings) {}

    /// True when the field has a list of its own, and it has changed.
    bool Add(const QString& field, const LookupSource& source, const QString& value);

private:
    bool AddToOwnList(const QString& field, const QString& value);
    void AddToTable(const StoredField& offered, const QString& value);

    const TableSettings& m_settings;
    /// Values of one record that go to different fields of a table belong together there too.
    struct AddedRow {
        QVariant key = {};
        QStringList fields = {};
    };
    std::map<QString, AddedRow> m_added;  ///< the last one of each table
};

bool Additions::Add(const QString& field, const LookupSource& source, const QString& value) {
    if (!source.texts.isEmpty())
        return AddToOwnList(field, value);
    if (source.table.isEmpty())
        return false;
    const QString offered = source.field.isEmpty() ? GetFirstTextField(source.table) : source.field;
    if (const StoredField stored = GetStoredField(source.table, offered); !stored.field.isEmpty())
        AddToTable(stored, value);
    return false;
}

bool Additions::AddToOwnList(const QString& field, const QString& value) {
    CDb& db = CDb::Instance();
    // Where it stands: the view of a table shares its settings.
    QString table = m_settings.Table();
    if (m_settings.All().Value(table + u'.' + field + u".Lookups"_s).isEmpty())
        table = PairName(table);
    // It may have grown since the table was opened, by this very record too.
    const QString list = db.GetLookups(table, field);
    const QString separator = list.contains(u"\r\n") ? u"\r\n"_s : u"\r"_s;
    return !list.isEmpty() && !list.split(separator).contains(value, Qt::CaseInsensitive) &&
           db.UpdateLookups(table, field, list + separator + value);
}

void Additions::AddToTable(const StoredField& offered, const QString& value) {
    const QString table = QuoteName(offered.table);
    const QString field = QuoteName(offered.field);
    const QString literal = ValueToSqlForField(value, offered.table, offered.field);
    const SqlResult found =
        ExecuteSql(u"SELECT 1 FROM %1 WHERE %2 = %3"_s.arg(table, field, literal));
    if (!found || Values::HasValue(found.value))
        return;
    AddedRow& added = m_added[offered.table];
    if (Values::HasValue(added.key) && !added.fields.contains(offered.field)) {
        ExecuteSql(u"UPDATE %1 SET %2 = %3 WHERE %4 = %5"_s.arg(
            table, field, literal, QuoteName(GetTableFieldNames(offered.table).value(0)),
            Values::ToText(added.key)));
        added.fields += offered.field;
    } else if (ExecuteSql(u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(table, field, literal))) {
        added = {ExecuteSql(u"SELECT @@IDENTITY"_s).value, {offered.field}};
    }
}

}  // namespace

bool AddIntoLookupList(const RecordChange& change, const TableSettings& settings) {
    Additions additions(settings);
    bool changed = false;
    for (const RecordChange::FieldChange& each : change.fields) {
        const QString text = Values::ToText(each.newValue).trimmed();
        if (text.isEmpty() || !settings.IsFieldOn(each.field, u"AddIntoList"_s))
            continue;
        const LookupSource source = LookupSource::Of(each.field, settings);
        for (const QString& value : source.multiple ? text.split(u", "_s) : QStringList{text})
            changed = additions.Add(each.field, source, value) || changed;
    }
    return changed;
}
