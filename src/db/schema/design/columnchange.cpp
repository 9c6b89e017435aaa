/*
 * Carries one change of a column, be it a new name, a new caption or a removal, through stored
 * names, SQL, formulas and paths. The methods work out the changed text and pass it to `Settle`,
 * which compares it with the old one, notes the mention, and either writes it or reports that the
 * text can't do without the column. The note stays set over several calls until the caller takes
 * it.
 */
#include "db/schema/design/columnchange.h"

#include "db/settings/formulalabel.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/references.h"
#include "util/values/compare.h"

using namespace Qt::StringLiterals;

// The loop runs over a copy of the list because its body appends to the original.
ColumnChange::ColumnChange(FieldRenaming renaming) : m_renaming(std::move(renaming)) {
    // A table and its view share their settings, unless the name means another column in each.
    for (const QString& table : QStringList(m_renaming.tables))
        if (const QString pair = PairName(table);
            !pair.isEmpty() && !FieldExistsInTable(pair, m_renaming.from))
            m_renaming.tables += pair;
}

ColumnChange ColumnChange::Renamed(const FieldRenaming& renaming) {
    return ColumnChange(renaming);
}

ColumnChange ColumnChange::Recaptioned(const FieldRenaming& field, const QString& oldCaption,
                                       const QString& newCaption) {
    ColumnChange change(field);
    // Equal names switch off the renaming by name in `Field` and `Sql`, so there only the caption
    // is exchanged.
    change.m_renaming.to = field.from;
    change.m_caption = oldCaption;
    change.m_newCaption = newCaption;
    return change;
}

ColumnChange ColumnChange::Removed(const QString& table, const QString& field) {
    // A text needs the column when renaming the column would change the text.
    const QString gone = u"MSysGone"_s;
    ColumnChange change({{table}, field, gone, GetTableFieldNames});
    change.m_caption = CaptionOf(table, field);
    change.m_newCaption = gone;
    change.m_isRemoval = true;
    return change;
}

// With a removal, "[Price]" in a path would become "[MSysGone]"; this difference gives true, and
// the text keeps "[Price]". With a new name the text is overwritten and the result is false.
bool ColumnChange::Settle(QString& text, const QString& changed) {
    if (changed == text)
        return false;
    m_isMentioned = true;
    if (!m_isRemoval)
        text = changed;
    return m_isRemoval;
}

bool ColumnChange::Field(const QString& table, QString& name) {
    return Concerns(table) && OldName() != NewName() && Values::SameText(name, OldName()) &&
           Settle(name, NewName());
}

bool ColumnChange::Column(const QString& table, QString& nameOrCaption) {
    // An empty caption must not take part, or it would match every empty text.
    if (Concerns(table) && !m_caption.isEmpty() && nameOrCaption == m_caption)
        return Settle(nameOrCaption, m_newCaption);
    return Field(table, nameOrCaption);
}

/// Renames the references that are no field names of SQL: captions, totals such as [Price_Footer],
/// and all those of a path.
QString ColumnChange::WithReferencesRenamed(QString text, const QString& table, bool isPath) const {
    for (const ReferenceBrackets brackets : {ReferenceBrackets::Square, ReferenceBrackets::Angle}) {
        const auto references = FindReferences(text, {.brackets = brackets, .plainText = isPath});
        // Goes from the last reference to the first, because a replacement of another length
        // shifts the positions of everything behind it.
        for (auto each = references.rbegin(); each != references.rend(); ++each) {
            // A reference without a table belongs to the table of the record.
            if (!Concerns(each->table.isEmpty() ? table : each->table))
                continue;
            QString name = each->field;
            // When Price becomes Cost, "[Price_Footer]" becomes "[Cost_Footer]". A plain "[Price]"
            // is replaced here only in a path; in SQL `RenameFieldInSql` is responsible for it.
            if (Values::SameText(each->FooterField(), OldName()))
                name = NewName() + u"_Footer"_s;
            else if (Values::SameText(name, OldName()))
                name = isPath ? NewName() : name;
            else if (name == m_caption)
                name = m_newCaption;
            // The search runs backwards from the reference's last character, so it hits the field
            // and not a table of the same name in front of it.
            text.replace(text.lastIndexOf(each->field, each->start + each->length - 1),
                         each->field.size(), name);
        }
    }
    return text;
}

bool ColumnChange::Sql(QString& sql, const TextContext& context) {
    const QString renamed =
        OldName() == NewName() ? sql : RenameFieldInSql(sql, m_renaming, context);
    return Settle(sql, WithReferencesRenamed(renamed, context.record, false));
}

bool ColumnChange::Formula(const QString& table, QString& value) {
    if (!FormulaBehindLabel(value))
        return false;
    // Everything up to the first colon is the label. It is kept out of the SQL and put back
    // unchanged.
    const qsizetype start = value.indexOf(u':') + 1;
    QString sql = value.sliced(start);
    const bool isLost = Sql(sql, {.tables = {{.table = table}}, .record = table});
    value = value.first(start) + sql;
    return isLost;
}

bool ColumnChange::Path(const QString& table, QString& path) {
    return Settle(path, WithReferencesRenamed(path, table, true));
}
