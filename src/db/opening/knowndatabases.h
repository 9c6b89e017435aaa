#pragma once

#include <QString>
#include <QStringList>

// Which databases this machine knows.

/// The one to open when none is named: the last one, else the demonstration.
QString GetDatabasePath();
/// Where the demonstration database belongs, whether it is there or not.
QString GetDemoDatabasePath();

/// For the chooser: those opened before that still exist, the last one first.
QStringList GetDbList();
void RememberDatabase(const QString& path);
