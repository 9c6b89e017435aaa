/*
 * Checks how statement text is cut into tokens, what values the literals have, and which literals
 * a shape replaces by placeholders. Cut and Shaped turn the results into readable strings, so a
 * case is a pair of texts. A shape and its list of values belong together: the values must come in
 * the order of the placeholders.
 */
#include "data/jet/tokens.h"

#include <QDateTime>
#include <QSet>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Jet::Token;
using Jet::Tokens;

namespace {

struct Case {
    QString text;
    QString expected;
};

/// Each token as written behind a letter for its kind.
QString Cut(const QString& text) {
    const Tokens tokens(text);
    QString cut;
    // The letter is picked by the number of the kind, so the string must follow the order of the
    // enumeration; a kind inserted there shifts the letters behind it. The end token has no text
    // and shows as "e:".
    for (const Token& token : tokens.All())
        cut += u"ewbtnfdsx"_s[int(token.kind)] + (u':' + tokens.Written(token).toString()) + u' ';
    return cut.trimmed();
}

/// The shape with "?" for each kind of placeholder, and the values that were taken out.
QString Shaped(const QString& text) {
    const Tokens tokens(text);
    QString shape = tokens.Shape();
    // Placeholders are private-use characters that differ by kind. Folding them into "?" keeps the
    // expected texts readable, and the last test checks that they differ.
    for (QChar& c : shape)
        if (c.category() == QChar::Other_PrivateUse)
            c = u'?';
    // Literals() gives positions in the token list, not values, hence the lookup through
    // tokens[index].
    for (quint32 index : tokens.Literals())
        shape += u" | "_s + tokens.LiteralValue(tokens[index]).toString();
    return shape;
}

}  // namespace

// Two minus signs are two tokens and start no comment. A comparison sign may be split by blanks or
// a line break and keeps them in its written form. 2147483647 is the largest 32-bit integer, so
// one more turns the token from "n" to "f". An unclosed quote or bracket takes the rest of the
// text as "x".
TEST(Tokens, CutTheTextAsJetDoes) {
    const Case cases[] = {
        {u"[Дата рожд.]=T2.Year"_s, u"b:[Дата рожд.] s:= w:T2 s:. w:Year e:"_s},
        {u"'O''Brien' \"\" \"a'b\" '-- /* ;'"_s, u"t:'O''Brien' t:\"\" t:\"a'b\" t:'-- /* ;' e:"_s},
        {u"2.5--4"_s, u"f:2.5 s:- s:- n:4 e:"_s},
        {u"a> =b< >c <\n= d=>e"_s, u"w:a s:> = w:b s:< > w:c s:<\n= w:d s:=> w:e e:"_s},
        {u"2147483647 2147483648 .5 5. 1e-3"_s, u"n:2147483647 f:2147483648 f:.5 f:5. f:1e-3 e:"_s},
        {u"@@IDENTITY поле_1 Left$("_s, u"w:@@IDENTITY w:поле_1 w:Left$ s:( e:"_s},
        {u"#2024-02-29# #3/5/2024 14:07# #14:07:09#"_s,
         u"d:#2024-02-29# d:#3/5/2024 14:07# d:#14:07:09# e:"_s},
        {u"#2025-02-30# #31/12/2024# #24:00# #1#"_s,
         u"x:#2025-02-30# d:#31/12/2024# x:#24:00# x:#1# e:"_s},
        {u"#13:00 PM# #1/2/2020 PM# #3:04 MA#"_s, u"x:#13:00 PM# x:#1/2/2020 PM# x:#3:04 MA# e:"_s},
        {u"a # b ? 2nd /* c"_s, u"w:a x:# w:b x:? x:2nd x:/* w:c e:"_s},
        {u"a = 'open"_s, u"w:a s:= x:'open e:"_s},
        {u"a = [open"_s, u"w:a s:= x:[open e:"_s},
        {u" \r\n"_s, u"e:"_s},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Cut(text), expected) << qPrintable(Cut(text));
}

