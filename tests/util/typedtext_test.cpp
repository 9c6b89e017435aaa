/*
 * Checks how text typed into a cell becomes a value and how a value is offered as text for
 * editing. A TypedField describes the cell by type, format, mask and flags; ReadTyped reads the
 * text by it and gives a value or a problem, and TextToEdit goes the other way. The two must undo
 * each other, or opening a cell and leaving it would change the data. MayBeTyped judges single
 * characters.
 */
#include "util/values/typedtext.h"

#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using Values::MakeDate;
using Values::ReadTyped;
using Values::TypedField;

namespace {

// The tables below hold references to these fields, so the fields have to outlive them; at
// namespace scope they do.
const TypedField price{.type = Ado::Currency, .format = u"Currency"_s, .caption = u"Цена"_s};
const TypedField weight{.type = Ado::Double};
const TypedField share{.type = Ado::Double, .format = u"Percent"_s};
const TypedField count{.type = Ado::Integer};
const TypedField day{.type = Ado::Date, .format = u"dd.MM.yyyy"_s};
const TypedField born{.type = Ado::Date, .format = u"dd.MM.yyyy"_s, .mask = u"##.##.####"_s};
const TypedField sought{.type = Ado::Date, .isSought = true};
const TypedField visit{.type = Ado::Date, .format = u"dd.MM.yyyy HH:mm"_s};
const TypedField hour{.type = Ado::Date, .format = u"HH:mm"_s};
const TypedField weekday{.type = Ado::Date, .format = u"dd.MM.yyyy, ddd"_s};
// Ten places are free for digits; the 7 belongs to the mask itself.
const TypedField phone{.type = Ado::VarWChar, .size = 20, .mask = u"+7 (###) ###-##-##"_s};
// The backslash makes the first # a plain character, so three digits are wanted, not four.
const TypedField place{.type = Ado::VarWChar, .mask = u"\\#-###"_s};
const TypedField name{.type = Ado::VarWChar, .size = 10};
const TypedField secret{.type = Ado::VarWChar, .isSecret = true};
const TypedField notes{.type = Ado::LongVarWChar, .hasLines = true};

/// A value as text, or "?" for a reason.
QString Read(const QString& text, const TypedField& field, const QVariant& present = {}) {
    // The wording of a problem is not compared, so a refused row passes whatever the reason was.
    const Values::TypedValue read = ReadTyped(text, field, present);
    return read.problem.isEmpty() ? Values::ToText(read.value) : u"?"_s;
}

}  // namespace

