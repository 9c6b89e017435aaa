/*
 * Finds out whether the joins of a DISTINCTROW query can repeat the shown rows and, if so, adds
 * DISTINCT or groups by the keys of the shown tables. `DistinctRows` first collects the sources
 * with their columns and keys, then marks those that the output uses. From these, `IsCertain`
 * follows equalities in joins and WHERE to the other sources. If one of them can't be reached by a
 * whole key, `Rewritten` builds the new query. `KeepRowsDistinct` has the connection check that
 * query before it replaces the caller's.
 */
#include "data/jetfile/distinctrow.h"

#include "data/connection.h"
#include "data/file/filebackend.h"
#include "data/jet/parser.h"
#include "data/jetfile/jetquery.h"
#include "data/schema.h"
#include "util/values/compare.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Piece = JetQuery::Piece;
using Kind = Jet::Expression::Kind;

/// A table or view in FROM.
struct Source {
    QString name;  ///< by which the query refers to it
    // Spelled as the source returns them; `Find` takes the spelling from here.
    QStringList columns;
    QStringList identity;           ///< the columns of the key that every row has
    std::vector<QStringList> keys;  ///< each finds one row at most
    bool isCertain = false;         ///< its row follows from the shown ones
};

struct Reference {
    // Points into `DistinctRows::m_sources`.
    Source* source;
    QString column;

    // Always uses the source's own spelling, however the query wrote the field. `Rewritten` relies
    // on this when it compares these texts exactly and removes duplicates.
    QString Text() const { return u"[%1].[%2]"_s.arg(source->name, column); }
};

bool HasName(const QStringList& names, const QString& name) {
    return names.contains(name, Qt::CaseInsensitive);
}

void ReadKeysOfTable(const SchemaTable& table, const Schema& schema, Source& source) {
    if (table.Find(table.key))
        source.keys.push_back(source.identity = {table.key});
    for (const SchemaIndex& index : schema.FindIndexes(table.name)) {
        // A unique index serves as a key even if some rows have no value in it: Null equals
        // nothing, so an equality still finds one row at most.
        if (index.unique)
            source.keys.push_back(index.columns);
        // Any other unique index lets several rows be without a value.
        if (index.primary && source.identity.isEmpty())
            source.identity = index.columns;
    }
}

/// The rows of a view are those of one table when it only looks up the others.
void ReadKeyOfView(const Jet::Selection& view, Source& source) {
    const auto isDecisive = [](const Jet::SourceTable& table) { return !table.determined; };
    if (!view.keyed || std::ranges::count_if(view.sources, isDecisive) != 1)
        return;
    const auto table = std::ranges::find_if(view.sources, isDecisive);
    // The key only helps if the view shows it, and it is known by the view's name for it: a key ID
    // shown as Client gives the identity Client. `column.source` is a position in `view.sources`.
    for (const Jet::ResultColumn& column : view.columns)
        if (column.source == table - view.sources.begin() && column.field == table->key)
            source.keys = {source.identity = {column.name}};
}

class DistinctRows {
public:
    DistinctRows(const JetQuery& query, Connection& to) : m_query(query) {
        for (const Piece& piece : query.pieces) {
            if (piece.attribute != Piece::Source)
                continue;
            // An alias hides the table's own name in the rest of the query, but the table is still
            // looked up by `name1`.
            Source source{.name = piece.name2.isEmpty() ? piece.name1 : piece.name2};
            const auto all = to.Prepare(Jet::Tokens(u"SELECT * FROM [%1]"_s.arg(piece.name1)));
            for (const Jet::ResultColumn& column : all->selection.columns)
                source.columns += column.name;
            if (const SchemaTable* table = to.CurrentSchema().FindTable(piece.name1))
                ReadKeysOfTable(*table, to.CurrentSchema(), source);
            else
                ReadKeyOfView(all->selection, source);
            m_sources.push_back(std::move(source));
        }
        // Needs a second pass: `m_shown` and `m_starred` keep pointers into `m_sources`, which
        // adding another source could move.
        for (const Piece& piece : query.pieces)
            if (piece.attribute == Piece::Column)
                ReadColumn(piece.expression);
    }

