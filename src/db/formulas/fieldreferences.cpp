/*
 * Replaces references to fields and constants in SQL, formulas, file names and captions with
 * values of the current record. The substituting functions wrap a lookup in a callback for
 * SubstituteReferences, which finds the references; a callback that returns nothing marks one as
 * unresolved. Lookups in a view go through FieldOf, which searches the view, then the rows behind
 * it, then the captions. Except in SubstituteTableFieldValues, whose errors reach the caller,
 * failures are caught here: Guarded records them in the current error, Quietly does not.
 */
#include "db/formulas/fieldreferences.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/fieldtypes.h"
#include "sql/text/references.h"
#include "util/text/literals.h"
#include "util/text/parts.h"
#include "util/text/quote.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString Literal(const QVariant& value, int type, bool forStoring = false) {
    return ToSqlLiteral(value, type, forStoring ? u"NULL" : u"0");
}

/// A count or an average is a number with all its decimals, whatever the type of its column.
QString TotalLiteral(const ViewField& field) {
    // An average of 2.5 under a whole-number column is therefore written as a Double; a total that
    // is not a Double keeps the column's type.
    const bool isNumber = field.footer.typeId() == QMetaType::Double;
    return Literal(field.footer, isNumber ? Ado::Double : field.type);
}

QVariant FirstLine(const QVariant& value) {
    return value.typeId() == QMetaType::QString
               ? TrimAtAnyOf(value.toString(), true, {u"\r"_s, u"\n"_s})
               : value;
}

bool HasRow(Recordset* rows) {
    return RecordsetIsOpen(rows) && !rows->Bof() && !rows->Eof();
}

std::optional<ViewField> FieldOfRow(Recordset* rows, const QString& name) {
    // A missing row, an unknown name and a password field all give the same answer, nothing, so a
    // password in the rows doesn't get into a text from here.
    const int index = HasRow(rows) ? rows->FieldIndex(name) : -1;
    if (index < 0 || IsPasswordField(rows->Fields(index)))
        return {};
    const Field& field = rows->Fields(index);
    return ViewField{.dataField = field.Name(), .value = field.Value(), .type = field.Type()};
}

/// The view may know more of its record than the rows behind it, and less.
std::optional<ViewField> AnyFieldOf(const RecordView& view, const QString& name) {
    // A form that adds a record stands on another one meanwhile.
    const bool isElsewhere =
        view.IsAddingRow() && view.Rows() && view.Rows()->EditMode() != Recordset::NewRow;
    // Field names go before captions, so a name that is both means the field. The rows are skipped
    // while isElsewhere holds, because they would supply another record's value.
    std::optional<ViewField> field = view.FindField(name);
    if (!field && !isElsewhere)
        field = FieldOfRow(view.Rows(), name);
    return field ? field : view.FindFieldByCaption(name);
}

std::optional<ViewField> FieldOf(const RecordView& view, const QString& name,
                                 bool visibleOnly = false) {
    std::optional<ViewField> field = AnyFieldOf(view, name);
    // Tests the name that was found, so a hidden field is dropped even when it was asked for by
    // its caption.
    if (visibleOnly && field && IsFieldHidden(view.DbTable(), field->dataField))
        field.reset();
    return field;
}

std::optional<QString> ConstantOrField(const QString& name, const FieldReferenceOptions& options) {
    // A constant hides a field of the same name, and an empty constant counts as none. In SQL it
    // is quoted as text, even if it looks like a number.
    const QString constant = CDb::Instance().GetGlobalConstant(name);
    if (!constant.isEmpty())
        return options.plainText ? constant : QuoteValue(constant);
    const RecordView* context =
        options.context ? options.context : Host::Installed().GetCurrentGrid();
    const std::optional<ViewField> field =
        context ? FieldOf(*context, name, options.visibleOnly) : std::nullopt;
    if (!field)
        return {};
    return options.plainText ? Values::ToText(field->value)
                             : Literal(field->value, field->type, options.forStoring);
}

std::optional<QString> FieldOfTable(const Reference& reference,
                                    const FieldReferenceOptions& options) {
    // No view and no field differ: without a view the reference is answered with NULL or an empty
    // text, while an unknown field stays unresolved and gets the text set in
    // ResolveFieldReferences.
    const RecordView* view = GetViewOfTable(reference.table, options.context);
    if (!view)
        return options.plainText ? QString() : u"NULL"_s;
    const std::optional<ViewField> field = FieldOf(*view, reference.field, options.visibleOnly);
    if (!field)
        return {};
    const QVariant value = FirstLine(field->value);
    return options.plainText ? Values::ToText(value)
                             : Literal(value, field->type, options.forStoring);
}

/// A literal that may be joined to others with "&". Nothing without an open view.
std::optional<QString> PartOfText(const Reference& reference, const RecordView* view) {
    if (!view || !view->HasFields())
        return {};
    const std::optional<ViewField> field = FieldOf(*view, reference.field);
    if (!field)
        return QString();
    const QString literal = Literal(FirstLine(field->value), field->type);
    // A 5 beside "&" becomes a quoted text, so that it is joined as text like its neighbours.
    const bool isNumber = Values::ReadNumber(literal).has_value();
    return reference.besideAmpersand && isNumber ? QuoteValue(literal) : literal;
}

}  // namespace

