#pragma once

#include <QString>

#include <exception>

/// What went wrong below: callers steer by the kind, older ones by the number, people read the
/// text. Everything in this library that fails throws it.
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
        Other,
    };

    DbError(Kind kind, QString text, QString sql = {});

    Kind kind() const { return m_kind; }
    /// The name of the kind as logs and tools show it: "noTable".
    QString KindName() const;
    /// 32-bit, negative for the database's own errors: 80004005 is -2147467259.
    int Number() const;
    const QString& Text() const { return m_text; }
    const QString& Sql() const { return m_sql; }
    void SetSql(const QString& sql) { m_sql = sql; }

    const char* what() const noexcept override { return m_what.constData(); }

    // The texts that callers test are written in one place.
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
    static DbError FileInUse(const QString& path);
    /// The user's rights forbid the change or the deletion.
    static DbError ChangeDenied();
    static DbError DeletionDenied();

private:
    Kind m_kind;
    QString m_text;
    QString m_sql;
    QByteArray m_what;
};