    /// Returns whether each combination of the shown rows can occur only once.
    bool IsCertain() {
        // Repeats until a pass finds nothing new, because one source can depend on a later one. If
        // orders are shown, clients follow from orders and cities from clients, but cities come
        // first in FROM, then the first pass settles clients and the second cities.
        for (bool goesOn = true; goesOn;) {
            goesOn = false;
            for (Source& source : m_sources) {
                if (source.isCertain || !FollowsFromOthers(source))
                    continue;
                source.isCertain = goesOn = true;
            }
        }
        return std::ranges::all_of(m_sources, &Source::isCertain);
    }

    /// Returns the query with groups or DISTINCT, or nothing when a key is missing.
    std::optional<JetQuery> Rewritten() const {
        QStringList groups;
        bool showsKeys = true;
        for (Source* source : m_shown) {
            // Without a key, two different rows with the same values can't be told apart.
            if (source->identity.isEmpty())
                return {};
            for (const QString& column : source->identity) {
                const QString text = Reference{source, column}.Text();
                // Stays true only while each key column is shown, by itself or through an
                // asterisk. Then equal result rows come from the same rows of the tables, and
                // DISTINCT removes only repetitions.
                showsKeys = showsKeys && (m_starred.contains(source) || m_plain.contains(text));
                groups += text;
            }
        }
        JetQuery query = m_query;
        for (Piece& piece : query.pieces)
            if (piece.attribute == Piece::Options)
                piece.flag = (piece.flag & ~JetQuery::DistinctRow) |
                             (showsKeys ? int(JetQuery::Distinct) : 0);
        if (showsKeys)
            return query;
        // Groups would need each column that the asterisk stands for, and these aren't listed in
        // `m_references`.
        if (!m_starred.isEmpty())
            return {};
        // A field that is shown without an aggregate has to be among the groups too. Showing only
        // Name of People gives the groups `[People].[ID]` and `[People].[Name]`, so two people of
        // one name stay two.
        groups += m_references;
        groups.removeDuplicates();
        for (const QString& group : std::as_const(groups))
            query.pieces.push_back({.attribute = Piece::GroupBy, .expression = group});
        return query;
    }

private:
    // Without a qualifier, the first source in FROM that has such a column wins. Returns nothing
    // for names that belong to no source.
    std::optional<Reference> Find(const Jet::Expression& column) {
        for (Source& source : m_sources) {
            const auto name = std::ranges::find_if(source.columns, [&](const QString& each) {
                return Values::SameText(each, column.name);
            });
            if (name != source.columns.end() &&
                (column.qualifier.isEmpty() || Values::SameText(source.name, column.qualifier)))
                return Reference{&source, *name};
        }
        return {};
    }

    void Show(Source& source) {
        // The starting point for `IsCertain`: the shown rows are given, and the question is
        // whether the others follow from them.
        source.isCertain = true;
        if (!m_shown.contains(&source))
            m_shown += &source;
    }

    void ReadColumn(const QString& expression) {
        if (expression.trimmed().endsWith(u'*')) {
            // `[Clients].*` gives Clients. A lone asterisk gives an empty name, which stands for
            // all sources.
            const QString name =
                expression.section(u'.', 0, -2).trimmed().remove(u'[').remove(u']');
            for (Source& source : m_sources) {
                if (!name.isEmpty() && !Values::SameText(source.name, name))
                    continue;
                Show(source);
                m_starred += &source;
            }
            return;
        }
        const Jet::Expression parsed = Jet::ParseExpression(Jet::Tokens(expression));
        if (const auto plain = Find(parsed); plain && parsed.kind == Kind::Column)
            m_plain += plain->Text();
        ReadReferences(parsed);
    }

