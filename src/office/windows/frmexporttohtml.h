#pragma once

#include "office/windows/templatedialog.h"

/// Exports a table to HTML: all its rows as a plain page, or a template that is filled for the
/// current record.
class frmExportToHtml : public TemplateDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid);

private:
    explicit frmExportToHtml(MyGrid& grid);

    QWidget* MakeTemplateFrame();
    QWidget* MakeOutputFrame();
    void ShowChoices(const RowSource& rows);
    TemplateChoices Chosen() const override;
    void UpdateControls();

    void SettleTemplate(const RowSource& rows);
    void OfferDefaultTemplate(const RowSource& rows) override;
    void ChooseTemplate();
    void OpenTemplate();
    void ChooseFile();
    QString FileByFormula(const RowSource& rows, const std::optional<SourceRecord>& record) const;

    void Accept() override;
    bool Check(const TemplateChoices& chosen);

    QCheckBox* chkUseTemplate = nullptr;
    QAbstractButton* cmdChooseTemplateFile = nullptr;
    QAbstractButton* cmdOpenTemplate = nullptr;
    QLineEdit* txtFile = nullptr;
};
