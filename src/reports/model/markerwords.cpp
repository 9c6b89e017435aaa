/*
 * Makes a statement with the markers <FILTER1> to <FILTER99> readable as SQL tokens, and later
 * puts plain values in their place. `WithMarkerWords` first writes the markers as words, then
 * frees them from date literals, and last splits the tokens that hold more than a marker.
 * `MarkerWord::At` finds the finished words by the same pattern that splits them, so both sides
 * must agree on the spelling.
 */
#include "reports/model/markerwords.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using Jet::Token;

namespace {

const QString openWord = u"$FILTER"_s;
const QString textWord = u"$QUOTED"_s;

/// No statement has such words of its own.
const QRegularExpression& WordPattern() {
    // A number has one or two digits and no leading zero; the closing $ keeps $FILTER1$ apart from
    // $FILTER12$.
    static const QRegularExpression pattern(uR"(\$(FILTER|QUOTED)([1-9]\d?)\$)"_s);
    return pattern;
}

/// A date literal can't hold a word. A time behind the marker is added to its day.
QString WithoutHashes(QString sql) {
    static const QRegularExpression day(uR"(#\s*(\$FILTER\d+\$)\s*#)"_s);
    // The closing delimiter must equal the opening one: '$FILTER1$ 12:00' and #$FILTER1$ 12:00#
    // both become ($FILTER1$ + #12:00#).
    static const QRegularExpression moment(
        uR"((['"#])\s*\$FILTER(\d+)\$\s+(\d\d?:\d\d(?::\d\d)?)\s*\1)"_s);
    return sql.replace(day, u" \\1 "_s).replace(moment, u" ($FILTER\\2$ + #\\3#) "_s);
}

/// Turns 'от $FILTER1$ руб.' into 'от ' & $QUOTED1$ & ' руб.'.
QString SplitLiteral(const QString& literal) {
    const QChar quote = literal.front();
    QStringList parts;
    // Starts behind the opening quote. The pieces are cut from the literal as written, so doubled
    // quotes stay doubled, and empty pieces are dropped: '$FILTER1$' gives $QUOTED1$ alone.
    qsizetype done = 1;
    const auto addText = [&](qsizetype end) {
        if (end > done)
            parts += quote + literal.sliced(done, end - done) + quote;
    };
    for (const QRegularExpressionMatch& match : WordPattern().globalMatch(literal)) {
        addText(match.capturedStart());
        parts += textWord + match.captured(2) + u'$';
        done = match.capturedEnd();
    }
    addText(literal.size() - 1);
    return parts.join(u" & "_s);
}

/// Returns what stands for a token that holds a marker.
QString SeparatedToken(const SqlText& text, size_t index) {
    QString written = text.Written({index, index + 1});
    if (text[index].kind == Token::Kind::Word)
        return written.replace(WordPattern(), u" $\\1\\2$ "_s);
    const bool isAlias = index > 0 && text.IsWord(index - 1, u"AS");
    if (text[index].kind == Token::Kind::Text && !isAlias)
        return SplitLiteral(written);
    // A name or an alias can't become an expression, so it gets the marker's usual spelling back.
    return written.replace(WordPattern(), u"<FILTER\\2>"_s);
}

}  // namespace

std::optional<MarkerWord> MarkerWord::At(const SqlText& text, size_t index) {
    if (index >= text.Size() || text[index].kind != Token::Kind::Word)
        return {};
    const QString word = text.Value(index);
    const QRegularExpressionMatch match = WordPattern().match(word);
    // The match must cover the whole word: $FILTER1$a is no marker yet.
    if (!match.hasMatch() || match.capturedLength() != word.size())
        return {};
    return MarkerWord{.number = match.captured(2).toUInt(), .isInText = word.startsWith(textWord)};
}

QString WithMarkerWords(const QString& sql) {
    static const QRegularExpression marker(u"<FILTER([1-9]\\d?)>"_s);
    const SqlText text(WithoutHashes(QString(sql).replace(marker, openWord + u"\\1$"_s)));
    std::vector<SqlText::Replacement> separated;
    for (size_t i = 0; i + 1 < text.Size(); ++i) {
        if (!MarkerWord::At(text, i) && text.Written({i, i + 1}).contains(WordPattern()))
            separated.push_back({{i, i + 1}, SeparatedToken(text, i)});
    }
    return text.Replaced(std::move(separated));
}

QString WithoutMarkerWords(const QString& text) {
    const SqlText words(text);
    std::vector<SqlText::Replacement> values;
    for (size_t i = 0; i < words.Size(); ++i) {
        // The word before decides: TOP $FILTER1$ becomes TOP 1, while City = $FILTER1$ becomes
        // City = NULL.
        const bool isCount = i > 0 && (words.IsWord(i - 1, u"TOP") || words.IsWord(i - 1, u"BY"));
        if (MarkerWord::At(words, i))
            values.push_back({{i, i + 1}, isCount ? u"1"_s : u"NULL"_s});
    }
    return words.Replaced(std::move(values));
}
