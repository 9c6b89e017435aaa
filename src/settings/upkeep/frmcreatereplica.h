#pragma once

#include "db/replicas/newreplica.h"
#include "ui/windows/appwindow.h"

class ListEditor;
class QCheckBox;
class QLineEdit;

/// The dialog that makes a full, partial or read-only replica of the open database.
class frmCreateReplica : public AppWindow {
    Q_OBJECT

public:
    /// Returns as soon as the dialog or a refusal has been shown.
    static void FormOpen();

private:
    frmCreateReplica();
    QLayout* MakeFileRow();
    QWidget* MakeOptionsBox();
    QWidget* MakeFiltersPane();
    QWidget* MakeButtons();

    void ChooseFile();
    NewReplica TypedReplica() const;
    void Run();

    void Unloading() override;

    QLineEdit* txtNewReplica = nullptr;
    QCheckBox* chkBackup = nullptr;
    QCheckBox* chkMakeReadOnly = nullptr;
    QCheckBox* chkPartial = nullptr;
    ListEditor* grdPartial = nullptr;
};
