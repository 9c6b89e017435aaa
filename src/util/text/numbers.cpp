/*
 * Reads numbers and flags from loosely written text, picks digit runs out of it and makes random
 * text. The conversions first tidy the text and then leave the parsing to Values::ReadNumber or
 * Values::Val.
 */
#include "util/text/numbers.h"

#include "util/text/parts.h"
#include "util/text/trim.h"
#include "util/values/number.h"

#include <QRandomGenerator>

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

int TextToLong(const QString& text) {
    const double number = Values::ReadNumber(TrimAtAnyOf(text, true, {u","_s, u"."_s})).value_or(0);
    using Limits = std::numeric_limits<int>;
    // The range is checked before the cast, because converting a double that int can't hold is
    // undefined. So "3000000000" gives 0.
    return number >= Limits::min() && number <= Limits::max() ? int(number) : 0;
}

double TextToDouble(const QString& text) {
    QString number = text;
    // Blanks and quotation marks go wherever they stand, so "1 234,5" reaches Val as "1234.5".
    number.removeIf([](QChar character) {
        return character.isSpace() || character == u'\'' || character == u'"';
    });
    return Values::Val(number.replace(u',', u'.'));
}

bool TextToBoolean(const QString& text) {
    const QString word = text.toUpper();
    // Val gets the text unchanged, so ToSqlLiteral turns "," into "." before it calls this.
    return word == u"TRUE" || word == u"ДА" || word == u"YES" || Values::Val(text) != 0;
}

QString GetFirstNumber(const QString& text, QStringView allowed) {
    const auto isDigit = [](QChar character) { return character.isDigit(); };
    const auto begin = std::ranges::find_if(text, isDigit);
    const auto end = std::find_if_not(begin, text.end(), [&](QChar character) {
        return character.isDigit() || allowed.contains(character);
    });
    QString number(begin, end - begin);
    // Allowed characters behind the last digit are dropped: "No. 12.50." with "." allowed gives
    // "12.50".
    while (!number.isEmpty() && !number.back().isDigit())
        number.chop(1);
    return number;
}

QString GetTrailingNumber(const QString& text, bool skipBlanks) {
    QString trimmed = text.trimmed();
    QString number;
    // Walks back from the end: "Tel 12 34" gives "34", or "1234" with `skipBlanks`.
    for (; !trimmed.isEmpty(); trimmed.chop(1)) {
        if (trimmed.back().isDigit())
            number.prepend(trimmed.back());
        else if (!skipBlanks || !trimmed.back().isSpace())
            break;
    }
    return number;
}

QString RandomText(int shortest, int longest, bool letters, bool digits) {
    const QStringView all = u"abcdefghijklmnopqrstuvwxyz0123456789";
    const QStringView alphabet = letters == digits ? all : letters ? all.first(26) : all.last(10);
    QRandomGenerator& random = *QRandomGenerator::global();
    shortest = std::max(shortest, 0);
    // The upper bound of `bounded` is exclusive, hence the + 1. If `longest` is below `shortest`,
    // the length is exactly `shortest`.
    QString text(random.bounded(shortest, std::max(shortest, longest) + 1), QChar());
    for (QChar& character : text)
        character = alphabet[random.bounded(int(alphabet.size()))];
    return text;
}
