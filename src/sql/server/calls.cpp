#include "sql/fieldtypes.h"
#include "sql/server/rules.h"

#include <QStringList>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Jet::Token::Kind;

namespace ServerRules {
namespace {

struct Call {
    size_t name;
    TokenRange inside;
    std::vector<TokenRange> ranges;  ///< One for each argument.
    QStringList arguments;           ///< As written.
};

Call ReadCall(const Draft& draft, size_t name) {
    Call call{name, draft.Inside(name + 1), {}, {}};
    call.ranges = draft.SplitAtCommas(call.inside);
    for (const TokenRange range : call.ranges)
        call.arguments << draft.Written(range);
    return call;
}

/// Replaces every call of a function, the outer ones first. `rewrite` returns an empty text for a
/// call that stays; what else it returns must not be a call of the same function.
void RewriteCalls(Draft& draft, QStringView function,
                  const std::function<QString(const Call&)>& rewrite) {
    Edits edits;
    do {
        edits.clear();
        for (size_t i = 0; i < draft.Size(); ++i) {
            if (!draft.IsCall(i, function))
                continue;
            if (const QString text = rewrite(ReadCall(draft, i)); !text.isEmpty())
                edits.push_back({{i, draft.Next(i + 1)}, text});
        }
    } while (draft.Apply(edits));
}

bool IsOneName(const Draft& draft, TokenRange range) {
    return !range.IsEmpty() && draft.NameAt(range.begin).end == range.end;
}

bool IsOneCall(const Draft& draft, TokenRange range, QStringView function) {
    return draft.IsCall(range.begin, function) && draft.Next(range.begin + 1) == range.end;
}

/// Takes a field for a date by its name. A known text such as "UpdateNote" is none: converting it
/// would cut it to 30 characters.
bool IsDateName(const Draft& draft, TokenRange name) {
    if (name.IsEmpty())
        return false;
    const QString field = draft.Value(name.end - 1);
    return (field.contains(u"Date", Qt::CaseInsensitive) ||
            field.contains(u"Time", Qt::CaseInsensitive)) &&
           !IsTextFieldType(draft.TypeOf(name));
}

/// Returns an argument of Mid with its dates converted to text, which is all that SUBSTRING takes,
/// and with its names bare where they can be.
QString ConvertDatesToVarchar(const Draft& draft, TokenRange argument) {
    QString result;
    for (size_t i = argument.begin; i < argument.end;) {
        const TokenRange name = draft.NameAt(i);
        const bool isDateCall =
            draft.IsCall(i, u"GETDATE") ||
            (draft.IsCall(i, u"ISNULL") && IsDateName(draft, draft.NameAt(i + 2)));
        // These calls give a text already, or need the date as a date.
        const bool isKeptCall = draft.IsAnyWord(i, {u"CONVERT", u"Format", u"Mid"}) &&
                                draft.IsSymbol(i + 1, u"(") && draft.Next(i + 1) <= argument.end;
        const size_t end = isDateCall || isKeptCall ? draft.Next(i + 1) : std::max(name.end, i + 1);
        const QString text = draft.OneLine({i, end});
        if (i > argument.begin &&
            (!draft.IsAttached(i) || (draft[i - 1].IsName() && draft[i].IsName())))
            result += u' ';
        result += isDateCall || IsDateName(draft, name) ? Converted(u"VARCHAR", text) : text;
        i = end;
    }
    return result;
}

}  // namespace

void TranslateConversions(Draft& draft) {
    static constexpr std::pair<QStringView, QStringView> forms[] = {
        {u"Int", u"FLOOR(%1)"},
        {u"CStr", u"CONVERT(VARCHAR, %1)"},
        {u"CInt", u"CONVERT(INTEGER, %1)"},
        {u"CBool", u"CASE WHEN (%1) THEN 1 ELSE 0 END"},
        {u"Val", u"CONVERT(FLOAT, %1)"},
    };
    for (const auto& form : forms) {
        RewriteCalls(draft, form.first,
                     [&](const Call& call) { return form.second.arg(draft.Written(call.inside)); });
    }
    RewriteCalls(draft, u"Format", [&](const Call& call) -> QString {
        // With a culture behind the pattern it is the server's own function.
        if (call.ranges.size() == 3 && draft.Is(call.ranges[2].begin, Kind::Text))
            return {};
        return u"dbo.%1(%2)"_s.arg(draft.Value(call.name), draft.Written(call.inside));
    });
}

void TranslateNow(Draft& draft) {
    Edits edits;
    for (size_t i = 1; i < draft.Size(); ++i) {
        if (!draft.IsKeyword(i, u"Now"))
            continue;
        const bool hasParentheses = draft.IsSymbol(i + 1, u"(") && draft.IsSymbol(i + 2, u")");
        edits.push_back({{i, i + (hasParentheses ? 3 : 1)}, u"GETDATE()"_s});
    }
    draft.Apply(edits);
}

void TranslateNullDefaults(Draft& draft) {
    RewriteCalls(draft, u"IIf", [&](const Call& call) -> QString {
        if (call.ranges.size() != 3 || !IsOneCall(draft, call.ranges[0], u"IsNull"))
            return {};
        const TokenRange tested = draft.Inside(call.ranges[0].begin + 1);
        const QString name = draft.OneLine(tested);
        if (!IsOneName(draft, tested) ||
            name.compare(draft.OneLine(call.ranges[2]), Qt::CaseInsensitive) != 0)
            return {};
        return u"ISNULL(%1, %2)"_s.arg(name, call.arguments[1]);
    });
}

void ConvertMidToSubstring(Draft& draft) {
    RewriteCalls(draft, u"Mid", [&](const Call& call) -> QString {
        if (call.ranges.empty())
            return {};
        QStringList arguments{ConvertDatesToVarchar(draft, call.ranges[0])};
        for (size_t i = 1; i < call.ranges.size(); ++i)
            arguments << draft.OneLine(call.ranges[i]);
        if (arguments.size() == 2)
            arguments << u"2147483647"_s;
        return u"SUBSTRING(%1)"_s.arg(arguments.join(u", "));
    });
}

void TranslateInStr(Draft& draft) {
    RewriteCalls(draft, u"InStr", [&](const Call& call) -> QString {
        if (call.ranges.size() != 3)
            return {};
        const auto isNumber = [&](TokenRange range) {
            return range.end == range.begin + 1 && draft.Is(range.begin, Kind::Whole);
        };
        // The file engine also takes the start in second place: InStr([Field], 1, ' ').
        const int start = isNumber(call.ranges[1]) && !isNumber(call.ranges[0]) ? 1 : 0;
        return u"CHARINDEX(%1, %2, %3)"_s.arg(call.arguments[2], call.arguments[1 - start],
                                              call.arguments[start]);
    });
}

void TranslateChoices(Draft& draft) {
    RewriteCalls(draft, u"IIf", [&](const Call& call) -> QString {
        QStringList parts = call.arguments;
        if (parts.size() != 3)
            return {};
        // The server's ISNULL is no test, so it can't stand as the condition.
        if (IsOneCall(draft, call.ranges[0], u"IsNull")) {
            if (const Call test = ReadCall(draft, call.ranges[0].begin); test.ranges.size() == 1)
                parts[0] = test.arguments[0] + u" IS NULL"_s;
        }
        return u"CASE WHEN %1 THEN %2 ELSE %3 END"_s.arg(parts[0], parts[1], parts[2]);
    });
    RewriteCalls(draft, u"Switch", [](const Call& call) {
        QString text = u"CASE"_s;
        for (qsizetype i = 0; i + 1 < call.arguments.size(); i += 2)
            text += u" WHEN %1 THEN %2"_s.arg(call.arguments[i], call.arguments[i + 1]);
        return text += u" END"_s;
    });
}

}  // namespace ServerRules
