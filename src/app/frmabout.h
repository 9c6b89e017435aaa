#pragma once

#include "ui/windows/appwindow.h"

/// The window "О программе".
class frmAbout : public AppWindow {
    Q_OBJECT

public:
    frmAbout();
};
