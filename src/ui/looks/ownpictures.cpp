/*
 * Looks a key up in a fixed table of painting functions, ignoring letter case, and wraps the match
 * in an icon that is painted by code. The painter gets the place to fill and the table's own
 * spelling of the key, from which the sort marks read their direction and level. The tooth and the
 * sort marks are laid out on a grid of 16 by 16 units, which is stretched to the place. The text
 * colour is read from the application's palette at each painting.
 */
#include "ui/looks/ownpictures.h"

#include "ui/looks/drawnicon.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>

using namespace Qt::StringLiterals;

namespace {

QColor TextColor() {
    return QGuiApplication::palette().color(QPalette::WindowText);
}

/// Sets the painter's pen, and its scale so that the icon is 16 units wide and high.
void UseSquare(QPainter& painter, const QRect& place) {
    painter.translate(place.topLeft());
    painter.scale(place.width() / 16.0, place.height() / 16.0);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(TextColor(), 1));
}

// Makes a key known and yet empty, whereas OwnPicture returns a null icon for an unknown key.
void DrawNothing(QPainter&, const QRect&, const QString&) {}

/// Paints an arrow and, beside it, the level at the end of the key.
void DrawSortMark(QPainter& painter, const QRect& place, const QString& key) {
    UseSquare(painter, place);
    // Needs a key that isn't empty, which holds for the keys in the table.
    const bool hasLevel = key.back().isDigit();
    // With a level the arrow spans 0.5 to 8.5, which leaves the units from 9 to 16 to the digit.
    // Without one it is centred and spans 4 to 12.
    const double middle = hasLevel ? 4.5 : 8;
    // The vertical axis runs downwards. "imgSignDESC2" has its tip at 10.5 and its base at 5.5, so
    // it points down; "imgSign2" has them the other way round and points up.
    const double tip = key.contains(u"DESC"_s) ? 10.5 : 5.5;
    const double base = 16 - tip;
    const QPointF arrow[] = {{middle - 4, base}, {middle + 4, base}, {middle, tip}};
    painter.setBrush(TextColor());
    painter.drawPolygon(arrow, 3);
    if (!hasLevel)
        return;
    QFont font = painter.font();
    // Counts in units of the scaled grid, so the digit grows with the icon.
    font.setPixelSize(10);
    painter.setFont(font);
    painter.drawText(QRectF(9, 2, 7, 12), Qt::AlignCenter, key.back());
}

void DrawHatch(QPainter& painter, const QRect& place, const QString&) {
    QColor color = TextColor();
    color.setAlphaF(0.35F);
    painter.fillRect(place, QBrush(color, Qt::BDiagPattern));
}

void DrawTooth(QPainter& painter, const QRect& place, const QString&) {
    UseSquare(painter, place);
    QPainterPath tooth({3, 5});
    tooth.cubicTo(3, 2, 6, 1.5, 8, 3);
    tooth.cubicTo(10, 1.5, 13, 2, 13, 5);
    tooth.cubicTo(13, 8, 11.5, 9, 11.5, 13);
    tooth.cubicTo(11.5, 15, 9.8, 15, 9.5, 13);
    tooth.cubicTo(9.2, 11, 9, 10, 8, 10);
    tooth.cubicTo(7, 10, 6.8, 11, 6.5, 13);
    tooth.cubicTo(6.2, 15, 4.5, 15, 4.5, 13);
    tooth.cubicTo(4.5, 9, 3, 8, 3, 5);
    painter.drawPath(tooth);
}

struct Picture {
    QLatin1StringView key;
    void (*draw)(QPainter& painter, const QRect& place, const QString& key);
    IconShape shape = IconShape::Square;
};

constexpr Picture pictures[] = {
    {"UNDEFINED"_L1, DrawNothing},
    {"TOOTH"_L1, DrawTooth},
    {"imgHatchBackground"_L1, DrawHatch, IconShape::FillsItsPlace},
    {"imgHatchForeground"_L1, DrawNothing},
    {"imgSign"_L1, DrawSortMark},
    {"imgSign1"_L1, DrawSortMark},
    {"imgSign2"_L1, DrawSortMark},
    {"imgSign3"_L1, DrawSortMark},
    {"imgSignDESC"_L1, DrawSortMark},
    {"imgSignDESC1"_L1, DrawSortMark},
    {"imgSignDESC2"_L1, DrawSortMark},
    {"imgSignDESC3"_L1, DrawSortMark},
};

}  // namespace

QIcon OwnPicture(const QString& key) {
    // The icon's painter keeps a reference to the entry. That works after the return because the
    // table lasts as long as the program.
    for (const Picture& picture : pictures) {
        if (key.compare(picture.key, Qt::CaseInsensitive) == 0)
            return DrawnIcon(
                [&picture](QPainter& painter, const QRect& place) {
                    // Passes the table's spelling, not the caller's: DrawSortMark looks for "DESC"
                    // in capitals, so "imgsigndesc" would otherwise get an arrow that points up.
                    picture.draw(painter, place, picture.key);
                },
                picture.shape);
    }
    return {};
}
