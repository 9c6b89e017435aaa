#include "reports/model/filtermarkers.h"

#include "reports/model/reporterror.h"
#include "sql/text/fieldscope.h"
#include "sql/text/selectlist.h"
#include "util/text/quote.h"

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
    std::vector<Marker> markers;
    for (const QRegularExpressionMatch& match : pattern.globalMatch(sql)) {
        const QChar closer = PendingCloser(QStringView(sql).first(match.capturedStart()));
        if (closer != u']')
            markers.push_back(
                {match.captured(2).toUInt(), match.capturedStart(), match.capturedEnd(), closer});
    }
    return markers;
}

/// Walks the text once, so what was put in is never taken for a marker.
QString ReplaceMarkers(const QString& sql, const std::function<QString(const Marker&)>& textOf) {
    QString result;
    qsizetype copied = 0;
    for (const Marker& marker : FindMarkers(sql)) {
        result += sql.sliced(copied, marker.start - copied) + textOf(marker);
        copied = marker.end;
    }
    return result + sql.sliced(copied);
}

StoredField ComparedField(const QString& sql, const Marker& marker) {
    static const QRegularExpression comparison(
        uR"((?:(\[[^\]]+\]|\w+)\.)?(\[[^\]]+\]|\w+))"
        uR"((?:\s*[<>=]{1,2}|\s+(?:NOT\s+)?(?:LIKE|BETWEEN(?:\s+\S+\s+AND)?))\s*(?:['"][%*]?)?$)"_s,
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

/// A mistyped date or number would become NULL, and the report would say that there was nothing.
QString LiteralOf(const FilterRow& row, const StoredField& field) {
    const QString literal = ValueToSqlForField(row.value, field.table, field.field);
    const bool isGiven = !row.value.trimmed().isEmpty() && row.value != u"NULL";
    if (isGiven && literal == u"NULL" &&
        GetFieldType(field.table, field.field).type != Ado::Unknown)
        throw ReportError(ReportError::Cause::Filters,
                          u"Значение \"%1\" не подходит для поля \"%2\"! Проверьте фильтры."_s.arg(
                              row.value, row.field));
    return literal.isEmpty() ? u"NULL"_s : literal;
}

}  // namespace

bool HasFilterMarkers(const QString& sql) {
    return sql.contains(u"<FILTER1>");
}

std::vector<StoredField> GetFilterMarkerFields(const QString& sql) {
    const std::vector<Marker> markers = FindMarkers(sql);
    std::vector<StoredField> fields;
    for (;;) {
        const auto first = std::ranges::find(markers, fields.size() + 1, &Marker::number);
        if (first == markers.end())
            return fields;
        fields.push_back(ComparedField(sql, *first));
    }
}

QString NullLeftoverFilterMarkers(const QString& sql) {
    return ReplaceMarkers(sql, [](const Marker&) { return u"NULL"_s; });
}

QString ApplyReportFilters(const QString& sql, const std::vector<FilterRow>& filters) {
    const std::vector<StoredField> fields = GetFilterMarkerFields(sql);
    return ReplaceMarkers(sql, [&](const Marker& marker) {
        if (marker.number > fields.size())
            return sql.sliced(marker.start, marker.end - marker.start);
        FilterRow row = marker.number <= filters.size() ? filters[marker.number - 1] : FilterRow();
        if (!marker.quote.isNull())
            return row.value.replace(marker.quote, QString(2, marker.quote));
        return LiteralOf(row, fields[marker.number - 1]);
    });
}
