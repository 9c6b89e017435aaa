#pragma once

#include "grid/tablewindow.h"
#include "ui/windows/appwindow.h"

class MyGrid;

/// Shows a table or view in a window of its own; several may be open. A pick list hides itself when
/// the user has chosen, and is unloaded when he closes it without a choice.
class frmTable : public AppWindow {
    Q_OBJECT

public:
    frmTable(QWidget* owner, const TableWindow& options, bool chooseMode);

    MyGrid& Grid() const { return *mgrdMain; }
    /// Names the table in the title of the window.
    void SetTableCaption(const QString& caption);

protected:
    bool AboutToClose() override;
    void Unloading() override;
    bool KeyDown(QKeyEvent& event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Place();
    void ShowNewColumn();

    MyGrid* const mgrdMain;
};

/// Returns the window, or null when there is no such table or the window was modal.
frmTable* OpenTableWindow(const TableWindow& options);
