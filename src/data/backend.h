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

/// The database engine behind an open `Connection`, which creates it when it opens and destroys it
/// when it closes. All SQL that it gets is in Jet's dialect, and every failure is thrown as a
/// `DbError` of the kind that fits.
///
/// A backend calls `Connection::BeforeWrite` before each write, and `Connection::SetIdentity` after
/// each INSERT. Functions without a comment behave as those of `Connection`.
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

    /// The connection counts nested transactions and passes the level of the one that it means.
    enum class Level { Outermost, Nested };
    virtual void Begin(Level level) = 0;
    virtual void Commit(Level level) = 0;
    /// Returns whether the transaction of an `UnansweredCommit` was stored after all. Throws
    /// `UnansweredCommit` while that can't be found out.
    virtual bool WasStored(qint64 /*commit*/) { return false; }
    /// Must be called before the transaction of whoever adds records. Throws once after an
    /// unanswered commit was stored after all and nobody has asked `WasStored`: this may be the
    /// same work again.
    virtual void RefuseRepetition() {}
    /// Returns once whether `RefuseRepetition` would throw for that reason. For a user who asks for
    /// the stored records and so will see them.
    virtual bool TakeLateSuccess() { return false; }
    /// Succeeds even when the transaction was lost.
    virtual void Rollback(Level level) = 0;
    /// Returns whether the engine has rolled back the open transaction by itself, after a failure.
    virtual bool LostTransaction() const = 0;
    /// Returns the error for all further statements of that transaction.
    virtual DbError LossError() const { return DbError::TransactionLost(); }

    /// Called when a `ReadLock` begins and ends. These can be nested. An engine that needs no lock
    /// for reading does nothing.
    virtual void BeginReading() {}
    virtual void EndReading() noexcept {}
    /// Called when a `ReadBatch` begins and ends. These can be nested, too.
    virtual void BeginBatch() {}
    virtual void EndBatch() noexcept {}
    /// Returns how many calls have failed for a temporary reason, such as a broken connection.
    /// `ReadLock` can't prevent these failures, so they can occur between two calls that succeed.
    virtual quint64 Outages() const { return 0; }

    /// Called before every write, with the arguments of `Connection::BeforeWrite`.
    virtual void NoteWrite(const QString& /*table*/, const QStringList& /*fields*/) {}
    /// Does nothing on a server, which doesn't tell of writes.
    virtual void FindOthersWrites() {}
    virtual qint64 DataVersion() = 0;
    /// Returns whether no other program has the database open. Called right after opening.
    virtual bool IsFirstHere() = 0;

    /// Creates a reader for a SELECT without reading any rows. Throws if the query has an error.
    /// Readers and writers may be destroyed after their backend.
    virtual std::unique_ptr<QueryReader> NewReader(const QString& source) = 0;
    virtual std::unique_ptr<RowWriter> NewWriter() = 0;
    virtual CatalogueBackend& GetCatalogue() = 0;

    /// Returns null unless the database is a file.
    virtual FileBackend* AsFile() { return nullptr; }
};
