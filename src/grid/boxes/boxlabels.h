#pragma once

#include <QLabel>

/// The caption of a field box. When it is too long for its line it wraps or ends in "...", and its
/// tip gives all of it.
class BoxCaption : public QLabel {
    Q_OBJECT

public:
    BoxCaption(const QString& caption, const QString& tip);

    void SetWraps(bool wraps);

Q_SIGNALS:
    /// Emitted once for a double click, which would otherwise set a tick and clear it again.
    void Clicked();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void FitText();

    QString m_caption;
    QString m_tip;
    bool m_isSecondClick = false;
};

/// Hides a confidential value behind stars while its control does not have the focus.
class SecretCover : public QLabel {
public:
    /// The control owns the cover.
    explicit SecretCover(QWidget& control);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
};
