#include "reports/model/markerplaces.h"

#include "data/jet/functiontable.h"
#include "db/cdb.h"
#include "db/formulas/filters.h"
#include "reports/model/markerwords.h"
#include "sql/text/fieldscope.h"
#include "sql/text/selectlist.h"
#include "util/values/compare.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

bool Holds(TokenRange range, size_t index) {
    return index >= range.begin && index < range.end;
}

/// Returns the operator that says the same with its sides exchanged.
QStringView Mirrored(QStringView op) {
    static const std::map<QStringView, QStringView> mirrored = {
        {u"<", u">"}, {u">", u"<"}, {u"<=", u">="}, {u">=", u"<="}};
    const auto found = mirrored.find(op);
    return found == mirrored.end() ? op : found->second;
}

/// Returns the type that a function converts its argument to, 0 when it takes any value, and null
/// when its result has the type of the argument, as for IIF and mere brackets.
std::optional<int> ArgumentType(const QString& function, size_t argument) {
    if (function == u"INSTR" || function == u"ISNULL")
        return function == u"INSTR" ? Ado::VarWChar : Ado::Unknown;
    const Jet::Function* known = Jet::FindFunction(function);
    if (!known)
        return {};
    const QByteArray kinds = QByteArray(known->arguments).replace('|', "");
    switch (argument < size_t(kinds.size()) ? kinds[qsizetype(argument)] : 'v') {
        case 't':
            return Ado::VarWChar;
        case 'n':
            return Ado::Double;
        case 'w':
            return Ado::Integer;
        case 'd':
            return Ado::Date;
        default:
            return Ado::Unknown;
    }
}

bool IsSameKind(int type, int other) {
    const auto isNumber = [](int each) { return Ado::IsNumber(each) || each == Ado::Boolean; };
    return (Ado::IsText(type) && Ado::IsText(other)) || (Ado::IsDate(type) && Ado::IsDate(other)) ||
           (isNumber(type) && isNumber(other));
}

}  // namespace

MarkerPlaces::MarkerPlaces(const QString& sql)
    : m_text(sql), m_comparisons(FindComparisons(m_text)) {
    for (const Comparison& each : m_comparisons) {
        for (const ComparedMarker& marker : MarkersOf(each))
            m_compared.push_back(marker);
    }
}

const Comparison* MarkerPlaces::ComparisonAt(size_t index) const {
    const auto found = std::ranges::find_if(m_comparisons, [&](const Comparison& each) {
        return each.whole.begin == index && !MarkersOf(each).empty();
    });
    return found == m_comparisons.end() ? nullptr : &*found;
}

std::vector<ComparedMarker> MarkerPlaces::MarkersOf(const Comparison& comparison) const {
    std::vector<ComparedMarker> found;
    const auto add = [&](TokenRange side, TokenRange subject, const FilterOperator* op) {
        const TokenRange bare = m_text.WithoutBrackets(side);
        const auto marker = MarkerWord::At(m_text, bare.begin);
        if (marker && bare.end == bare.begin + 1 && !IsLiteral(subject))
            found.push_back({bare.begin, marker->number, op, subject});
    };
    const auto& [whole, subject, op, negated, values] = comparison;
    if (op == u"BETWEEN") {
        add(values.front(), subject, FilterOperator::FindBySql(u">="));
        add(values.back(), subject, FilterOperator::FindBySql(u"<="));
    } else if (op == u"IN") {
        for (const TokenRange& value : values)
            add(value, subject, FilterOperator::FindBySql(negated ? u"<>" : u"="));
    } else if (op == u"LIKE") {
        TokenRange pattern = m_text.WithoutBrackets(values.front());
        const auto isAny = [&](size_t text, size_t sign) {
            return m_text[text].kind == Jet::Token::Kind::Text && m_text.Value(text) == u"%" &&
                   (m_text.IsSymbol(sign, u"&") || m_text.IsSymbol(sign, u"+"));
        };
        const bool before =
            pattern.end > pattern.begin + 2 && isAny(pattern.begin, pattern.begin + 1);
        pattern.begin += before ? 2 : 0;
        const bool behind =
            pattern.end > pattern.begin + 2 && isAny(pattern.end - 1, pattern.end - 2);
        pattern.end -= behind ? 2 : 0;
        // The filter bar seeks parts of texts only.
        if ((!before && !behind) || Ado::IsText(FilteredBy(subject).type))
            add(pattern, subject,
                FilterOperator::FindBySql(negated ? u"NOT LIKE" : u"LIKE", before, behind));
    } else {
        add(values.front(), subject, FilterOperator::FindBySql(op));
        if (found.empty())
            add(subject, values.front(), FilterOperator::FindBySql(Mirrored(op)));
    }
    return found;
}

/// Another marker is as good as a literal: neither says what is sought.
bool MarkerPlaces::IsLiteral(TokenRange expression) const {
    const TokenRange bare = m_text.WithoutBrackets(expression);
    return bare.end <= bare.begin + 1 &&
           (m_text[bare.begin].IsLiteral() || MarkerWord::At(m_text, bare.begin));
}

