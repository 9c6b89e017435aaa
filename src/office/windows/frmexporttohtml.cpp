/*
 * Runs the dialog that exports a table to an HTML file, with a template or without one. FormOpen
 * replaces an open window of this kind, fills the new one, opens it and then settles the template.
 * Accept renews an untouched proposed name, completes the extension, lets Check refuse bad input,
 * and calls ExportToHtml with the window hidden. m_proposedFile links these steps: it holds the
 * name the program last put into txtFile, so that a name typed by the user can be told from it.
 */
#include "office/windows/frmexporttohtml.h"

#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "export/writers/defaulthtmltemplate.h"
#include "export/writers/htmlexport.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "office/templates/defaulttemplates.h"
#include "office/templates/documentfiles.h"
#include "office/templates/filenamefield.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/frmtip.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/icons.h"
#include "ui/services/shell.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <QCheckBox>
#include <QDir>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// The dot belongs to it, because Accept adds it to the name as it is: "report" becomes
// "report.htm".
const QString Extension = u".htm"_s;
const QString Help =
    u"Генерация HTML документов на основе шаблона по текущей записи таблицы или для всей таблицы "
    u"(без шаблона). Файл-шаблон - это документ HTML, содержащий набор закладок вида [FieldName] "
    u"или [tblTable].[FieldName]. Названия закладок должны соответствовать названиям полей текущей "
    u"таблицы, полей подчиненных таблиц, именам подчиненных таблиц или глобальных констант."_s;
// The place %1 is still open when the text goes to TemplateDialog.
const QString HtmlSubTablesTip =
    u"При наличии в шаблоне закладок для подчиненных таблиц вида \"tblSubtable\" будут выводиться "
    u"%1 полей подчиненной таблицы"_s;
// A raw string keeps the quotes and line breaks of the markup without escapes. The line of dots
// parts two samples: a page around one tag for the table, and a layout with single fields and a
// sub-table.
const QString Examples =
    uR"(
<html>
     <h1>Моя таблица</h1>
     <table border=1>[qdfMain]</table>
     <h6>© Моя клиника</h6>
</html>
•••
<html>
     <table border=0 class=Class1 name=Layout>
        <col><col style="color: red"><col style="visibility: hidden">
        <tr><td colspan=9><b>Мой документ</b></td></tr>
        <tr><td>[Field1]</td><td>[Field2]</td><td>[Field3]</td></tr>
        <tr><td colspan=9>[tblSubtable]</td></tr>
     </table>
</html>
)"_s;

// Returns the layout, since the callers fill it; they reach the frame itself through parentWidget.
QGridLayout* MakeFrame(const char* name) {
    auto* frame = Named<QFrame>(name);
    frame->setFrameShape(QFrame::StyledPanel);
    return new QGridLayout(frame);
}

/// The file need not exist, since a template can be made afterwards. Replacing an output is asked
/// about at OK.
QString AskForPage(QLineEdit& box, const QString& folder) {
    // Filter 2, counted from one, is the one for HTML. An empty answer makes both callers leave
    // their box unchanged.
    return ShowDialogSave({.title = {},
                           .fileName = box.text(),
                           .filter = u"Все файлы (*.*)|*.*|HTML файлы (*.htm)|*.htm;*.html"_s,
                           .filterIndex = 2,
                           .initialFolder = folder,
                           .focusControl = &box,
                           .confirmOverwrite = false});
}

}  // namespace

void frmExportToHtml::FormOpen(MyGrid& grid) {
    // The rows are asked for before the old window is closed, so a grid that gives none leaves
    // that window alone.
    const std::optional<RowSource> rows = RowSourceOf(grid);
    if (!rows)
        return;
    CloseFormByName(u"frmExportToHtml"_s);
    auto* window = new frmExportToHtml(grid);
    // The boxes are filled before the window opens. The template is settled after that, so that
    // its notice appears with the window already there, and the focus goes to the file name last.
    window->ShowChoices(*rows);
    window->Open();
    window->SettleTemplate(*rows);
    SetFocusSafe(window->txtFile);
}

