#pragma once

#include <QColor>
#include <QFont>
#include <QIcon>
#include <QVariant>

#include <optional>

/// The look of a row or cell. A host sets only the members that differ from the usual look.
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

    /// Adds another style, whose members take precedence if they are set.
    void Add(const GridStyle& later);
    /// Sets "BackColor", "ForeColor" (as colour numbers), "FontBold", "FontItalic" or "FontName".
    /// Returns false for any other property.
    bool Set(const QString& property, const QVariant& value);
    QFont FontFrom(QFont font) const;
};
