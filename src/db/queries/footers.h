#pragma once

#include "db/recordview.h"
#include "db/settings/totalslines.h"

#include <QString>
#include <QStringList>
#include <QVariant>

#include <vector>

class QueryCache;

/// The totals under one column.
struct Footer {
    QString field;
    /// One text for each total, and the operation that gave it.
    QStringList texts = {};
    QStringList operations = {};
    /// The first total, unformatted.
    QVariant value = {};

    QString Text() const { return texts.join(u'\r'); }
};
using Footers = std::vector<Footer>;

/// Returns null when the field has no totals.
const Footer* FindFooter(const Footers& footers, const QString& field);

/// Calculates the totals under the rows of a query.
struct FooterQuery {
    struct Column {
        QString field;
        QString caption;
        int type = 0;  ///< The ADO type.
        QString format = {};
    };
    /// A formula that is a whole SELECT ignores the filters of a main table. Under a one-to-many
    /// sub-table it is limited to the main record, and under a many-to-many one it is left out.
    enum class Place { MainTable, OneToMany, ManyToMany };

    QString sql;
    std::vector<Column> columns;
    TotalsLines totals;
    /// Gives formulas the current record. Fields that are hidden in its table get no totals.
    const RecordView& view;
    Place place = Place::MainTable;

    /// Reads all aggregates in one query; with a `cache`, only when they can have changed. A total
    /// that fails is left out, and the reason is shown for a formula.
    Footers Calculate(QueryCache* cache = nullptr) const;
    /// Returns footers with a blank for each total, without reading anything.
    Footers Blank() const;
};
