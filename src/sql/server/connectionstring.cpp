#include "sql/server/connectionstring.h"

#include "util/text/quote.h"
#include "util/text/trim.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

const QRegularExpression catalogEntry(uR"((?:^|;)\s*(?:initial catalog|database)\s*=([^;]*))"_s,
                                      QRegularExpression::CaseInsensitiveOption);

}  // namespace

QString BuildSqlServerConnectionString(const ServerDetails& details, ServerProvider provider) {
    const QString start = provider == ServerProvider::OleDb
                              ? u"Provider=SQLOLEDB.1;Persist Security Info=False;Data Source="_s
                              : u"Provider=SQLNCLI.1;Persist Security Info=False;Server="_s;
    const QString text = start + details.server + u";User ID="_s + details.login + u';';
    return details.database.isEmpty() ? text : WithCatalog(text, details.database);
}

QStringList ConnectionStringSamples(const ServerDetails& details) {
    ServerDetails express = details;
    express.server += u"\\SQLEXPRESS"_s;
    return {{},
            BuildSqlServerConnectionString(details, ServerProvider::OleDb),
            BuildSqlServerConnectionString(details, ServerProvider::NativeClient),
            BuildSqlServerConnectionString(express, ServerProvider::NativeClient)};
}

QString ApplyConnectionDetails(const QString& connectionString, const ServerDetails& details) {
    const std::pair<QString, QString> known[] = {
        {u"Data Source="_s, details.server},
        {u"Server="_s, details.server},
        {u"User ID="_s, details.login},
        {u"Initial Catalog="_s, details.database},
    };
    QStringList entries = CutSuffix(connectionString.trimmed(), u";").split(u';');
    for (QString& entry : entries)
        for (const auto& [key, value] : known)
            if (entry.startsWith(key))
                entry = key + value;
    return entries.join(u';');
}

QString WithCatalog(const QString& connectionString, const QString& database) {
    if (connectionString.contains(u"Initial Catalog=", Qt::CaseInsensitive))
        return connectionString;
    return AddSuffixIfMissing(connectionString, u";") + u"Initial Catalog="_s + database + u';';
}

QString WithOtherCatalog(const QString& connectionString, const QString& database) {
    return WithCatalog(QString(connectionString).remove(catalogEntry), database);
}

QString CatalogOf(const QString& connectionString) {
    return catalogEntry.match(connectionString).captured(1).trimmed();
}

QString DataSourceOf(const QString& connectionString, const QString& path) {
    static const QRegularExpression entry(uR"((?:^|;)\s*data source\s*=([^;]*))"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    // The path goes in last, since it may hold ";".
    return entry.match(connectionString).captured(1).trimmed().replace(u"<%Path%>"_s, path);
}

QString TakePassword(QString& connectionString) {
    // A value in quotes may hold ";".
    static const QRegularExpression entry(
        uR"((?:^|;)\s*(?:(?:[^;=]*database\s+)?password|pwd)\s*=\s*("(?:[^"]|"")*"|'(?:[^']|'')*'|[^;]*)[^;]*)"_s,
        QRegularExpression::CaseInsensitiveOption);
    QString password;
    for (auto match = entry.match(connectionString); match.hasMatch();
         match = entry.match(connectionString)) {
        password = match.captured(1).trimmed();
        connectionString.remove(match.capturedStart(), match.capturedLength());
    }
    const QChar quote = password.isEmpty() ? QChar() : password.front();
    return IsQuoted(password) ? Unquote(password).replace(QString(2, quote), quote) : password;
}
