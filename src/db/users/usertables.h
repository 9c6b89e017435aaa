#pragma once

#include <QString>

/// Tables that a database has when several people work with it.
inline const QString usersTable = QStringLiteral("tblUsers");
inline const QString historyTable = QStringLiteral("tblUpdatesHistory");
