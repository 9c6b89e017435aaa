#pragma once

#include <QImage>
#include <QWidget>

class QIODevice;

/// A picture at its own size or fitted into the box, enlarged and reduced by the user.
class PictureBox : public QWidget {
    Q_OBJECT

public:
    enum class Fit { OwnSize, Scaled };

    explicit PictureBox(QWidget* parent = nullptr);

    /// False, and the box stays as it was, when the file is missing or no picture.
    bool ShowFile(const QString& path, Fit fit = Fit::Scaled);
    /// The bytes of such a file.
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
