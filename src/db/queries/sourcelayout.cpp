#include "db/queries/sourcelayout.h"

#include "db/rows/fieldtexts.h"
#include "db/settings/tablesettings.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/users/rights.h"
#include "sql/fieldtypes.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

SourceColumn ColumnOf(const Jet::ResultColumn& field, int index, const TableSettings& settings) {
    const QString caption = CDb::Instance().GetFieldCaption(
        settings.Table(), field.name, {.tryPairTable = true, .settings = &settings.All()});
    const bool isRightAligned = Ado::IsNumber(field.type) || Ado::IsDate(field.type);
    SourceColumn column{.field = field.name,
                        .caption = caption.isEmpty() ? field.name : caption,
                        .type = field.type,
                        .alignment = isRightAligned ? SourceColumn::Alignment::Right
                                                    : SourceColumn::Alignment::Left,
                        .index = index};
    column.visible = !column.IsBinary();
    const QString format = settings.FieldValue(field.name, u"Format"_s).trimmed();
    column.SetFormat(format.isEmpty() ? DefaultColumnFormat(field.type, field.name)
                                      : TranslateFormatName(format));
    return column;
}

/// The fields of a link table have their captions there, and its two keys mean nothing to a reader.
void DescribeLinkColumns(SourceLayout& layout, const SubTableQuery::Links& links) {
    for (SourceColumn& column : layout.columns) {
        if (column.field == links.mainField || column.field == links.boundField)
            column.visible = false;
        else if (FieldExistsInTable(links.table, column.field) &&
                 !FieldExistsInTable(layout.table, column.field))
            column.caption = CaptionOf(links.table, column.field);
    }
}

}  // namespace

void SourceColumn::SetFormat(const QString& newFormat) {
    format = newFormat;
    pattern = Values::FormatPattern(format);
}

bool SourceColumn::IsPicture() const {
    return IsBinary() && IsPictureField(field);
}

QString SourceColumn::Text(const QVariant& value) const {
    if (IsBinary() || !Values::HasValue(value))
        return {};
    if (type == Ado::Boolean)
        return value.toBool() ? u"Да"_s : u"Нет"_s;
    return format.isEmpty() ? Values::ToText(value) : pattern.Apply(value);
}

const QString& SourceSubTable::Caption() const {
    return layout->caption;
}

SourceLayout SourceLayout::For(const QString& table, const QString& sql) {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    const TableSettings settings = table.isEmpty() ? TableSettings() : TableSettings(table);
    SourceLayout layout{.table = table,
                        .caption = db.GetTableCaption(table, true),
                        .totals = TotalsFromText(settings.Formula(u"Totals"_s))};
    const QString key = KeyFieldOf(table);
    QStringList hidden = GetHiddenQueryColumns(sql);
    if (!table.isEmpty())
        hidden += GetHiddenFields(table);
    int index = 0;
    for (const Jet::ResultColumn& field : db.Con().Describe(sql).columns) {
        if (field.name == key)
            layout.keyField = key;
        if (!hidden.contains(field.name, Qt::CaseInsensitive) && !IsReplicationField(field.name))
            layout.columns.push_back(ColumnOf(field, index, settings));
        ++index;
    }
    std::ranges::stable_partition(layout.columns, std::not_fn(&SourceColumn::IsBinary));
    return layout;
}

void SourceLayout::AddSubTables() {
    CDb& db = CDb::Instance();
    const ReadLock lock(db.Con());
    for (const SubTableDefinition& definition :
         SubTableDefinition::FromText(db.GetSubTables(db.UserID(), table))) {
        const QString subTable = db.GetTableByCaption(definition.table);
        const std::optional<SubTableQuery> query = SubTableQuery::For(table, subTable, definition);
        if (!query || !FieldExistsInTable(table, definition.mainTableField))
            continue;
        SourceLayout layout = For(subTable, query->Sql());
        if (!query->links.table.isEmpty())
            DescribeLinkColumns(layout, query->links);
        subTables.push_back({.definition = definition,
                             .query = *query,
                             .layout = std::make_shared<SourceLayout>(std::move(layout))});
    }
}
