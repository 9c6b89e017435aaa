#include "db/schema/dropping.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/statements.h"
#include "db/tables/tables.h"
#include "sql/sqlname.h"
#include "util/messages.h"
#include "util/text/parts.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

/// False when there is no object of that kind and name.
bool Drop(const QString& kind, const QString& name) {
    try {
        CDb::Instance().Con().Execute(u"DROP %1 %2"_s.arg(kind, QuoteName(name)));
        return true;
    } catch (const DbError& error) {
        if (error.kind() != DbError::Kind::NoTable)
            throw;
        return false;
    }
}

}  // namespace

bool DropTableOrView(const QString& name) {
    if (Drop(u"TABLE"_s, name)) {
        CDb::Instance().SetCompactNeeded(true);
        return true;
    }
    return Drop(u"VIEW"_s, name) || !GetDbObjectType(name).isEmpty();
}

bool DropDbTable(const QString& name) {
    return Guarded(false, [&] {
        try {
            return CDb::Instance().IsOpen() && DropTableOrView(name);
        } catch (const DbError& error) {
            constexpr int generalFailure = int(0x80004005);
            if (error.Number() == generalFailure)
                Messages::Installed().ShowErrorMessage(u"DropDbTable"_s, error);
            throw;
        }
    });
}

bool DropDbColumn(const QString& table, const QString& field) {
    CDb& db = CDb::Instance();
    return Guarded(false, [&] {
        DropConstraint(table, GetDefaultConstraintName(table, field));
        const QString sql =
            u"ALTER TABLE %1 DROP COLUMN %2"_s.arg(QuoteName(table), QuoteName(field));
        try {
            db.Con().Execute(sql);
        } catch (const DbError& error) {
            if (error.kind() != DbError::Kind::Syntax &&
                !IsLike(error.Text(), u"The object * is dependent*", true))
                throw;
            Host::Installed().CloseCurrentGrid();
            DropConstraint(table, GetTextBetween(error.Text(), u"'", u"'"));
            db.Con().Execute(sql);
        }
        db.SetCompactNeeded(true);
        return true;
    });
}

QString GetDefaultConstraintName(const QString& table, const QString& field) {
    if (CDb::Instance().DbEngine() != Engine::SqlServer || table.isEmpty() || field.isEmpty())
        return {};
    return ExecuteSql(
               u"SELECT d.name FROM sys.schemas s"
               " INNER JOIN sys.tables t ON s.schema_id = t.schema_id"
               " INNER JOIN sys.columns c ON c.object_id = t.object_id"
               " INNER JOIN sys.default_constraints d ON d.parent_object_id = c.object_id"
               " AND d.parent_column_id = c.column_id"
               " WHERE s.name = 'dbo' AND t.name = %1 AND c.name = %2"_s.arg(QuoteValue(table),
                                                                             QuoteValue(field)))
        .value.toString();
}

bool DropConstraint(const QString& table, const QString& constraint) {
    if (CDb::Instance().DbEngine() != Engine::SqlServer || constraint.isEmpty())
        return false;
    return ExecuteSql(
               u"ALTER TABLE %1 DROP CONSTRAINT %2"_s.arg(QuoteName(table), QuoteName(constraint)))
        .succeeded;
}
