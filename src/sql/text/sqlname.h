#pragma once

#include <QString>

// Names of tables and fields as SQL takes them. They may come with brackets or without.

/// [Name]. One that holds "]" makes its statement fail instead of changing it.
QString QuoteName(const QString& name);

/// In brackets only when it would not be read as a name without them.
QString ToSqlName(const QString& name);