TEST(TypedText, MeansWhatAPersonMeans) {
    // What a two-digit year means depends on today, so the clock stands at 27.12.2026 for this
    // test.
    const Values::ClockForTests clock(MakeDate(2026, 12, 27));
    // A number is refused where it can be read in two ways: the price 1.500 could be 1.5 or 1500,
    // while 1.500.000 can only be grouped. 1,23456 has more than the four decimals of Currency,
    // and 3000000000 exceeds 2147483647, the largest 32-bit Integer.
    const struct {
        const TypedField& field;
        QString typed;
        QString value;
    } cases[] = {
        {price, u"1 500"_s, u"1500"_s},
        {price, u"12\u00A0345,60"_s, u"12345,6"_s},
        {price, u"1 500,00р."_s, u"1500"_s},
        {price, u"1 234,50 руб."_s, u"1234,5"_s},
        {price, u"1500 рублей"_s, u"1500"_s},
        {price, u"$ 12.5"_s, u"12,5"_s},
        {price, u"−1 500 ₽"_s, u"-1500"_s},
        {price, u"1.500,25"_s, u"1500,25"_s},
        {price, u"1,500.25"_s, u"1500,25"_s},
        {price, u"1500.25"_s, u"1500,25"_s},
        {price, u"1.500.000"_s, u"1500000"_s},
        {price, u"1.500"_s, u"?"_s},
        {price, u"1,5.25"_s, u"?"_s},
        {price, u"15 00"_s, u"?"_s},
        {price, u"1,23456"_s, u"?"_s},
        {price, u"12 345 678 901 234 567"_s, u"?"_s},
        {price, u"дорого"_s, u"?"_s},
        {price, u"2 тыс"_s, u"?"_s},
        {price, u"5-"_s, u"?"_s},
        {price, u"35%"_s, u"?"_s},
        {price, u" "_s, u"?"_s},
        {price, u"\r\n"_s, {}},
        {weight, u"1.025"_s, u"1,025"_s},
        {weight, u"1E3"_s, u"1000"_s},
        {share, u"35%"_s, u"0,35"_s},
        {share, u"28,7 %"_s, u"0,287"_s},
        {share, u"0,35"_s, u"0,35"_s},
        {share, u"35р."_s, u"?"_s},
        {count, u"1 500"_s, u"1500"_s},
        {count, u"3,0"_s, u"3"_s},
        {count, u"3,7"_s, u"?"_s},
        {count, u"1,000"_s, u"?"_s},
        {count, u"3000000000"_s, u"?"_s},
        {day, u"05,12,2026"_s, u"05.12.2026"_s},
        {day, u"5/12/26"_s, u"05.12.2026"_s},
        {day, u"05 12 2026"_s, u"05.12.2026"_s},
        {day, u"05122026"_s, u"05.12.2026"_s},
        {day, u"05..12.2026г."_s, u"05.12.2026"_s},
        {day, u"2026-12-05"_s, u"05.12.2026"_s},
        {day, u"5 дек. 2026 г."_s, u"05.12.2026"_s},
        {day, u"5 Мая 1945 года"_s, u"05.05.1945"_s},
        {day, u"1.12.27"_s, u"01.12.2027"_s},
        {day, u"1.1.29"_s, u"?"_s},
        {day, u"010129"_s, u"?"_s},
        {day, u"1.1.30"_s, u"01.01.1930"_s},
        {day, u"1.1.2029"_s, u"01.01.2029"_s},
        {sought, u"1.1.29"_s, u"01.01.2029"_s},
        {day, u"05.13.2026"_s, u"?"_s},
        {day, u"31.02.2026"_s, u"?"_s},
        {day, u"05.12"_s, u"?"_s},
        {day, u"05.12.20261"_s, u"?"_s},
        {day, u"завтра"_s, u"?"_s},
        {born, u"05,12,2026"_s, u"05.12.2026"_s},
        {born, u"05.12.2026 10:30"_s, u"?"_s},
        {visit, u"5.12.2026 9.30"_s, u"05.12.2026 09:30:00"_s},
        {visit, u"01.02.202010:30"_s, u"01.02.2020 10:30:00"_s},
        {visit, u"5 декабря 2026 г. в 10:30"_s, u"05.12.2026 10:30:00"_s},
        {visit, u"05.12 10:30"_s, u"?"_s},
        {visit, u"15:30"_s, u"?"_s},
        {visit, u"05.12.2026 25:00"_s, u"?"_s},
        {hour, u"15.30"_s, u"15:30:00"_s},
        {weekday, u"27.12.2026, Вс"_s, u"27.12.2026"_s},
        {weekday, u"27.12.2026, Пн"_s, u"?"_s},
        {phone, u"9161234567"_s, u"+7 (916) 123-45-67"_s},
        {phone, u"89161234567"_s, u"+7 (916) 123-45-67"_s},
        {phone, u"8 (916) 765-43-21"_s, u"+7 (916) 765-43-21"_s},
        {phone, u"+7 916 765 43 21"_s, u"+7 (916) 765-43-21"_s},
        {place, u"123"_s, u"#-123"_s},
        {place, u"#-123"_s, u"#-123"_s},
        {place, u"1234"_s, u"?"_s},
        {phone, u"891612345678"_s, u"?"_s},
        {phone, u"916123456"_s, u"?"_s},
        {phone, u"нет"_s, u"?"_s},
        {phone, u""_s, u""_s},
        {name, u"Анна\r\n"_s, u"Анна"_s},
        {name, u" Анна Ю. "_s, u"Анна Ю."_s},
        {secret, u" тайна "_s, u" тайна "_s},
        {name, u"Анна\nЮрьевна"_s, u"?"_s},
        {name, u"Анна\nЮ."_s, u"Анна Ю."_s},
        {notes, u"Первая\r\nВторая\r\n"_s, u"Первая\r\nВторая\r\n"_s},
    };
    // With today at 27.12.2026, 1.12.27 passes, but 1.1.29 is two years ahead and is refused
    // unless the year has four digits or the date is sought. 89161234567 has eleven digits for ten
    // places, so its leading 8 gives way to the 7 of the mask. Анна and Юрьевна joined by a blank
    // make 12 characters, over the size of 10.
    for (const auto& each : cases)
        EXPECT_EQ(Read(each.typed, each.field), each.value) << each.typed.toStdString();

    // The cell now holds 10:00 on the 27th: a time typed alone keeps the day, and a day typed
    // alone keeps the time.
    const QDateTime before = MakeDate(2026, 12, 27, 10);
    EXPECT_EQ(ReadTyped(u"15:30"_s, visit, before).value, MakeDate(2026, 12, 27, 15, 30));
    EXPECT_EQ(ReadTyped(u"28.12.2026"_s, visit, before).value, MakeDate(2026, 12, 28, 10));
    // A typed 0:00 counts as a time and replaces the old 10:00.
    EXPECT_EQ(ReadTyped(u"28.12.2026 0:00"_s, visit, before).value, MakeDate(2026, 12, 28));
    // The format of this field shows no time, so the old 10:00 is dropped rather than kept unseen.
    EXPECT_EQ(ReadTyped(u"28.12.2026"_s, day, before).value, MakeDate(2026, 12, 28));
    // 2^53 + 1 is the first whole number that a double cannot hold, so this fails if the digits
    // pass through one.
    EXPECT_EQ(ReadTyped(u"9007199254740993"_s, {.type = Ado::BigInt}).value,
              qint64(9007199254740993));
}

