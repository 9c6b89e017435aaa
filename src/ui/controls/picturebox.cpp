#include "ui/controls/picturebox.h"

#include <QBuffer>
#include <QClipboard>
#include <QFile>
#include <QGuiApplication>
#include <QImageReader>
#include <QPainter>

#include <algorithm>

namespace {

// Photographs are reduced to this size, since they are larger than any screen and would fill the
// memory.
constexpr int longestSide = 4096;

QImage ReadPicture(QIODevice& source) {
    QImageReader reader(&source);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    if (std::max(size.width(), size.height()) > longestSide)
        reader.setScaledSize(size.scaled(longestSide, longestSide, Qt::KeepAspectRatio));
    return reader.read();
}

}  // namespace

PictureBox::PictureBox(QWidget* parent) : QWidget(parent) {
    setFocusPolicy(Qt::ClickFocus);
    setAccessibleName(QStringLiteral("Картинка"));
}

bool PictureBox::ShowFile(const QString& path, Fit fit) {
    QFile file(path);
    return file.open(QFile::ReadOnly) && Show(file, fit);
}

bool PictureBox::ShowData(const QByteArray& data, Fit fit) {
    QBuffer buffer;
    buffer.setData(data);
    buffer.open(QBuffer::ReadOnly);
    return Show(buffer, fit);
}

bool PictureBox::Show(QIODevice& source, Fit fit) {
    const QImage image = ReadPicture(source);
    if (image.isNull())
        return false;
    m_image = image;
    m_fit = fit;
    m_zoom = 1;
    update();
    return true;
}

void PictureBox::Clear() {
    m_image = {};
    update();
}

void PictureBox::ZoomIn() {
    m_zoom *= 1.25;
    update();
}

void PictureBox::ZoomOut() {
    m_zoom = std::max(m_zoom / 2, 0.1);
    update();
}

void PictureBox::CopyToClipboard() const {
    if (HasPicture())
        QGuiApplication::clipboard()->setImage(m_image);
}

QSize PictureBox::sizeHint() const {
    return {160, 120};
}

QRectF PictureBox::PictureRect() const {
    QSizeF size = m_image.size();
    if (m_fit == Fit::Scaled)
        size.scale(this->size(), Qt::KeepAspectRatio);
    QRectF rect({}, size * m_zoom);
    rect.moveCenter(QRectF(this->rect()).center());
    return rect;
}

void PictureBox::paintEvent(QPaintEvent*) {
    if (!HasPicture())
        return;
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(PictureRect(), m_image);
}
