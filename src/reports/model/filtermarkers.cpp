#include "reports/model/filtermarkers.h"

#include "db/currenterror.h"
#include "db/formulas/filters.h"
#include "reports/model/reporterror.h"
#include "sql/text/fieldscope.h"
#include "sql/text/selectlist.h"
#include "util/text/quote.h"
#include "util/values/number.h"

#include <QRegularExpression>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

struct Marker {
    size_t number;
    qsizetype start;
    qsizetype end;
    /// The quotation mark of the literal that the marker stands in, as in '%<FILTER1>%'.
    QChar quote;
    /// The "=" or "<>" in front of the marker with the blanks behind it, or an empty text. It is
    /// replaced together with the marker.
    QString equality;
};

/// Returns the mark that would close the literal or the name that is open at the end of the text.
QChar PendingCloser(QStringView text) {
    QChar closer;
    for (const QChar character : text) {
        if (!closer.isNull())
            closer = character == closer ? QChar() : closer;
        else if (character == u'\'' || character == u'"')
            closer = character;
        else if (character == u'[')
            closer = u']';
    }
    return closer;
}

std::vector<Marker> FindMarkers(const QString& sql) {
    // The literal of a date brings its own "#" signs.
    static const QRegularExpression pattern(uR"((#?)<FILTER([1-9][0-9]?)>\1)"_s);
    static const QRegularExpression equality(uR"((?<![<>=!])(?:=|<>)\s*$)"_s);
    std::vector<Marker> markers;
    for (const QRegularExpressionMatch& match : pattern.globalMatch(sql)) {
        const QString before = sql.first(match.capturedStart());
        const QChar closer = PendingCloser(before);
        if (closer != u']')
            markers.push_back({match.captured(2).toUInt(), match.capturedStart(),
                               match.capturedEnd(), closer,
                               closer.isNull() ? equality.match(before).captured() : QString()});
    }
    return markers;
}

/// Walks the text once, so what was put in is never taken for a marker.
QString ReplaceMarkers(const QString& sql, const std::function<QString(const Marker&)>& textOf) {
    QString result;
    qsizetype copied = 0;
    for (const Marker& marker : FindMarkers(sql)) {
        const qsizetype start = marker.start - marker.equality.size();
        result += sql.sliced(copied, start - copied) + textOf(marker);
        copied = marker.end;
    }
    return result + sql.sliced(copied);
}

/// Returns the call of a function at the end of the text, as in "Month(ExamDate) = ", or an empty
/// text.
QString ComparedFormula(const QString& text) {
    static const QRegularExpression comparison(u"\\)\\s*[<>=]{1,2}\\s*$"_s);
    static const QRegularExpression name(u"\\w+$"_s,
                                         QRegularExpression::UseUnicodePropertiesOption);
    const qsizetype end = text.indexOf(comparison) + 1;
    int depth = 0;
    for (qsizetype start = end - 1; start >= 0; --start) {
        depth += (text[start] == u')') - (text[start] == u'(');
        if (depth == 0) {
            const QString function = name.match(text.first(start)).captured();
            return function.isEmpty()
                       ? function
                       : text.sliced(start - function.size()).first(end - start + function.size());
        }
    }
    return {};
}

StoredField ComparedField(const QString& sql, const Marker& marker) {
    if (const QString formula = ComparedFormula(sql.first(marker.start)); !formula.isEmpty())
        return {.table = {}, .field = formula};
    static const QRegularExpression comparison(
        uR"((?:(\[[^\]]+\]|\w+)\.)?(\[[^\]]+\]|\w+))"
        uR"((?:\s*[<>=]{1,2}|\s+(?:NOT\s+)?(?:LIKE|IN\s*\(|BETWEEN(?:\s+\S+\s+AND)?))\s*(?:['"][%*]?)?$)"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    const QRegularExpressionMatch match = comparison.match(sql.first(marker.start));
    const QString qualifier = RemoveEnclosing(match.captured(1), u"[", u"]");
    const QString field = RemoveEnclosing(match.captured(2), u"[", u"]");

    const QString probe = NullLeftoverFilterMarkers(sql);
    const FieldsOfTable fieldsOf = [](const QString& table) { return GetTableFieldNames(table); };
    const auto owner = FieldScope(GetJoinedTables(probe), fieldsOf).OwnerOf(qualifier, field);
    return {.table = owner ? owner->table : GetFieldOwnerTable(probe, field, fieldsOf).table,
            .field = field};
}

