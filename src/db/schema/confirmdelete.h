#pragma once

#include <QString>

/// What the user is asked before a table or view is dropped: what he loses with it.
QString ConfirmDeleteTables(const QString& caption, const QString& table);
