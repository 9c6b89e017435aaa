#pragma once

#include "ui/windows/appwindow.h"

class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;

/// The dialog that exchanges changes between the open database and another replica of its set.
class frmSynchronize : public AppWindow {
    Q_OBJECT

public:
    /// Returns as soon as the dialog or a refusal has been shown.
    static void FormOpen();

private:
    frmSynchronize();
    QWidget* MakeOptionsBox();
    QWidget* MakeButtons();

    void FollowInternetOption();
    void ChooseFile();
    void Run();

    void Unloading() override;

    QLabel* lblDBToSynch = nullptr;
    QLineEdit* txtDBToSynch = nullptr;
    QPushButton* cmdChooseFile = nullptr;
    QComboBox* cboDir = nullptr;
    QCheckBox* chkInternet = nullptr;
};
