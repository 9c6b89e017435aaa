#include "sql/text/references.h"

#include "sql/text/sqltext.h"
#include "util/text/words.h"

#include <QRegularExpression>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;
using Jet::Token;

namespace {

/// Matches [table].[Field], [table]![Field] and [Field]. The names are captures 1 and 2.
const QRegularExpression& SquareForms() {
    static const QRegularExpression forms(
        uR"((?|\[([^\[\]]+)\][.!]\[([^\[\]]+)\]|()\[([^\[\]]+)\]))"_s);
    return forms;
}

/// Matches <table>.<Field> and <Name>. A name begins with a Latin letter, so "a <> b" and "a < 5"
/// don't match.
const QRegularExpression& AngleForms() {
    static const QRegularExpression forms(uR"((?|<([^<>]+)>\.<([^<>]+)>|()<([A-Za-z_][^<>]*)>))"_s);
    return forms;
}

/// Replaces the contents of all literals by quotation marks, so that no reference is found in them.
QString HideLiterals(const QString& sql) {
    const SqlText text(sql);
    QString hidden = sql;
    for (size_t i = 0; i < text.Size(); ++i) {
        const QString token = text.Written({i, i + 1});
        if (token.startsWith(u'\'') || token.startsWith(u'"'))  // open ones too
            hidden.replace(text[i].start, token.size(), QString(token.size(), u'\''));
    }
    return hidden;
}

bool JoinsTexts(const QString& text, const Reference& reference) {
    return QStringView(text).first(reference.start).trimmed().endsWith(u'&') ||
           QStringView(text).sliced(reference.start + reference.length).trimmed().startsWith(u'&');
}

/// Returns true where a negative number needs brackets: "-3^2" is -9, and "5--3" starts a comment
/// on a server.
bool SignNeedsBrackets(QStringView text, const Reference& reference) {
    return text.first(reference.start).endsWith(u'-') ||
           text.sliced(reference.start + reference.length).trimmed().startsWith(u'^');
}

/// Returns true for text such as "a <b AND c> d", which looks like a reference. It is one only if
/// the resolver knows the name.
bool MayBeComparison(const Reference& reference, const ReferenceOptions& options) {
    return options.brackets == ReferenceBrackets::Angle && reference.table.isEmpty() &&
           !std::ranges::all_of(reference.field, IsWordChar);
}

bool SelectsWithIIf(const SqlText& text) {
    bool found = false;
    for (size_t i = 0; i < text.Size(); ++i)
        found |= text.IsWord(i, u"IIF");
    return found && text.IsWord(text.All().begin, u"SELECT");
}

}  // namespace

QString Reference::FooterField() const {
    constexpr QStringView ending = u"_Footer";
    return field.endsWith(ending) ? field.chopped(ending.size()).trimmed() : QString();
}

std::vector<Reference> FindReferences(const QString& text, const ReferenceOptions& options) {
    const QString searched = options.plainText ? text : HideLiterals(text);
    const bool square = options.brackets == ReferenceBrackets::Square;
    const auto isBlank = [&](qsizetype at) {
        return at < 0 || at == searched.size() || searched[at] == u' ';
    };
    std::vector<Reference> references;
    for (const auto& match : (square ? SquareForms() : AngleForms()).globalMatch(searched)) {
        Reference reference{.table = match.captured(1).trimmed(),
                            .field = match.captured(2).trimmed(),
                            .start = match.capturedStart(),
                            .length = match.capturedLength()};
        reference.isOwnWord = isBlank(match.capturedStart() - 1) && isBlank(match.capturedEnd());
        reference.besideAmpersand = JoinsTexts(searched, reference);
        references.push_back(std::move(reference));
    }
    return references;
}

QString SubstituteReferences(const QString& text, const ReferenceResolver& resolve,
                             const ReferenceOptions& options) {
    QString result;
    qsizetype done = 0;
    for (const Reference& reference : FindReferences(text, options)) {
        std::optional<QString> value = resolve(reference);
        if (!value && !MayBeComparison(reference, options)) {
            value = options.unresolved;
            if (!value && options.unresolvedEnds)
                break;
        }
        if (!value)
            continue;
        if (!options.plainText && value->startsWith(u'-') && SignNeedsBrackets(text, reference))
            value = u'(' + *value + u')';
        result += QStringView(text).sliced(done, reference.start - done);
        result += *value;
        done = reference.start + reference.length;
    }
    return result + text.sliced(done);
}

QString RepairSubstitutedSql(const QString& sql) {
    const SqlText text(sql);
    if (!SelectsWithIIf(text))
        return sql;
    std::vector<SqlText::Replacement> repairs;
    for (size_t i = 0; i < text.Size(); ++i) {
        if (text.IsSymbol(i, u"=") && text.IsWord(i + 1, u"NULL"))
            repairs.push_back({.range = {i, i + 2}, .text = u"LIKE 0"_s});
        if (text.IsWord(i, u"IIF"))
            for (const TokenRange& argument :
                 text.SplitAtCommas(text.Inside(i + 1)) | std::views::drop(1))
                if (argument.end == argument.begin + 1 && text.IsWord(argument.begin, u"NULL"))
                    repairs.push_back({.range = argument, .text = u"''"_s});
    }
    return text.Replaced(std::move(repairs));
}
