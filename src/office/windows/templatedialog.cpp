/*
 * Carries the user's template choices between storage and the controls. They are loaded for the
 * table and the kind when the dialog is built, shown by `ShowCommonChoices` and read back by
 * `CommonChoices` over a copy of the loaded ones. When the dialog closes, whatever the derived
 * dialog returns from `Chosen` is stored. The output box belongs to the derived dialog, so its
 * text or the box itself comes in as a parameter.
 */
#include "office/windows/templatedialog.h"

#include "db/upkeep/folders.h"
#include "grid/dialogs/exportquestions.h"
#include "office/templates/defaulttemplates.h"
#include "office/templates/documentfiles.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "util/messages.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>

using namespace Qt::StringLiterals;

// The base class is built first, so `Table()` can already serve to load the choices. The controls
// show none of them until `ShowCommonChoices` runs.
TemplateDialog::TemplateDialog(MyGrid& grid, DocumentKind kind, const QString& subTablesTip,
                               const QString& positionKey)
    : DocumentDialog(grid, positionKey),
      m_choices(TemplateChoices::Load(Table(), kind)),
      txtTemplate(Named<QLineEdit>("txtTemplate")),
      chkOpenAfter(MakeCheckBox("chkOpenAfter", u"Открыть файл после создания"_s)),
      chkSubtablesFieldsHeaders(MakeCheckBox("chkSubtablesFieldsHeaders",
                                             u"Выводить заголовки полей подчиненных таблиц"_s,
                                             subTablesTip.arg(u"заголовки"))),
      chkSubtablesFieldsFooters(MakeCheckBox("chkSubtablesFieldsFooters",
                                             u"Выводить итоги полей подчиненных таблиц"_s,
                                             subTablesTip.arg(u"итоги"))),
      lblSaveFileNameInField(Named<QLabel>(
          "lblSaveFileNameInField", u"Вставить ссылку на сгенерированный документ в поле"_s)),
      txtSaveFileNameInField(Named<QLineEdit>("txtSaveFileNameInField")) {
    lblSaveFileNameInField->setBuddy(txtSaveFileNameInField);
    SetTip(
        lblSaveFileNameInField,
        u"Для сохранения ссылки на сгенерированный документ в поле главной или подчиненной таблицы "
        u"введите внутреннее имя поля, например [Field1] или [tblSubtable].[Field1]"_s);
}

QLabel* TemplateDialog::MakeHelp(const QString& text) {
    auto* help = Named<QLabel>("txtTip", text);
    // Keeps Qt from taking angle brackets in the help for rich text.
    help->setTextFormat(Qt::PlainText);
    help->setWordWrap(true);
    return help;
}

void TemplateDialog::ShowCommonChoices() {
    txtTemplate->setText(m_choices.templateName);
    chkOpenAfter->setChecked(m_choices.openAfter);
    chkSubtablesFieldsHeaders->setChecked(m_choices.subTableHeaders);
    chkSubtablesFieldsFooters->setChecked(m_choices.subTableFooters);
    txtSaveFileNameInField->setText(m_choices.saveFileNameInField);
}

TemplateChoices TemplateDialog::CommonChoices(const QString& output) const {
    // Starting from the loaded choices keeps those that have no common control, such as the kind
    // and the formula.
    TemplateChoices chosen = m_choices;
    chosen.templateName = txtTemplate->text().trimmed();
    const QString typed = output.trimmed();
    // An empty box stays empty instead of going through `FullDocumentPath`, so a caller can still
    // see that no file was typed.
    chosen.output = typed.isEmpty() ? typed : FullDocumentPath(typed);
    chosen.openAfter = chkOpenAfter->isChecked();
    chosen.subTableHeaders = chkSubtablesFieldsHeaders->isChecked();
    chosen.subTableFooters = chkSubtablesFieldsFooters->isChecked();
    chosen.saveFileNameInField = txtSaveFileNameInField->text();
    return chosen;
}

void TemplateDialog::ChooseDefaultTemplate(const RowSource& rows) {
    // Remembered before the folder may be made. Someone who was just asked about a missing folder
    // is not asked about a default template as well.
    const bool hadFolder = QFileInfo(GetTemplatesFolder()).isDir();
    if (!hadFolder)
        CreateFolderAndTemplates(GetTemplatesFolder());
    txtTemplate->setText(FindDefaultTemplate(rows.Caption(), m_choices.kind));
    if (hadFolder && txtTemplate->text().isEmpty())
        OfferDefaultTemplate(rows);
}

void TemplateDialog::EditFormula(QLineEdit* outputBox) {
    SetFocusSafe(outputBox);
    const std::optional<RowSource> rows = Rows();
    if (!rows)
        return;
    // Loaded afresh, so the question shows the formula that is stored now. The one in `m_choices`
    // steps in when none is stored.
    const QString stored = TemplateChoices::Load(Table(), m_choices.kind).fileFormula;
    const QString formula = InputFileNameFormula(
        *rows, stored.isEmpty() ? m_choices.fileFormula : stored, KindExtension(m_choices.kind));
    // An empty answer changes nothing, and the user is told only when storing succeeded.
    if (!formula.isEmpty() && m_choices.StoreFormula(formula))
        TellFormulaStored();
}

void TemplateDialog::Unloading() {
    DocumentDialog::Unloading();
    // `Chosen` is virtual and reads the controls, so this must happen while the derived dialog
    // still exists; the base destructor would be too late.
    Chosen().Store();
}
