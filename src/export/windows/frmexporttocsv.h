/*
 * Declares the CSV dialog, which other code can open only through `FormOpen`, while its base class
 * supplies the rows and the buttons.
 */
#pragma once

#include "export/windows/documentdialog.h"

class ComboBox;
class QLineEdit;
struct ContentMemory;

/// Exports the rows that a table shows into a text file with separators.
class frmExportToCsv : public DocumentDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid);

private:
    frmExportToCsv(MyGrid& grid, const QString& file);

    QWidget* MakePanel();
    ContentMemory Memory() const;
    QString File() const;
    void ChooseFile();
    void EditFormula();
    bool CheckFile(const QString& file);
    void Accept() override;
    void Unloading() override;

    // The controls are null until the constructor calls `MakePanel`, so nothing may use them
    // before that.
    QLineEdit* txtFile = nullptr;
    ComboBox* cboDelimiter = nullptr;
    QCheckBox* chkFieldsHeaders = nullptr;
    QCheckBox* chkFieldsFooters = nullptr;
    QCheckBox* chkOpenAfter = nullptr;
};
