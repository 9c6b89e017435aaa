#pragma once

#include <QDateTime>
#include <QString>
#include <QStringList>
#include <QStringView>

#include <optional>

/// Reads a text as `Values::ReadDate` does, and also accepts yyyy/MM/dd, eight digits and a date
/// between two "#". Any other text gives 30 December 1899.
QDateTime TextToDate(const QString& text);

/// Returns whether the text has only digits, ":", "/", "." and blanks.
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
/// Reads a phrase in any letter case. "NOW" and "NOW()" also mean "Сейчас".
std::optional<DatePhrase> DatePhraseFromText(const QString& text);
