#pragma once

#include "db/choices.h"
#include "ui/controls/combobox.h"
#include "ui/windows/appwindow.h"

/// A dialog in which the user chooses one item of a list or types another text.
class frmList : public AppWindow {
    Q_OBJECT

public:
    /// Returns an empty text when the user cancels.
    static QString Ask(const ListChoice& choice);

private:
    explicit frmList(const ListChoice& choice);

    ComboBox* const cboList;
};
