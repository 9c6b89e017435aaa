#pragma once

#include "export/windows/documentdialog.h"
#include "office/templates/templatechoices.h"

class QCheckBox;
class QLabel;
class QLineEdit;

/// What the dialogs for Word, Excel and HTML templates have in common: the user's choices, which
/// are stored when the dialog closes, and the controls for those that every kind has. The derived
/// dialog places these controls and adds its own.
class TemplateDialog : public DocumentDialog {
    Q_OBJECT

protected:
    /// `subTablesTip` is the tip of both check boxes for sub-tables; "%1" in it stands for the
    /// headings or the totals.
    TemplateDialog(MyGrid& grid, DocumentKind kind, const QString& subTablesTip,
                   const QString& positionKey = {});

    static QLabel* MakeHelp(const QString& text);

    /// Shows the choices that every kind has, but for the output.
    void ShowCommonChoices();
    /// Returns the choices with what the common controls show, and with the typed `output`.
    TemplateChoices CommonChoices(const QString& output) const;
    virtual TemplateChoices Chosen() const = 0;

    /// Shows the table's default template, or else offers to make one.
    void ChooseDefaultTemplate(const RowSource& rows);
    virtual void OfferDefaultTemplate(const RowSource& rows) = 0;
    /// Asks for the formula of the output file's name and stores it.
    void EditFormula(QLineEdit* outputBox);

    void Unloading() override;

    /// As they were loaded, with the default formula when none is stored.
    TemplateChoices m_choices;
    /// The output that the formula gave. While the user leaves it, it follows the current record.
    QString m_proposedFile;

    QLineEdit* const txtTemplate;
    QCheckBox* const chkOpenAfter;
    QCheckBox* const chkSubtablesFieldsHeaders;
    QCheckBox* const chkSubtablesFieldsFooters;
    QLabel* const lblSaveFileNameInField;
    QLineEdit* const txtSaveFileNameInField;
};
