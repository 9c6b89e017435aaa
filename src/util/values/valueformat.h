#pragma once

#include <QString>
#include <QVariant>

#include <memory>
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

/// Returns null when nothing in the pattern stands for a part of a value. Names are not expanded.
std::shared_ptr<const ValueFormat> ReadFormat(QStringView pattern);

}  // namespace Values
