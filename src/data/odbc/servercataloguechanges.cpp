/*
 * Refuses the schema changes that are possible only in a database file, such as renaming a column
 * or setting a default. The methods ignore their arguments and end in `Refuse`, so nothing is sent
 * to the server.
 */
#include "data/odbc/servercatalogue.h"

using namespace Qt::StringLiterals;

namespace {

// Always throws, so no method here can return as if its change had been made.
[[noreturn]] void Refuse() {
    throw DbError(DbError::Kind::Other, u"Это действие возможно только с файлом базы данных."_s);
}

}  // namespace

void ServerCatalogue::SetNullable(const QString&, const QString&, bool) {
    Refuse();
}

void ServerCatalogue::SetDefault(const QString&, const QString&, const QString&) {
    Refuse();
}

void ServerCatalogue::SetPosition(const QString&, const QString&, int) {
    Refuse();
}

void ServerCatalogue::RenameColumn(const QString&, const QString&, const QString&) {
    Refuse();
}

void ServerCatalogue::RetypeColumn(const QString&, const QString&) {
    Refuse();
}

void ServerCatalogue::EnsureIndexed(const QString&, const QString&) {
    Refuse();
}

void ServerCatalogue::DeleteIndex(const QString&, const QString&) {
    Refuse();
}
