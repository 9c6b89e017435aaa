#include "ui/looks/drawnicon.h"

#include <QIconEngine>
#include <QPainter>

#include <algorithm>

namespace {

using Draw = std::function<void(QPainter& painter, const QRect& place)>;

class DrawingEngine : public QIconEngine {
public:
    DrawingEngine(const Draw& draw, IconShape shape) : m_draw(draw), m_shape(shape) {}

    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override {
        const int side = std::min(size.width(), size.height());
        return m_shape == IconShape::Square ? QSize(side, side) : size;
    }

    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
        painter->save();
        if (mode == QIcon::Disabled)
            painter->setOpacity(0.4 * painter->opacity());
        m_draw(*painter, place);
        painter->restore();
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1);
    }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state,
                         qreal scale) override {
        QPixmap picture(actualSize(size, mode, state));
        picture.fill(Qt::transparent);
        picture.setDevicePixelRatio(scale);
        QPainter painter(&picture);
        paint(&painter, QRect({}, picture.deviceIndependentSize().toSize()), mode, state);
        return picture;
    }

    QIconEngine* clone() const override { return new DrawingEngine(m_draw, m_shape); }

private:
    Draw m_draw;
    IconShape m_shape;
};

}  // namespace

QIcon DrawnIcon(const Draw& draw, IconShape shape) {
    return QIcon(new DrawingEngine(draw, shape));
}
