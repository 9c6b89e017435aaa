#pragma once

#include <QString>

#include <exception>

/// The error that all functions of this library throw. Code decides by the kind, or in older places
/// by the number; the text is shown to the user.
class DbError : public std::exception {
public:
    enum class Kind {
        NoTable,
        NoField,
        Syntax,
        Duplicate,
        Locked,
        TooComplex,
        Mismatch,
        TooLong,
        Required,
        ReadOnly,
        Reentrance,
        RowGone,
        FileInUse,
        Denied,
        Stopped,
        Damaged,
        Disconnected,  ///< The server can't be reached.
        Other,
    };

    DbError(Kind kind, QString text, QString sql = {});

    Kind kind() const { return m_kind; }
    /// Returns the name of the kind for logs and tools, such as "noTable".
    QString KindName() const;
    /// Returns a 32-bit number, which is negative for the database's own errors: 0x80004005 is
    /// -2147467259.
    int Number() const;
    const QString& Text() const { return m_text; }
    const QString& Sql() const { return m_sql; }
    void SetSql(const QString& sql) { m_sql = sql; }

    const char* what() const noexcept override { return m_what.constData(); }

    // Callers test some of these texts, so each is written only here.
    static DbError NoTable(const QString& name);
    static DbError NoField(const QString& name);
    static DbError Syntax(const QString& reason);
    static DbError Mismatch(const QString& field, const QString& value);
    static DbError TooLong(const QString& field, const QString& value, int size);
    static DbError Required(const QString& field);
    static DbError ReadOnly(const QString& reason = {});
    static DbError Duplicate(const QString& index, const QString& table);
    static DbError Locked(const QString& table);
    static DbError TooComplex();
    static DbError Reentrance();
    static DbError RowGone();
    /// The user had chosen the row, and another one is current now.
    static DbError ChosenRowGone();
    static DbError FileInUse(const QString& path);
    static DbError TransactionLost(const QString& reason = {});
    /// The user did not want to wait any longer.
    static DbError Stopped(bool inTransaction = false);
    /// Both mean that the user's rights don't allow the change or the deletion.
    static DbError ChangeDenied();
    static DbError DeletionDenied();

private:
    Kind m_kind;
    QString m_text;
    QString m_sql;
    QByteArray m_what;
};
