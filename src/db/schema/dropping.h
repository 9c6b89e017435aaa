#pragma once

#include <QString>

/// Drops a table or view, whichever bears the name. True when it is gone, or never was.
bool DropDbTable(const QString& name);
/// The same for whoever holds a transaction: raises, and shows nothing.
bool DropTableOrView(const QString& name);
/// Closes the current grid and tries again when something depends on the column. Views that show it
/// keep their texts. True when the column is gone.
bool DropDbColumn(const QString& table, const QString& field);
