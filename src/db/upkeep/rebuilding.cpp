/*
 * Builds the open database anew in an empty target. RebuildDatabase declares all tables, then
 * creates the views, then goes through the tables once more to copy rows and add indexes, all in
 * one transaction. What the target refuses, such as a view or a unique index over equal values,
 * doesn't stop the work but is gathered in RebuildLosses; other errors are thrown and leave the
 * target uncommitted. CopyViewsToConnection also works alone, on a target that already has the
 * tables.
 */
#include "db/upkeep/rebuilding.h"

#include "data/tablecopy.h"
#include "db/cdb.h"
#include "db/schema/views.h"
#include "db/tables/tables.h"
#include "db/upkeep/servercopy.h"
#include "sql/fieldtypes.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/patterns.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

void ShowStatus(const QString& text) {
    Messages::Installed().ShowStatus(text);
}

/// Returns false when the view is refused. Throws when the file itself fails.
bool CreateViewWithoutReplicaColumns(const QString& view, Connection& target) {
    // The comma goes together with the column, so the list stays well formed: "SELECT tblMain.ID,
    // tblMain.s_GUID, tblMain.Code" becomes "SELECT tblMain.ID, tblMain.Code". With Unicode
    // properties, \w also matches Cyrillic table names that stand without brackets.
    static const QRegularExpression replicaColumn(
        uR"((\[[^\]]+\]|\w+)\.s_(Generation|GUID|Lineage),\s*)"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    CDb& db = CDb::Instance();
    // A file reads the stored formulas of a server's view, but not their translations.
    QString sql = db.Con().IsOnServer() ? GetEditableViewText(view) : db.Cat().ViewText(view);
    sql.remove(replicaColumn);
    // Each view has a transaction of its own. A refused one leaves without a commit, so that only
    // this attempt is dropped and the work around it goes on.
    Transaction transaction(target);
    try {
        target.Execute(u"CREATE VIEW %1 AS %2"_s.arg(QuoteName(view), sql));
    } catch (const DbError&) {
        return false;
    }
    // Stands outside the try block, so a failed commit is thrown and not mistaken for a refused
    // view.
    transaction.Commit();
    return true;
}

// Returns the number of rows that did not arrive whole, which RebuildDatabase records when it
// isn't 0.
qint64 CopyTableData(Connection& target, const QString& table) {
    Connection& source = CDb::Instance().Con();
    const auto progress = [&](int percent) {
        ShowStatus(u"Копируем данные таблицы %1 (%2%)"_s.arg(table, QString::number(percent)));
    };
    try {
        return source.IsOnServer() ? CopyServerTableRows(target, table, progress)
                                   : CopyTableRows(source, target, table, progress);
    } catch (const DbError& error) {
        // The text gains the name of the table, but the kind is kept, so a caller can still tell a
        // lock from a duplicate.
        throw DbError(error.kind(),
                      u"Не удалось скопировать данные таблицы %1. %2"_s.arg(table, error.Text()));
    }
}

/// Returns false when the rows have equal values under a unique index.
bool CreateIndex(Connection& target, const QString& table, const QString& column, bool unique) {
    // The index is named after its column: a unique one for Code in tblMain is called Code as
    // well. This is enough because CopyIndexes asks for one index per column at most.
    try {
        target.Execute(u"CREATE %1INDEX %2 ON %3 (%2)"_s.arg(unique ? u"UNIQUE "_s : QString(),
                                                             QuoteName(column), QuoteName(table)));
        return true;
    } catch (const DbError& error) {
        // Only equal values count as a loss that the user is told of. Any other error ends the
        // whole rebuilding.
        if (error.kind() != DbError::Kind::Duplicate)
            throw;
        return false;
    }
}

/// Returns the indexes that were not carried over.
QStringList CopyIndexes(Connection& target, const QString& table) {
    const Catalogue& source = CDb::Instance().Cat();
    const std::vector<CatalogueIndex> indexes = source.Indexes(table);
    QStringList lost;
    const auto lose = [&](const QStringList& columns) {
        lost += u"%1 (%2)"_s.arg(table, columns.join(u", "));
    };
    for (const SchemaColumn& column : source.Columns(table)) {
        // The target may lack a column whose type it doesn't have, and an index on that would
        // fail. The target's catalogue is read for this, not the source's.
        if (column.counter || !Catalogue(target).FindTable(table)->Find(column.name))
            continue;
        bool hasOwn = false;
        bool unique = false;
        for (const CatalogueIndex& index : indexes) {
            // Several indexes on one column become a single one, which is unique if any of them
            // was: a plain and a unique index on Code give one unique index.
            if (index.columns == QStringList{column.name}) {
                hasOwn = true;
                unique |= index.unique;
            }
        }
        if (hasOwn && !CreateIndex(target, table, column.name, unique))
            lose({column.name});
        // Link fields have indexes that no list shows.
        if (column.indexed)
            Catalogue(target).EnsureIndexed(table, column.name);
    }
    // Indexes over several columns are not created, only named, so that the user can add them by
    // hand.
    for (const CatalogueIndex& index : indexes)
        if (index.columns.size() > 1)
            lose(index.columns);
    return lost;
}

}  // namespace

