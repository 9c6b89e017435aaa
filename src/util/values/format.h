#pragma once

#include <QString>
#include <QVariant>

#include <memory>

namespace Values {

/// `Format` of SQL and program alike, its pattern read once.
///
/// Names: "Standard" 1 234,50; "Currency" 1 234,50р.; "Percent" 12,50%; "General Number" and ""
/// plain; "Short Date" dd.MM.yyyy; "Short Time" HH:mm; character 160 between groups.
/// Date patterns in any letter case: d dd ddd dddd, M MM MMM MMMM, yy yyyy, h hh, m mm (minutes
/// when the token before was hours, else the month), n nn minutes, s ss, ww the week and w the
/// weekday (weeks start on Sunday, week 1 holds 1 January), q the quarter; other characters as they
/// are. Number patterns of 0 # , . %: "###,###0.000" gives 1 234,500; ";" divides sections for
/// positive and negative numbers and zero. "Да/Нет" for yes/no values. A text in quotes and a
/// character behind a backslash stand for themselves.
class FormatPattern {
public:
    FormatPattern() = default;
    explicit FormatPattern(const QString& pattern);

    /// A text is read as date or number first; when it does not read, it comes back unchanged.
    /// Null and Empty give an empty text.
    QString Apply(const QVariant& value) const;

private:
    std::shared_ptr<const class ValueFormat> m_format;
};

QString Format(const QVariant& value, const QString& pattern);

/// Weeks start on Sunday, week 1 holds 1 January.
int WeekOfYear(const QDate& date);

}  // namespace Values
