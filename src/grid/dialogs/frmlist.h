#pragma once

#include "db/choices.h"
#include "ui/controls/namebox.h"
#include "ui/windows/appwindow.h"

/// A dialog in which the user chooses one of several tables or types another text.
class frmList : public AppWindow {
    Q_OBJECT

public:
    /// Returns an empty text when the user cancels.
    static QString Ask(const ListChoice& choice);

private:
    explicit frmList(const ListChoice& choice);

    NameBox* const cboList;
};
