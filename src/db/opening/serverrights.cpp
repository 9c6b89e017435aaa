#include "db/opening/serverrights.h"

#include "data/catalogue.h"
#include "data/connection.h"
#include "util/messages.h"

#include <QStringList>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Returns false when the server refuses the statement. Other failures, such as a missing table,
/// say nothing about rights and appear again in the next step.
bool MayRun(Connection& connection, const QString& sql) {
    try {
        connection.Execute(sql);
        return true;
    } catch (const DbError& error) {
        return error.kind() != DbError::Kind::Other && error.kind() != DbError::Kind::Denied &&
               error.kind() != DbError::Kind::ReadOnly;
    }
}

/// The server gives the text of a view as Null to those who may not see it.
bool SeesViewTexts(Connection& connection) {
    const Catalogue catalogue(connection);
    bool hasViews = false;
    for (const CatalogueTable& each : catalogue.Tables()) {
        if (each.type != u"VIEW")
            continue;
        if (const SchemaView* view = catalogue.FindView(each.name); view && !view->text.isEmpty())
            return true;
        hasViews = true;
    }
    return !hasViews;
}

QString Request(const Connection& connection, const QString& effect, const QStringList& rights) {
    return u"Вашему имени на сервере (\"%1\") не хватает прав в базе данных \"%2\". %3\n\n"
           u"Передайте администратору сервера, что этому имени нужны:\n• %4"_s.arg(
               connection.Property(u"User ID"_s), connection.Path(), effect,
               rights.join(u"\n• "_s));
}

void TellOnce(const QString& text) {
    static QString told;
    if (std::exchange(told, text) != text)
        Messages::Installed().ShowMessage(text, Messages::Icon::Warning);
}

}  // namespace

// A server checks the rights even when the condition leaves no row.

void RequireRightToRead(Connection& connection) {
    if (!MayRun(connection, u"SELECT MAX(SettingName) FROM tblSettings WHERE 0 = 1"_s))
        throw DbError(DbError::Kind::Denied, Request(connection, u"Открыть её нельзя."_s,
                                                     {u"роли db_datareader и db_datawriter"_s,
                                                      u"права VIEW DEFINITION и EXECUTE"_s}));
}

bool CheckRightToWrite(Connection& connection) {
    QStringList missing;
    if (!MayRun(connection, u"DELETE FROM tblSettings WHERE 0 = 1"_s))
        missing += u"роль db_datawriter, чтобы изменять записи"_s;
    if (!SeesViewTexts(connection))
        missing += u"право VIEW DEFINITION, чтобы программа знала, в какой таблице лежит запись"_s;
    const bool mayWrite = missing.isEmpty();
    // The function and the view are both made when an administrator opens the database first.
    if (Catalogue(connection).FindView(u"qdfMain") &&
        !MayRun(connection, u"SELECT Format(Now(), LCase('DD'))"_s))
        missing += u"право EXECUTE, чтобы работали форматы дат"_s;
    if (!missing.isEmpty())
        TellOnce(Request(connection,
                         mayWrite ? u"Работать можно, но некоторые даты не будут показаны."_s
                                  : u"Записи можно только смотреть, изменить их не получится."_s,
                         missing));
    return mayWrite;
}

bool CanAskForCommits(Connection& connection) {
    try {
        connection.QueryValue(u"SELECT COUNT(*) FROM MSysCommits WHERE 0 = 1"_s);
        return true;
    } catch (const DbError&) {
        return false;
    }
}

bool CheckRightToUpgrade(Connection& connection) {
    const auto mayCreate = [&] {
        const Transaction undone(connection);
        return MayRun(connection, u"CREATE VIEW MSysRights AS SELECT ID FROM tblMain"_s);
    };
    if (mayCreate())
        return true;
    TellOnce(
        u"База данных \"%1\" ещё не подготовлена к этой версии программы. Попросите "
        u"администратора один раз открыть её под своим именем: на сервере ему нужна роль "
        u"db_owner."_s.arg(connection.Path()));
    return false;
}
