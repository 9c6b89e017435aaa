#pragma once

#include <QImage>
#include <QWidget>

class QIODevice;

/// Shows a picture in its own size or fitted into the box. The user can enlarge and reduce it.
class PictureBox : public QWidget {
    Q_OBJECT

public:
    enum class Fit { OwnSize, Scaled };

    explicit PictureBox(QWidget* parent = nullptr);

    /// Returns false, and keeps the old picture, when the file is missing or is no picture.
    bool ShowFile(const QString& path, Fit fit = Fit::Scaled);
    /// Does the same with the contents of such a file.
    bool ShowData(const QByteArray& data, Fit fit = Fit::Scaled);
    void Clear();
    bool HasPicture() const { return !m_image.isNull(); }

    void ZoomIn();
    void ZoomOut();
    void CopyToClipboard() const;

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool Show(QIODevice& source, Fit fit);
    QRectF PictureRect() const;

    QImage m_image;
    Fit m_fit = Fit::Scaled;
    double m_zoom = 1;
};
