#pragma once

#include <QString>
#include <QVariantList>

class TableSettings;
struct FieldShape;

/// Returns the values in the first column of a query, and none when it fails.
QVariantList FirstColumn(const QString& sql);

/// Returns the values that a field offers to choose from, whether records have them or not: its own
/// list, or what the user may see of the table or query that is set for it.
QVariantList OfferedValues(const TableSettings& settings, const QString& field);

/// Returns a query for the different values that a field has in the records that the user may see.
/// So that it answers at once, it cuts long texts and reads only the start of a very long table.
QString StoredValuesSql(const QString& table, const FieldShape& field);
