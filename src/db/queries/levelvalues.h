#pragma once

#include <QString>
#include <QVariantList>

class TableSettings;

/// The first column of a query; nothing when it fails.
QVariantList FirstColumn(const QString& sql);

/// The values that a field offers to choose from, whether records have them or not: its own list,
/// or those of the table or query that is set for it.
QVariantList OfferedValues(const TableSettings& settings, const QString& field);
