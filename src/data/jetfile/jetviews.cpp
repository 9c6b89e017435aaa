/*
 * Turns the queries of the old file into views, as many and as whole as the program can
 * understand. ViewCopier first creates those whose full text passes Understands(), and only when a
 * pass creates none does it reduce one query with WithoutBrokenParts() and go back to whole ones.
 * Each view goes into the new file at once, because the next test may depend on it. `m_queries`
 * shrinks with each success, and what is left at the end is reported as lost.
 */
#include "data/jetfile/jetviews.h"

#include "data/connection.h"
#include "data/jetfile/distinctrow.h"
#include "data/jetfile/jettablecopier.h"
#include "data/schema.h"
#include "data/workingparts.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Piece = JetQuery::Piece;

// Describe() checks the text against what the connection has now, so the answer can change once
// another view exists. An empty text never counts as understood.
bool Understands(Connection& connection, const QString& sql) {
    try {
        connection.Describe(sql);
        return !sql.isEmpty();
    } catch (const DbError&) {
        return false;
    }
}

/// Returns the name under which the query shows the column.
QString ShownName(const Piece& column) {
    // Without a name of its own, [Orders].[Ship Date] is shown as Ship Date and Orders!Total as
    // Total.
    return column.name1.isEmpty()
               ? column.expression.section(u'.', -1).section(u'!', -1).remove(u'[').remove(u']')
               : column.name1;
}

/// A query whose broken columns are Null and whose order lacks what can't be understood.
struct ReducedQuery {
    JetQuery query;
    std::vector<Piece> lost;
};

/// Returns nothing when no column can be understood, or when another part of the query can't.
std::optional<ReducedQuery> WithoutBrokenParts(const JetQuery& query, Connection& to) {
    std::vector<size_t> parts;
    for (size_t i = 0; i < query.pieces.size(); ++i)
        if (query.pieces[i].attribute == Piece::Column ||
            query.pieces[i].attribute == Piece::OrderBy)
            parts.push_back(i);
    // `kept` has one flag for each entry of `parts`, not for each piece: with parts 2, 5 and 7,
    // flag 1 decides about piece 5.
    const auto reduced = [&](const std::vector<bool>& kept) {
        JetQuery result = query;
        // From the end, since pieces of the order are removed.
        for (size_t i = parts.size(); i-- > 0;) {
            Piece& piece = result.pieces[parts[i]];
            if (kept[i])
                continue;
            if (piece.attribute == Piece::OrderBy) {
                result.pieces.erase(result.pieces.begin() + qsizetype(parts[i]));
                continue;
            }
            // Before the expression is replaced, because ShownName() may take the name from it.
            piece.name1 = ShownName(piece);
            piece.expression = u"Null"_s;
        }
        return result;
    };
    const auto kept = FindWorkingParts(parts.size(), [&](const std::vector<bool>& some) {
        return Understands(to, reduced(some).Sql());
    });
    if (!kept)
        return {};
    ReducedQuery result{reduced(*kept), {}};
    // A query that shows all columns has something to show even when each column of its own is
    // lost.
    bool showsAny = query.Has(JetQuery::AllColumns);
    for (size_t i = 0; i < parts.size(); ++i) {
        const Piece& piece = query.pieces[parts[i]];
        if (!(*kept)[i])
            result.lost.push_back(piece);
        else if (piece.attribute == Piece::Column)
            showsAny = true;
    }
    return showsAny ? std::optional(result) : std::nullopt;
}

class ViewCopier {
public:
    ViewCopier(std::vector<JetQuery> queries, Connection& to, JetConversion& conversion,
               JetLosses& losses)
        : m_queries(std::move(queries)), m_to(to), m_conversion(conversion), m_losses(losses) {}

    void Copy() {
        // A view may use another one, so those that fail are tried again after the others. Only
        // then a column is given up.
        while (CreateWhole() || CreateReduced()) {
        }
        for (const JetQuery& query : m_queries)
            m_losses.Add(
                u"Не перенесены запросы, которые программа не понимает или которые меняют "
                u"данные"_s,
                query.name);
    }

private:
    bool CreateWhole() {
        // The view is created inside the test, so a later query of the same pass can already read
        // it. If B reads A and stands before it, B has to wait for the next pass.
        return std::erase_if(m_queries, [&](const JetQuery& query) {
                   const bool works = Understands(m_to, query.Sql());
                   if (works)
                       Create(query);
                   return works;
               }) > 0;
    }

    /// Creates one view. Others may then be understood as they are.
    bool CreateReduced() {
        // One that reads another of them must wait for it.
        std::ranges::stable_partition(m_queries, [&](const JetQuery& query) {
            const QString sql = query.Sql();
            return std::ranges::none_of(m_queries, [&](const JetQuery& other) {
                return other.name != query.name && sql.contains(other.name, Qt::CaseInsensitive);
            });
        });
        for (auto query = m_queries.begin(); query != m_queries.end(); ++query) {
            const std::optional<ReducedQuery> reduced = WithoutBrokenParts(*query, m_to);
            if (!reduced)
                continue;
            // Create() may have to change the name, so the losses use the one that it returns.
            const QString view = Create(reduced->query);
            for (const Piece& piece : reduced->lost)
                NoteLost(view, piece);
            // Erasing invalidates the iterator, so the loop is left at once.
            m_queries.erase(query);
            return true;
        }
        return false;
    }

    // A lost order is only reported, but a lost column also goes into the conversion with its
    // formula, as it stays in the view as Null.
    void NoteLost(const QString& view, const Piece& piece) {
        if (piece.attribute == Piece::OrderBy)
            return m_losses.Add(u"Не перенесена часть сортировки представлений"_s,
                                view + u": "_s + piece.expression);
        const QString formula = WithOurPatterns(piece.expression);
        m_conversion.lostColumns.push_back({view, ShownName(piece), formula});
        m_losses.Add(
            u"Пусты поля, формулы которых программа не понимает (исправьте их в окне "
            u"\"Свойства поля\")"_s,
            u"%1.%2 = %3"_s.arg(view, ShownName(piece), formula));
    }

    QString Create(JetQuery query) {
        // Tables and views share one set of names in SQLite, so both are searched.
        const QString name = FreeJetName(query.name, [&](const QString& taken) {
            return m_to.CurrentSchema().FindTable(taken) || m_to.CurrentSchema().FindView(taken);
        });
        if (!KeepRowsDistinct(query, m_to))
            m_losses.Add(u"Могут повторять строки (в запросе было слово DISTINCTROW)"_s, name);
        if (query.Has(JetQuery::Top) && query.Has(Piece::OrderBy))
            m_losses.Add(
                u"Могут не показать последние строки с равными значениями (в запросе "
                u"есть слово TOP)"_s,
                name);
        m_to.Execute(u"CREATE VIEW %1 AS "_s.arg(Bracketed(name)) + query.Sql());
        // Only after the statement has succeeded, so each name listed belongs to a view.
        m_conversion.views += name;
        return name;
    }

    std::vector<JetQuery> m_queries;
    Connection& m_to;
    JetConversion& m_conversion;
    JetLosses& m_losses;
};

}  // namespace

void CreateJetViews(std::vector<JetQuery> queries, Connection& to, JetConversion& conversion,
                    JetLosses& losses) {
    ViewCopier(std::move(queries), to, conversion, losses).Copy();
}
