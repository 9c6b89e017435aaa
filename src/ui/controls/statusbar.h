#pragma once

#include <QFrame>
#include <QIcon>
#include <QList>
#include <QStatusBar>
#include <QTimer>

/// One panel of a status bar. Its name is its key, its tip says what it shows.
class StatusPanel : public QFrame {
    Q_OBJECT

public:
    explicit StatusPanel(QWidget* parent = nullptr);

    QString Text() const { return m_text; }
    /// The picture goes with the text.
    void SetText(const QString& text, const QIcon& picture = {});
    /// Comes back at once; the text is typed out. After the seconds it gives way to "Готово",
    /// unless another one came meanwhile.
    void ShowNotice(const QString& text, double seconds, const QIcon& picture = {});
    /// Twice; comes back at once.
    void Blink();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    /// So much of the text is drawn for so long.
    struct Frame {
        qsizetype length;
        int milliseconds;
    };

    void Play(const QList<Frame>& frames);
    void ShowNextFrame();
    int PictureWidth() const;

    QString m_text;
    QIcon m_picture;
    /// Only the drawing lags behind; the text is whole from the start, for others rely on it.
    QList<Frame> m_frames;
    QTimer m_nextFrame;
};

/// The first panel takes the room that the others leave.
class StatusBar : public QStatusBar {
    Q_OBJECT

public:
    using QStatusBar::QStatusBar;

    StatusPanel& AddPanel(const QString& key, const QString& tip);
    const QList<StatusPanel*>& Panels() const { return m_panels; }

private:
    QList<StatusPanel*> m_panels;
};

/// One flag a panel, parted by blanks. With fewer flags than panels all are shown.
void SetVisibilityFromText(const StatusBar& bar, const QString& flags);
