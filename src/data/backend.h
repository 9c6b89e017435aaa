#pragma once

#include "data/connection.h"

#include <QString>
#include <QStringList>
#include <QVariant>

#include <memory>
#include <vector>

class CatalogueBackend;
class QueryReader;
class RowWriter;

/// The engine behind an open `Connection`, which makes it on opening and drops it on closing.
/// Every text that it is given is Jet SQL, and every failure is a `DbError` of the fitting kind.
///
/// A backend calls `Connection::BeforeWrite` before each write, and `Connection::SetIdentity` after
/// each INSERT. Calls without a comment do what those of `Connection` promise.
class Backend {
public:
    Backend() = default;
    virtual ~Backend() = default;
    Q_DISABLE_COPY_MOVE(Backend)

    virtual int Execute(const QString& sql) = 0;
    virtual void ExecuteAsWritten(const QString& sql) = 0;
    virtual QVariant QueryValue(const QString& sql) = 0;
    virtual QueryDescription Describe(const QString& sql) = 0;
    virtual std::vector<StoredColumn> ColumnsRead(const QString& sql) = 0;

    /// The connection counts the nesting and tells which transaction is meant.
    enum class Level { Outermost, Nested };
    virtual void Begin(Level level) = 0;
    virtual void Commit(Level level) = 0;
    /// Succeeds also when the transaction was lost.
    virtual void Rollback(Level level) = 0;
    /// Returns whether the engine has ended the open transaction by itself, after a failure.
    virtual bool LostTransaction() const = 0;
    /// Returns a sentence that names this failure, or an empty text.
    virtual QString LossReason() const { return {}; }

    /// Called when a `ReadLock` begins and ends; they nest. An engine that needs no lock for
    /// reading does nothing.
    virtual void BeginReading() {}
    virtual void EndReading() noexcept {}
    /// Counts the calls that failed for a passing reason, such as a broken line. No lock keeps
    /// these from happening between two calls that succeed.
    virtual quint64 Outages() const { return 0; }

    /// Is told of every write, with the arguments of `Connection::BeforeWrite`.
    virtual void NoteWrite(const QString& /*table*/, const QStringList& /*fields*/) {}
    virtual qint64 DataVersion() = 0;
    /// Returns whether no other program has the database open. It is asked right after opening.
    virtual bool IsFirstHere() = 0;

    /// Throws every error that the query has, and reads nothing. Readers and writers may be
    /// destroyed after their backend.
    virtual std::unique_ptr<QueryReader> NewReader(const QString& source) = 0;
    virtual std::unique_ptr<RowWriter> NewWriter() = 0;
    virtual CatalogueBackend& GetCatalogue() = 0;

    /// Returns null unless the database lies in a file.
    virtual FileBackend* AsFile() { return nullptr; }
};
