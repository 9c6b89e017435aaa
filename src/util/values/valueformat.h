#pragma once

#include <QString>
#include <QVariant>

#include <optional>

namespace Values {

/// A pattern of `Format`, parsed once for any number of values.
class ValueFormat {
public:
    virtual ~ValueFormat() = default;
    /// Returns null when the pattern is not made for this kind of value.
    virtual std::optional<QString> Apply(const QVariant& value) const = 0;
};

/// Removes literal text from the start of the pattern and returns it: one character, a `"text in
/// quotes"`, or the character behind a backslash.
QString TakeLiteral(QStringView& pattern);

/// Returns the pattern behind a name such as "Standard", and any other text unchanged.
QString ExpandFormatName(const QString& pattern);

}  // namespace Values
