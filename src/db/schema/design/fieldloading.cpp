/*
 * Gives the design of a field to start from: a proposal with a new name and caption, or the
 * present state of an existing field. A loaded field starts from its recorded properties and is
 * then checked against the database. For a stored field the index decides on uniqueness. For a
 * column of a view, the view's text decides whether it is joined or calculated and, unless that
 * text is a lost formula's Null, what the formula is.
 */
#include "db/schema/columns.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "sql/text/rewriting.h"
#include "sql/text/sqltext.h"
#include "util/text/trim.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using Uniqueness = FieldProperties::Uniqueness;

namespace {

/// Two spellings of one formula differ only in brackets and blanks.
QString Essence(const QString& formula) {
    const SqlText text(formula);
    return text.OneLine(text.All()).remove(u' ');
}

void LoadUniqueness(FieldDesign& field) {
    if (const std::optional<CatalogueIndex> index = FindFieldIndex(field.table, field.name)) {
        field.properties.unique = Uniqueness::Index;
        field.uniqueFields = index->columns;
    } else if (field.properties.unique == Uniqueness::Index) {
        // A recorded Index no longer holds when the table has no such index. Other values stay as
        // recorded.
        field.properties.unique = Uniqueness::None;
    }
}

void LoadViewColumn(FieldDesign& field) {
    const QString select = GetEditableViewText(field.table);
    const QString expression = GetViewFieldExpression(field.name, select);
    const bool isReference = expression.isEmpty() || !SelectItem{expression}.ColumnName().isEmpty();
    if (isReference)
        field.source = GetViewFieldSource(select, field.name);
    // A reference whose source isn't found counts as calculated too.
    field.kind = field.source ? FieldDesign::Kind::Joined : FieldDesign::Kind::Calculated;

    QString& formula = field.properties.formula;
    // A formula that was not understood left Null in the view. It is shown, to be corrected.
    const bool isLost =
        !formula.isEmpty() && Essence(expression).compare(u"Null", Qt::CaseInsensitive) == 0;
    if (field.source) {
        formula.clear();
    } else if (!isLost && Essence(formula) != Essence(expression)) {
        const SqlText text(expression);
        formula = TidyFormula(text.Written(text.All()));
    }
}

}  // namespace

FieldDesign ProposeField(const QString& table) {
    return {.table = table,
            .name = GetNewFieldName(table, u"Field"_s, true),
            .properties = {.caption = GetNewFieldCaption(table, u"Новое поле "_s)}};
}

FieldDesign LoadField(const QString& table, const QString& field) {
    const QString name = RequireFieldName(table, field);
    FieldDesign design{.table = table,
                       .oldName = name,
                       .name = name,
                       .type = GetUserFieldType(table, name),
                       .properties = ReadFieldProperties(table, name)};
    if (IsStoredField(table, name))
        LoadUniqueness(design);
    else
        LoadViewColumn(design);
    return design;
}

// Turns "= a" with "+ b" on the next line into "a + b". A query gets brackets so that it can stand
// as a value in an expression. Since the result no longer begins with SELECT, tidying it again
// adds no second pair.
QString TidyFormula(const QString& typed) {
    static const QRegularExpression leadIn(u"^[=•\\s]+"_s);
    static const QRegularExpression lineBreak(u"\\s*[\r\n]\\s*"_s);
    const QString formula = QString(typed).remove(leadIn).trimmed().replace(lineBreak, u" "_s);
    if (SqlText(formula).IsWord(0, u"SELECT"))
        return u'(' + LowerCaseSqlKeywords(formula) + u')';
    return formula;
}
