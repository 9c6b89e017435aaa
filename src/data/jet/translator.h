#pragma once

#include "data/jet/resultcolumn.h"
#include "data/jet/syntax.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <vector>

class Schema;

namespace Jet {

/// One table behind a selection; a table joined twice stands here twice.
struct SourceTable {
    QString name;
    QString key;
    /// Another source's row decides which row of this one belongs to it (a look-up by its key),
    /// so its key needs no remembering.
    bool determined = false;
};

/// SQLite's text for a statement. Its parameters: ?1 to ?n are the literals of the Jet text in
/// their order (`Tokens::Literals`), then come the fixed ones below, then keys.
struct Parameters {
    enum Fixed { Now = 1, Today, TimeOfDay, Identity, FirstKey };

    static int Of(Fixed fixed, int literals) { return literals + fixed; }
};

/// A SELECT ready to run.
struct Selection {
    std::vector<ResultColumn> columns;
    std::vector<SourceTable> sources;
    /// Tables that FROM leads to, through views and sub-selects; filled for every selection.
    QStringList tables;
    /// These and the ones that sub-selects in conditions and items read.
    QStringList reads;
    /// Rows can be told apart by the keys of their sources.
    bool keyed = false;
    /// Fields of a source can be written through it.
    bool updatable = false;

    /// All rows with all columns, in order.
    QByteArray rows;
    /// Only when `keyed`. The keys of the rows, in order: one column for each source that is not
    /// `determined`.
    QByteArray keys;
    /// The query names no order, so rows come by these keys, ascending. `keys` then answers in any
    /// order and its reader sorts: it may come from a small index instead of the whole table.
    bool sortedByKey = false;
    /// Only when `keyed`. One row, found by those keys (bound from `FirstKey` on; Null where an
    /// outer join found none) whatever the conditions say now: all columns, then the keys of all
    /// sources.
    QByteArray row;
};

/// The conversion that a literal goes through on its way into a field.
struct StoredLiteral {
    int literal = -1;
    int type = 0;
    int size = 0;
    QString field;
    bool nullable = true;
};

/// An INSERT, UPDATE or DELETE ready to run.
struct Change {
    QByteArray sql;
    QString table;       ///< stored name of the table that it writes to
    QStringList fields;  ///< stored names of the fields that an UPDATE sets
    bool insert = false;
    bool counter = false;  ///< the table has a counter, so an INSERT gives @@IDENTITY
    std::vector<StoredLiteral> literals;
};

/// Turns statements into SQLite's text. Names are looked up here: an unknown table or field
/// raises `NoTable` or `NoField`, so the text that comes out always prepares.
class Translator {
public:
    /// `literals`: how many literals of the statement are bound.
    Translator(const Schema& schema, int literals) : m_schema(schema), m_literals(literals) {}

    Selection Translate(const Query& query) const;
    /// The keys of those rows of a keyed selection that also meet a condition on its columns, in
    /// no order. `firstLiteral`: the place of the condition's first literal behind the query's.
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
