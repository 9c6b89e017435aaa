/*
 * Copies a table from the open server database into a file, first its declaration and then its
 * rows. The server is reached through `CDb::Instance()`, the file through the connection passed
 * in. The declaration comes first because the row copy reads the file's own columns to decide
 * which fields it takes. Columns the file has no type for are named to the caller, and refused
 * rows are counted.
 */
#include "db/upkeep/servercopy.h"

#include "data/backend.h"
#include "data/recordset.h"
#include "data/rows/rowwriter.h"
#include "db/cdb.h"
#include "sql/columntypes.h"
#include "sql/text/sqlname.h"

using namespace Qt::StringLiterals;

namespace {

/// Makes the counter go on behind the server's greatest key, also when no rows are copied: rows of
/// other tables may still hold the old keys.
void CopyCounter(Connection& target, const QString& table) {
    const QString name = QuoteName(table);
    // Read from the server, not from the file. An empty table gives Null, which becomes 0 and ends
    // the work below.
    const qint64 last =
        CDb::Instance().Con().QueryValue(u"SELECT MAX(ID) FROM "_s + name).toLongLong();
    if (last <= 0)
        return;
    // The row exists just to push the file's counter. With a greatest key of 57 the next new row
    // gets 58.
    target.Execute(u"INSERT INTO %1 (ID) VALUES (%2)"_s.arg(name, QString::number(last)));
    target.Execute(u"DELETE FROM "_s + name);
}

/// Nulls are left out, so that texts and yes/no fields take their defaults.
RowWriter::Values ValuesOf(Recordset& row, const std::vector<int>& fields) {
    RowWriter::Values values;
    for (const int index : fields) {
        const Field& field = row.Fields(index);
        if (const QVariant value = field.Value(); !value.isNull())
            values.emplace_back(field.Name(), value);
    }
    return values;
}

/// Returns false when the file refuses the row's values.
bool Insert(RowWriter& writer, const QString& table, const RowWriter::Values& values) {
    try {
        writer.Insert(table, values);
        return true;
    } catch (const DbError& error) {
        // Just these two kinds concern the values of a single row. Other errors end the whole
        // copy.
        if (error.kind() != DbError::Kind::Duplicate && error.kind() != DbError::Kind::Mismatch)
            throw;
        return false;
    }
}

}  // namespace

QStringList CopyServerTableDeclaration(Connection& target, const QString& table) {
    const std::vector<SchemaColumn> columns = CDb::Instance().Cat().Columns(table);
    std::vector<FieldShape> shapes;
    for (const SchemaColumn& column : columns)
        shapes.push_back({column.name, column.type, column.size, column.counter});
    target.Execute(
        BuildCreateTableSqlFromColumns(table, shapes, table != u"tblSettings", Engine::File));

    // Reads back what the file really made, since a column without a type there is missing from
    // it.
    Catalogue made(target);
    QStringList leftOut;
    for (const SchemaColumn& column : columns) {
        if (IsReplicationField(column.name))
            continue;
        if (!made.FindTable(table)->Find(column.name)) {
            leftOut += table + u'.' + column.name;
        } else if (column.unique && column.nullable && IsTextFieldType(column.type)) {
            // As empty texts its Nulls would be duplicates.
            made.SetNullable(table, column.name, true);
            // `ValuesOf` leaves Nulls out, so a remaining default would be filled in for them.
            made.SetDefault(table, column.name, {});
        } else if (column.name == u"ID") {
            CopyCounter(target, table);
        }
    }
    return leftOut;
}

qint64 CopyServerTableRows(Connection& target, const QString& table,
                           const std::function<void(int)>& progress) {
    Recordset rows;
    rows.Open(u"SELECT * FROM "_s + QuoteName(table), CDb::Instance().Con(), Recordset::Keyset,
              Recordset::ReadOnlyLock);
    // Positions in the server's recordset, but of the columns that the file has.
    std::vector<int> fields;
    for (const SchemaColumn& column : Catalogue(target).Columns(table))
        if (const int index = rows.FieldIndex(column.name); index >= 0)
            fields.push_back(index);

    const std::unique_ptr<RowWriter> writer = target.GetBackend().NewWriter();
    const qint64 total = rows.RecordCount();
    qint64 refused = 0;
    // Starts below 0 so that 0 percent is reported too. With 1000 rows, row 1 reports 0 and row 5
    // is the next to report, with 1.
    int shown = -1;
    for (qint64 done = 1; !rows.Eof(); rows.MoveNext(), ++done) {
        if (!Insert(*writer, table, ValuesOf(rows, fields)))
            ++refused;
        if (const int percent = qRound(100.0 * double(done) / double(total)); percent != shown)
            progress(shown = percent);
    }
    return refused;
}
