#include "grid/columns/fieldcolumns.h"

#include "db/replicas/keywidths.h"
#include "db/rows/fieldtexts.h"
#include "db/schema/columns.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/settings/knownsettings.h"
#include "db/settings/tablesettings.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "grid/columns/columnlayout.h"
#include "grid/columns/layoutstore.h"
#include "sql/fieldtypes.h"
#include "sql/text/selectlist.h"
#include "ui/grid/captionwidth.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/fonts.h"
#include "ui/looks/tags.h"
#include "util/text/numbers.h"
#include "util/text/patterns.h"
#include "util/text/trim.h"

#include <QHash>

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// What the columns of one grid are set up from, read once for all of them.
struct TableFields {
    TableFields(const QString& name, const QString& baseName, const TableSettings& set)
        : table(name),
          baseTable(baseName.isEmpty() ? GetBaseTable(name) : baseName),
          settings(set),
          linkButtons(ColumnNumbers::FromText(set.Value(u"LinkButtons"_s))),
          viewSql(GetViewDefinition(name)) {}

    /// Returns the settings of a table whose fields are shown here. They are read at the first call
    /// for each table.
    const TableSettings& SettingsOf(const QString& shown) const;
    QString CaptionOf(const QString& field) const;

    QString table;
    QString baseTable;
    const TableSettings& settings;
    ColumnNumbers linkButtons;
    QString viewSql;

private:
    mutable std::map<QString, TableSettings> m_others;
};

const TableSettings& TableFields::SettingsOf(const QString& shown) const {
    if (shown == table || shown == PairName(table))
        return settings;
    const auto known = m_others.find(shown);
    return known != m_others.end() ? known->second
                                   : m_others.emplace(shown, TableSettings(shown)).first->second;
}

/// A calculated field may go by the name of the one that it completes.
QString TableFields::CaptionOf(const QString& field) const {
    const QString key = u"Caption"_s;
    QString caption = settings.FieldValue(field, key);
    if (caption.isEmpty())
        caption = SettingsOf(baseTable).FieldValue(field, key);
    if (caption.isEmpty() && IsCalcField(field))
        caption = settings.FieldValue(TrimTrailingDigits(field).chopped(4), key);
    return caption.isEmpty() ? field : caption;
}

// What the type and the name of a field tell.

int LongTextWidth(const QString& field) {
    static const QHash<QString, int> ofFilters = {
        {u"TurnOn"_s, 840}, {u"Conj"_s, 885}, {u"Field"_s, 2600}};
    return ofFilters.value(field, 1545);
}

/// Until the user pulls it wider. Few columns have more room.
int WidthOf(const GridColumn& column, int type) {
    constexpr int untouched = 1544;
    const QString field = column.DataField();
    if (field.endsWith(u"ID") && CDb::Instance().IsReplicated())
        return randomKeyWidth;
    if (field == u"ID")
        return 430;
    if (field.endsWith(u"ID"))
        return 960;
    if (IsMemoFieldType(type))
        return LongTextWidth(field);
    const bool hasRoom =
        column.Grid().ColumnCount() < 10 && column.Grid().objectName() != u"grdFilters";
    return hasRoom && column.Width() == untouched ? 2080 : column.Width();
}

void SetUpByType(GridColumn& column, const Field& field) {
    const int type = field.Type();
    column.SetWidth(WidthOf(column, type));
    column.SetNumberFormat(DefaultColumnFormat(type, column.DataField()));
    column.SetDataWidth(IsTextFieldType(type) && !IsMemoFieldType(type) ? field.DefinedSize() : 0);
    if (type == Ado::Boolean)
        column.Items().SetPresentation(ValueItems::CheckBox);
    column.SetWrapText(IsMemoFieldType(type));
    column.SetFetchStyle(column.DataField() == u"ColorExample");
}

// What an administrator has set for a field. Editors find it in the column's tags.

