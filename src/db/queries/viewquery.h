#pragma once

#include "db/queries/sort.h"

#include <QString>
#include <QStringList>

#include <vector>

class Recordset;
class RecordView;

/// The query behind a table on screen, in parts, so that a retry can drop the sort or the filters.
/// It adds the user's record rules itself, and does not sort by a field that is hidden from him.
struct ViewQuery {
    QString table;
    /// The condition of the filter bar.
    QString filters = {};
    /// The condition of the branch that is chosen in the tree.
    QString branch = {};
    Sort sort = {};
    /// The field that tells the records apart. It keeps records with equal values in one order.
    QString key = {};
    /// SQL literals of the keys of records that show even when the filters and the branch don't
    /// match them.
    QStringList keptKeys = {};

    QString Where() const;
    QString OrderBy() const;
    QString Sql() const;
    /// Returns the queries to try when this one fails: first without the sort, then without the
    /// filters too.
    std::vector<ViewQuery> Retries() const;
};

/// Returns a condition that holds when both do. A part with an OR in it is put in brackets.
QString JoinConditions(const QString& first, const QString& second);

/// Returns `BuildWhereFromFilters` for the signed-in user. A filter that names a field hidden from
/// him matches nothing, or he could spell out its values.
QString UserFiltersWhere(Recordset* filterRows, const QString& table,
                         RecordView* filterGrid = nullptr);
/// Returns why these filters find nothing, as a text for the user, or an empty text when all can be
/// read.
QString UserFiltersProblem(Recordset* filterRows, const QString& table);
