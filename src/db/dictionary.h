#pragma once

#include "db/cdb.h"

#include <QString>

/// Refills the list from a query whose fields are a setting's name and value. Rows without a value
/// are skipped, and the first of equal names wins. Returns false, leaving the list unchanged, when
/// the query fails.
bool TableToDictionary(SettingsList& dictionary, const QString& sql,
                       Connection& connection = CDb::Instance().Con());

/// Returns the global constants by name, read afresh at every call.
KeyedList<> GetConstantsDictionary(CDb& db = CDb::Instance());
