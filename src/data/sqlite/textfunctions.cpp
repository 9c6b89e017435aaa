#include "data/sqlite/functiontables.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"
#include "util/values/like.h"

#include <QStringDecoder>
#include <QStringMatcher>

#include <algorithm>
#include <numeric>
#include <string>

using namespace Qt::StringLiterals;

// Lengths and positions count UTF-16 units, as everywhere in the program. A character of two units
// is never divided: a cut inside it moves to its beginning, so that Left(t, n) and Mid(t, n + 1)
// always make up the whole text.

namespace {

/// Returns the number of UTF-16 units of the character that begins with this byte, or 0 when the
/// byte is not the first of a character.
constexpr int Units(char byte) {
    const auto bits = uchar(byte);
    return (bits & 0xC0) == 0x80 ? 0 : bits < 0xF0 ? 1 : 2;
}

std::string_view FirstCharacter(std::string_view text) {
    size_t size = 1;
    while (size < text.size() && Units(text[size]) == 0)
        ++size;
    return text.substr(0, size);
}

qint64 Length(std::string_view text) {
    return std::accumulate(text.begin(), text.end(), qint64(0),
                           [](qint64 sum, char byte) { return sum + Units(byte); });
}

std::string_view Left(std::string_view text, qint64 count) {
    size_t size = 0;
    for (; size < text.size(); ++size) {
        const int units = Units(text[size]);
        if (units > count)
            break;
        count -= units;
    }
    return text.substr(0, size);
}

std::string_view Right(std::string_view text, qint64 count) {
    const qint64 length = Length(text);
    return text.substr(Left(text, length - std::clamp<qint64>(count, 0, length)).size());
}

std::string_view Mid(std::string_view text, qint64 start, std::optional<qint64> count) {
    const qint64 longest = qint64(text.size());
    const qint64 before = std::clamp<qint64>(start, 1, longest + 1) - 1;
    const qint64 end = before + std::clamp<qint64>(count.value_or(longest), 0, longest);
    return Left(text, end).substr(Left(text, before).size());
}

std::string_view TrimLeft(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

std::string_view TrimRight(std::string_view text) {
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

std::string_view Trim(std::string_view text) {
    return TrimLeft(TrimRight(text));
}

QString LowerCase(QString text) {
    return std::move(text).toLower();
}

QString UpperCase(QString text) {
    return std::move(text).toUpper();
}

/// `conversion` is 1 for upper case, 2 for lower case, and 3 for a capital at the start of each
/// word.
QString Convert(QString text, qint64 conversion) {
    if (conversion == 1)
        return UpperCase(std::move(text));
    if (conversion < 1 || conversion > 3)
        throw DbError::Syntax(
            u"функция StrConv понимает только числа 1, 2 и 3, а не %1"_s.arg(conversion));
    text = LowerCase(std::move(text));
    if (conversion == 3)
        for (qsizetype i = 0; i < text.size(); ++i)
            if (i == 0 || text[i - 1].isSpace())
                text[i] = text[i].toUpper();
    return text;
}

std::string Reverse(std::string_view text) {
    std::string reversed;
    reversed.reserve(text.size());
    for (size_t end = text.size(); end > 0;) {
        size_t start = end - 1;
        while (start > 0 && Units(text[start]) == 0)
            --start;
        reversed.append(text, start, end - start);
        end = start;
    }
    return reversed;
}

/// Compares with letter case unless `compare` is not 0. The result begins at `start`.
QString Replace(std::string_view whole, QString part, QString replacement,
                std::optional<qint64> start, std::optional<qint64> count,
                std::optional<qint64> compare) {
    const QString text = QString::fromUtf8(Mid(whole, start.value_or(1), std::nullopt));
    const auto letterCase = compare.value_or(0) == 0 ? Qt::CaseSensitive : Qt::CaseInsensitive;
    QString result;
    qsizetype from = 0;
    for (qint64 done = 0; done != count.value_or(-1) && !part.isEmpty(); ++done) {
        const qsizetype place = text.indexOf(part, from, letterCase);
        if (place < 0)
            break;
        result += text.sliced(from, place - from) + replacement;
        from = place + part.size();
    }
    return result + text.sliced(from);
}

/// Compares by the text order, or with letter case when `compare` is 0.
int StrComp(std::string_view left, std::string_view right, std::optional<qint64> compare) {
    if (compare.value_or(1) != 0)
        return Values::compareText(left, right);
    const int order = left.compare(right);
    return (order > 0) - (order < 0);
}

/// A text to search for without regard to letter case.
struct SearchedPart {
    explicit SearchedPart(QString text) : matcher(std::move(text), Qt::CaseInsensitive) {}
    QStringMatcher matcher;
};

qint64 InStr(qint64 start, QString text, const SearchedPart& part) {
    if (text.isEmpty() || start > text.size())
        return 0;
    return part.matcher.indexIn(text, std::max<qint64>(start, 1) - 1) + 1;
}

/// Returns the place of the last such part that ends at `end` or before.
qint64 InStrRev(QString text, QString part, std::optional<qint64> end,
                std::optional<qint64> compare) {
    const qint64 last = end.value_or(-1) < 0 ? text.size() : *end;
    if (text.isEmpty() || last > text.size() || last < part.size())
        return 0;
    const auto letterCase = compare.value_or(1) == 0 ? Qt::CaseSensitive : Qt::CaseInsensitive;
    return text.lastIndexOf(part, last - part.size(), letterCase) + 1;
}

int Like(const Values::LikePattern& pattern, std::string_view text) {
    return pattern.Matches(text) ? 1 : 0;
}

/// Returns the characters with the codes from 0 to 255 on a Russian system.
const QString& CodePage() {
    static const QString codePage = [] {
        QByteArray bytes(256, '\0');
        std::iota(bytes.begin(), bytes.end(), '\0');
        return QString(QStringDecoder("windows-1251")(bytes));
    }();
    return codePage;
}

std::optional<QString> UnicodeCharacter(qint64 code) {
    if (code < 0 || code > QChar::LastValidCodePoint || QChar::isSurrogate(char32_t(code)))
        return std::nullopt;
    const char32_t character = char32_t(code);
    return QString::fromUcs4(&character, 1);
}

std::optional<QString> Chr(qint64 code) {
    return code >= 0 && code < CodePage().size() ? CodePage().sliced(code, 1)
                                                 : UnicodeCharacter(code);
}

std::optional<qint64> UnicodeOf(std::string_view text) {
    const QList<uint> codes = QString::fromUtf8(FirstCharacter(text)).toUcs4();
    return codes.isEmpty() ? std::nullopt : std::optional<qint64>(codes[0]);
}

std::optional<qint64> Asc(std::string_view text) {
    const std::optional<qint64> code = UnicodeOf(text);
    if (!code || *code > 0xFFFF)
        return code;
    const qsizetype place = CodePage().indexOf(QChar(char16_t(*code)));
    return place < 0 ? *code : place;
}

std::string Repeat(qint64 count, std::string_view character) {
    constexpr qint64 longest = 536870910;  // the longest text that a field can hold
    if (count > longest)
        throw DbError::TooComplex();
    std::string text;
    for (; count > 0; --count)
        text += character;
    return text;
}

std::string Space(qint64 count) {
    return Repeat(count, " ");
}

/// `character` is a text, whose first character is used, or the code of one.
std::optional<std::string> String(qint64 count, TypedValue character) {
    if (!Ado::IsNumber(character.type))
        return Repeat(count, FirstCharacter(TextOf(character.value)));
    if (const auto coded = Chr(sqlite3_value_int64(character.value)))
        return Repeat(count, coded->toStdString());
    return std::nullopt;
}

SqlBytes Key(std::string_view text) {
    thread_local std::string key;
    key.clear();
    Values::AppendSortKey(text, key);
    return {key};
}

constexpr SqlFunction textFunctions[] = {
    DefineSql<Length>("jet_len"),        DefineSql<Left>("jet_left"),
    DefineSql<Right>("jet_right"),       DefineSql<Mid>("jet_mid"),
    DefineSql<Trim>("jet_trim"),         DefineSql<TrimLeft>("jet_ltrim"),
    DefineSql<TrimRight>("jet_rtrim"),   DefineSql<LowerCase>("jet_lcase"),
    DefineSql<UpperCase>("jet_ucase"),   DefineSql<Reverse>("jet_reverse"),
    DefineSql<Replace>("jet_replace"),   DefineSql<Space>("jet_space"),
    DefineSql<String>("jet_string"),     DefineSql<Chr>("jet_chr"),
    DefineSql<Asc>("jet_asc"),           DefineSql<StrComp>("jet_strcomp"),
    DefineSql<InStr>("jet_instr"),       DefineSql<Like>("jet_like"),
    DefineSql<Key>("jet_key"),           DefineSql<Convert>("jet_strconv"),
    DefineSql<InStrRev>("jet_instrrev"), DefineSql<UnicodeCharacter>("jet_chrw"),
    DefineSql<UnicodeOf>("jet_ascw"),
};

}  // namespace

std::span<const SqlFunction> TextFunctions() {
    return textFunctions;
}
