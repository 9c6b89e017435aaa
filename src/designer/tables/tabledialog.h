#pragma once

#include "ui/windows/appwindow.h"

#include <QDialogButtonBox>

/// The frame of a modeless dialog that edits settings of one table. OK and Apply store them; a
/// failure is reported once and leaves the dialog open. Users who are not administrators can only
/// look and cancel.
class TableDialog : public AppWindow {
protected:
    using AppWindow::AppWindow;

    QDialogButtonBox* MakeButtons(bool hasApply = false);
    /// Call it when all controls are made and filled.
    void LockUnlessAdministrator();
    /// Stores what is shown, including an open cell. Returns false when that was refused or failed.
    bool Apply();

    /// Returns false, after telling the user why, when an input is refused. Throws on failure.
    virtual bool Store() = 0;
    void Unloading() override;
};
