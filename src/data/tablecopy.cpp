#include "data/tablecopy.h"

#include "data/connection.h"
#include "data/declaration.h"
#include "data/schema.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "util/values/adotype.h"

using namespace Qt::StringLiterals;

namespace {

/// Inserts rows of the source one by one.
class RowCopier {
public:
    RowCopier(const TableDeclaration& table, Database& from, Database& to) {
        QStringList targets;
        for (const ColumnDeclaration& column : table.columns) {
            if (column.name == Schema::hiddenKey)
                continue;
            targets += Bracketed(column.name);
            m_columns.push_back(
                {column.IsText() ? column.TextSize() : 0, column.AdoType() == Ado::Date});
        }
        const QString name = Bracketed(table.name);
        const QString parameters = QStringList(targets.size(), u"?"_s).join(u", ");
        m_rows = Statement(
            from, u"SELECT %1 FROM %2 NOT INDEXED"_s.arg(targets.join(u", "), name).toUtf8());
        m_insert = Statement(
            to, u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(name, targets.join(u", "), parameters)
                    .toUtf8());
    }

    bool NextRow() { return m_rows.Step(); }

    /// Returns whether the row was copied without any loss.
    bool CopyRow() {
        bool isWhole = true;
        for (int column = 0; column < int(m_columns.size()); ++column)
            isWhole &= BindValue(column);
        try {
            m_insert.Step();
            return isWhole;
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Required && error.kind() != DbError::Kind::Duplicate)
                throw;
            return false;
        }
    }

private:
    struct Column {
        int textSize;  ///< 0: no limit
        bool isDate;
    };

    /// Returns false when the value had to be cut or emptied.
    bool BindValue(int column) {
        const auto [size, isDate] = m_columns[column];
        sqlite3_value* value = sqlite3_column_value(m_rows.Handle(), column);
        const int type = sqlite3_value_type(value);
        if (isDate && (type == SQLITE_TEXT || type == SQLITE_BLOB)) {
            m_insert.BindNull(column + 1);
            return false;
        }
        sqlite3_bind_value(m_insert.Handle(), column + 1, value);
        if (size == 0 || type != SQLITE_TEXT || sqlite3_value_bytes(value) <= size)
            return true;
        const QString text = m_rows.Text(column);
        if (text.size() > size)
            m_insert.BindText(column + 1, text.left(size));
        return text.size() <= size;
    }

    std::vector<Column> m_columns;
    Statement m_rows;
    Statement m_insert;
};

void CopyCounter(Database& from, Database& to, const QString& table) {
    // The table "sqlite_sequence" exists only in files that have a counter.
    if (!Statement(from, "SELECT 1 FROM sqlite_schema WHERE name = 'sqlite_sequence'").Step())
        return;
    Statement read(from, "SELECT seq FROM sqlite_sequence WHERE name = ?");
    read.BindText(1, table);
    if (!read.Step())
        return;
    Statement write(to, "INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)");
    write.BindText(1, table);
    write.Bind(2, read.Int64(0));
    write.Step();
}

}  // namespace

void CopyTableDeclaration(Connection& from, Connection& to, const QString& table,
                          const std::function<bool(const QString&)>& isLeftOut) {
    TableDeclaration declaration = TableDeclaration::Read(table, from.File());
    std::erase_if(declaration.columns,
                  [&](const ColumnDeclaration& column) { return isLeftOut(column.name); });
    declaration.RequireKey();
    to.BeforeWrite({});
    to.File().Run(declaration.Text().toUtf8());
    CopyCounter(from.File(), to.File(), table);
}

qint64 CopyTableRows(Connection& from, Connection& to, const QString& table,
                     const std::function<void(int)>& progress) {
    const ReadLock lock(from);
    Statement count(from.File(),
                    "SELECT count(*) FROM " + Bracketed(table).toUtf8() + " NOT INDEXED");
    count.Step();
    const qint64 total = count.Int64(0);

    to.BeforeWrite(table);
    RowCopier copier(TableDeclaration::Read(table, to.File()), from.File(), to.File());
    qint64 damaged = 0;
    int shown = -1;
    for (qint64 done = 1; copier.NextRow(); ++done) {
        if (!copier.CopyRow())
            ++damaged;
        if (const int percent = qRound(100.0 * double(done) / double(total)); percent != shown)
            progress(shown = percent);
    }
    return damaged;
}
