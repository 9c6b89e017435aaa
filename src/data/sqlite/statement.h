#pragma once

#include <QByteArray>
#include <QVariant>

#include <sqlite3.h>

#include <memory>

class Database;

/// One prepared statement. Raises `DbError`; is reset whatever happens, so that no lock outlives
/// the call that ran it.
class Statement {
public:
    Statement() = default;
    Statement(Database& database, const QByteArray& sql);

    explicit operator bool() const { return m_statement != nullptr; }
    sqlite3_stmt* Handle() const { return m_statement.get(); }

    /// Parameters count from 1; one that the statement does not have is passed over.
    void Bind(int parameter, const QVariant& value);
    void Bind(int parameter, qint64 value);
    void Bind(int parameter, double value);
    void BindText(int parameter, QStringView text);
    void BindNull(int parameter);

    /// True while there is a row; resets the statement behind the last one.
    bool Step();
    /// The parameters keep their values.
    void Reset() noexcept;

    /// Columns count from 0. The value as the program knows it: `type` is the ADO type that the
    /// translator told.
    QVariant Value(int column, int type) const;
    qint64 Int64(int column) const { return sqlite3_column_int64(Handle(), column); }
    bool IsNull(int column) const { return sqlite3_column_type(Handle(), column) == SQLITE_NULL; }
    QString Text(int column) const;
    /// The view lasts until the next step.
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
