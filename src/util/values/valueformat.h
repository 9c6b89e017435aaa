#pragma once

#include <QString>
#include <QVariant>

#include <optional>

namespace Values {

/// One pattern of `Format`, read once.
class ValueFormat {
public:
    virtual ~ValueFormat() = default;
    /// Nothing when the value is not of the kind that the pattern shows.
    virtual std::optional<QString> Apply(const QVariant& value) const = 0;
};

/// Takes one character of a pattern that stands for itself, a `"text in quotes"`, or what a
/// backslash protects.
QString TakeLiteral(QStringView& pattern);

/// Returns the pattern that a name such as "Standard" stands for, and any other text unchanged.
QString ExpandFormatName(const QString& pattern);

}  // namespace Values
