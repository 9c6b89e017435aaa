#pragma once

#include "export/windows/documentdialog.h"
#include "office/templates/exportchoices.h"
#include "ui/controls/listbuttons.h"

class FieldRulesPane;
class QLineEdit;
class QRadioButton;

/// Exports the rows that a table shows into a new document of Word or Excel.
class frmExportTable : public DocumentDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid, DocumentKind kind);

private:
    frmExportTable(MyGrid& grid, const RowSource& rows, DocumentKind kind);

    QLayout* MakeFileRows();
    QLayout* MakeOptions();
    QLayout* MakeFieldsPane(const QString& tableCaption);
    QWidget* MakeSubTablesPane();
    void FillLists(const RowSource& rows);
    void ShowChoices(const RowSource& rows);
    ExportChoices Chosen() const;

    void ShowRules(bool shown);
    void FollowField();
    void FollowSubTables();
    void ChooseFile();
    void EditFileFormula();
    void EditCaptionFormula();
    void Accept() override;
    void Unloading() override;

    /// As they were loaded, with the formulas that were stored since.
    ExportChoices m_choices;
    /// Each check box with the choice that it shows.
    std::vector<std::pair<QCheckBox*, bool ExportChoices::*>> m_boxes;
    ListButtons m_moveButtons;

    QLineEdit* txtFile = nullptr;
    QLineEdit* txtDocumentCaption = nullptr;
    QRadioButton* optOrientPortrait = nullptr;
    QRadioButton* optOrientLandscape = nullptr;
    ListBox* lstFields = nullptr;
    QPushButton* lblMore = nullptr;
    FieldRulesPane* picFieldsRools = nullptr;
    QWidget* picSubTables = nullptr;
    ListBox* lstSubTables = nullptr;
};
