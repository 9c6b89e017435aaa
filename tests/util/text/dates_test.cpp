#include "util/text/dates.h"

#include "util/values/date.h"

using namespace Qt::StringLiterals;

TEST(Dates, AreReadFromStoredAndTypedTexts) {
    const QDateTime date = Values::MakeDate(2005, 3, 5);
    for (const QString& text : {u"05.03.2005"_s, u"2005-03-05"_s, u"#2005-03-05#"_s,
                                u"2005/03/05"_s, u"20050305"_s, u" 5 марта 2005 "_s})
        EXPECT_EQ(TextToDate(text), date) << text.toStdString();
    for (const QString& text : {u""_s, u"давно"_s, u"20051399"_s})
        EXPECT_EQ(TextToDate(text), Values::MakeDate(1899, 12, 30)) << text.toStdString();
    EXPECT_FALSE(HasOnlyDateChars(u"5 мая"));
}

TEST(Dates, PhrasesKeepTheirTexts) {
    EXPECT_EQ(DatePhraseTexts().size(), int(DatePhrase::NextYear) + 1);
    EXPECT_EQ(DatePhraseFromText(u"Текущая дата и месяц любого года"_s),
              DatePhrase::ThisDayOfAnyYear);
    EXPECT_EQ(DatePhraseFromText(u"Следующий год"_s), DatePhrase::NextYear);
    EXPECT_EQ(DatePhraseFromText(u"Позапрошлый месяц"_s), DatePhrase::MonthBeforeLast);
    EXPECT_EQ(DatePhraseFromText(u"now()"_s), DatePhrase::Now);
    EXPECT_EQ(DatePhraseFromText(u"сегодня"_s), DatePhrase::Today);
}
