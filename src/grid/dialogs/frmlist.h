#pragma once

#include "db/choices.h"
#include "ui/controls/combobox.h"
#include "ui/windows/appwindow.h"

/// One of a list, or what the user types in its place.
class frmList : public AppWindow {
    Q_OBJECT

public:
    /// Empty when he cancelled.
    static QString Ask(const ListChoice& choice);

private:
    explicit frmList(const ListChoice& choice);

    ComboBox* const cboList;
};
