#pragma once

#include <QString>
#include <QStringList>

// Both backends name indexes by these rules. All names are without the table's name.

/// Returns the name of the index that `Catalogue::EnsureIndexed` makes for a column.
QString AutomaticIndexName(const QString& column);
bool IsAutomaticIndex(const QString& index);

/// Returns the name that an index should have after its columns were renamed. It changes only when
/// the index was named after them.
QString IndexNameAfterRenaming(const QString& index, const QStringList& oldColumns,
                               const QStringList& newColumns);