    void ReadReferences(const Jet::Expression& expression) {
        if (expression.kind == Kind::Column || expression.bare) {
            if (const auto reference = Find(expression)) {
                Show(*reference->source);
                m_references += reference->Text();
            }
        }
        for (const Jet::Expression& argument : expression.arguments)
            ReadReferences(argument);
    }

    bool FollowsFromOthers(const Source& source) {
        // Collected over all joins and WHERE, since a key of two columns may be fixed by two
        // separate conditions.
        QStringList known;
        for (const Piece& join : m_query.pieces) {
            constexpr int outerJoin[] = {2, 3};
            if (join.attribute != Piece::Join && join.attribute != Piece::Where)
                continue;
            // An outer join finds at most one row only on the side that may be missing.
            const QString& kept = join.flag == outerJoin[0] ? join.name1 : join.name2;
            // Flag 2 keeps all rows of `name1`, flag 3 those of `name2`. A kept row appears even
            // when the condition fails, so the condition doesn't tie it to the other side. Inner
            // joins and WHERE count for both sides.
            const bool isOuter =
                join.attribute == Piece::Join && std::ranges::count(outerJoin, join.flag);
            if (!isOuter || !Values::SameText(kept, source.name))
                AddKnownColumns(Jet::ParseExpression(Jet::Tokens(join.expression)), source, known);
        }
        // One key is enough, but all its columns must be known: half of a key can still find many
        // rows.
        return std::ranges::any_of(source.keys, [&](const QStringList& key) {
            return std::ranges::all_of(key,
                                       [&](const QString& each) { return HasName(known, each); });
        });
    }

    /// Adds the columns that the condition compares with a certain row.
    void AddKnownColumns(const Jet::Expression& condition, const Source& source,
                         QStringList& known) {
        // Only parts joined by And are sure to hold. Those under Or or Not are passed over, which
        // at worst leaves a source uncertain.
        if (condition.kind != Kind::Operation)
            return;
        if (condition.op == Jet::Operator::And)
            for (const Jet::Expression& part : condition.arguments)
                AddKnownColumns(part, source, known);
        if (condition.op != Jet::Operator::Equal)
            return;
        const auto left = Find(condition.arguments[0]);
        const auto right = Find(condition.arguments[1]);
        if (!left || !right)
            return;
        // The key may stand on either side of the equal sign. The other side must belong to a
        // source that is already certain, so comparing two fields of `source` itself adds nothing.
        if (left->source == &source && right->source->isCertain)
            known += left->column;
        if (right->source == &source && left->source->isCertain)
            known += right->column;
    }

    // This is the caller's query, so `KeepRowsDistinct` must not assign to it before `Rewritten`
    // has returned.
    const JetQuery& m_query;
    std::vector<Source> m_sources;
    QList<Source*> m_shown;
    QList<Source*> m_starred;
    QStringList m_plain;       ///< the fields that are columns by themselves
    QStringList m_references;  ///< all fields that the columns use
};

}  // namespace

bool KeepRowsDistinct(JetQuery& query, Connection& to) {
    const auto sources = std::ranges::count(query.pieces, int(Piece::Source), &Piece::attribute);
    // With one table, all columns or groups the word has no effect.
    if (!query.Has(JetQuery::DistinctRow) || query.Has(JetQuery::Distinct) ||
        query.Has(JetQuery::AllColumns) || query.Has(Piece::GroupBy) || sources < 2)
        return true;
    try {
        DistinctRows rows(query, to);
        if (rows.IsCertain())
            return true;
        const std::optional<JetQuery> rewritten = rows.Rewritten();
        if (!rewritten)
            return false;
        // Throws if the connection doesn't accept the new SQL. It has to come before the
        // assignment, so that the caller's query is unchanged when this returns false.
        to.Describe(rewritten->Sql());
        query = *rewritten;
        return true;
    } catch (const DbError&) {
        return false;
    }
}
