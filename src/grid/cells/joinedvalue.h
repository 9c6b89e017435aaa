#pragma once

#include "ui/grid/gridsource.h"

#include <QVariant>

/// Returns what a joined field shows when its foreign key has this value. There is no value for an
/// empty key, nor for a record that is hidden from the user.
QVariant JoinedValue(const ColumnJoin& join, const QVariant& key);
