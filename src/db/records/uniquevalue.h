#pragma once

#include "db/settings/tablesettings.h"

#include <QVariant>

/// Warns the user when other records already hold the typed value, if the field is set to warn. It
/// refuses nothing. `key` is that of the edited record, or Null for a new one.
void CheckUniqueValue(const TableSettings& settings, const QString& field, const QString& value,
                      const QVariant& key);