TEST(Tokens, TellWhatLiteralsMean) {
    // With slashes the month comes first, with dots the day, so #3/5/2024# and #5.3.24# are both
    // the fifth of March. A time alone falls on 30 December 1899, and 12:30 am is half past
    // midnight.
    const std::pair<QString, QVariant> cases[] = {
        {u"'O''Brien \"\"'"_s, u"O'Brien \"\""_s},
        {u"\"a''\"\"b\""_s, u"a''\"b"_s},
        {u"42"_s, 42},
        {u"2147483648"_s, 2147483648.0},
        {u".5"_s, 0.5},
        {u"#2024-03-05#"_s, QDateTime(QDate(2024, 3, 5), QTime(0, 0), Qt::UTC)},
        {u"#3/5/2024 14:07#"_s, QDateTime(QDate(2024, 3, 5), QTime(14, 7), Qt::UTC)},
        {u"#5.3.24 4:07:09#"_s, QDateTime(QDate(2024, 3, 5), QTime(4, 7, 9), Qt::UTC)},
        {u"#1/2/2020 3:04:05 PM#"_s, QDateTime(QDate(2020, 1, 2), QTime(15, 4, 5), Qt::UTC)},
        {u"#1/2/2020 12:30 am#"_s, QDateTime(QDate(2020, 1, 2), QTime(0, 30), Qt::UTC)},
        {u"#12:30PM#"_s, QDateTime(QDate(1899, 12, 30), QTime(12, 30), Qt::UTC)},
        {u"#14:07#"_s, QDateTime(QDate(1899, 12, 30), QTime(14, 7), Qt::UTC)},
    };
    for (const auto& [text, expected] : cases) {
        const Tokens tokens(text);
        const QVariant value = tokens.LiteralValue(tokens[0]);
        EXPECT_EQ(value, expected) << qPrintable(text);
        // QVariant compares numbers across types, so 42 and 42.0 would pass as equal above; the
        // type has to be checked by itself.
        EXPECT_EQ(value.typeId(), expected.typeId()) << qPrintable(text);
    }
}

// A number in TOP or ORDER BY stays in the shape, since there it can be part of the statement's
// meaning, such as the position of a column. So MID(b, 7) keeps its 7 inside ORDER BY while 'x'
// beside it is taken out, and after the subquery closes, 2 is taken out again. A minus stays
// outside: -5.5 becomes -? with the value 5.5.
TEST(Tokens, ShapeLeavesOutOnlyWhatCanBeBound) {
    const Case cases[] = {
        {u"SELECT a FROM t WHERE b='x' AND c = -5.5"_s,
         u"SELECT a FROM t WHERE b=? AND c = -? | x | 5.5"_s},
        {u"SELECT TOP 5 a AS 'x' FROM t"_s, u"SELECT TOP 5 a AS 'x' FROM t"_s},
        {u"SELECT a FROM t ORDER BY 1, MID(b, 7) & 'x', 2 DESC"_s,
         u"SELECT a FROM t ORDER BY 1, MID(b, 7) & ?, 2 DESC | x"_s},
        {u"SELECT (SELECT b FROM c ORDER BY (1)), 2"_s,
         u"SELECT (SELECT b FROM c ORDER BY (1)), ? | 2"_s},
        {u" create table t (a text(20) default 'x')"_s,
         u" create table t (a text(20) default 'x')"_s},
        {u"SELECT 'open"_s, u""_s},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Shaped(text), expected) << qPrintable(Shaped(text));
}

TEST(Tokens, ShapesOfDifferentStatementsNeverMeet) {
    // Each kind has a placeholder of its own, for the type of a column hangs on it.
    const QStringList literals{u"'1'"_s, u"1"_s, u"1.0"_s, u"#2024-01-01#"_s};
    // Equal shapes would fall together in the set, so its size shows whether all four differ.
    QSet<QString> shapes;
    for (const QString& literal : literals) {
        const QString shape = Tokens(u"SELECT "_s + literal).Shape();
        shapes += shape;
        EXPECT_NE(Tokens(shape).Shape(), shape) << "written by hand, a placeholder means nothing";
    }
    EXPECT_EQ(shapes.size(), literals.size());
}