// Fields and types.

std::vector<TokenRange> MarkerPlaces::SelectsAround(size_t index) const {
    std::vector<TokenRange> selects;
    for (size_t i = 0; i <= index; ++i) {
        if (!m_text.IsWord(i, u"SELECT"))
            continue;
        size_t end = i;
        while (end + 1 < m_text.Size() && !m_text.IsSymbol(end, u")") &&
               !m_text.IsWord(end, u"UNION"))
            end = m_text.Next(end);
        if (end > index)
            selects.push_back({i, end});
    }
    return selects;
}

/// Returns an empty column when the database can't make sense of the expression.
Jet::ResultColumn MarkerPlaces::Describe(const QString& expression, size_t place) const {
    const std::vector<TokenRange> selects = SelectsAround(place);
    // An expression may also use what its own query has named or summed up.
    for (const bool withItems : {false, true}) {
        QString sql = expression;
        for (auto select = selects.rbegin(); select != selects.rend(); ++select) {
            const SelectClauses own =
                SplitSelectClauses(WithoutMarkerWords(m_text.Written(*select)));
            const bool isOwn = withItems && select == selects.rbegin();
            sql = u"(%1) AS Expression"_s.arg(sql);
            sql = SelectClauses{.selectList = isOwn ? own.selectList + u", "_s + sql : sql,
                                .from = own.from,
                                .groupBy = isOwn ? own.groupBy : QString()}
                      .ToText();
        }
        try {
            return CDb::Instance().Con().Describe(sql).columns.back();
        } catch (const DbError& error) {
            if (error.kind() == DbError::Kind::Locked)
                throw;
        }
    }
    return {};
}

StoredField MarkerPlaces::FieldOf(TokenRange expression) const {
    const TokenRange bare = m_text.WithoutBrackets(expression);
    const QString written = WithoutMarkerWords(m_text.Written(bare));
    const bool isQualified = bare.end == bare.begin + 3 && m_text.IsSymbol(bare.begin + 1, u".");
    if ((!isQualified && bare.end != bare.begin + 1) || !m_text[bare.end - 1].IsName())
        return {.table = {}, .field = written};

    const QString qualifier = isQualified ? m_text.Value(bare.begin) : QString();
    const QString field = m_text.Value(bare.end - 1);
    const std::vector<TokenRange> selects = SelectsAround(bare.begin);
    for (auto select = selects.rbegin(); select != selects.rend(); ++select) {
        const QString sql = WithoutMarkerWords(m_text.Written(*select));
        const FieldScope scope(GetJoinedTables(sql),
                               [](const QString& table) { return GetTableFieldNames(table); });
        if (const auto owner = scope.OwnerOf(qualifier, field))
            return {.table = owner->table, .field = field};
    }
    const Jet::ResultColumn column = Describe(written, bare.begin);
    return {.table = Values::SameText(column.field, field) ? column.table : QString(),
            .field = field};
}

FilterField MarkerPlaces::FilteredBy(TokenRange expression) const {
    StoredField stored = FieldOf(expression);
    if (stored.table.isEmpty()) {
        const Jet::ResultColumn column =
            Describe(WithoutMarkerWords(m_text.Written(expression)), expression.begin);
        if (column.table.isEmpty())
            return {.name = stored.field, .type = column.type};
        stored = {.table = column.table, .field = column.field};
    }
    FilterField field = GetFilterField(stored.table, stored.field);
    // The value of a marker can't go on with conditions on other columns.
    field.columns.clear();
    return field;
}

// Markers inside formulas.

std::optional<size_t> MarkerPlaces::BracketAround(size_t index) const {
    for (size_t open = index; open-- > 0;) {
        if (m_text.IsSymbol(open, u"(") && m_text.Next(open) > index)
            return open;
    }
    return {};
}

QString MarkerPlaces::FunctionAround(size_t index) const {
    const std::optional<size_t> open = BracketAround(index);
    return open && *open > 0 && m_text[*open - 1].kind == Jet::Token::Kind::Word
               ? m_text.Value(*open - 1).toUpper()
               : QString();
}

/// Returns the side of a comparison, or the argument of a function, that holds the token.
MarkerPlaces::Place MarkerPlaces::PlaceOf(size_t index) const {
    const std::optional<size_t> open = BracketAround(index);
    for (const Comparison& each : m_comparisons) {
        if (!Holds(each.whole, index) || (open && each.whole.begin <= *open))
            continue;
        const bool isValue = !Holds(each.subject, index);
        const auto value = std::ranges::find_if(
            each.values, [&](const TokenRange& side) { return Holds(side, index); });
        const TokenRange subject = isValue ? each.subject : each.values.front();
        return {.expression = !isValue                     ? each.subject
                              : value == each.values.end() ? TokenRange{index, index + 1}
                                                           : *value,
                .type = each.op == u"LIKE" ? int(Ado::VarWChar) : FilteredBy(subject).type,
                .subject = subject};
    }
    if (!open)
        return {.expression = {index, index + 1}};

    const std::vector<TokenRange> arguments = m_text.SplitAtCommas(m_text.Inside(*open));
    const auto own = std::ranges::find_if(
        arguments, [&](const TokenRange& argument) { return Holds(argument, index); });
    Place place = PlaceOf(*open);
    place.type = ArgumentType(FunctionAround(index), own - arguments.begin()).value_or(place.type);
    place.expression = own == arguments.end() ? TokenRange{index, index + 1} : *own;
    return place;
}

