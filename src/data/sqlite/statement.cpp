/*
 * Runs SQL through SQLite's prepared statements and turns its result codes into exceptions. The
 * constructor compiles the text, the binding methods fill in parameters, and `Step` moves from row
 * to row while the column readers look at the current one. A `QVariant` passes through `ToStored`
 * on its way in, and `Value` brings a column back through `FromStored`. After a row, SQLite
 * refuses new bindings until the statement is reset.
 */
#include "data/sqlite/statement.h"

#include "data/sqlite/database.h"
#include "data/sqlite/storedvalue.h"

Statement::Statement(Database& database, const QByteArray& sql) : m_database(&database) {
    sqlite3_stmt* statement = nullptr;
    const int code = sqlite3_prepare_v3(database.Handle(), sql.constData(), int(sql.size()),
                                        SQLITE_PREPARE_PERSISTENT, &statement, nullptr);
    m_statement.reset(statement);
    // An empty text or a mere comment is no error: SQLite then gives no statement, and the object
    // tests false.
    if (code != SQLITE_OK)
        throw database.Error(code);
}

void Statement::Check(int code) const {
    if (code != SQLITE_OK && code != SQLITE_RANGE)
        throw m_database->Error(code);
}

void Statement::Bind(int parameter, const QVariant& value) {
    const auto bind = [&](const auto& stored) {
        using Type = std::decay_t<decltype(stored)>;
        // Only qint64 and double reach the last branch. Each has an exact overload, so the call
        // cannot come back here through `QVariant`.
        if constexpr (std::is_same_v<Type, std::nullptr_t>)
            BindNull(parameter);
        else if constexpr (std::is_same_v<Type, QString>)
            BindText(parameter, stored);
        else if constexpr (std::is_same_v<Type, QByteArray>)
            Check(sqlite3_bind_blob64(Handle(), parameter, stored.constData(), stored.size(),
                                      SQLITE_TRANSIENT));
        else
            Bind(parameter, stored);
    };
    std::visit(bind, ToStored(value));
}

void Statement::Bind(int parameter, qint64 value) {
    Check(sqlite3_bind_int64(Handle(), parameter, value));
}

void Statement::Bind(int parameter, double value) {
    Check(sqlite3_bind_double(Handle(), parameter, value));
}

void Statement::BindText(int parameter, QStringView text) {
    const QByteArray utf8 = text.toUtf8();
    // SQLite must copy the bytes, because `utf8` is gone when this method returns.
    Check(sqlite3_bind_text64(Handle(), parameter, utf8.constData(), utf8.size(), SQLITE_TRANSIENT,
                              SQLITE_UTF8));
}

void Statement::BindNull(int parameter) {
    Check(sqlite3_bind_null(Handle(), parameter));
}

bool Statement::Step() {
    const int code = sqlite3_step(Handle());
    if (code == SQLITE_ROW)
        return true;
    // Runs when the block is left, so the exception is built before the statement is reset.
    const StatementReset reset(*this);
    if (code != SQLITE_DONE)
        throw m_database->Error(code);
    return false;
}

void Statement::Reset() noexcept {
    sqlite3_reset(Handle());
    // A default-constructed statement has no database, and SQLite ignores the reset of a null
    // handle.
    if (m_database)
        m_database->StatementEnded();
}

// SQLite allows this use of a column's value only if no other thread uses the connection.
QVariant Statement::Value(int column, int type) const {
    return FromStored(sqlite3_column_value(Handle(), column), type);
}

QString Statement::Text(int column) const {
    // The text must be fetched before its size, since fetching may convert the value and change
    // its length.
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(Handle(), column));
    return QString::fromUtf8(text, sqlite3_column_bytes(Handle(), column));
}

QByteArrayView Statement::Bytes(int column) const {
    const auto* bytes = static_cast<const char*>(sqlite3_column_blob(Handle(), column));
    return {bytes, sqlite3_column_bytes(Handle(), column)};
}