// Whoever opens a cell and adds a blank has changed nothing.
TEST(TypedText, ReadsBackWhatItOffersForEditing) {
    const double numbers[] = {0,     1,    -1,     0.1,     0.07, 0.287,     1.125, 1000,
                              1e-10, 1500, 1234.5, 12345.6, 1e9,  -999.9999, 1e20,  2.5e-7};
    for (const double number : numbers) {
        for (const TypedField& field : {price, weight, share, count}) {
            // Pairs without a value are skipped, since 1e20, for one, is too large for a 32-bit
            // Integer. What must come back is the converted value, not the number it was made
            // from.
            const std::optional<QVariant> value = Values::Convert(number, field.type);
            if (!value)
                continue;
            EXPECT_EQ(ReadTyped(TextToEdit(*value, field), field).value, *value)
                << TextToEdit(*value, field).toStdString();
        }
    }
    EXPECT_EQ(TextToEdit(0.35, share), u"35%"_s);
    // Offered without the grouping and the р. that the Currency format displays.
    EXPECT_EQ(TextToEdit(1500.0, price), u"1500"_s);

    // 1931 and 2031 look the same under dd.MM.yy, 23:59:59 has seconds that HH:mm hides, and
    // 30.12.1899 is the day that stands for a bare time.
    const QDateTime dates[] = {MakeDate(2026, 12, 5), MakeDate(1931, 1, 31, 9, 5),
                               MakeDate(2031, 1, 31), MakeDate(2026, 12, 5, 23, 59, 59),
                               MakeDate(1899, 12, 30, 15, 30)};
    for (const QDateTime& date : dates) {
        for (const QString& format : {u""_s, u"dd.MM.yyyy"_s, u"dd.MM.yy"_s, u"d MMMM yyyy"_s,
                                      u"dd.MM.yyyy HH:mm"_s, u"HH:mm"_s, u"dd.MM.yyyy, dddd"_s}) {
            const TypedField field{.type = Ado::Date, .format = format};
            // No present value is passed, so the offered text must itself carry what the format
            // hides, such as 9:05 under dd.MM.yyyy.
            EXPECT_EQ(ReadTyped(TextToEdit(date, field), field).value, date)
                << TextToEdit(date, field).toStdString();
        }
    }
}

// A refused letter would change what the rest of the text means.
TEST(TypedText, RefusesLettersOnlyForAMask) {
    const struct {
        const TypedField& field;
        QString taken;
        QString refused;
    } cases[] = {{price, u"2 тыс%"_s, {}},
                 {born, u"5 января, чт"_s, {}},
                 {phone, u"+8 (9)-"_s, u"жz"_s},
                 {name, u"Ж1%"_s, {}}};
    // The price field lets "2 тыс" through although ReadTyped refuses it as a whole: that
    // judgement waits for the finished text. The birth date has a mask too, but it takes letters
    // because a date may contain a month name.
    for (const auto& each : cases) {
        for (const QChar character : each.taken)
            EXPECT_TRUE(MayBeTyped(character, each.field)) << QString(character).toStdString();
        for (const QChar character : each.refused)
            EXPECT_FALSE(MayBeTyped(character, each.field)) << QString(character).toStdString();
    }
}
