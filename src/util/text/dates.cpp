/*
 * Turns typed texts into dates and into phrases for relative dates. `TextToDate` rewrites the
 * additional spellings with hyphens and leaves the reading itself to `Values::ReadDate`. The
 * phrase functions share one list of texts, in which the position of a text is the value of its
 * `DatePhrase`.
 */
#include "util/text/dates.h"

#include "util/text/patterns.h"
#include "util/text/trim.h"
#include "util/values/date.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QDateTime TextToDate(const QString& text) {
    QString date = TrimAll(text, u"#");
    // The later hyphen goes in first, so that position 4 is still right for the other: "20240315"
    // becomes "202403-15", then "2024-03-15".
    if (IsLike(date, u"########"))
        date.insert(6, u'-').insert(4, u'-');
    else if (IsLike(date, u"####/*"))
        date.replace(u'/', u'-');
    return Values::ReadDate(date).value_or(Values::FromDayNumber(0));
}

bool HasOnlyDateChars(QStringView text) {
    // An empty text passes too.
    return std::ranges::all_of(text, [](QChar character) {
        return character.isDigit() || QStringView(u":/. ").contains(character);
    });
}

const QStringList& DatePhraseTexts() {
    // The order must be that of `DatePhrase`, because `DatePhraseFromText` casts the position to
    // the enumeration. A text added or moved here needs the same change there.
    static const QStringList texts = {
        u"Сейчас"_s,
        u"Сегодня"_s,
        u"Вчера"_s,
        u"Позавчера"_s,
        u"Завтра"_s,
        u"Послезавтра"_s,
        u"Текущая неделя"_s,
        u"Прошлая неделя"_s,
        u"Следующая неделя"_s,
        u"Текущий месяц"_s,
        u"Текущий месяц любого года"_s,
        u"Текущая дата и месяц любого года"_s,
        u"Прошлый месяц"_s,
        u"Прошлый месяц любого года"_s,
        u"Позапрошлый месяц"_s,
        u"Следующий месяц"_s,
        u"Месяц после следующего"_s,
        u"Следующий месяц любого года"_s,
        u"Текущий год"_s,
        u"Прошлый год"_s,
        u"Позапрошлый год"_s,
        u"Следующий год"_s,
    };
    return texts;
}

std::optional<DatePhrase> DatePhraseFromText(const QString& text) {
    if (text.compare(u"NOW", Qt::CaseInsensitive) == 0 ||
        text.compare(u"NOW()", Qt::CaseInsensitive) == 0)
        return DatePhrase::Now;
    const QStringList& phrases = DatePhraseTexts();
    const auto found = std::ranges::find_if(phrases, [&](const QString& phrase) {
        return phrase.compare(text, Qt::CaseInsensitive) == 0;
    });
    // "вчера" is found at position 2, which is `DatePhrase::Yesterday`.
    return found == phrases.end() ? std::nullopt
                                  : std::optional(DatePhrase(found - phrases.begin()));
}
