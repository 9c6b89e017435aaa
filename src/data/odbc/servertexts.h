#pragma once

#include "data/dberror.h"
#include "data/odbc/changetexts.h"
#include "data/odbc/link/odbcsession.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <vector>

/// The address of a database on a server, and the user who signs in.
struct ServerLogin {
    QString server;  ///< "host", "host,port" or "host\instance"
    QString database;
    QString user;
    QString password;
    bool requiresEncryption = true;
};

/// One column of a result, as the server describes it.
struct ServerColumn {
    QString name;    ///< Empty for an expression without a name.
    QString type;    ///< One of `ServerTexts::types`.
    int length = 0;  ///< The characters that a text holds; negative when there is no limit.
    /// The stored column that it shows. Both are empty when the server does not report it.
    QString table;
    QString field;
};

/// Everything that only one kind of server understands. The rest of the backend uses standard SQL.
struct ServerTexts {
    // Connecting.

    QString (*driverString)(const ServerLogin& login);
    /// Run after each login.
    QStringList opening;
    /// Run after the first login. They may fail, since not every user may create things.
    QStringList provisions;

    // Statements.

    /// Returns the ADO type of a field, or 0 when there is no such field.
    using FieldTypes = std::function<int(const QString& table, const QString& field)>;
    /// Translates a statement from Jet's SQL.
    QString (*translate)(const QString& sql, const FieldTypes& typeOf);
    /// Returns whether a translated statement is a single SELECT.
    bool (*isSingleSelect)(const QString& statement);
    /// Returns whether a translated statement is a single INSERT, UPDATE or DELETE.
    bool (*isSingleWrite)(const QString& statement);
    /// Returns a view's SELECT or a default in a form that the Jet parser can read, with the same
    /// tables and fields in the same places. The result is only analysed and never run.
    QString (*outline)(const QString& serverText);

    /// Returns the statement that describes a translated SELECT without running it.
    QString (*describe)(const QString& select);
    /// Throws `OdbcFailure` when the answer contains an error instead of columns.
    std::vector<ServerColumn> (*readDescription)(const OdbcResult& answer);
    struct Type {
        QStringView word;
        int adoType;
    };
    /// A type that is not listed is read as text.
    std::vector<Type> types;

    /// Sent in one batch with an INSERT. Returns the new key, followed by the number of new rows if
    /// the driver does not report that reliably for a batch.
    QString identity;
    /// Sent in one batch with any other write, and returns the number of changed rows. Empty when
    /// the driver reports it correctly even for tables with triggers.
    QString changedRows;
    /// Sent before and after an INSERT that supplies the counter's value. %1 is the quoted table.
    QString allowOwnKeys;
    QString forbidOwnKeys;
    /// The number of bytes in %1.
    QString byteLength;

    // Upkeep.

    /// Returns 1 when no other program is connected to the database. Each program holds a shared
    /// lock for that, which `opening` takes and the server releases when the connection ends.
    QString isOnlySession;
    /// How a statement begins that restores a database. It can't be stopped, since the database
    /// would stay unusable.
    QString restore;
    /// Keeps all others out of the quoted table %1 until the transaction ends.
    QString lockTable;
    /// Empties the quoted table %1 and restarts its counter. A rollback undoes both.
    QString truncateTable;
    /// Returns the statement that makes a table's counter give 1 next, if the table is empty.
    QString (*restartCounter)(const QString& table);

    // Transactions. %1 is the savepoint's name. An empty text is not sent.

    /// Also waits for the write lock, which the transaction keeps to its end. Gives 1 when it has
    /// it.
    QString begin;
    QString commit;
    QString rollback;
    QString savepoint;
    QString releaseSavepoint;
    QString rollbackToSavepoint;
    /// Writes the number %2 into the row that belongs to the running program %1, at the end of its
    /// transaction. So it can be found there if the transaction was stored.
    QString writeCommit;
    /// Gives 1 when the program %1 has stored the number %2 last.
    QString findCommit;
    /// Gives 1 while a transaction is open and can be committed.
    QString transactionIsAlive;

    // The catalogue. The name of the table or view is bound to the one "?".

    /// Gives name, "is a view", and a text that changes with the object's definition.
    QString objects;
    /// Gives name, type, length (as in `ServerColumn`), "is a counter", "is nullable" and default,
    /// in the order of the table or view.
    QString columns;
    /// Gives index, "is unique", "is the key" and column, by index and in the order of its columns.
    QString indexes;
    /// Gives the whole CREATE VIEW statement.
    QString viewDefinition;
    ChangeTexts changes;

    // Errors.

    DbError::Kind (*kindOf)(const OdbcFailure::Record& error);
    /// Returns whether the server was reached and has refused the user, password or database.
    bool (*isLoginRefused)(const OdbcFailure::Record& error);
};

/// Returns the name in double quotes, as standard SQL writes it.
inline QString StandardName(QString name) {
    return u'"' + name.replace(u'"', QStringLiteral("\"\"")) + u'"';
}