void SetUpFormat(GridColumn& column, const TableSettings& settings) {
    const QString field = column.DataField();
    const QString format = settings.FieldValue(field, u"Format"_s).trimmed();
    if (column.IsPassword() ||
        (!IsCalcField(field) && settings.IsFieldOn(field, u"Confidential"_s)))
        column.SetNumberFormat(u"FormatText Event"_s);
    else if (!format.isEmpty())
        column.SetNumberFormat(TranslateFormatName(format));

    column.SetEditMask(settings.FieldValue(field, u"EditMask"_s).trimmed());
    if (const QString wrap = settings.FieldValue(field, u"WrapText"_s).trimmed();
        !wrap.isEmpty() && !column.WrapText())
        column.SetWrapText(TextToLong(wrap) != 0);
}

void SetUpColours(GridColumn& column, const TableSettings& settings) {
    GridStyle style = column.Style();
    const auto read = [&](const QString& key, std::optional<QColor>& colour) {
        const QString number = settings.UserValue(column.DataField() + key).trimmed();
        if (!number.isEmpty())
            colour = ToColor(number.toLongLong());
    };
    read(u".BackColor"_s, style.backColor);
    read(u".ForeColor"_s, style.foreColor);
    column.SetStyle(style);
}

void TagColumn(GridColumn& column, const TableFields& fields) {
    const QString field = column.DataField();
    TagStore tags = Tags(&column);
    tags.values[u"Description"_s] = fields.settings.FieldValue(field, u"Description"_s);
    tags.values[u"LinkButton"_s] = QString::number(fields.linkButtons.Of(field).value_or(0));
    SetTags(&column, tags);
}

/// What the view works out, unless it merely shows a field.
QString FormulaOf(const QString& field, const TableFields& fields) {
    const QString formula = fields.settings.FieldValue(field, u"Formula"_s);
    if (!formula.isEmpty())
        return formula;
    const QString expression = GetViewFieldExpression(field, fields.viewSql);
    return SelectItem{.expression = expression}.ColumnName().isEmpty() ? expression : QString();
}

/// Only a field that another table lends can be typed into, where it was allowed: that chooses
/// another record there.
void SetUpCalculated(GridColumn& column, const TableFields& fields) {
    const QString field = column.DataField();
    GridStyle style = column.Style();
    style.italic = true;
    column.SetStyle(style);
    column.SetNotByHand(true);
    column.SetLocked(true);
    const QString formula = FormulaOf(field, fields);
    SetTagValue(&column, u"Formula"_s, formula);
    if (!formula.isEmpty())
        return;
    const ViewFieldSource source = GetViewFieldSource(fields.viewSql, field);
    if (!source)
        return;
    column.SetJoin({.table = source.otherTable,
                    .field = source.otherTableField,
                    .key = source.otherTableKey,
                    .foreignKey = source.foreignKey});
    column.SetLocked(!fields.settings.IsFieldOn(field, u"OtherTableFieldInput"_s));
}

/// Masks a column that shows a confidential field of another table, or under another name. The
/// settings of the table or view on screen don't know of it.
void MaskForeignSecret(GridColumn& column, const TableFields& fields) {
    Recordset& rows = *column.Grid().DataSource();
    const QString name = column.DataField();
    if (rows.FieldIndex(name) < 0)
        return;
    const Jet::ResultColumn stored = rows.Fields(name).Column();
    if (stored.table.isEmpty())
        return;
    const TableSettings& settings = fields.SettingsOf(stored.table);
    const bool isOwn = &settings == &fields.settings && stored.field == name;
    if (isOwn || !IsConfidentialField(stored.table, stored.field, &settings.All()))
        return;
    column.SetNumberFormat(u"FormatText Event"_s);
    column.SetConfidential(true);
    // Its list would have nothing to offer.
    if (column.IsJoined())
        column.SetLocked(true);
}

bool ShowsPassword(const GridColumn& column) {
    Recordset& rows = *column.Grid().DataSource();
    const int field = rows.FieldIndex(column.DataField());
    return field >= 0 && IsPasswordField(rows.Fields(field));
}

