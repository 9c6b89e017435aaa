#pragma once

#include "db/cdb.h"

#include <QString>

/// Fills the list anew with the rows of a query on settings: the first field is the name, the
/// second the value. Rows without a value are left out, and of a repeated name the first one
/// counts. False when the query failed; the list is then as it was.
bool TableToDictionary(SettingsList& dictionary, const QString& sql,
                       Connection& connection = CDb::Instance().Con());

/// The users' constants by name, read anew at every call.
KeyedList<> GetConstantsDictionary(CDb& db = CDb::Instance());