frmExportToHtml::frmExportToHtml(MyGrid& grid)
    : TemplateDialog(grid, DocumentKind::Html, HtmlSubTablesTip) {
    setWindowTitle(u"Экспорт в формат HTML"_s);
    setWindowIcon(GetIcon(u"ExportToHtml"_s));

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(MakeHelp(Help));
    layout->addWidget(MakeTemplateFrame());
    layout->addWidget(MakeOutputFrame(), 1);
    layout->addWidget(MakeDialogButtons());

    // Connected only when all the parts exist, since UpdateControls uses widgets from both frames
    // and the OK button. ShowChoices runs later, so filling the boxes sets off these signals.
    connect(chkUseTemplate, &QCheckBox::toggled, this, &frmExportToHtml::UpdateControls);
    connect(txtFile, &QLineEdit::textChanged, this, &frmExportToHtml::UpdateControls);
    SetFormMinSize(7060, 6020);
    LoadPosition(9600, 6020);
}

QWidget* frmExportToHtml::MakeTemplateFrame() {
    chkUseTemplate =
        MakeCheckBox("chkUseTemplate", u"Файл-шаблон"_s, u"Использовать файл-шаблон"_s);
    cmdChooseTemplateFile =
        MakePictureButton("cmdChooseTemplateFile", u"document-open"_s, u"Выбрать файл-шаблон"_s,
                          [this] { ChooseTemplate(); });
    cmdOpenTemplate =
        MakePictureButton("cmdOpenTemplate", u"document-edit"_s,
                          u"Открыть файл-шаблон для редактирования"_s, [this] { OpenTemplate(); });
    // The target "#" leads nowhere; the link is there to raise linkActivated, which shows the
    // samples.
    auto* examples = Named<QLabel>("lblTemplateTip", u"<a href=\"#\">примеры</a>"_s);
    connect(examples, &QLabel::linkActivated, this, [=, this] {
        // The tip is placed in screen coordinates, at the upper right corner of the link.
        frmTip::Show(*this, {.place = examples->mapToGlobal(examples->rect().topRight()),
                             .text = Examples,
                             .header = u"ПРИМЕРЫ СОДЕРЖАНИЯ ФАЙЛА-ШАБЛОНА HTML"_s,
                             .size = {520, 290}});
    });

    // txtTemplate is not made here but comes from TemplateDialog, as do the option widgets in
    // MakeOutputFrame. These methods only name and place them.
    txtTemplate->setAccessibleName(u"Файл-шаблон"_s);
    QGridLayout* rows = MakeFrame("fraTemplateFile");
    rows->addWidget(chkUseTemplate, 0, 0);
    rows->addWidget(examples, 0, 1, Qt::AlignRight);
    rows->addWidget(txtTemplate, 1, 0, 1, 2);
    rows->addWidget(cmdChooseTemplateFile, 1, 2);
    rows->addWidget(cmdOpenTemplate, 1, 3);
    return rows->parentWidget();
}

QWidget* frmExportToHtml::MakeOutputFrame() {
    QGridLayout* rows = MakeFrame("fraMain");
    rows->addWidget(Named<QLabel>("lblCsvFile", u"Выходной файл"_s), 0, 0);
    rows->addWidget(txtFile = Named<QLineEdit>("txtFile"), 1, 0);
    txtFile->setAccessibleName(u"Выходной файл"_s);
    rows->addWidget(MakePictureButton("cmdChooseFile", u"document-open"_s,
                                      u"Указать имя выходного файла"_s, [this] { ChooseFile(); }),
                    1, 1);
    rows->addWidget(MakePictureButton("cmdFormula", u"insert-math-expression"_s,
                                      u"Задать формулу для генерации имени выходного файла"_s,
                                      [this] { EditFormula(txtFile); }),
                    1, 2);
    // rowCount grows with each widget, so each one gets a row of its own below the file name: the
    // first goes to row 2 and the fifth to row 6. A further widget needs only a place in this
    // list.
    for (QWidget* each :
         QWidgetList{chkOpenAfter, chkSubtablesFieldsHeaders, chkSubtablesFieldsFooters,
                     lblSaveFileNameInField, txtSaveFileNameInField})
        rows->addWidget(each, rows->rowCount(), 0, 1, 3);
    // An empty last row takes the spare height and keeps the others together at the top.
    rows->setRowStretch(rows->rowCount(), 1);
    return rows->parentWidget();
}

// The choices.

