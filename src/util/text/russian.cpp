#include "util/text/russian.h"

#include "util/text/lists.h"
#include "util/text/match.h"
#include "util/text/trim.h"
#include "util/text/words.h"
#include "util/values/number.h"

#include <QStringBuilder>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// The three forms of a Russian noun behind a number: 1 рубль, 2 рубля, 5 рублей.
struct CountedWord {
    QStringView one, few, many;

    QString For(qint64 count) const {
        const qint64 last = count % 10;
        const bool isTeen = count / 10 % 10 == 1;
        const QStringView& form = isTeen || last == 0 || last > 4 ? many : last == 1 ? one : few;
        return form.toString();
    }
};

/// Returns the words for a number below 1000.
QStringList ThreeDigitsInWords(int number, bool feminine) {
    static const QStringList hundreds =
        u"|сто|двести|триста|четыреста|пятьсот|шестьсот|семьсот|восемьсот|девятьсот"_s.split(u'|');
    static const QStringList tens =
        u"||двадцать|тридцать|сорок|пятьдесят|шестьдесят|семьдесят|восемьдесят|девяносто"_s  //
            .split(u'|');
    static const QStringList ones =
        (u"|один|два|три|четыре|пять|шесть|семь|восемь|девять|десять|одиннадцать|двенадцать|"_s +
         u"тринадцать|четырнадцать|пятнадцать|шестнадцать|семнадцать|восемнадцать|девятнадцать"_s)
            .split(u'|');
    const int ten = number % 100 < 20 ? 0 : number / 10 % 10;
    const int one = number % 100 - 10 * ten;
    const QString last = feminine && one == 1   ? u"одна"_s
                         : feminine && one == 2 ? u"две"_s
                                                : ones[one];
    return {hundreds[number / 100], tens[ten], last};
}

QString NumberInWords(qint64 number) {
    struct Thousands {
        qint64 unit;
        CountedWord word;
        bool feminine = false;
    };
    static constexpr Thousands thousands[] = {
        {1'000'000'000, {u"миллиард", u"миллиарда", u"миллиардов"}},
        {1'000'000, {u"миллион", u"миллиона", u"миллионов"}},
        {1'000, {u"тысяча", u"тысячи", u"тысяч"}, true},
        {1, {u"", u"", u""}},
    };
    if (number == 0)
        return u"ноль"_s;
    QStringList words;
    for (const Thousands& group : thousands)
        if (const int count = int(number / group.unit % 1000))
            words << ThreeDigitsInWords(count, group.feminine) << group.word.For(count);
    return JoinNonEmpty(words, u" "_s);
}

}  // namespace

QString AmountInWords(const QString& text, AmountOptions options) {
    // The text of a cell may end with the currency.
    const QString digits = StripSuffixes(text.trimmed(), false, {u"руб."_s, u"р."_s});
    const double number =
        Values::Round(Values::ReadNumber(digits).value_or(HUGE_VAL), options.roubleWord ? 2 : 0);
    if (std::abs(number) >= 1e12)
        return text;
    const qint64 kopecks = std::llround(std::abs(number) * 100);
    const qint64 whole = kopecks / 100;
    const qint64 rest = kopecks % 100;

    QStringList words;
    if (number < 0)
        words << u"минус"_s;
    words << NumberInWords(whole);
    if (options.roubleWord) {
        words << CountedWord{u"рубль", u"рубля", u"рублей"}.For(whole);
        if (rest > 0 || options.zeroKopecks)
            words << u"%1"_s.arg(rest, 2, 10, QChar(u'0'))
                  << CountedWord{u"копейка", u"копейки", u"копеек"}.For(rest);
    }
    words.front().front() = words.front().front().toUpper();
    return words.join(u' ');
}

QString TimesWord(int count) {
    return CountedWord{u"раз", u"раза", u"раз"}.For(std::abs(qint64(count)));
}

QString SingularCaption(const QString& caption) {
    // Words for which the rules for endings below fail, and singular words that look like a plural.
    static constexpr std::pair<QStringView, QStringView> known[] = {
        {u"клиенты", u"Клиент"},
        {u"договора", u"Договор"},
        {u"договоры", u"Договор"},
        {u"константы", u"Константа"},
        {u"анкеты", u"Анкета"},
        {u"больницы", u"Больница"},
        {u"врачи", u"Врач"},
        {u"группы", u"Группа"},
        {u"должности", u"Должность"},
        {u"единицы", u"Единица"},
        {u"жалобы", u"Жалоба"},
        {u"записи", u"Запись"},
        {u"карты", u"Карта"},
        {u"книги", u"Книга"},
        {u"лекарства", u"Лекарство"},
        {u"оплаты", u"Оплата"},
        {u"палаты", u"Палата"},
        {u"платежи", u"Платёж"},
        {u"пользователи", u"Пользователь"},
        {u"программы", u"Программа"},
        {u"процедуры", u"Процедура"},
        {u"сотрудники", u"Сотрудник"},
        {u"страны", u"Страна"},
        {u"суммы", u"Сумма"},
        {u"счета", u"Счёт"},
        {u"таблицы", u"Таблица"},
        {u"улицы", u"Улица"},
        {u"услуги", u"Услуга"},
        {u"цены", u"Цена"},
    };
    for (const auto& [plural, singular] : known) {
        if (caption.compare(plural, Qt::CaseInsensitive) == 0)
            return singular.toString();
        if (caption.compare(singular, Qt::CaseInsensitive) == 0)
            return caption;
    }
    // In a caption of several words the last one is often a genitive, as in "Виды оплаты".
    if (caption.contains(u' '))
        return caption;
    if (EndsWith(caption, u"ии"))
        return caption.chopped(1) + u'я';
    return EndsWithAny(caption, {u"ы"_s, u"а"_s}) ? caption.chopped(1) : caption;
}

QString SingularName(const QString& name) {
    if (!name.isEmpty() && IsCyrillicChar(name.back()))
        return SingularCaption(name);
    struct Ending {
        QStringView plural;
        int cut;
        QStringView added = {};
    };
    // The first ending that fits is used. "Address" and "Status" are singular already.
    static constexpr Ending endings[] = {
        {u"stores", 0}, {u"ies", 3, u"y"}, {u"sses", 2}, {u"shes", 2}, {u"ches", 2}, {u"xes", 2},
        {u"uses", 2},   {u"ss", 0},        {u"us", 0},   {u"is", 0},   {u"s", 1},
    };
    for (const Ending& ending : endings)
        if (EndsWith(name, ending.plural))
            return name.chopped(ending.cut) % ending.added;
    return name;
}