void SetUpByField(GridColumn& column, const TableFields& fields) {
    const QString field = column.DataField();
    column.SetCaption(fields.CaptionOf(field));
    // A second view of a table has no settings yet, and must not empty what the first one needs.
    column.SetRequired(fields.settings.IsFieldOn(field, u"Required"_s) ||
                       fields.SettingsOf(fields.baseTable).IsFieldOn(field, u"Required"_s));
    column.SetPassword(ShowsPassword(column));
    column.SetConfidential(fields.settings.IsFieldOn(field, u"Confidential"_s) ||
                           column.IsPassword());
    SetUpFormat(column, fields.settings);
    TagColumn(column, fields);
    if (IsCalcField(field))
        SetUpCalculated(column, fields);
    MaskForeignSecret(column, fields);
    SetUpColours(column, fields.settings);
}

void SetUpKey(GridControl& grid, const QString& table) {
    GridColumn* key = grid.FindColumn(u"ID"_s);
    if (!key)
        return;
    key->SetNotByHand(true);
    // An import brings its keys.
    key->SetLocked(!IsLike(table, u"?TmpImport*", true));
}

/// An emptied unique field is Null, since several records may leave it empty then. Where the file
/// forbids Null, it stays an empty text: whoever looks at a table changes nothing in it.
void MarkUnique(GridControl& grid, const QString& baseTable) {
    for (const QString& field : GetUniqueIndexFields(baseTable, true)) {
        if (GridColumn* column = grid.FindColumn(field)) {
            column->SetUnique(true);
            column->SetConvertEmptyCell(IsFieldNullable(baseTable, field));
        }
    }
}

void RemoveServiceColumns(GridControl& grid) {
    for (int i = grid.ColumnCount() - 1; i >= 0; --i) {
        const QString field = grid.Columns(i).DataField();
        if (field.isEmpty() || IsReplicationField(field))
            grid.RemoveColumn(i);
    }
}

void SetUpFields(GridControl& grid, const TableSettings& settings) {
    const TableFields fields(grid.Table().name, grid.Table().baseTable, settings);
    const bool sorts = TextToBoolean(settings.UserValue(u"AllowSort"_s));
    for (GridColumn* column : grid.ColumnsInOrder()) {
        SetUpByField(*column, fields);
        column->SetWidth(std::max(column->Width(), CaptionWidth(*column)));
        column->SetHeadSort(sorts);
    }
    MarkUnique(grid, fields.baseTable);
}

}  // namespace

void LoadGridFont(GridControl& grid, const TableSettings& settings) {
    double points = TextToDouble(settings.Value(u"FontSize"_s));
    if (points <= 0)
        points = TextToDouble(DefaultOfSetting(u"FontSize"_s));
    grid.SetFont(MakeFont(settings.Value(u"FontName"_s), points * TextScale()));
    grid.SetHeadLines(std::clamp(settings.Number(u"HeadLines"_s), 1, 10));
}

void LoadGridSettings(GridControl& grid, const TableSettings& settings) {
    const std::shared_ptr<Recordset> rows = grid.DataSource();
    if (!rows || !grid.HasDataColumns())
        return;
    // Without it every look at the schema would lock the file anew.
    const ReadLock lock(CDb::Instance().Con());
    RemoveServiceColumns(grid);
    const bool isSized = TextToBoolean(settings.UserValue(u"AllowColSizing"_s));
    for (GridColumn* column : grid.ColumnsInOrder()) {
        if (rows->FieldIndex(column->DataField()) >= 0)
            SetUpByType(*column, rows->Fields(column->DataField()));
        column->SetAllowSizing(isSized);
    }
    SetUpKey(grid, settings.Table());
    // Conditions have columns of their own, whatever fields of the table are called.
    if (grid.objectName() != u"grdFilters")
        SetUpFields(grid, settings);
    grid.SetAllowColMove(TextToBoolean(settings.UserValue(u"AllowColMove"_s)));

    LoadGridColVisible(grid);
    LoadGridColMerge(grid);
    LoadGridColWidths(grid);
    LoadGridColOrder(grid);
    LoadGridRowHeight(grid);
}