const RecordView* GetViewOfTable(const QString& table, const RecordView* context) {
    // The nearest record wins: the caller's own view, then its sub-record, then an open grid of
    // the table and last one of its pair.
    if (context && (context->DbTable() == table || context->DbTable() == PairName(table)))
        return context;
    if (const RecordView* below = context ? context->SubRecord(table) : nullptr)
        return below;
    Host& host = Host::Installed();
    const RecordView* grid = host.GetGridByDbTable(table);
    return grid ? grid : host.GetGridByDbTable(PairName(table));
}

QString SubstituteRecordValues(const QString& text, const RecordView* view, bool visibleOnly) {
    return Guarded(QString(), [&] {
        if (!view || !(view->HoldsRecord() || HasRow(view->Rows())))
            return QString();
        const auto valueOf = [&](const Reference& reference) -> std::optional<QString> {
            // A reference to another table counts as unresolved, and the first unresolved one ends
            // the work. In "[Price] * [Foo] + [Count]" without a field Foo, Price is replaced and
            // the text from [Foo] on stays.
            if (!reference.table.isEmpty())
                return {};
            const QString footer = reference.FooterField();
            const auto field =
                FieldOf(*view, footer.isEmpty() ? reference.field : footer, visibleOnly);
            if (!field)
                return {};
            return footer.isEmpty() ? Literal(field->value, field->type) : TotalLiteral(*field);
        };
        return SubstituteReferences(text, valueOf, {.unresolvedEnds = true});
    });
}

QString SubstituteTableFieldValues(const QString& text, const RecordView* context,
                                   bool visibleOnly) {
    return SubstituteReferences(text, [&](const Reference& reference) -> std::optional<QString> {
        // A reference that names no table, is part of a longer word or has no view stays as
        // written.
        const RecordView* view = reference.table.isEmpty() || !reference.isOwnWord
                                     ? nullptr
                                     : GetViewOfTable(reference.table, context);
        if (!view)
            return {};
        const std::optional<ViewField> field = FieldOf(*view, reference.field, visibleOnly);
        // With visibleOnly a hidden field ends here as well, so the caller gets an error instead
        // of a text that still holds the name.
        if (!field)
            throw DbError::NoField(reference.field);
        return Literal(field->value, field->type);
    });
}

QString SubstituteRecordsetValues(const QString& text, Recordset* rows) {
    return Guarded(text, [&] {
        if (text.trimmed().isEmpty())
            return QString();
        if (IsEnclosedOnce(text, u"[", u"]")) {
            const auto field = FieldOfRow(rows, text.sliced(1).chopped(1));
            return field ? VarToText(field->value, {}, true) : text;
        }
        const auto valueOf = [&](const Reference& reference) -> std::optional<QString> {
            // A number in brackets is not looked up as a field; it ends the substitution as an
            // unknown name does.
            const bool isNumber = Values::ReadNumber(reference.field).has_value();
            if (!reference.table.isEmpty() || isNumber)
                return {};
            const auto field = FieldOfRow(rows, reference.field);
            return field ? std::optional(Literal(field->value, field->type)) : std::nullopt;
        };
        return SubstituteReferences(text, valueOf, {.unresolvedEnds = true});
    });
}

QString ResolveFieldReferences(const QString& text, const FieldReferenceOptions& options) {
    return Guarded(text, [&] {
        if (text.trimmed().isEmpty())
            return QString();
        const auto valueOf = [&](const Reference& reference) {
            return reference.table.isEmpty() ? ConstantOrField(reference.field, options)
                                             : FieldOfTable(reference, options);
        };
        // An unresolved reference becomes NULL for storing and otherwise vanishes. SQL then goes
        // through RepairSubstitutedSql; plain text such as a path is left alone.
        const QString resolved =
            SubstituteReferences(text, valueOf,
                                 {.brackets = ReferenceBrackets::Angle,
                                  .plainText = options.plainText,
                                  .unresolved = options.forStoring ? u"NULL"_s : QString()});
        return options.plainText ? resolved : RepairSubstitutedSql(resolved);
    });
}

QString ResolveRecordFieldReferences(const QString& text, const ViewOfField& viewOf) {
    return Guarded(text, [&] {
        if (text.trimmed().isEmpty())
            return QString();
        // Decided for the whole text beforehand: in "[tblClients].[Name] & [City]" the first
        // reference makes City a column, so it is left as written.
        const bool namesTables = std::ranges::any_of(
            FindReferences(text), [](const Reference& each) { return !each.table.isEmpty(); });
        const auto valueOf = [&](const Reference& reference) -> std::optional<QString> {
            if (namesTables)
                // The engine reads plain names as columns then.
                return reference.table.isEmpty()
                           ? std::nullopt
                           : std::optional(PartOfText(reference, GetViewOfTable(reference.table))
                                               .value_or(u"NULL"_s));
            // A null view makes PartOfText answer nothing, which ends the substitution here,
            // whereas the branch above puts NULL.
            return PartOfText(reference, viewOf
                                             ? viewOf(reference.field)
                                             : Host::Installed().GetGridByField(reference.field));
        };
        // With table names present, plain names are left unresolved on purpose, so they must not
        // end the work before later references are replaced.
        return SubstituteReferences(text, valueOf, {.unresolvedEnds = !namesTables});
    });
}

QString GetSourceFieldValue(const RecordView* view, const QString& field,
                            const FieldValueOptions& options) {
    // A failed lookup looks like an empty field to the caller, and the current error stays as it
    // was.
    return Quietly(QString(), [&] {
        const auto found =
            view && !field.isEmpty() ? FieldOf(*view, field, options.visibleOnly) : std::nullopt;
        if (!found)
            return QString();
        return options.asLiteral ? Literal(found->value, found->type)
                                 : Values::ToText(found->value);
    });
}
