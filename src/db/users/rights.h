#pragma once

#include "data/dberror.h"
#include "data/recordset.h"
#include "db/permissionrules.h"

#include <QString>
#include <QStringList>
#include <QVariant>

#include <functional>

// The one gate for rights: what the signed-in user may see and change, by role and by the rules
// that an administrator has set. Every write asks here itself, and buttons ask the same functions.
// `table` is the table or view that is shown. When an answer can't be worked out, the answer is no,
// and nobody may write to a table whose name is empty. While others lock the database, all of these
// functions throw `Locked`, since the user may soon be told something else. Otherwise
// administrators may do everything. Only they change the history, the settings table and other
// people's accounts, and only they see the conflicts of replicas. In a read-only replica nobody
// writes.

/// Reads the signed-in user's rules. Throws when they can't be read, since a user without rules
/// would see everything.
void LoadPermissions();

// Roles.

/// Also true for whoever works with a database in which nobody signs in.
bool IsAdministrator();
bool IsGuest();

/// Returns whether no rule hides a field or a record from the user.
bool SeesEverything();
bool SeesEverything(const PermissionRules& rules);

// Reading.

/// Besides the rules on its own name, a column is hidden when a field that it merely shows is,
/// under any alias and through any join, and read-only when changing it would write such a field or
/// a read-only one. For a joined column that is its foreign key. A formula goes by its own name.
Permission FieldPermission(const QString& table, const QString& field);
/// Returns `FieldPermission` as its stored code: "NO", "RO", "RW" or an empty text.
QString GetFieldPermission(const QString& table, const QString& field);
bool IsFieldHidden(const QString& table, const QString& field);
/// Returns the names of all hidden columns. Throws when the database can't be read.
QStringList GetHiddenFields(const QString& table);
/// The same for the columns of a SELECT. Also throws when the query is faulty.
QStringList GetHiddenQueryColumns(const QString& query);

/// Returns a condition that leaves out the records hidden from the user, or an empty text when none
/// are. The queries of `db/queries` add it themselves. The conditions of this file are for a query
/// that names `table` without an alias, and can be joined to others by AND as they are.
///
/// The rules of a view and those of its table both hold. One that can't be read hides all records.
/// Rows of the history are hidden with the field or record that they are about.
QString GetRecordsPermissionWhere(const QString& table);
/// Returns a message that explains why all records are hidden, when a rule can't be read. Otherwise
/// returns an empty text.
QString GetRecordRulesProblem(const QString& table);

// Writing. A record is named by the current row of a recordset, or by the value of `KeyFieldOf`.

bool MayAdd(const QString& table);

/// Returns whether the user may change any record of the table at all.
bool MayChange(const QString& table);
/// Returns the condition for the records that the user may change, or an empty text when that is
/// all of them. Where `MayDelete(table)` holds, these records may also be deleted.
QString ChangeableRecordsWhere(const QString& table);
/// Judges the record as it is stored, not what is being typed. For a new row this is `MayAdd`.
bool MayChange(const QString& table, Recordset& rows);
/// Also false when there is no such record.
bool MayChange(const QString& table, const QVariant& key);
/// The same as `MayChange`; without rows it asks about the table.
bool CanEditRecord(Recordset* rows, const QString& table);
/// Returns whether the user may change the column in a changeable record.
bool MayChangeField(const QString& table, const QString& field);

/// Returns whether the user may delete any record of the table at all.
bool MayDelete(const QString& table);
bool MayDelete(const QString& table, Recordset& rows);

/// Returns whether a button or an empty line should be offered: the answer of `right`, or true
/// while others lock the database. Whoever uses the button is asked again, and told the reason.
bool MayOffer(const std::function<bool()>& right);

// These return the error that tells the user why the gate said no.

DbError ChangeRefusal();
DbError DeletionRefusal();
