/*
 * Gathers what a Jet file holds beside its tables from three tables of the engine: queries with
 * their pieces, names of linked tables, and relations. SystemRows hides whether such a table or
 * column exists: a missing table has no rows, and a missing column yields 0 or an empty value.
 * Read first collects the pieces by the number of their query, then walks the list of objects and
 * takes the pieces of each query it keeps. So the table of pieces is read once and not once for
 * each query.
 */
#include "data/jetfile/jetobjects.h"

#include "data/jetfile/jettable.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// Reads the columns of one of the engine's tables by their names.
class SystemRows {
public:
    SystemRows(JetFile& file, QLatin1StringView table) {
        if (MdbCatalogEntry* entry = file.SystemTable(table))
            m_table = std::make_unique<JetTable>(file, *entry);
    }

    // Must have returned true before a column is read, since Value uses m_table without a check.
    bool Next() { return m_table && m_table->NextRow(); }

    // Null, a missing column and a value of another type all give 0, so callers can't tell them
    // from a stored 0.
    qint64 Number(QStringView column) {
        const StoredValue value = Value(column);
        const auto* number = std::get_if<qint64>(&value);
        return number ? *number : 0;
    }
    QString Text(QStringView column) {
        const StoredValue value = Value(column);
        const auto* text = std::get_if<QString>(&value);
        return text ? *text : QString();
    }
    QByteArray Bytes(QStringView column) {
        const StoredValue value = Value(column);
        const auto* bytes = std::get_if<QByteArray>(&value);
        return bytes ? *bytes : QByteArray();
    }

private:
    StoredValue Value(QStringView column) {
        const auto& columns = m_table->Columns();
        const auto found = std::ranges::find(columns, column, &JetColumn::name);
        return found == columns.end() ? StoredValue(nullptr)
                                      : m_table->Value(int(found - columns.begin()));
    }

    std::unique_ptr<JetTable> m_table;
};

/// The rows lie mixed in the file, each with its number.
using OrderedPieces = std::vector<std::pair<QByteArray, JetQuery::Piece>>;

std::map<qint64, OrderedPieces> ReadPieces(JetFile& file) {
    std::map<qint64, OrderedPieces> queries;
    for (SystemRows rows(file, "MSysQueries"_L1); rows.Next();)
        queries[rows.Number(u"ObjectId")].emplace_back(
            rows.Bytes(u"Order"), JetQuery::Piece{.attribute = int(rows.Number(u"Attribute")),
                                                  .flag = int(rows.Number(u"Flag")),
                                                  .expression = rows.Text(u"Expression"),
                                                  .name1 = rows.Text(u"Name1"),
                                                  .name2 = rows.Text(u"Name2")});
    return queries;
}

// Order is compared byte by byte, so 00 02 comes before 01 00. The sort is stable: pieces with the
// same Order stay as they were read.
std::vector<JetQuery::Piece> Sorted(OrderedPieces pieces) {
    std::ranges::stable_sort(pieces, {}, &OrderedPieces::value_type::first);
    std::vector<JetQuery::Piece> sorted;
    for (auto& [order, piece] : pieces)
        sorted.push_back(std::move(piece));
    return sorted;
}

QStringList ReadRelations(JetFile& file) {
    constexpr int notEnforced = 2;
    QStringList relations;
    for (SystemRows rows(file, "MSysRelationships"_L1); rows.Next();) {
        const QString table = rows.Text(u"szObject");
        // Tests one bit, so a grbit of 3 is skipped like 2, while 0 is kept. The table that is
        // referred to comes first in the text.
        if (!(rows.Number(u"grbit") & notEnforced) && !table.startsWith("MSys"_L1))
            relations += rows.Text(u"szReferencedObject") + u" → "_s + table;
    }
    // Several rows can name the same two tables, for instance one for each column of a relation.
    // They become one line.
    relations.removeDuplicates();
    return relations;
}

}  // namespace

JetObjects JetObjects::Read(JetFile& file) {
    enum Type { OdbcTable = 4, Query = 5, LinkedTable = 6 };
    JetObjects objects;
    std::map<qint64, OrderedPieces> pieces = ReadPieces(file);
    for (SystemRows rows(file, "MSysObjects"_L1); rows.Next();) {
        const QString name = rows.Text(u"Name");
        const qint64 type = rows.Number(u"Type");
        // Names with "~" belong to forms and to deleted objects.
        if (name.startsWith(u'~'))
            continue;
        if (type == OdbcTable || type == LinkedTable)
            objects.linkedTables += name;
        // For a query without pieces, operator[] makes an empty list, so the query is still
        // returned.
        if (type == Query)
            objects.queries.push_back({.name = name,
                                       .objectFlags = int(rows.Number(u"Flags")),
                                       .pieces = Sorted(pieces[rows.Number(u"Id")])});
    }
    objects.relations = ReadRelations(file);
    return objects;
}
