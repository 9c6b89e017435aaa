#pragma once

#include <QStringList>

// Creates the table of users and its first administrator. These functions throw `DbError` on
// failure.

/// Creates `tblUsers` with the captions and rules of its fields.
void CreateUsersTable();

/// Returns the fields of the accounts without which somebody could no longer sign in, or anybody
/// could. There are none while nobody has to.
QStringList SignInFields();

/// Returns whether somebody can sign in as administrator.
bool HasActiveAdministrator();
/// Must be called in the transaction of every write that changes or deletes accounts. Throws when
/// people sign in and none of them could administer the database any more.
void RequireActiveAdministrator();

/// Adds an administrator and returns his name.
QString AddAdministrator();
/// Does the same if there is none, and else returns an empty text. A disabled one is enough as long
/// as others can work: whoever opens the file next must not become administrator.
QString AddMissingAdministrator();
/// Tells the user how to sign in as the new administrator, and lets him choose the password.
void IntroduceAdministrator(const QString& name);

/// Returns whether everybody knows it: it is the password that new administrators get, or none.
bool IsInitialPassword(const QString& password);
