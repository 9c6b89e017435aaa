#include "ui/grid/gridstyle.h"

#include "ui/looks/colours.h"

using namespace Qt::StringLiterals;

void GridStyle::Add(const GridStyle& later) {
    const auto take = [](auto& own, const auto& other) {
        if (other)
            own = other;
    };
    take(backColor, later.backColor);
    take(foreColor, later.foreColor);
    take(bold, later.bold);
    take(italic, later.italic);
    take(fontName, later.fontName);
    if (!later.picture.isNull()) {
        picture = later.picture;
        pictureAt = later.pictureAt;
    }
    if (!later.background.isNull())
        background = later.background;
}

bool GridStyle::Set(const QString& property, const QVariant& value) {
    if (property == u"BackColor")
        backColor = ToColor(value.toLongLong());
    else if (property == u"ForeColor")
        foreColor = ToColor(value.toLongLong());
    else if (property == u"FontBold")
        bold = value.toBool();
    else if (property == u"FontItalic")
        italic = value.toBool();
    else if (property == u"FontName")
        fontName = value.toString();
    else
        return false;
    return true;
}

QFont GridStyle::FontFrom(QFont font) const {
    if (fontName)
        font.setFamilies({*fontName, u"Liberation Sans"_s});
    if (bold)
        font.setBold(*bold);
    if (italic)
        font.setItalic(*italic);
    return font;
}
