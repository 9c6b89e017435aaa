#pragma once

#include "db/choices.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/windows/appwindow.h"

#include <optional>

/// Any number of a list and, when asked for, one user.
class frmListChecked : public AppWindow {
    Q_OBJECT

public:
    /// Nothing when the user cancelled.
    static std::optional<Checked> Ask(const ChecklistChoice& choice);

private:
    explicit frmListChecked(const ChecklistChoice& choice);
    Checked Chosen() const;

    ComboBox* const cboUser;
    ListBox* const lstList;
};
