#pragma once

#include <QString>
#include <QStringList>

/// Where a SQL Server database is found. The password travels apart, never in a connection string.
struct ServerDetails {
    QString server;
    QString login;
    QString database = {};  ///< need not be told
};

enum class ServerProvider { OleDb, NativeClient };
QString BuildSqlServerConnectionString(const ServerDetails& details, ServerProvider provider);

/// Connection strings to choose from, the first one empty.
QStringList ConnectionStringSamples(const ServerDetails& details);

/// A typed connection string with the details in the place of its own. What it doesn't name is
/// not added.
QString ApplyConnectionDetails(const QString& connectionString, const ServerDetails& details);

/// Names the database at the end, unless one is named.
QString WithCatalog(const QString& connectionString, const QString& database);
/// Names the database at the end, in the place of any other.
QString WithOtherCatalog(const QString& connectionString, const QString& database);
/// Returns the database that a connection string names, or an empty text.
QString CatalogOf(const QString& connectionString);

/// The connection string of a database file, unless the machine's settings have another.
inline constexpr QStringView defaultFileConnectionString =
    u"Provider=Microsoft.Jet.OLEDB.4.0;Data Source=<%Path%>;Persist Security Info=False";
/// Returns the file that a connection string names, with `path` in the place of "<%Path%>". It is
/// empty when the string has no "Data Source".
QString DataSourceOf(const QString& connectionString, const QString& path);

/// Cuts "Password=", "Database Password=" and "PWD=" out of a typed connection string and returns
/// what stood there.
QString TakePassword(QString& connectionString);
