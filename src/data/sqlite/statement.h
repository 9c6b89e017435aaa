#pragma once

#include <QByteArray>
#include <QVariant>

#include <sqlite3.h>

#include <memory>

class Database;

/// A prepared statement. Throws `DbError`. It is reset even after an error, so that it never keeps
/// a lock.
class Statement {
public:
    Statement() = default;
    Statement(Database& database, const QByteArray& sql);

    explicit operator bool() const { return m_statement != nullptr; }
    sqlite3_stmt* Handle() const { return m_statement.get(); }

    /// Parameters count from 1. One that the statement does not have is ignored.
    void Bind(int parameter, const QVariant& value);
    void Bind(int parameter, qint64 value);
    void Bind(int parameter, double value);
    void BindText(int parameter, QStringView text);
    void BindNull(int parameter);

    /// Returns true while there is another row. Resets the statement after the last one.
    bool Step();
    /// Keeps the values of the parameters.
    void Reset() noexcept;

    /// Returns a value as the program uses it. Columns count from 0; `type` is the column's ADO
    /// type, which the translator knows.
    QVariant Value(int column, int type) const;
    qint64 Int64(int column) const { return sqlite3_column_int64(Handle(), column); }
    bool IsNull(int column) const { return sqlite3_column_type(Handle(), column) == SQLITE_NULL; }
    QString Text(int column) const;
    /// The result is valid until the next step.
    QByteArrayView Bytes(int column) const;

private:
    struct Finalizer {
        void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
    };

    void Check(int code) const;

    Database* m_database = nullptr;
    std::unique_ptr<sqlite3_stmt, Finalizer> m_statement;
};

/// Resets a kept statement at the end of a block.
class StatementReset {
public:
    explicit StatementReset(Statement& statement) : m_statement(statement) {}
    ~StatementReset() { m_statement.Reset(); }
    Q_DISABLE_COPY_MOVE(StatementReset)

private:
    Statement& m_statement;
};