QStringList CopyViewsToConnection(Connection& target) {
    QStringList waiting = GetTablesList({.tables = false, .service = true});
    waiting.removeIf([](const QString& view) {
        return IsLikeAny(view, false, {u"MSys*"_s, u"~*"_s, u"sys*"_s});
    });
    // Each round creates the views whose sources the rounds before have made.
    for (bool createdAny = true; createdAny;) {
        QStringList refused;
        for (const QString& view : std::as_const(waiting))
            if (!CreateViewWithoutReplicaColumns(view, target))
                refused += view;
        // If A uses B and B uses C, and they wait in that order, the first round creates C, the
        // second B and the third A. The fourth has nothing to do, finds 0 < 0 false and ends the
        // loop. A round that creates nothing ends it too, so views that can never be created don't
        // keep it running.
        createdAny = refused.size() < waiting.size();
        waiting = refused;
    }
    return waiting;
}

RebuildLosses RebuildDatabase(Connection& target, const QStringList& clearTables) {
    Connection& source = CDb::Instance().Con();
    // All tables of a file are read as they stood at one moment, whatever other users write.
    const ReadLock lock(source);
    Transaction transaction(target);
    QStringList tables = GetTablesList({.views = false, .service = true});
    tables.removeIf([](const QString& table) { return table.startsWith(u'~'); });

    ShowStatus(u"Копируем структуру таблиц..."_s);
    RebuildLosses losses;
    // All tables are declared before the first view, including those that stay empty, because a
    // view is refused while a table that it reads is missing.
    for (const QString& table : std::as_const(tables)) {
        if (source.IsOnServer())
            losses.columns += CopyServerTableDeclaration(target, table);
        else
            CopyTableDeclaration(source, target, table, IsReplicationField);
    }
    ShowStatus(u"Копируем структуру представлений..."_s);
    losses.views = CopyViewsToConnection(target);
    ShowStatus(u"Копируем данные..."_s);
    for (const QString& table : std::as_const(tables)) {
        // The names in clearTables must be spelled exactly as in the list of tables, whereas
        // "_Tmp" is found in upper or lower case.
        const bool staysEmpty =
            clearTables.contains(table) || table.compare(u"_Tmp", Qt::CaseInsensitive) == 0;
        // A count of 0 is not stored, so an entry in the map means that the table did lose
        // something.
        if (const qint64 damaged = staysEmpty ? 0 : CopyTableData(target, table))
            losses.rows[table] = damaged;
        // After the rows, so that a unique index can't keep one out.
        losses.indexes += CopyIndexes(target, table);
    }
    transaction.Commit();
    return losses;
}
