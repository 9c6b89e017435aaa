#pragma once

#include "db/settings/tablesettings.h"

#include <QVariant>

/// Tells the user that other records hold the value that he has typed, where the field is set to
/// warn of it. Nothing is refused. `key`: of the record itself, nothing for a new one.
void CheckUniqueValue(const TableSettings& settings, const QString& field, const QString& value,
                      const QVariant& key);
