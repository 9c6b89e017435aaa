#pragma once

#include <QFrame>
#include <QIcon>
#include <QList>
#include <QStatusBar>
#include <QTimer>

/// One panel of a status bar. Its object name is its key, and its tool tip explains its contents.
class StatusPanel : public QFrame {
    Q_OBJECT

public:
    explicit StatusPanel(QWidget* parent = nullptr);

    QString Text() const { return m_text; }
    /// Sets the text and the picture beside it.
    void SetText(const QString& text, const QIcon& picture = {});
    /// Shows a text for some seconds, typed out letter by letter, and returns at once. Then
    /// "Готово" follows, unless another text has been set in the meantime.
    void ShowNotice(const QString& text, double seconds, const QIcon& picture = {});
    /// Makes the text blink twice. Returns at once.
    void Blink();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    /// A step of the animation: the length of the text that is shown, and for how long.
    struct Frame {
        qsizetype length;
        int milliseconds;
    };

    void Play(const QList<Frame>& frames);
    void ShowNextFrame();
    int PictureWidth() const;

    QString m_text;
    QIcon m_picture;
    /// The remaining steps of the animation. `m_text` has its final value from the start, since
    /// other code reads it.
    QList<Frame> m_frames;
    QTimer m_nextFrame;
    int m_notices = 0;  ///< How many have been shown.
};

/// The first panel takes up the space that the others leave.
class StatusBar : public QStatusBar {
    Q_OBJECT

public:
    using QStatusBar::QStatusBar;

    StatusPanel& AddPanel(const QString& key, const QString& tip);
    const QList<StatusPanel*>& Panels() const { return m_panels; }

private:
    QList<StatusPanel*> m_panels;
};

/// Shows or hides the panels. The text contains a flag for each panel, separated by blanks. If
/// there are fewer flags than panels, all panels are shown.
void SetVisibilityFromText(const StatusBar& bar, const QString& flags);
