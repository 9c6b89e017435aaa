#pragma once

#include <QString>

#include <optional>

/// Rounds numbers to the decimals that a format shows, so that a total equals the sum of the
/// numbers printed above it.
class ShownRounding {
public:
    explicit ShownRounding(const QString& format);

    double Apply(double number) const;

private:
    std::optional<int> m_decimals;  ///< Empty when the format shows them all.
};
