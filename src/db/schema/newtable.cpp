/*
 * Builds one CREATE TABLE statement from the list of columns and stores the captions of the table
 * and its columns in the same transaction.
 */
#include "db/schema/newtable.h"

#include "db/cdb.h"

using namespace Qt::StringLiterals;

void CreateCaptionedTable(const QString& table, const QString& caption,
                          const std::vector<NewColumn>& columns) {
    CDb& db = CDb::Instance();
    QString clauses = u"ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY"_s;
    for (const NewColumn& column : columns)
        clauses += u", "_s + column.name + u' ' + column.type;
    Transaction transaction(db.Con());
    // Names and types go in without quoting, so they must be valid SQL as they stand.
    db.Con().Execute(u"CREATE TABLE %1 (%2)"_s.arg(table, clauses));
    db.StoreTableCaption(table, caption);
    for (const NewColumn& column : columns)
        db.StoreFieldCaption(table, column.name, column.caption, true);
    transaction.Commit();
}
