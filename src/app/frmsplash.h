#pragma once

#include "ui/windows/appwindow.h"

#include <QLabel>

/// The splash window, which shows the program's name and the current start-up step.
class frmSplash : public AppWindow {
    Q_OBJECT

public:
    frmSplash();

    QLabel* const lblStatus;

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// Shows the text and returns once it has been painted.
void ShowSplashStep(const QString& text);
/// Paints the text without letting any other event run. Returns the previous one.
QString ReplaceSplashStep(const QString& text);
