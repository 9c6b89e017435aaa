#include "ui/typing/typingaids.h"

#include "util/messages.h"

#include <QLineEdit>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(TypingAids, NumbersAreTakenAsTheyGrow) {
    struct Case {
        const char* name;
        QString typed;  ///< "|" marks the caret.
        QString previous;
        NumberRules rules;
        QString result;
        bool refused;
    };
    const Case cases[] = {
        {"point", u"12.|"_s, u"12"_s, {}, u"12,|"_s, false},
        {"doubled sign", u"12,.|5"_s, u"12,5"_s, {}, u"12,|5"_s, false},
        {"letter", u"12a|5"_s, u"125"_s, {}, u"12|5"_s, true},
        {"pasted text", u"12 руб|"_s, u""_s, {}, u"12|"_s, true},
        {"minus begins a number", u"-|"_s, u""_s, {.allowNegative = true}, u"-|"_s, false},
        {"no negatives", u"-|5"_s, u"5"_s, {}, u"|5"_s, true},
        {"fraction of a whole number", u"5,|"_s, u"5"_s, {.adoType = Ado::Integer}, u"5|"_s, true},
        {"emptied", u"|"_s, u"5"_s, {}, u"|"_s, false},
        {"above the range", u"101|"_s, u"10"_s, {.minimum = 5, .maximum = 100}, u"10|"_s, true},
        {"first digit", u"1|"_s, u""_s, {.minimum = 5, .maximum = 100}, u"1|"_s, false},
    };
    for (const Case& test : cases) {
        const TypedText typed{QString(test.typed).remove(u'|'), int(test.typed.indexOf(u'|'))};
        const TypingResult result = TypeNumber(typed, test.previous, test.rules);
        EXPECT_EQ(QString(result.typed.text).insert(result.typed.caret, u'|'), test.result)
            << test.name;
        EXPECT_EQ(result.refused, test.refused) << test.name;
    }
}

TEST(TypingAids, ARefusedLetterIsToldAndTheBoxKeepsItsText) {
    struct Notices : SilentMessages {
        void ShowNotice(const QString& text, double) override { told += text; }
        QStringList told;
    } notices;
    Messages* before = Messages::Install(&notices);

    QLineEdit price;
    QObject::connect(&price, &QLineEdit::textChanged, [&] { NumberTypingAid(price); });
    price.insert(u"61"_s);
    price.insert(u"x"_s);
    EXPECT_EQ(price.text(), u"61"_s);

    QLineEdit day;
    day.setText(u"1b2.|03"_s);
    day.setCursorPosition(3);
    EXPECT_FALSE(DateTypingAid(day));
    EXPECT_EQ(day.text(), u"12.03"_s);
    EXPECT_EQ(day.cursorPosition(), 2);

    QLineEdit town;
    town.setText(u"Ржев"_s);
    DropDownTypingAid(town, true, u"Только из списка"_s);
    town.setText(u"Ржевx"_s);
    DropDownTypingAid(town, false, u"Только из списка"_s);
    EXPECT_EQ(town.text(), u"Ржев"_s);
    EXPECT_EQ(notices.told, QStringList({u"Не числовой символ!"_s, u"Не допустимый символ!"_s,
                                         u"Только из списка"_s}));
    Messages::Install(before);
}
