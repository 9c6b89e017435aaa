#pragma once

#include "db/cdb.h"

#include <QString>
#include <QStringList>

#include <functional>

// Which tables and views the database has. The answers come from the file's present schema, which
// the connection keeps until anyone changes it, so asking often costs little. They leave no trace
// in `CurrentError`.

/// Letter case counts, as in all names that settings and texts hold.
bool TableExists(const QString& name, Connection& connection = CDb::Instance().Con());

/// The table tblX and the view qdfX are a pair: they share their settings, captions and toolbars.
/// This is the name of the other one, whether it exists or not; empty for any other name. Takes
/// names of settings too.
QString PairName(const QString& name);
/// The other one when it exists.
QString GetCounterpartTable(const QString& name, Connection& connection = CDb::Instance().Con());

struct TablesFilter {
    bool tables = true;
    bool views = true;
    bool viewsFirst = false;
    /// Names with "_" (link tables, temporary ones) or a "~" in front.
    bool service = false;
};
/// Ordered by name, tables and views apart. The system's own tables are never among them.
QStringList GetTablesList(const TablesFilter& filter = {});

enum class TableItem { Name, Caption, CaptionAndName, NameAndCaption };
/// A table or a field as lists show it. Its caption is asked for only when it is shown.
QString ItemText(const QString& name, TableItem item, const std::function<QString()>& captionOf);
/// The same names as a list to choose from, without those that match one of the patterns.
QStringList GetTablesCollection(const TablesFilter& filter, TableItem item,
                                const QStringList& excluded = {});

/// "TABLE", "VIEW", "SYSTEM TABLE" or nothing; in words for people when asked.
QString GetDbObjectType(const QString& name, bool russian = false);

/// The table that holds the rows of a view: its pair when there is one, else the first that its
/// text names. A table is its own. Empty when there is none.
QString GetBaseTable(const QString& name, Connection& connection = CDb::Instance().Con());
bool IsSameBaseTable(const QString& name, const QString& otherName);

/// Whether rows of the query can be edited. Reads and writes none.
bool IsUpdatableSource(const QString& sql);

/// Drops the tables that imports left behind, with their settings. True when there were any.
bool DeleteTempTables();
