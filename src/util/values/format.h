#pragma once

#include <QString>
#include <QVariant>

#include <memory>

namespace Values {

/// A pattern of the function `Format`, in SQL and in the program, parsed once.
///
/// Named patterns: "Standard" gives 1 234,50; "Currency" 1 234,50р.; "Percent" 12,50%; "General
/// Number" and "" a plain number; "Short Date" dd.MM.yyyy; "Short Time" HH:mm. Character 160
/// separates groups of digits.
///
/// Dates, in any letter case: d dd ddd dddd day and weekday; M MM MMM MMMM month; yy yyyy year; h
/// hh hours; m mm minutes behind hours, otherwise the month; n nn minutes; s ss seconds; ww the
/// week and w the weekday (a week starts on Sunday, and week 1 contains 1 January); q the quarter.
///
/// Numbers consist of 0 # , . %: "###,###0.000" gives 1 234,500. ";" separates the patterns for
/// positive numbers, negative numbers and zero. "Да/Нет" formats yes/no values. ">" alone gives
/// capital letters, "<" small ones. All other characters are copied, and so are a text in quotes
/// and the character behind a backslash.
class FormatPattern {
public:
    FormatPattern() = default;
    explicit FormatPattern(const QString& pattern);

    /// Reads a text as a date or a number first, and returns it unchanged when it is neither. Null
    /// and Empty give an empty text.
    QString Apply(const QVariant& value) const;

private:
    std::shared_ptr<const class ValueFormat> m_format;
};

QString Format(const QVariant& value, const QString& pattern);

/// Returns the number of the week. A week starts on Sunday, and week 1 contains 1 January.
int WeekOfYear(const QDate& date);

}  // namespace Values
