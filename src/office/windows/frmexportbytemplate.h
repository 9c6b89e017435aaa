#pragma once

#include "office/windows/templatedialog.h"

/// Makes a document from a template for the current record, or for all records that a table shows.
class frmExportByTemplate : public TemplateDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid, DocumentKind kind);

private:
    frmExportByTemplate(MyGrid& grid, const RowSource& rows, DocumentKind kind);

    QLayout* MakeFileRows();
    QWidget* MakeMoreOptions();
    void ShowChoices(const RowSource& rows);
    TemplateChoices Chosen() const override;
    void ShowMore(bool shown);
    void FitHeight();
    void SwitchToFolder(bool eachRecord);
    void ProposeFile(const RowSource& rows);
    void UpdateControls();

    void OfferDefaultTemplate(const RowSource& rows) override;
    void ChooseTemplate();
    void OpenTemplate();
    void ChooseOutput();

    void Accept() override;
    bool CheckTemplate();
    bool CheckFolder(const QString& output);
    std::optional<OutputFile> AskForFile(
        const std::function<QString(const QString& folder)>& nameIn);
    void MakeOneDocument();
    void MakeFiles(const RowSource& rows);
    void MakePages(const RowSource& rows);

    /// The output file while the box shows its folder.
    QString m_rememberedFile;

    QLabel* lblFile = nullptr;
    QLineEdit* txtFileOrFolder = nullptr;
    QPushButton* lblMore = nullptr;
    QWidget* picContMore = nullptr;
    QCheckBox* chkEachRecord = nullptr;
    QCheckBox* chkNewPageBefore = nullptr;
    QCheckBox* chkAutoFit = nullptr;
};