TokenRange MarkerPlaces::SubjectOf(size_t marker) const {
    const TokenRange subject = PlaceOf(marker).subject;
    if (!IsLiteral(subject))
        return subject;
    // In "InStr(Phone, <FILTER1>) > 0" the marker is compared with the other argument.
    if (const auto open = BracketAround(marker); open && !FunctionAround(marker).isEmpty()) {
        for (const TokenRange& argument : m_text.SplitAtCommas(m_text.Inside(*open))) {
            if (!Holds(argument, marker) && !IsLiteral(argument))
                return argument;
        }
    }
    return {};
}

std::vector<int> MarkerPlaces::TypesAt(size_t marker) const {
    const auto isBeside = [&](QStringView symbol) {
        return m_text.IsSymbol(marker + 1, symbol) ||
               (marker > 0 && m_text.IsSymbol(marker - 1, symbol));
    };
    if (marker > 0 && (m_text.IsWord(marker - 1, u"TOP") || m_text.IsWord(marker - 1, u"BY")))
        return {Ado::Integer};
    if (isBeside(u"&"))
        return {Ado::VarWChar};
    if (m_text.IsWord(marker + 1, u"IS"))
        return {Ado::Unknown};
    const auto [expression, type, subject] = PlaceOf(marker);
    const bool isReckoned =
        isBeside(u"+") || isBeside(u"-") || isBeside(u"*") || isBeside(u"/") || isBeside(u"^");
    if (type == Ado::Unknown && isReckoned)
        return {Ado::Double, Ado::Date, Ado::VarWChar};
    return expression.end == expression.begin + 1 ? std::vector{type}
                                                  : FittingTypes(expression, marker, type);
}

/// Tries a value of each type: in "Date() - <FILTER1>" only a number gives a date.
std::vector<int> MarkerPlaces::FittingTypes(TokenRange expression, size_t marker, int type) const {
    if (Ado::IsText(type))
        return {type};
    const QString before = m_text.Written({expression.begin, marker});
    const QString behind = m_text.Written({marker + 1, expression.end});
    std::vector<std::pair<int, QString>> samples = {{Ado::Date, u" #2000-01-01# "_s},
                                                    {Ado::Double, u" 1 "_s}};
    if (!Ado::IsDate(type))
        std::swap(samples[0], samples[1]);
    std::vector<int> fitting;
    for (const auto& [sampleType, sample] : samples) {
        const QString tried = WithoutMarkerWords(before + sample + behind);
        if (IsSameKind(Describe(tried, marker).type, type))
            fitting.push_back(sampleType);
    }
    return fitting.empty() ? std::vector{type} : fitting;
}

// Tests of the markers themselves.

bool MarkerPlaces::IsExpected(size_t number, const QString& value) const {
    const bool isMissing = value.trimmed().isEmpty();
    const auto isOwn = [&](size_t index) {
        const auto marker = MarkerWord::At(m_text, index);
        return marker && marker->number == number;
    };
    for (size_t i = 0; isMissing && i < m_text.Size(); ++i) {
        const QStringList taking = {u"ISNULL"_s, u"NZ"_s, u"LEN"_s};
        if (isOwn(i) && (m_text.IsWord(i + 1, u"IS") || taking.contains(FunctionAround(i))))
            return true;
    }
    return std::ranges::any_of(m_comparisons, [&](const Comparison& each) {
        const TokenRange left = m_text.WithoutBrackets(each.subject);
        const TokenRange right = m_text.WithoutBrackets(each.values.front());
        if ((each.op != u"=" && each.op != u"<>") || !IsLiteral(left) || !IsLiteral(right))
            return false;
        const size_t literal = isOwn(left.begin) ? right.begin : left.begin;
        const QString sought = m_text.Value(literal);
        return isOwn(isOwn(left.begin) ? left.begin : right.begin) &&
               (isMissing ? sought.isEmpty() || sought == u"0"
                          : Values::SameText(sought, value.trimmed()));
    });
}

QString MarkerPlaces::NothingAt(size_t marker) const {
    const QString function = FunctionAround(marker);
    if (function == u"ISNULL" || function == u"NZ" || m_text.IsWord(marker + 1, u"IS"))
        return u"NULL"_s;
    const int type = TypesAt(marker).front();
    return Ado::IsText(type) ? u"''"_s : Ado::IsNumber(type) ? u"0"_s : u"NULL"_s;
}
