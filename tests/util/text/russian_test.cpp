/*
 * Checks Russian amounts in words, the word that follows a count, and the making of singular
 * forms. AmountInWords takes text and gives text; an amount too large to spell, or one already in
 * words, comes back unchanged. The singular functions likewise return some words untouched.
 */
#include "util/text/russian.h"

#include "util/text/textcases.h"

using namespace Qt::StringLiterals;

TEST(Russian, AmountsInWords) {
    // Turns on both options, so a whole amount still ends in 00 копеек; the last two rows call
    // AmountInWords directly to leave out one or both.
    const auto money = [](const QString& text) {
        return AmountInWords(text, {.zeroKopecks = true, .roubleWord = true});
    };
    // 999999999999,995 would round up to a million millions, one group beyond the largest in the
    // row before, so the text stays as it is.
    CheckTexts({
        {"feminine thousands and kopecks", money(u"1001,01"_s),
         u"Одна тысяча один рубль 01 копейка"_s},
        {"two", money(u"2 002 002,22"_s), u"Два миллиона две тысячи два рубля 22 копейки"_s},
        {"teens", money(u"111 011,11"_s), u"Сто одиннадцать тысяч одиннадцать рублей 11 копеек"_s},
        {"an empty group", money(u"5000000"_s), u"Пять миллионов рублей 00 копеек"_s},
        {"the largest", money(u"999999999999,99"_s),
         u"Девятьсот девяносто девять миллиардов девятьсот девяносто девять миллионов "
         u"девятьсот девяносто девять тысяч девятьсот девяносто девять рублей 99 копеек"_s},
        {"larger when rounded", money(u"999999999999,995"_s), u"999999999999,995"_s},
        {"nothing", money(u"0"_s), u"Ноль рублей 00 копеек"_s},
        {"a debt", money(u"-40,5"_s), u"Минус сорок рублей 50 копеек"_s},
        {"as a money cell shows it", money(u"1\u00a0300,00р."_s),
         u"Одна тысяча триста рублей 00 копеек"_s},
        {"in words already", money(u"Сто рублей 00 копеек"_s), u"Сто рублей 00 копеек"_s},
        {"no kopecks", AmountInWords(u"14"_s, {.roubleWord = true}), u"Четырнадцать рублей"_s},
        {"a plain number", AmountInWords(u"21"_s), u"Двадцать один"_s},
    });
}

TEST(Russian, CountsAndSingularForms) {
    // 112 ends in 2 but also in 12, so it takes the form of the teens. In Виды работы the last ы
    // belongs to a genitive, and cutting it would spoil the caption.
    CheckTexts({
        {"2", TimesWord(2), u"раза"_s},
        {"12", TimesWord(112), u"раз"_s},
        {"21", TimesWord(21), u"раз"_s},
        {"known", SingularCaption(u"константы"_s), u"Константа"_s},
        {"known singular", SingularCaption(u"Оплата"_s), u"Оплата"_s},
        {"ии", SingularCaption(u"Организации"_s), u"Организация"_s},
        {"ы", SingularCaption(u"Визиты"_s), u"Визит"_s},
        {"a genitive at the end", SingularCaption(u"Виды работы"_s), u"Виды работы"_s},
        {"Russian name", SingularName(u"Города"_s), u"Город"_s},
        {"ies", SingularName(u"Cities"_s), u"City"_s},
        {"es of the ending", SingularName(u"Branches"_s), u"Branch"_s},
        {"es of the stem", SingularName(u"Invoices"_s), u"Invoice"_s},
        {"fixed", SingularName(u"Stores"_s), u"Stores"_s},
        {"singular already", SingularName(u"Address"_s), u"Address"_s},
    });
}
