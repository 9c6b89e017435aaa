/*
 * Carries out changes to the columns, indexes and views of a server database. Each column change
 * goes through Change, which hands one ColumnChanger to a small function and then commits it.
 * Indexes are created and dropped by statements on the connection itself, once the table has been
 * found in the catalogue. Views are refreshed by a recursion that follows the names in their
 * SELECT texts from one view to those that use it.
 */
#include "data/connection.h"
#include "data/declaration.h"
#include "data/indexnames.h"
#include "data/jet/tokens.h"
#include "data/odbc/catalogue/columnchanger.h"
#include "data/odbc/catalogue/servercatalogue.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Compares whole tokens, not parts of the text. A string constant that equals the name counts too,
// which costs no more than a needless refresh.
bool Names(const QString& select, const QString& name) {
    const Jet::Tokens tokens(select);
    // In the server's SQL, names can be in double quotes, which this parser reads as texts.
    return std::ranges::any_of(tokens.All(), [&](const Jet::Token& token) {
        return (token.IsName() || token.kind == Jet::Token::Kind::Text) &&
               Values::SameText(tokens.Value(token), name);
    });
}

bool CanBeOpened(const QString& select, Connection& connection, const ServerLink& link) {
    try {
        connection.Describe(select);
        return true;
    } catch (const DbError& error) {
        // A lock or a lost transaction says nothing about the SELECT itself, so it ends the whole
        // refresh instead of passing for a view that can't be opened.
        if (error.kind() == DbError::Kind::Locked || link.LostTransaction())
            throw;
        return false;
    }
}

/// Refreshes each view after those that it uses. `views` contains those that have not been visited
/// on this path, so that the recursion also ends when views use each other in a circle.
void RefreshOver(const QString& name, std::vector<SchemaView> views, Connection& connection,
                 ServerLink& link) {
    // The list is this call's own copy, so a view is missing only further down this path and may
    // be refreshed again on another. With A and B both over table T, and B also over A, the list
    // B, A leads to the refreshes B, A, B: the last one of B comes after that of A.
    std::erase_if(views, [&](const SchemaView& view) { return Values::SameText(view.name, name); });
    for (const SchemaView& view : views) {
        // The look at the text comes first, so that only views that use the name are described.
        if (!Names(view.text, name) || !CanBeOpened(view.text, connection, link))
            continue;
        link.NoteSchemaChange();
        link.Run(link.Texts().changes.refreshView(view.name, view.text));
        RefreshOver(view.name, views, connection, link);
    }
}

}  // namespace

void ServerCatalogue::RefreshViewsOver(const QString& name) const {
    std::vector<SchemaView> views;
    for (const CatalogueTable& table : Tables()) {
        // FindView gives null for a name that is not a view, which keeps plain tables out of the
        // list.
        if (const SchemaView* view = FindView(table.name))
            views.push_back(*view);
    }
    RefreshOver(name, std::move(views), m_connection, m_link);
}

void ServerCatalogue::Change(const QString& table, const QString& column,
                             const std::function<void(ColumnChanger&)>& change) {
    // When `change` throws, Commit is not reached.
    ColumnChanger changer(m_connection, m_link, *this, table, column);
    change(changer);
    changer.Commit();
}

void ServerCatalogue::SetNullable(const QString& table, const QString& column, bool nullable) {
    Change(table, column, [&](ColumnChanger& changer) { changer.SetNullable(nullable); });
}

void ServerCatalogue::SetDefault(const QString& table, const QString& column,
                                 const QString& jetText) {
    Change(table, column, [&](ColumnChanger& changer) { changer.SetDefault(jetText); });
}

/// A server can't move a column, and grids and views have their own order anyway.
void ServerCatalogue::SetPosition(const QString&, const QString&, int) {}

void ServerCatalogue::RenameColumn(const QString& table, const QString& column,
                                   const QString& newName) {
    Change(table, column, [&](ColumnChanger& changer) { changer.Rename(newName); });
}

void ServerCatalogue::RetypeColumn(const QString& table, const QString& definition) {
    // The definition must begin with the column's name, since its first token selects the column
    // to change.
    const Jet::Tokens tokens(definition);
    Change(table, tokens.Value(tokens[0]),
           [&](ColumnChanger& changer) { changer.Retype(definition); });
}

void ServerCatalogue::DropColumn(const QString& table, const QString& column) {
    Change(table, column, [](ColumnChanger& changer) { changer.Drop(); });
}

// A text column of size 450 still suits, one of 451 doesn't. Of the other types only LongVarBinary
// is refused.
bool ServerCatalogue::SuitsIndex(const SchemaColumn& column) {
    constexpr int longestKeyText = 450;
    return Ado::IsText(column.type) ? column.size <= longestKeyText
                                    : column.type != Ado::LongVarBinary;
}

// An unknown table or column is an error, but a column that is already indexed or doesn't suit an
// index is quietly left alone.
void ServerCatalogue::EnsureIndexed(const QString& table, const QString& column) {
    const SchemaTable* found = FindTable(table);
    if (!found)
        throw DbError::NoTable(table);
    const SchemaColumn* stored = found->Find(column);
    if (!stored)
        throw DbError::NoField(column);
    if (stored->indexed || !SuitsIndex(*stored))
        return;
    try {
        m_connection.Execute(
            u"CREATE INDEX %1 ON %2 (%3)"_s.arg(Bracketed(AutomaticIndexName(stored->name)),
                                                Bracketed(found->name), Bracketed(stored->name)));
    } catch (const DbError&) {
        // The login may lack the right to do this, or another user may have created the index.
        // Searches only become slower.
        if (m_link.LostTransaction())
            throw;
    }
}

// `index` is the short name, so each stored name is shortened for the comparison, while the
// statement gets the full one. The primary index is passed over, and asking for it ends in the
// same error as an unknown name.
void ServerCatalogue::DeleteIndex(const QString& table, const QString& index) {
    const SchemaTable* found = FindTable(table);
    if (!found)
        throw DbError::NoTable(table);
    const QString name = found->name;
    for (const SchemaIndex& each : ReadIndexes(name)) {
        if (!each.primary && Values::SameText(ShortIndexName(name, each.name), index))
            return m_connection.ExecuteAsWritten(m_link.Texts().changes.dropIndex(name, each.name));
    }
    throw DbError(DbError::Kind::Syntax,
                  u"Индекс '%2' таблицы '%1' не найден или держит её счётчик."_s.arg(name, index));
}
