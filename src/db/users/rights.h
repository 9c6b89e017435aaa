#pragma once

#include "data/recordset.h"
#include "db/permissionrules.h"

#include <QString>
#include <QVariant>

// The one gate for rights: what the signed-in user may see and change, by his role and by the rules
// that an administrator has set for him. Every write asks here itself, and buttons ask the same
// functions. `table` is the table or view that is shown. When an answer can't be worked out, or the
// table's name is empty, the answer is no. Administrators may do everything.

/// Reads the signed-in user's rules. Throws when they can't be read, since a user without his rules
/// would see everything.
void LoadPermissions();

// Roles.

/// Also true for whoever works with a database in which nobody signs in.
bool IsAdministrator();
bool IsGuest();

// Reading.

/// Returns the strictest of the rules on the column's own name and on the stored field that it
/// shows.
Permission FieldPermission(const QString& table, const QString& field);
/// Returns `FieldPermission` as its stored code: "NO", "RO", "RW" or an empty text.
QString GetFieldPermission(const QString& table, const QString& field);
bool IsFieldHidden(const QString& table, const QString& field);

/// Returns a condition that leaves out the records hidden from the user, or an empty text when none
/// are. The queries of `db/queries` add it themselves.
QString GetRecordsPermissionWhere(const QString& table);

// Writing. A record is named by the current row of a recordset, or by the value of `KeyFieldOf`.

bool MayAdd(const QString& table);

/// Returns whether the user may change any record of the table at all.
bool MayChange(const QString& table);
/// Judges the record as it is stored, not what is being typed. For a new row this is `MayAdd`.
bool MayChange(const QString& table, Recordset& rows);
bool MayChange(const QString& table, const QVariant& key);
/// The same as `MayChange`; without rows it asks about the table.
bool CanEditRecord(Recordset* rows, const QString& table);
/// Returns whether the user may change the column, in a record that he may change.
bool MayChangeField(const QString& table, const QString& field);

/// Returns whether the user may delete any record of the table at all.
bool MayDelete(const QString& table);
bool MayDelete(const QString& table, Recordset& rows);
bool MayDelete(const QString& table, const QVariant& key);