/// Returns the type of a formula in that statement, or 0 when it can't be worked out.
int TypeOfFormula(const QString& formula, const QString& sql) {
    return Quietly(0, [&] {
        const QString from = SplitSelectClauses(NullLeftoverFilterMarkers(sql)).from;
        const auto shown =
            CDb::Instance().Con().Describe(u"SELECT %1 AS Formula FROM %2"_s.arg(formula, from));
        return shown.columns.at(0).type;
    });
}

/// Returns the literal for a marker without a value when the text itself says what that means, as
/// in
/// "<FILTER1> IS NULL OR City = <FILTER1>", and null otherwise.
std::optional<QString> LiteralOfNothing(const QString& sql, size_t number,
                                        const StoredField& field) {
    const auto holds = [&](const QString& test) {
        const QRegularExpression pattern(test.arg(u"#?<FILTER%1>#?"_s.arg(number)),
                                         QRegularExpression::CaseInsensitiveOption);
        return pattern.match(sql).hasMatch();
    };
    if (holds(uR"(%1\s+IS\s+(NOT\s+)?NULL\b|\b(IsNull|Nz)\s*\(\s*%1)"_s))
        return u"NULL"_s;
    if (!holds(uR"(%1['"]?\s*(=|<>)\s*(0\b|''|""))"_s))
        return {};
    const QString literal = ValueToSqlForField({}, field.table, field.field);
    return literal.isEmpty() ? u"NULL"_s : literal;
}

/// A mistyped date or number would become NULL, and the report would say that there was nothing.
QString LiteralOf(const FilterRow& row, const StoredField& field, const QString& sql) {
    FilterField compared =
        field.table.isEmpty()
            ? FilterField{.name = field.field, .type = TypeOfFormula(field.field, sql)}
            : GetFilterField(field.table, field.field);
    if (compared.type == Ado::Unknown && Values::ReadNumber(row.value))
        compared.type = Ado::Double;
    const std::optional<QString> literal =
        FilterLiteral(compared, ToStoredValue(row.value, field.table, field.field));
    if (!literal)
        throw ReportError(ReportError::Cause::Filters, UnfitValueText(row.value, row.field));
    return *literal;
}

QString MissingValueText(const Marker& marker, const FilterRow& row) {
    const QString name = row.field.isEmpty() ? u"<FILTER%1>"_s.arg(marker.number) : row.field;
    return u"Не указано значение фильтра \"%1\"! Проверьте фильтры."_s.arg(name);
}

/// Returns whether the text goes on with the value, as in "<FILTER1> + 1".
bool IsReckonedWith(const Marker& marker, const QString& sql) {
    static const QRegularExpression sign(uR"(^\s*[-+*/&])"_s);
    return sign.match(sql.sliced(marker.end)).hasMatch();
}

bool IsComparedList(const Marker& marker, const FilterRow& row, const QString& sql) {
    if (!row.value.contains(u';'))
        return false;
    const QString field = ComparedField(sql, marker).field;
    // The field "Ad" holds advertising texts, in which a ";" does not separate alternatives.
    return !field.isEmpty() && field != u"Ad";
}

