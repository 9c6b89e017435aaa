#pragma once

#include "export/windows/documentdialog.h"
#include "office/templates/templatechoices.h"

class QLineEdit;

/// Exports a table to HTML: all its rows as a plain page, or a template that is filled for the
/// current record.
class frmExportToHtml : public DocumentDialog {
    Q_OBJECT

public:
    static void FormOpen(MyGrid& grid);

private:
    explicit frmExportToHtml(MyGrid& grid);

    QWidget* MakeTemplateFrame();
    QWidget* MakeOutputFrame();
    void ShowChoices(const RowSource& rows);
    TemplateChoices Chosen() const;
    void UpdateControls();

    void SettleTemplate(const RowSource& rows);
    void OfferDefaultTemplate(const RowSource& rows);
    void ChooseTemplate();
    void OpenTemplate();
    void ChooseFile();
    void EditFormula();
    QString FileByFormula(const RowSource& rows, const std::optional<SourceRecord>& record) const;

    void Accept() override;
    bool Check(const TemplateChoices& chosen);
    void Unloading() override;

    /// As they were loaded, with the default formula when none is stored.
    TemplateChoices m_choices;
    /// The output that the formula gave. While the user leaves it, it follows the current record.
    QString m_proposedFile;

    QCheckBox* chkUseTemplate = nullptr;
    QLineEdit* txtTemplate = nullptr;
    QAbstractButton* cmdChooseTemplateFile = nullptr;
    QAbstractButton* cmdOpenTemplate = nullptr;
    QLineEdit* txtFile = nullptr;
    QCheckBox* chkOpenAfter = nullptr;
    QCheckBox* chkSubtablesFieldsHeaders = nullptr;
    QCheckBox* chkSubtablesFieldsFooters = nullptr;
    QLineEdit* txtSaveFileNameInField = nullptr;
};