void frmExportToHtml::ShowChoices(const RowSource& rows) {
    // Kept in m_choices because FileByFormula reads the formula there, now and again in Accept.
    if (m_choices.fileFormula.isEmpty())
        m_choices.fileFormula = NumberFileFormula(rows, Extension);
    // The box must get exactly the remembered name, since Accept compares the two to see whether
    // the user changed it.
    m_proposedFile = FileByFormula(rows, CurrentRecordOf(*Grid()));
    txtFile->setText(m_proposedFile);
    ShowCommonChoices();
    chkUseTemplate->setChecked(m_choices.useTemplate);
    // The signals fire only on a change. An empty name in an empty box, or a box that stays
    // unticked, would set off nothing, so the state is set once here.
    UpdateControls();
}

// The choices shared with other template dialogs come from CommonChoices; only the use of the
// template is added here.
TemplateChoices frmExportToHtml::Chosen() const {
    TemplateChoices chosen = CommonChoices(txtFile->text());
    chosen.useTemplate = chkUseTemplate->isChecked();
    return chosen;
}

void frmExportToHtml::UpdateControls() {
    for (QWidget* each : QWidgetList{txtTemplate, cmdChooseTemplateFile, cmdOpenTemplate})
        each->setEnabled(chkUseTemplate->isChecked());
    // This stops only an empty name. Check tests the rest at OK.
    cmdOK->setEnabled(!txtFile->text().isEmpty());
}

// The template and the output.

void frmExportToHtml::SettleTemplate(const RowSource& rows) {
    // With no template stored, a default one is chosen. A stored one that is missing gets a brief
    // notice if it is not in use. If it is in use, nothing is said here, because Check refuses it
    // at OK.
    const QString stored = m_choices.templateName;
    if (stored.isEmpty())
        ChooseDefaultTemplate(rows);
    else if (!m_choices.useTemplate && LocateDocumentTemplate(stored).isEmpty())
        Messages::Installed().ShowNotice(u"Файл-шаблон %1 не найден"_s.arg(QuoteValue(stored)), 2);
}

void frmExportToHtml::OfferDefaultTemplate(const RowSource& rows) {
    Messages& messages = Messages::Installed();
    // The name is taken from the box and not from m_choices, so the question speaks of what the
    // user sees there.
    const QString name = FromStoredPath(txtTemplate->text().trimmed());
    if (!messages.AskYesNo(u"Файл-шаблон %1. Создать файл-шаблон по умолчанию?"_s.arg(
            name.isEmpty() ? u"не указан"_s : u"\"%1\" не найден"_s.arg(name))))
        return;
    // A given name decides where the template is made: an absolute path is used as it is, while
    // "a.htm" lands in the templates folder. Without a name, CreateDefaultTemplate settles the
    // path.
    const QString path =
        name.isEmpty()
            ? CreateDefaultTemplate(rows, DocumentKind::Html)
            : CreateHtmlTemplate(
                  rows, IsAbsolutePath(name) ? name : CombinePath(GetTemplatesFolder(), name));
    // An empty path means that no template was made, and the box and the tick stay as they were.
    if (path.isEmpty())
        return;
    txtTemplate->setText(path);
    // A template just made is meant to be used. The tick also enables its controls through
    // UpdateControls.
    chkUseTemplate->setChecked(true);
    messages.ShowNotice(u"Файл-шаблон создан"_s, 1);
}

void frmExportToHtml::ChooseTemplate() {
    if (const QString file = AskForPage(*txtTemplate, GetTemplatesFolder()); !file.isEmpty())
        txtTemplate->setText(file);
}

void frmExportToHtml::OpenTemplate() {
    SetFocusSafe(txtTemplate);
    // Chosen gives the name as it stands in the box now. If no such file is found, the user is
    // offered a new one instead.
    if (const QString path = LocateDocumentTemplate(Chosen().templateName); !path.isEmpty())
        OpenAsText(path);
    else if (const std::optional<RowSource> rows = Rows())
        OfferDefaultTemplate(*rows);
}

void frmExportToHtml::ChooseFile() {
    if (const QString file = AskForPage(*txtFile, GetDocumentsFolder()); !file.isEmpty())
        txtFile->setText(file);
}

QString frmExportToHtml::FileByFormula(const RowSource& rows,
                                       const std::optional<SourceRecord>& record) const {
    // The user's formula is applied only to a current record. Without one, the name is built from
    // the rows with an empty formula.
    const QString folder = GetDocumentsFolder();
    return record ? BuildFileNameByFormula(m_choices.fileFormula, folder, *record, Extension,
                                           TellFault::InStatusBar)
                  : BuildFileNameByFormula({}, folder, rows, Extension);
}

