#pragma once

#include "db/choices.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/windows/appwindow.h"

#include <optional>

/// A dialog in which the user ticks any items of a list and, optionally, chooses a user.
class frmListChecked : public AppWindow {
    Q_OBJECT

public:
    /// Returns no value when the user cancels.
    static std::optional<Checked> Ask(const ChecklistChoice& choice);

private:
    explicit frmListChecked(const ChecklistChoice& choice);
    Checked Chosen() const;

    ComboBox* const cboUser;
    ListBox* const lstList;
};
