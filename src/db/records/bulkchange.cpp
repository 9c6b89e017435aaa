/*
 * Sets a yes/no field in many records, batch by batch inside one transaction. For a batch, Ticking
 * first selects the records that may change and don't hold the value yet, then updates them with
 * one statement and runs the follow-up for them one by one. Counts and follow-up results add up in
 * the Ticking object, and the follow-up is finished only after the commit.
 */
#include "db/records/bulkchange.h"

#include "db/records/followup.h"
#include "db/records/rowsave.h"
#include "db/records/rowset.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/sqlname.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

// Limits how many keys the condition of one SELECT or UPDATE has to list.
constexpr qsizetype recordsPerStatement = 500;

class Ticking {
public:
    Ticking(const QString& table, const QString& field, bool value)
        : m_table(table), m_field(field), m_value(value), m_settings(table) {}

    void Tick(const QVariantList& keys);

    BulkResult result;
    FollowUp followUp;

private:
    /// Returns the keys of the records that the user may change and that hold the other value.
    QVariantList KeysToChange(const QVariantList& keys);

    const QString m_table;
    const QString m_field;
    const bool m_value;
    const TableSettings m_settings;
    // This and the key field are worked out from m_table, so they must stay declared below it.
    const QString m_baseTable = GetBaseTable(m_table);
    const QString m_keyField = KeyFieldOf(m_table);
};

QVariantList Ticking::KeysToChange(const QVariantList& keys) {
    const RowSet allowed = RowSet::WithValues(m_table, m_keyField, keys)
                               .Visible()
                               .Where(ChangeableRecordsWhere(m_table));
    Recordset rows;
    rows.Open(u"SELECT DISTINCT %1, %2%3"_s.arg(QuoteName(m_keyField), QuoteName(m_field),
                                                allowed.FromWhere()),
              CDb::Instance().Con(), Recordset::Static);
    // Keys without a row are hidden, locked or gone. If 500 keys give 480 rows, 20 are skipped,
    // and if 100 of those rows hold the value already, 380 keys are returned.
    result.skipped += int(keys.size() - rows.RecordCount());
    QVariantList changing;
    // Rows count from 1 but columns from 0. A null reads as false here, so clearing the field
    // leaves such a record alone.
    for (qint64 row = 1; row <= rows.RecordCount(); ++row)
        if (rows.ValueAt(row, 1).toBool() != m_value)
            changing += rows.ValueAt(row, 0);
    return changing;
}

void Ticking::Tick(const QVariantList& keys) {
    const QVariantList changing = KeysToChange(keys);
    if (changing.isEmpty())
        return;
    // The table may be a query that shows the field under another name, so the update goes to the
    // base table and the stored field. Jet stores yes as -1.
    const int written = CDb::Instance().Con().Execute(u"UPDATE %1 SET %2 = %3 WHERE %4"_s.arg(
        QuoteName(m_baseTable), QuoteName(GetStoredField(m_table, m_field).field),
        m_value ? u"-1"_s : u"0"_s,
        RowSet::WithValues(m_baseTable, KeyFieldOf(m_baseTable), changing).condition));
    // A key that several records share would reach some that are not shown or not allowed.
    if (written != changing.size())
        throw DbError::ReadOnly(u"В таблице нет поля, по которому различаются записи."_s);
    result.changed += written;

    RecordChange change{.table = m_table, .baseTable = m_baseTable, .keyField = m_keyField};
    // The old value needs no reading, because KeysToChange has kept only records that held the
    // opposite.
    change.Add(m_field, !m_value, m_value);
    for (const QVariant& key : changing) {
        change.key = key;
        followUp.Append(RunFollowUp(change, m_settings));
    }
}

}  // namespace

BulkResult TickRecords(const QString& table, const QString& field, const QVariantList& keys,
                       bool value, const std::function<void(int percent)>& progress) {
    Transaction transaction(CDb::Instance().Con());
    RequireChangeableField(table, field);
    Ticking ticking(table, field, value);
    for (qsizetype done = 0; done < keys.size(); done += recordsPerStatement) {
        // The percentage is that of the keys before this batch: 1200 keys report 0, 41 and 83, and
        // never 100.
        if (progress)
            progress(int(done * 100 / keys.size()));
        ticking.Tick(keys.mid(done, recordsPerStatement));
    }
    transaction.Commit();
    // Files that triggers ask to open are kept only when a single key was passed, even if just one
    // of several records changed.
    if (keys.size() > 1)
        ticking.followUp.triggers.filesToOpen.clear();
    FinishFollowUp(ticking.followUp);
    return ticking.result;
}
