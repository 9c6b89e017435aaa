#include "reports/model/filtermarkers.h"

#include "db/formulas/filters.h"
#include "reports/model/markerplaces.h"
#include "reports/model/markerwords.h"
#include "reports/model/reporterror.h"
#include "util/text/quote.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsMissing(const FilterRow& row) {
    return row.value.trimmed().isEmpty() || row.value == u"NULL";
}

/// Puts the values of filter rows in the place of markers.
class MarkerFiller {
public:
    MarkerFiller(const MarkerPlaces& places, const std::vector<FilterRow>& filters)
        : m_places(places), m_text(places.Text()), m_filters(filters) {}

    QString Fill(TokenRange part) const {
        std::vector<SqlText::Replacement> filled;
        for (size_t i = part.begin; i < part.end; ++i) {
            const Comparison* comparison = m_places.ComparisonAt(i);
            if (comparison && comparison->whole.end <= part.end) {
                const bool isGlued = i > part.begin && m_text.EndOf(i - 1) == m_text[i].start &&
                                     m_text[i - 1].IsName();
                filled.push_back(
                    {comparison->whole, (isGlued ? u" "_s : QString()) + Condition(*comparison)});
                i = comparison->whole.end - 1;
            } else if (MarkerWord::At(m_text, i)) {
                filled.push_back({{i, i + 1}, Literal(i)});
            }
        }
        return m_text.Replaced(std::move(filled), part);
    }

private:
    FilterRow RowOf(size_t number) const {
        FilterRow row = number <= m_filters.size() ? m_filters[number - 1] : FilterRow();
        if (row.field.isEmpty())
            row.field = u"<FILTER%1>"_s.arg(number);
        return row;
    }

    [[noreturn]] void Refuse(const FilterRow& row) const {
        throw ReportError(
            ReportError::Cause::Filters,
            IsMissing(row)
                ? u"Не указано значение фильтра \"%1\"! Проверьте фильтры."_s.arg(row.field)
                : UnfitValueText(row.value, row.field));
    }

    /// Joins the conditions of all values of an IN or BETWEEN.
    QString Condition(const Comparison& comparison) const {
        const std::vector<ComparedMarker> markers = m_places.MarkersOf(comparison);
        const bool isRange = comparison.op == u"BETWEEN";
        if (!isRange && comparison.op != u"IN")
            return Test(markers.front());
        const QString subject = Fill(comparison.subject);
        QStringList conditions;
        QStringList others;
        for (const TokenRange& value : comparison.values) {
            const auto marker = std::ranges::find_if(markers, [&](const ComparedMarker& each) {
                return each.marker >= value.begin && each.marker < value.end;
            });
            if (marker != markers.end())
                conditions += Test(*marker);
            else if (isRange)
                conditions +=
                    subject + (conditions.isEmpty() ? u" >= "_s : u" <= "_s) + Fill(value);
            else
                others += Fill(value);
        }
        const bool negated = comparison.negated;
        if (!others.isEmpty())
            conditions +=
                subject + (negated ? u" NOT IN ("_s : u" IN ("_s) + others.join(u", "_s) + u')';
        return (isRange && negated ? u"NOT ("_s : u"("_s) +
               conditions.join(isRange || negated ? u" AND "_s : u" OR "_s) + u')';
    }

    /// Returns what the filter bar would make of the row on this field.
    FieldTest Read(const ComparedMarker& compared) const {
        const FilterRow row = RowOf(compared.number);
        const FilterField field = m_places.FilteredBy(compared.subject);
        const bool mayBeEmpty =
            MarkerWord::At(m_text, compared.marker)->isInText && Ado::IsText(field.type);
        return IsMissing(row) && !mayBeEmpty ? FieldTest{.kind = FieldTest::Kind::Unreadable}
                                             : ReadFilter(field, compared.op->word.toString(),
                                                          row.value, GetFilterOptions(true));
    }

