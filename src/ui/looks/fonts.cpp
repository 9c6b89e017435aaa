#include "ui/looks/fonts.h"

#include <QFontDatabase>
#include <QFontInfo>
#include <QGuiApplication>

#include <algorithm>

using namespace Qt::StringLiterals;

QString DrawnFamily(const QString& storedName) {
    if (QFontDatabase::hasFamily(storedName) &&
        QFontDatabase::writingSystems(storedName).contains(QFontDatabase::Cyrillic))
        return storedName;
    // For some fonts the system has a replacement with the same widths. For all others it returns
    // an arbitrary font.
    const QString replacement = QFontInfo(QFont(storedName)).family();
    return replacement.startsWith(u"Liberation"_s) ? replacement : u"Liberation Sans"_s;
}

double TextScale() {
    // Desktops come with fonts of 9 to 11 points.
    constexpr double usualPoints = 11;
    return std::max(1.0, QGuiApplication::font().pointSizeF() / usualPoints);
}

QFont MakeFont(const QString& storedName, double points) {
    QFont font = QGuiApplication::font();
    if (!storedName.isEmpty())
        font.setFamily(DrawnFamily(storedName));
    if (points > 0)
        font.setPointSizeF(points);
    return font;
}
