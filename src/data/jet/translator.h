#pragma once

#include "data/jet/resultcolumn.h"
#include "data/jet/syntax.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <vector>

class Schema;

namespace Jet {

/// A table from which a SELECT reads. A table that is joined twice occurs twice.
struct SourceTable {
    QString name;
    QString key;
    /// True when the row of another source determines this one's, by a look-up of its key. The key
    /// then need not be remembered.
    bool determined = false;
};

/// The parameters of a translated statement. ?1 to ?n are the literals of the Jet SQL in their
/// order (`Tokens::Literals`). The fixed parameters below follow, and then keys.
struct Parameters {
    enum Fixed { Now = 1, Today, TimeOfDay, Identity, FirstKey };

    static int Of(Fixed fixed, int literals) { return literals + fixed; }
};

/// A translated SELECT.
struct Selection {
    std::vector<ResultColumn> columns;
    std::vector<SourceTable> sources;
    /// The tables to which FROM leads, through views and sub-selects.
    QStringList tables;
    /// The same tables, and those that sub-selects in conditions and in the select list read.
    QStringList reads;
    /// True when the keys of their sources identify the rows.
    bool keyed = false;
    /// True when the fields of a source can be changed through the query.
    bool updatable = false;

    /// The SQL that returns all rows with all columns, in their order.
    QByteArray rows;
    /// The SQL that returns the keys of the rows in their order, with one column for each source
    /// that is not `determined`. Only for a `keyed` query.
    QByteArray keys;
    /// True when the query has no order. The rows are then sorted by these keys. `keys` returns
    /// them unsorted, since they can then be read from a small index, and the reader sorts them.
    bool sortedByKey = false;
    /// The SQL that returns one row by its keys, even if it no longer matches the conditions: all
    /// columns, then the keys of all sources. The keys are bound from `FirstKey` on, with Null
    /// where an outer join found no row. Only for a `keyed` query.
    QByteArray row;
};

/// How a literal is converted before it is stored in a field.
struct StoredLiteral {
    int literal = -1;
    int type = 0;
    int size = 0;
    QString field;
    bool nullable = true;
};

/// A translated INSERT, UPDATE or DELETE.
struct Change {
    QByteArray sql;
    QString table;       ///< the stored name of the table that it changes
    QStringList fields;  ///< the stored names of the fields that an UPDATE sets
    bool insert = false;
    bool counter = false;  ///< the table has a counter, so an INSERT gives @@IDENTITY
    std::vector<StoredLiteral> literals;
};

/// Translates statements into SQLite's SQL. Throws `NoTable` or `NoField` for unknown names, so
/// SQLite always accepts the result.
class Translator {
public:
    /// `literals` is the number of literals in the statement that are bound.
    Translator(const Schema& schema, int literals) : m_schema(schema), m_literals(literals) {}

    Selection Translate(const Query& query) const;
    /// Returns the SQL for the keys, in any order, of those rows that also match a condition on the
    /// columns of the query. `firstLiteral` is the number of the condition's first literal, which
    /// follows those of the query.
    QByteArray TranslateSearch(const Query& query, const Expression& condition,
                               int firstLiteral) const;

    Change Translate(const Insert& insert) const;
    Change Translate(const Update& update) const;
    Change Translate(const Delete& del) const;

private:
    const Schema& m_schema;
    int m_literals;
};

}  // namespace Jet
