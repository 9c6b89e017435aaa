#pragma once

#include "db/cdb.h"

#include <QString>
#include <QStringList>

#include <functional>

// Describes the database's tables and views. The connection caches the schema until anyone changes
// it, so these calls are cheap. None of them sets `CurrentError`.

/// The name is case-sensitive, like all names in settings.
bool TableExists(const QString& name, Connection& connection = CDb::Instance().Con());
/// Does the same, but throws when the database can't be read, which `TableExists` takes for a
/// missing table.
bool FindTableOrThrow(const QString& name, Connection& connection = CDb::Instance().Con());

/// The table tblX and the view qdfX are a pair that shares settings, captions and toolbars. Returns
/// the name of the other one, whether or not it exists, and an empty text for any other name. It
/// also accepts names of settings.
QString PairName(const QString& name);
/// Returns `PairName` if that table or view exists.
QString GetCounterpartTable(const QString& name, Connection& connection = CDb::Instance().Con());

struct TablesFilter {
    bool tables = true;
    bool views = true;
    /// Includes names that contain "_" (link and temporary tables) or begin with "~".
    bool service = false;
};
/// Returns the tables and the views, each ordered by name. System tables are never included.
QStringList GetTablesList(const TablesFilter& filter = {});

enum class TableItem { Name, Caption, CaptionAndName };
/// Returns a table or field as lists show it. `captionOf` is called only if the caption is needed.
QString ItemText(const QString& name, TableItem item, const std::function<QString()>& captionOf);
/// Returns the tables as items to choose from, by caption and a view before its table. Leaves out
/// those that match one of the patterns.
QStringList GetTablesCollection(const TablesFilter& filter, TableItem item,
                                const QStringList& excluded = {});

/// Returns "TABLE", "VIEW", "SYSTEM TABLE" or an empty text, optionally in Russian.
QString GetDbObjectType(const QString& name, bool russian = false);

/// Returns the table that holds a view's rows: its pair if that exists, else the first table in its
/// query, else an empty text. For a table it returns the table itself.
QString GetBaseTable(const QString& name, Connection& connection = CDb::Instance().Con());
bool IsSameBaseTable(const QString& name, const QString& otherName);

/// Returns whether the query's rows can be edited, without reading or writing any.
bool IsUpdatableSource(const QString& sql);

/// Drops the tables that imports left behind, with their settings. Returns whether there were any.
bool DeleteTempTables();
