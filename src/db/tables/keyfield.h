#pragma once

#include <QString>
#include <QVariant>

/// Returns the name under which a table or view shows the key of its base table. That key is the
/// counter field, else `ID`, else the first field; it need not be unique. Returns an empty text for
/// a view that does not show the key, and for a table that does not exist. Throws when the database
/// can't be read.
QString KeyFieldOf(const QString& table);

/// Returns the condition that selects the record with this key: "[ID] = 5". Throws when the table
/// or view has no key field.
QString KeyCondition(const QString& table, const QVariant& key);
