#pragma once

#include "ui/windows/appwindow.h"

class CallingForm;
class MyGrid;

/// What a table window shows and, of a pick list, what is chosen and for whom.
struct TableWindow {
    QString dbTable = {};
    /// Finds the table when the name doesn't.
    QString tableCaption = {};
    /// Filter rows to begin with; see `FilterRow`.
    QString filtersFullString = {};
    /// The user should see the last column, which was just added.
    bool moveRightDown = false;
    /// Comes back when the window is closed.
    bool modal = false;

    /// The field whose value is returned. Empty: by the type of the field that it is chosen for.
    QString returnField = {};
    int returnFieldType = 0;  ///< ADO type
    /// Between several values, those that the control holds already among them. Empty: it takes
    /// one.
    QString multiselectDelimiter = {};
    QWidget* controlForChosen = nullptr;
    CallingForm* callingForm = nullptr;
    /// The form's field that links to the chosen record, and what it takes from there.
    QString foreignKey = {};
    QString otherTableKey = {};
};

/// A table or view in a window of its own, as often as the user likes. As a pick list it is hidden
/// when he has chosen, and unloaded when he closes it without a choice.
class frmTable : public AppWindow {
    Q_OBJECT

public:
    frmTable(QWidget* owner, const TableWindow& options, bool chooseMode);

    MyGrid& Grid() const { return *mgrdMain; }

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

/// Nothing when there is no such table, and when the window was modal and is closed.
frmTable* OpenTableWindow(const TableWindow& options);
/// Lets the user choose one record of the table, or several. Empty when he chose none; nothing has
/// changed then.
QString ChooseFromTable(const TableWindow& options);
