#pragma once

#include "ui/windows/appwindow.h"

#include <QLabel>

/// Tells who is starting, and what is being done.
class frmSplash : public AppWindow {
    Q_OBJECT

public:
    frmSplash();

    QLabel* const lblStatus;

protected:
    void paintEvent(QPaintEvent* event) override;
};

/// Comes back when it is seen.
void ShowSplashStep(const QString& text);
