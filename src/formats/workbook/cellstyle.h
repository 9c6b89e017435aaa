#pragma once

#include <QRgb>
#include <QString>

#include <optional>

/// A change to the look of cells. What is left empty stays as it is.
struct CellStyle {
    enum class Horizontal { Left, Center, Right };
    enum class Vertical { Top, Center };
    enum Border { NoBorder = 0, Left = 1, Right = 2, Top = 4, Bottom = 8, AllBorders = 15 };

    std::optional<double> fontSize = {};
    std::optional<bool> bold = {};
    std::optional<bool> italic = {};
    std::optional<bool> underline = {};
    std::optional<QRgb> color = {};
    std::optional<QRgb> fill = {};
    /// The sides that get a thin line.
    int borders = NoBorder;
    std::optional<Horizontal> horizontal = {};
    std::optional<Vertical> vertical = {};
    std::optional<bool> wrap = {};
    /// In Excel's notation.
    QString numberFormat = {};

    bool operator==(const CellStyle&) const = default;
};
