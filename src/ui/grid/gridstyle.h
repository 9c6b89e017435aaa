#pragma once

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QVariant>

#include <optional>

/// How a row or cell looks. A host that answers for a row or cell sets only what differs.
struct GridStyle {
    enum class PictureAt { BeforeText, PictureAlone };

    std::optional<QColor> backColor;
    std::optional<QColor> foreColor;
    std::optional<bool> bold;
    std::optional<bool> italic;
    std::optional<QString> fontName;
    QIcon picture;
    PictureAt pictureAt = PictureAt::BeforeText;
    QIcon background;

    /// Later wins, where it says something.
    void Add(const GridStyle& later);
    /// "BackColor", "ForeColor" (colour numbers), "FontBold", "FontItalic" or "FontName". False
    /// when there is no such property.
    bool Set(const QString& property, const QVariant& value);
    QFont FontFrom(QFont font) const;
};
