#pragma once

#include "db/upkeep/newdatabase.h"
#include "ui/windows/appwindow.h"

#include <QStringList>

class ListBox;
class QCheckBox;
class QLineEdit;

/// The dialog that makes a new database from the open one, or clears tables of the open one.
class frmNewDb : public AppWindow {
    Q_OBJECT

public:
    /// Returns as soon as the dialog is shown.
    static void FormOpen(bool onlyClearDb);

private:
    frmNewDb(bool onlyClearDb, const std::vector<ClearableTable>& tables);
    QWidget* MakeFileBox();
    QWidget* MakeTablesBox();
    QWidget* MakeButtons();

    void ChooseFile();
    QStringList TickedTables() const;
    /// These return false when the work was refused or has failed.
    bool Clear();
    bool Create();
    void Run();

    void Unloading() override;

    const bool m_onlyClearDb;
    QLineEdit* txtDbFile = nullptr;
    QCheckBox* chkRecreateDbStructure = nullptr;
    ListBox* lstClearTables = nullptr;
};
