#include "ui/looks/colours.h"
#include "ui/looks/fonts.h"
#include "ui/looks/icons.h"

#include <QApplication>
#include <QFile>
#include <QFontDatabase>
#include <QImage>
#include <QPalette>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

bool IsBlank(const QIcon& icon) {
    const QImage picture = icon.pixmap(16, 16).toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            if (qAlpha(picture.pixel(x, y)) > 0)
                return false;
        }
    }
    return true;
}

}  // namespace

TEST(Colors, NumbersAreBlueFirstOrFollowThePalette) {
    for (const int number : {0, 148, 16770250, 16119285, 0xDFFFFF, 255 << 16})
        EXPECT_EQ(ToColorNumber(ToColor(number)), number);
    EXPECT_EQ(ToColor(0xDFFFFF), QColor(0xFF, 0xFF, 0xDF));
    const QPalette& palette = QGuiApplication::palette();
    EXPECT_EQ(ToColor(-2147483633), palette.color(QPalette::Button));
    EXPECT_EQ(ToColor(0x8000000F), palette.color(QPalette::Button));
    EXPECT_EQ(ToColor(SystemColor::WindowText), palette.color(QPalette::Text));
}

TEST(Colors, TextsOfADarkPaletteStayLegibleOnStoredBackgrounds) {
    const QColor paleYellow = ToColor(0xDFFFFF);
    EXPECT_LT(LegibleOn(paleYellow, Qt::white).lightness(), 50);
    EXPECT_EQ(LegibleOn(paleYellow, Qt::darkRed), QColor(Qt::darkRed));
    EXPECT_GT(LegibleOn(QColor(40, 40, 40), Qt::black).lightness(), 200);
    const QColor orange(255, 128, 0);
    EXPECT_EQ(LegibleOn(Qt::white, orange).hslHue(), orange.hslHue()) << "not black";
}

TEST(Fonts, StoredNamesAreDrawnWithCyrillicLetters) {
    for (const QString& name : {u"MS Sans Serif"_s, u"Arial CYR"_s, u"Tahoma"_s, u"Нет такого"_s})
        EXPECT_EQ(DrawnFamily(name), u"Liberation Sans"_s);
    EXPECT_EQ(DrawnFamily(u"Liberation Serif"_s), u"Liberation Serif"_s);
    EXPECT_EQ(DrawnFamily(u"Courier New"_s), u"Liberation Mono"_s);
    EXPECT_EQ(MakeFont(u"MS Sans Serif"_s, 8.25).pointSizeF(), 8.25);
    EXPECT_EQ(MakeFont({}, 0), QApplication::font());
}

TEST(Icons, EveryKeyHasAPictureInALightAndInADarkPalette) {
    QStringList keys = ToolbarImageKeys();
    EXPECT_EQ(keys.size(), 56);
    EXPECT_EQ(keys.takeFirst(), u"UNDEFINED"_s);
    keys += {
        u"Dead"_s,         u"LightOn"_s,           u"Wait"_s, u"Tick"_s,        u"MainTab"_s,
        u"AddTab"_s,       u"SendEmail"_s,         u"Site"_s, u"FileOpen"_s,    u"JaggedDocument"_s,
        u"Phone"_s,        u"Unbound"_s,           u"Copy"_s, u"DeleteTable"_s, u"imgSign"_s,
        u"imgSignDESC3"_s, u"imgHatchBackground"_s};
    const QPalette light = QApplication::palette();
    for (const QColor& background : {QColor(240, 240, 240), QColor(40, 40, 40)}) {
        QApplication::setPalette(QPalette(background));
        for (const QString& key : keys)
            EXPECT_FALSE(IsBlank(GetIcon(key))) << key.toStdString();
    }
    QApplication::setPalette(light);
    EXPECT_EQ(GetIcon(u"ADD"_s).actualSize({100, 16}), QSize(16, 16)) << "drawn out of shape";
    EXPECT_TRUE(IsBlank(GetIcon(u"UNDEFINED"_s)));
    EXPECT_TRUE(IsBlank(GetIcon(u"нет.ico /a"_s)));
}

TEST(Icons, AFileGivesItsOwn) {
    const QTemporaryDir folder;
    QImage red(16, 16, QImage::Format_ARGB32);
    red.fill(Qt::red);
    const QString path = folder.filePath(u"кнопка.ICO"_s);
    ASSERT_TRUE(red.save(path, "ICO"));
    EXPECT_EQ(GetIcon(path + u" /fast"_s).pixmap(16, 16).toImage().pixelColor(8, 8),
              QColor(Qt::red));
}
