#include "ui/boxes/thumbnails.h"

#include "ui/looks/drawnicon.h"

#include <QFileDialog>
#include <QFileIconProvider>
#include <QImageReader>
#include <QListView>
#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int side = 96;

QImage ReadSmall(const QString& path) {
    QImageReader reader(path);
    reader.setAutoTransform(true);
    // Reads twice the size, for screens with a high resolution.
    if (const QSize size = reader.size(); size.isValid())
        reader.setScaledSize(size.scaled(2 * side, 2 * side, Qt::KeepAspectRatio));
    QImage picture = reader.read();
    if (picture.isNull()) {
        picture = QImage(1, 1, QImage::Format_ARGB32);
        picture.fill(Qt::transparent);
    }
    return picture;
}

/// Returns an icon that reads its file when it is first painted, so that only visible files are
/// read.
QIcon Thumbnail(const QString& path) {
    return DrawnIcon([path, picture = QImage()](QPainter& painter, const QRect& place) mutable {
        if (picture.isNull())
            picture = ReadSmall(path);
        QRect fitting({}, picture.size().scaled(place.size(), Qt::KeepAspectRatio));
        fitting.moveCenter(place.center());
        painter.drawImage(fitting, picture);
    });
}

class Thumbnails : public QFileIconProvider {
public:
    using QFileIconProvider::icon;
    QIcon icon(const QFileInfo& file) const override {
        static const QList<QByteArray> formats = QImageReader::supportedImageFormats();
        return formats.contains(file.suffix().toLower().toLatin1()) ? Thumbnail(file.filePath())
                                                                    : QFileIconProvider::icon(file);
    }
};

}  // namespace

void ShowThumbnails(QFileDialog& dialog) {
    static Thumbnails thumbnails;
    dialog.setIconProvider(&thumbnails);
    dialog.setViewMode(QFileDialog::List);
    if (auto* files = dialog.findChild<QListView*>(u"listView"_s))
        files->setIconSize({side, side});
}
