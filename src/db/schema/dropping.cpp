/*
 * Drops tables, views and columns. `DropTableOrView` lets errors through, so that whoever holds a
 * transaction can react to them, while `DropDbTable` wraps it in `Guarded` for callers who want a
 * plain yes or no. Dropping a table or a column also marks the database for compacting; dropping a
 * view doesn't.
 */
#include "db/schema/dropping.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

bool DropTableOrView(const QString& name) {
    CDb& db = CDb::Instance();
    // A server may end the transaction over a DROP of the wrong kind, so the kind is looked up.
    if (db.Cat().FindTable(name)) {
        db.Con().Execute(u"DROP TABLE "_s + QuoteName(name));
        db.SetCompactNeeded(true);
    } else if (db.Cat().FindView(name)) {
        db.Con().Execute(u"DROP VIEW "_s + QuoteName(name));
    } else {
        return !GetDbObjectType(name).isEmpty();
    }
    return true;
}

bool DropDbTable(const QString& name) {
    return Guarded(false, [&] {
        try {
            return CDb::Instance().IsOpen() && DropTableOrView(name);
        } catch (const DbError& error) {
            constexpr int generalFailure = int(0x80004005);
            // This error is shown here and then thrown on like the others, so that `Guarded` still
            // deals with it.
            if (error.Number() == generalFailure)
                Messages::Installed().ShowErrorMessage(u"DropDbTable"_s, error);
            throw;
        }
    });
}

bool DropDbColumn(const QString& table, const QString& field) {
    CDb& db = CDb::Instance();
    return Guarded(false, [&] {
        const QString sql =
            u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(QuoteName(table), QuoteName(field));
        try {
            db.Con().Execute(sql);
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Syntax)
                throw;
            // An open grid may stand in the way. Once it is closed, the same statement gets one
            // more try, and a second failure goes out to `Guarded`.
            Host::Installed().CloseCurrentGrid();
            db.Con().Execute(sql);
        }
        db.SetCompactNeeded(true);
        return true;
    });
}
