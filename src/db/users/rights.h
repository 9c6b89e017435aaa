#pragma once

#include "data/recordset.h"

#include <QString>

// What the signed-in user may see and change. Whoever shows, adds, changes, deletes or hands on a
// value asks here; greyed buttons are a courtesy. Administrators may do everything.

/// Reads the user's rules: when he signs in, and when they were edited. Raises DbError, since a
/// user without his rules would see everything.
void LoadPermissions();

/// The signed-in user, or whoever sits there when nobody signs in.
bool IsAdministrator();

/// "NO" hidden, "RO" read only, "RW" or nothing. Without a base table it is looked up.
QString GetFieldPermission(const QString& table, const QString& field,
                           const QString& baseTable = {});
bool IsFieldHidden(const QString& table, const QString& field, const QString& baseTable = {});

/// A condition that leaves out the records hidden from the user; empty when there are none. Joined
/// by AND, and kept in every retry of a query.
QString GetRecordsPermissionWhere(const QString& table);

/// Whether the rules let the user change the current record. What guests may do is not asked.
bool CanEditRecord(Recordset* rows, const QString& table);

/// Accounts are added and deleted by administrators only.
bool CanAddOrDelete(const QString& table);
