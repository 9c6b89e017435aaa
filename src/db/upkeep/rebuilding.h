#pragma once

#include <QStringList>

#include <map>

class Connection;

/// What a rebuilt database lacks of its source.
struct RebuildLosses {
    QStringList views;
    /// "tblMain.Code": a column of a server whose type no file has.
    QStringList columns;
    /// "tblMain (LastName, FirstName)".
    QStringList indexes;
    /// By table, the number of rows that did not arrive whole.
    std::map<QString, qint64> rows;
};

/// Creates the tables, views and single-column indexes of the open database in an empty one, and
/// copies the rows of all tables but `clearTables`. Throws when either can't be read or written.
RebuildLosses RebuildDatabase(Connection& target, const QStringList& clearTables);

/// Creates the views of the open database in another that has its tables, each after the views that
/// it uses. Returns the names of those that could not be created.
QStringList CopyViewsToConnection(Connection& target);
