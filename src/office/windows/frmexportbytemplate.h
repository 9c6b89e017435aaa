#pragma once

#include "export/windows/documentdialog.h"
#include "office/templates/templatechoices.h"

class QLabel;
class QLineEdit;

/// Makes a document from a template for the current record, or for all records that a table shows.
class frmExportByTemplate : public DocumentDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid, DocumentKind kind);

private:
    frmExportByTemplate(MyGrid& grid, const RowSource& rows, DocumentKind kind);

    QLayout* MakeFileRows();
    QWidget* MakeMoreOptions();
    void ShowChoices(const RowSource& rows);
    TemplateChoices Chosen() const;
    void ShowMore(bool shown);
    void FitHeight();
    void SwitchToFolder(bool eachRecord);
    void UpdateControls();

    void ChooseDefaultTemplate(const RowSource& rows);
    void OfferDefaultTemplate(const RowSource& rows);
    void ChooseTemplate();
    void OpenTemplate();
    void ChooseOutput();
    void EditFormula();

    void Accept() override;
    bool CheckTemplate();
    bool CheckOutput(const QString& output);
    QString NameInOutputFolder(const SourceRecord& record) const;
    void MakeOneDocument();
    void MakeFiles(const RowSource& rows);
    void MakePages(const RowSource& rows);
    void Unloading() override;

    /// As they were loaded, with the default formula when none is stored.
    TemplateChoices m_choices;
    /// The output that the formula gave. While the user leaves it, it follows the current record.
    QString m_proposedFile;
    /// The output file while the box shows its folder.
    QString m_rememberedFile;

    QLineEdit* txtTemplate = nullptr;
    QLabel* lblFile = nullptr;
    QLineEdit* txtFileOrFolder = nullptr;
    QCheckBox* chkOpenAfter = nullptr;
    QPushButton* lblMore = nullptr;
    QWidget* picContMore = nullptr;
    QCheckBox* chkSubtablesFieldsHeaders = nullptr;
    QCheckBox* chkSubtablesFieldsFooters = nullptr;
    QCheckBox* chkEachRecord = nullptr;
    QCheckBox* chkNewPageBefore = nullptr;
    QCheckBox* chkAutoFit = nullptr;
    QLineEdit* txtSaveFileNameInField = nullptr;
};
