#pragma once

#include "ui/windows/appwindow.h"

/// "О программе".
class frmAbout : public AppWindow {
    Q_OBJECT

public:
    frmAbout();
};
