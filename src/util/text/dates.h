#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QStringView>

#include <optional>

/// Whatever reads as a date (`Values::ReadDate`), also between two "#", as yyyy/MM/dd and as eight
/// digits. Any other text gives the zero date, 30 December 1899: long ago.
QDateTime TextToDate(const QString& text);

/// Only digits, ":", "/", "." and blanks.
bool HasOnlyDateChars(QStringView text);

/// A date relative to the day on which a filter is used, in the order in which lists offer them.
enum class DatePhrase {
    Now,
    Today,
    Yesterday,
    DayBeforeYesterday,
    Tomorrow,
    DayAfterTomorrow,
    ThisWeek,
    LastWeek,
    NextWeek,
    ThisMonth,
    ThisMonthOfAnyYear,
    ThisDayOfAnyYear,
    LastMonth,
    LastMonthOfAnyYear,
    MonthBeforeLast,
    NextMonth,
    MonthAfterNext,
    NextMonthOfAnyYear,
    ThisYear,
    LastYear,
    YearBeforeLast,
    NextYear,
};

const QStringList& DatePhraseTexts();
/// As written in the lists; "NOW" and "NOW()" in any letter case are "Сейчас" too.
std::optional<DatePhrase> DatePhraseFromText(const QString& text);
