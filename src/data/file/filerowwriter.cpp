/*
 * Builds INSERT, UPDATE and DELETE statements with a placeholder for each value and runs them
 * through `Run`, which keeps each statement under its SQL text. Rows with the same fields in the
 * same order therefore share one statement. Each write first calls `BeforeWrite` on the
 * connection, and inserted or updated values pass through `Converted`.
 */
#include "data/file/filerowwriter.h"

#include "data/connection.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/fieldrule.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

qint64 FileRowWriter::Insert(const QString& table, const Values& values) {
    QStringList names, places;
    for (const auto& [name, value] : values) {
        names += u'[' + name + u']';
        places += u"?"_s;
    }
    const Schema& schema = m_connection.CurrentSchema();
    const SchemaTable* stored = schema.FindTable(table);
    // A key that the caller gives is kept. Otherwise the SQL calls a function for it: a table
    // Orders with the key ID and a value for Name gives "([Name], [ID]) VALUES (?,
    // jet_new_key('Orders'))". The key adds no placeholder, so the values still match theirs.
    if (stored && schema.DrawsKeys(*stored) && !names.contains(u'[' + stored->key + u']')) {
        names += u'[' + stored->key + u']';
        places += u"jet_new_key('%1')"_s.arg(QString(stored->name).replace(u'\'', u"''"_s));
    }
    // SQLite doesn't accept empty lists of fields and values.
    const QString row =
        names.empty() ? u"DEFAULT VALUES"_s
                      : u'(' + names.join(u", ") + u") VALUES ("_s + places.join(u", ") + u')';
    m_connection.BeforeWrite(table);
    Run(u"INSERT INTO [%1] "_s.arg(table) + row, Converted(table, values));
    return sqlite3_last_insert_rowid(m_connection.File().Handle());
}

void FileRowWriter::Update(const QString& table, const QString& keyField, qint64 key,
                           const Values& values) {
    QStringList names, assignments;
    for (const auto& [name, value] : values) {
        names += name;
        assignments += u'[' + name + u"] = ?"_s;
    }
    m_connection.BeforeWrite(table, names);
    const QString sql = u"UPDATE [%1] SET %2 WHERE [%3] = ?"_s;
    // No changed row means that none has this key any more. `Delete` ignores the count, so
    // deleting a missing row is no error.
    if (Run(sql.arg(table, assignments.join(u", "), keyField), Converted(table, values), key) == 0)
        throw DbError::RowGone();
}

void FileRowWriter::Delete(const QString& table, const QString& keyField, qint64 key) {
    m_connection.BeforeWrite(table);
    Run(u"DELETE FROM [%1] WHERE [%2] = ?"_s.arg(table, keyField), {}, key);
}

FileRowWriter::Values FileRowWriter::Converted(const QString& table, Values values) const {
    const SchemaTable* stored = m_connection.CurrentSchema().FindTable(table);
    for (auto& [name, value] : values) {
        const SchemaColumn* column = stored ? stored->Find(name) : nullptr;
        if (column && ::Values::HasValue(value))
            value = ConvertFor({column->name, column->type, column->size}, value);
    }
    return values;
}

int FileRowWriter::Run(const QString& sql, const Values& values, qint64 key) {
    Statement& statement = m_statements[sql];
    if (!statement)
        statement = Statement(m_connection.File(), sql.toUtf8());
    // SQLite numbers parameters from 1. The values must come in the order in which the caller
    // wrote their placeholders, with the key last.
    int parameter = 0;
    for (const auto& [name, value] : values)
        statement.Bind(++parameter, value);
    statement.Bind(++parameter, key);
    statement.Step();
    return sqlite3_changes(m_connection.File().Handle());
}