// The export.

bool frmExportToHtml::Check(const TemplateChoices& chosen) {
    // Gives false in every case, so that a failed test can tell the user, move the focus to the
    // box at fault and end Check in one statement.
    const auto refuse = [](QLineEdit* box, const QString& text,
                           Messages::Icon icon = Messages::Icon::Warning) {
        Messages::Installed().ShowMessage(text, icon);
        SetFocusSafe(box, {.selectAll = true});
        return false;
    };
    // A missing template matters only while it is to be used.
    if (chosen.useTemplate && LocateDocumentTemplate(chosen.templateName).isEmpty())
        return refuse(txtTemplate,
                      u"Файл-шаблон не найден! Укажите существующий файл или создайте новый."_s,
                      Messages::Icon::Information);
    // A folder arrives here unchanged, because Accept adds no extension to one, and it is refused.
    if (chosen.output.isEmpty() || QFileInfo(chosen.output).isDir())
        return refuse(txtFile, u"Необходимо указать выходной файл!"_s);
    // The program proposes the documents folder, so it makes it too.
    if (chosen.output.startsWith(GetDocumentsFolder()))
        QDir().mkdir(GetDocumentsFolder());
    // Tested after mkdir, whose result is not looked at: it also reports failure when the folder
    // is already there. This test decides in both cases.
    if (!QFileInfo(GetFolderOfPath(chosen.output)).isDir())
        return refuse(txtFile, u"Указанная папка для выходного файла не существует!"_s);
    // The template is at stake even while it is not used.
    const QString problem =
        OwnTemplateProblem(chosen.output, LocateDocumentTemplate(chosen.templateName));
    // No problem means that all tests are passed. Otherwise the text goes to the user and refuse
    // supplies the false.
    return problem.isEmpty() || refuse(txtFile, problem);
}

void frmExportToHtml::Accept() {
    const std::optional<RowSource> rows = Rows();
    if (!rows)
        return;
    // Taken once, so that the file name, the export and the stored file name all belong to the
    // same record.
    const std::optional<SourceRecord> record = CurrentRecordOf(*Grid());
    // The user may have gone to another patient since the name was proposed.
    if (txtFile->text() == m_proposedFile)
        txtFile->setText(m_proposedFile = FileByFormula(*rows, record));
    // Read after the name was renewed, so that the output is the file of the current record.
    TemplateChoices chosen = Chosen();
    // Adds the extension only to a file name that has none: "report" becomes "report.htm", while
    // "report.html" and an existing folder stay as they are. It comes before Check and
    // AskForOutput, so that both judge the final name.
    if (!GetFileNameOfPath(chosen.output, true).isEmpty() && ExtensionOf(chosen.output).isEmpty() &&
        !QFileInfo(chosen.output).isDir())
        chosen.output += Extension;
    // The question about replacing a file comes only after Check has passed. If either step fails,
    // the window stays open with the user's input.
    const std::optional<OutputFile> output =
        Check(chosen) ? AskForOutput(chosen.output, txtFile) : std::nullopt;
    if (!output)
        return;
    // Looked up even if it is not to be used, so that the user can be told that an existing
    // template is being passed over.
    const QString templatePath = LocateDocumentTemplate(chosen.templateName);
    if (!chosen.useTemplate && !templatePath.isEmpty())
        Messages::Installed().ShowStatus(
            u"Файл-шаблон не используем, поскольку не отмечена галочка"_s, 1);

    hide();
    // An empty template path stands for an export without a template, even when a template file
    // was found.
    const HtmlExport options{.file = *output,
                             .templatePath = chosen.useTemplate ? templatePath : QString(),
                             .openAfter = chosen.openAfter,
                             .captions = chosen.subTableHeaders,
                             .totals = chosen.subTableFooters};
    if (!ExportToHtml(*rows, record, options)) {
        // The user can try another place.
        if (IsLoaded())
            Open();
    } else if (record && SaveFileNameToField(chosen.output, chosen.saveFileNameInField, *record)) {
        // Reached only after a successful export with a current record, once the file name has
        // been saved to that record's field.
        ShowStoredFileNames();
    }
}