/// Writes "карта; наличные" as an IN list, since either value is sought, as in the filter bar.
/// Refuses a list where the text leaves no room for one, and a list of dates, each of which would
/// be only its midnight.
QString ComparedList(const Marker& marker, const FilterRow& row, const StoredField& field,
                     const QString& sql) {
    static const QRegularExpression listBegins(uR"(\bIN\s*\(\s*$)"_s,
                                               QRegularExpression::CaseInsensitiveOption);
    const bool isInList = listBegins.match(sql.first(marker.start)).hasMatch();
    QStringList literals;
    if ((isInList || !marker.equality.isEmpty()) && !IsReckonedWith(marker, sql)) {
        for (const QString& part : row.value.split(u';')) {
            FilterRow alternative = row;
            alternative.value = part.trimmed();
            if (!alternative.value.isEmpty())
                literals += LiteralOf(alternative, field, sql);
        }
    }
    if (literals.isEmpty() || literals.first().startsWith(u'#'))
        throw ReportError(ReportError::Cause::Filters, UnfitValueText(row.value, row.field));
    const QString list = literals.join(u", ");
    return isInList
               ? list
               : (marker.equality.startsWith(u'=') ? u" IN ("_s : u" NOT IN ("_s) + list + u')';
}

/// Returns the literal with the "=" or "<>" in front of it. A day that was typed without a time
/// stands for all its hours, as in the filter bar.
QString ComparedLiteral(const Marker& marker, const QString& literal, const FilterRow& row,
                        const QString& sql) {
    static const QRegularExpression reachesDayEnd(uR"((?:<=|>|\bBETWEEN\s+\S+\s+AND)\s*$)"_s,
                                                  QRegularExpression::CaseInsensitiveOption);
    const bool isDay = literal.size() == u"#2026-12-31#"_s.size() && literal.startsWith(u'#') &&
                       !row.value.contains(u':');
    if (!isDay || IsReckonedWith(marker, sql))
        return marker.equality + literal;
    const QString lastSecond = literal.chopped(1) + u" 23:59:59#"_s;
    if (!marker.equality.isEmpty())
        return (marker.equality.startsWith(u'=') ? u" BETWEEN "_s : u" NOT BETWEEN "_s) + literal +
               u" AND "_s + lastSecond;
    return reachesDayEnd.match(sql.first(marker.start)).hasMatch() ? lastSecond : literal;
}

}  // namespace

bool HasFilterMarkers(const QString& sql) {
    return sql.contains(u"<FILTER1>");
}

std::vector<StoredField> GetFilterMarkerFields(const QString& sql) {
    const std::vector<Marker> markers = FindMarkers(sql);
    std::vector<StoredField> fields;
    for (;;) {
        const size_t number = fields.size() + 1;
        if (std::ranges::find(markers, number, &Marker::number) == markers.end())
            return fields;
        // "<FILTER1> IS NULL" may stand in front of the comparison.
        StoredField field;
        for (const Marker& marker : markers) {
            if (marker.number == number && field.field.isEmpty())
                field = ComparedField(sql, marker);
        }
        fields.push_back(field);
    }
}

QString NullLeftoverFilterMarkers(const QString& sql) {
    return ReplaceMarkers(sql, [](const Marker& marker) { return marker.equality + u"NULL"_s; });
}

QString ApplyReportFilters(const QString& sql, const std::vector<FilterRow>& filters) {
    const std::vector<StoredField> fields = GetFilterMarkerFields(sql);
    return ReplaceMarkers(sql, [&](const Marker& marker) {
        if (marker.number > fields.size())
            return marker.equality + sql.sliced(marker.start, marker.end - marker.start);
        FilterRow row = marker.number <= filters.size() ? filters[marker.number - 1] : FilterRow();
        if (IsComparedList(marker, row, sql))
            return ComparedList(marker, row, fields[marker.number - 1], sql);
        if (!marker.quote.isNull())
            return row.value.replace(marker.quote, QString(2, marker.quote));
        if (row.value.trimmed().isEmpty() || row.value == u"NULL") {
            if (const auto nothing =
                    LiteralOfNothing(sql, marker.number, fields[marker.number - 1]))
                return marker.equality + *nothing;
            throw ReportError(ReportError::Cause::Filters, MissingValueText(marker, row));
        }
        return ComparedLiteral(marker, LiteralOf(row, fields[marker.number - 1], sql), row, sql);
    });
}