    QString Test(const ComparedMarker& compared) const {
        const FilterRow row = RowOf(compared.number);
        const QString subject = Fill(compared.subject);
        const FieldTest test = Read(compared);
        if (test.IsReadable() && test.kind != FieldTest::Kind::Nothing)
            return test.Sql(subject);
        if (m_places.IsExpected(compared.number, row.value))
            return subject + u" = NULL"_s;
        // One value may be sought in several fields: no card number equals a name.
        const bool isReadElsewhere =
            std::ranges::any_of(m_places.Compared(), [&](const ComparedMarker& each) {
                return each.number == compared.number && Read(each).IsReadable();
            });
        if (compared.op->OneIsEnough() && isReadElsewhere)
            return matchesNothing.toString();
        Refuse(row);
    }

    QString Literal(size_t marker) const {
        const MarkerWord word = *MarkerWord::At(m_text, marker);
        const FilterRow row = RowOf(word.number);
        const std::vector<int> types = m_places.TypesAt(marker);
        const auto isText = [](int type) { return Ado::IsText(type) || type == Ado::Unknown; };
        const bool isExpected = m_places.IsExpected(word.number, row.value);
        if (IsMissing(row)) {
            if (!isExpected && !(word.isInText && isText(types.front())))
                Refuse(row);
            return m_places.NothingAt(marker);
        }
        for (const int type : types) {
            if (isText(type))
                return QuoteValue(row.value);
            if (const auto literal = FilterLiteral({.type = type}, row.value))
                return *literal;
        }
        if (!isExpected)
            Refuse(row);
        return u"NULL"_s;
    }

    const MarkerPlaces& m_places;
    const SqlText& m_text;
    const std::vector<FilterRow>& m_filters;
};

/// Returns the words of the marker with that number.
std::vector<size_t> WordsOf(const SqlText& text, size_t number) {
    std::vector<size_t> words;
    for (size_t i = 0; i < text.Size(); ++i) {
        const auto marker = MarkerWord::At(text, i);
        if (marker && marker->number == number)
            words.push_back(i);
    }
    return words;
}

size_t CountMarkers(const SqlText& text) {
    size_t count = 0;
    while (!WordsOf(text, count + 1).empty())
        ++count;
    return count;
}

/// Returns whether a NOT turns the condition into its opposite: in front of it, of brackets around
/// it, or of its BETWEEN.
bool IsReversed(const SqlText& text, const ComparedMarker& compared) {
    const size_t behind = compared.subject.end;
    const size_t begin = std::min(compared.subject.begin, compared.marker);
    if ((text.IsWord(behind, u"NOT") && text.IsWord(behind + 1, u"BETWEEN")) ||
        (begin > 0 && text.IsWord(begin - 1, u"NOT")))
        return true;
    int closed = 0;
    for (size_t i = begin; i-- > 1;) {
        if (text.IsSymbol(i, u")"))
            ++closed;
        else if (text.IsSymbol(i, u"(") && closed > 0)
            --closed;
        else if (text.IsSymbol(i, u"(") && text.IsWord(i - 1, u"NOT"))
            return true;
    }
    return false;
}

}  // namespace

bool HasFilterMarkers(const QString& sql) {
    return sql.contains(u"<FILTER1>");
}

std::vector<MarkerField> GetFilterMarkerFields(const QString& sql) {
    const MarkerPlaces places(WithMarkerWords(sql));
    std::vector<MarkerField> fields(CountMarkers(places.Text()));
    for (size_t number = 1; number <= fields.size(); ++number) {
        MarkerField& found = fields[number - 1];
        QStringList ops;
        for (const size_t word : WordsOf(places.Text(), number)) {
            const TokenRange subject = places.SubjectOf(word);
            if (subject.IsEmpty())
                continue;
            if (found.field.field.isEmpty())
                found.field = places.FieldOf(subject);
            const auto compared =
                std::ranges::find(places.Compared(), word, &ComparedMarker::marker);
            const bool isPlain =
                compared != places.Compared().end() && !IsReversed(places.Text(), *compared);
            ops += isPlain ? compared->op->word.toString() : QString();
        }
        ops.removeDuplicates();
        found.op = ops.size() == 1 ? ops.front() : QString();
    }
    return fields;
}

QString NullLeftoverFilterMarkers(const QString& sql) {
    return WithoutMarkerWords(WithMarkerWords(sql));
}

QString ApplyReportFilters(const QString& sql, const std::vector<FilterRow>& filters) {
    const MarkerPlaces places(WithMarkerWords(sql));
    return MarkerFiller(places, filters).Fill({0, places.Text().Size() - 1});
}
