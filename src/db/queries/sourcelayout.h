#pragma once

#include "db/queries/subtablequery.h"
#include "db/settings/subtabledefinition.h"
#include "db/settings/totalslines.h"
#include "util/values/adotype.h"
#include "util/values/format.h"

#include <QString>
#include <QVariant>

#include <memory>
#include <vector>

/// One column of a `RowSource`.
struct SourceColumn {
    enum class Alignment { Left, Right, Center };

    QString field;
    QString caption;
    int type = 0;  ///< The ADO type.
    /// A pattern of `Values::Format`: the field's own format, or else the default of its type.
    QString format = {};
    Alignment alignment = Alignment::Left;
    /// Whether the user has the column on screen. Binary fields never are.
    bool visible = true;
    /// The user wants the column, but a rule of the table hides it for the current record.
    bool hiddenByRule = false;
    /// The position among the fields of the query, from 0.
    int index = 0;
    /// `format`, read once. `SetFormat` keeps the two alike.
    Values::FormatPattern pattern = {};

    void SetFormat(const QString& newFormat);
    bool IsBinary() const { return type == Ado::LongVarBinary; }
    bool IsPicture() const;
    /// Returns the value as the grid shows it, but never masked. Yes/no values are "Да" and "Нет";
    /// null and binary values give an empty text.
    QString Text(const QVariant& value) const;
};

struct SourceLayout;

/// A table that hangs under the records of a `RowSource`.
struct SourceSubTable {
    SubTableDefinition definition;
    /// The query without a main record; `SourceRecord::SubRows` fills that in.
    SubTableQuery query;
    std::shared_ptr<const SourceLayout> layout;
    /// Whether its tab is the selected one.
    bool selected = false;
    /// Which row is current there. Without a key its place, from 0, has to do.
    QVariant currentKey = {};
    qint64 currentRow = 0;

    const QString& Table() const { return query.table; }
    const QString& Caption() const;
};

/// Describes the rows of a `RowSource`. It has no column that is hidden from the signed-in user.
struct SourceLayout {
    /// Describes the result of `sql` by the settings of `table`, which may be empty. All columns
    /// are visible and in the order of the query. Throws when the query is faulty.
    static SourceLayout For(const QString& table, const QString& sql);
    /// Adds the user's sub-tables of the table, except those whose link is broken.
    void AddSubTables();

    QString table;
    QString caption;
    /// In the order on screen.
    std::vector<SourceColumn> columns = {};
    /// The field that holds the table's key. Empty when the rows are not its records.
    QString keyField = {};
    TotalsLines totals = {};
    std::vector<SourceSubTable> subTables = {};
};
