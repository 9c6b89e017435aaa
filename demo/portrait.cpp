#include "demo/portrait.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QPainterPath>

namespace {

using namespace Demo;

constexpr QRgb backgrounds[] = {0xc9d6df, 0xd8d2c4, 0xbfcfc3, 0xd3cbd8, 0xc8c8c8};
constexpr QRgb skins[] = {0xf3cdb2, 0xf0c4a4, 0xe8b896, 0xf7d7c2};
constexpr QRgb hairs[] = {0x3b2a20, 0x5a3c26, 0x7a5230, 0xa9793f, 0xc9a063, 0x2a2422};
constexpr QRgb clothes[] = {0x3c5a78, 0x7b3f45, 0x4f6b52, 0x5b5470, 0x8a6d4a, 0x41464d};
constexpr QRgb greyHair = 0xb9b7b3;
constexpr int eyePlaces[] = {98, 142};

/// Painted from the back to the front on a sheet of 240 by 300.
class Portrait {
public:
    Portrait(QImage& image, bool isWoman, int age, Dice& dice)
        : m_painter(&image),
          m_isWoman(isWoman),
          m_age(age),
          m_skin(dice.Pick(skins)),
          m_hair(age > 62 || (age > 50 && dice.Chance(40)) ? greyHair : dice.Pick(hairs)),
          m_dice(dice) {
        m_painter.setRenderHint(QPainter::Antialiasing);
        m_painter.setPen(Qt::NoPen);
    }

    void Paint() {
        PaintBackground();
        if (m_age < 14) {
            // Children are smaller.
            m_painter.translate(24, 60);
            m_painter.scale(0.8, 0.8);
        }
        if (m_isWoman)
            PaintLongHair();
        PaintBody();
        PaintHead();
        PaintFeatures();
        if (m_dice.Chance(m_age > 45 ? 45 : 12))
            PaintGlasses();
    }

private:
    void PaintBackground() {
        const QColor colour(m_dice.Pick(backgrounds));
        QLinearGradient light(0, 0, 0, 300);
        light.setColorAt(0, colour.lighter(108));
        light.setColorAt(1, colour.darker(118));
        m_painter.fillRect(0, 0, 240, 300, light);
    }

    void PaintLongHair() {
        const int length = m_age > 60 ? 112 : m_dice.Between(7, 11) * 20;
        m_painter.setBrush(m_hair.darker(112));
        m_painter.drawRoundedRect(62, 58, 116, length, 56, 56);
    }

    void PaintBody() {
        m_painter.setBrush(m_skin.darker(112));
        m_painter.drawRoundedRect(98, 170, 44, 70, 18, 18);
        QPainterPath shoulders(QPointF(10, 310));
        shoulders.cubicTo(14, 235, 60, 232, 96, 218);
        shoulders.quadTo(120, 250, 144, 218);
        shoulders.cubicTo(180, 232, 226, 235, 230, 310);
        m_painter.setBrush(QColor(m_dice.Pick(clothes)));
        m_painter.drawPath(shoulders);
    }

    void PaintHead() {
        m_painter.setBrush(m_skin.darker(106));
        m_painter.drawEllipse(62, 118, 16, 28);
        m_painter.drawEllipse(162, 118, 16, 28);
        if (!m_isWoman && m_age > 30 && m_dice.Chance(25)) {
            m_painter.setBrush(m_hair);
            m_painter.drawEllipse(70, 72, 100, 127);
        }
        m_painter.setBrush(m_skin);
        m_painter.drawEllipse(70, 62, 100, 126);

        QPainterPath top(QPointF(68, 122));
        top.cubicTo(58, 30, 182, 30, 172, 122);
        if (m_isWoman)
            top.cubicTo(160, 92, 130, 84, 108, 80);
        else
            top.cubicTo(164, 84, 140, 86, 120, 86);
        top.cubicTo(92, 86, 78, 96, 68, 122);
        m_painter.setBrush(m_hair);
        m_painter.drawPath(top);
    }

    void PaintFeatures() {
        for (const int x : eyePlaces) {
            m_painter.setBrush(Qt::white);
            m_painter.drawEllipse(QPointF(x, 126), 9, 5.5);
            m_painter.setBrush(QColor(0x4a3a2e));
            m_painter.drawEllipse(QPointF(x, 126), 4, 4.6);
        }
        m_painter.setBrush(Qt::NoBrush);
        for (const int x : eyePlaces)
            PaintArc(QRect(x - 12, 108, 24, 14), 30, 120, m_hair.darker(125),
                     m_isWoman ? 2.4 : 3.6);
        PaintArc(QRect(112, 138, 16, 12), 200, 140, m_skin.darker(130), 2);
        PaintArc(QRect(100, 148, 40, 20), 205, 130,
                 m_isWoman ? QColor(0xb5564f) : m_skin.darker(150), 3);
    }

    void PaintGlasses() {
        m_painter.setPen(QPen(QColor(0x3a3f47), 2.2));
        for (const int x : eyePlaces)
            m_painter.drawRoundedRect(x - 16, 114, 32, 25, 10, 10);
        m_painter.drawLine(114, 124, 126, 124);
    }

    /// Angles in degrees, counterclockwise from the right.
    void PaintArc(QRect place, int from, int length, const QColor& colour, double width) {
        m_painter.setPen(QPen(colour, width, Qt::SolidLine, Qt::RoundCap));
        m_painter.drawArc(place, from * 16, length * 16);
    }

    QPainter m_painter;
    bool m_isWoman;
    int m_age;
    QColor m_skin;
    QColor m_hair;
    Dice& m_dice;
};

}  // namespace

QByteArray Demo::DrawPortrait(bool isWoman, int age, Dice& dice) {
    QImage image(240, 300, QImage::Format_RGB32);
    Portrait(image, isWoman, age, dice).Paint();
    QByteArray file;
    QBuffer buffer(&file);
    image.save(&buffer, "JPG", 88);
    return file;
}
