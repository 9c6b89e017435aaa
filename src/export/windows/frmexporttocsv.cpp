/*
 * Asks for a file, a separator and a few options, and exports the table's rows as CSV. `FormOpen`
 * works out a file name from the stored folder and formula before the dialog is made. The rows are
 * not kept: `Accept` and `EditFormula` each ask the base class for them anew. `Accept` goes
 * through the questions and checks, gets the permission to write, and only then hides the dialog
 * and exports. `Unloading` stores the content and the folder, from which the next proposal starts.
 */
#include "export/windows/frmexporttocsv.h"

#include "db/cdb.h"
#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "export/writers/csv.h"
#include "grid/dialogs/exportquestions.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/forms/formcontent.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString extension = u".csv"_s;

QString FolderKey(const QString& table) {
    return table + u".ExportToCsv.LastPath"_s;
}

// The formula is kept for each user and table, while the folder above is kept for the table alone.
QString FormulaKey(const QString& table) {
    return u"%1.%2.ExportToCsv.FileFormula"_s.arg(CDb::Instance().UserID()).arg(table);
}

// The stored formula is tried on the current record first. If there is no formula, no record or no
// resulting path, the name is built from the folder and the rows. A relative result is placed
// under the stored folder, and an absolute one is used as it is.
QString ProposedFile(const RowSource& rows) {
    const QString folder = GetRegSetting(FolderKey(rows.Table()), GetDocumentsFolder());
    const QString formula = GetRegSetting(FormulaKey(rows.Table()));
    const std::optional<SourceRecord> record = formula.isEmpty() ? std::nullopt : rows.Current();
    const FormulaResult path =
        record ? BuildPathByFormula(formula, *record, extension) : FormulaResult();
    // An error in the formula is only a notice, so the dialog still opens.
    if (!path.error.isEmpty())
        Messages::Installed().ShowNotice(u"ОШИБКА ГЕНЕРАЦИИ ИМЕНИ ФАЙЛА: "_s + path.error, 4);
    if (path.value.isEmpty())
        return BuildFileNameByFormula({}, folder, rows, extension);
    return IsAbsolutePath(path.value) ? path.value : CombinePath(folder, path.value);
}

QWidget* MakeTip() {
    auto* tip = Named<QLabel>(
        "txtTip",
        u"CSV (comma separated values) - это обычный текстовый формат с разделителями. В качестве "
        u"разделителя может быть точка с запятой, запятая, Tab или любой другой символ. "
        u"Просматривать CSV-файлы можно в Блокноте, Microsoft Excel и других программах. "
        u"Расширение файла может быть \"txt\"."_s);
    tip->setWordWrap(true);
    tip->setMargin(6);
    tip->setFrameShape(QFrame::StyledPanel);
    tip->setAutoFillBackground(true);
    tip->setBackgroundRole(QPalette::ToolTipBase);
    tip->setForegroundRole(QPalette::ToolTipText);
    return tip;
}

}  // namespace

void frmExportToCsv::FormOpen(MyGrid& grid) {
    const std::optional<RowSource> rows = RowSourceOf(grid);
    if (!rows)
        return;
    // An older dialog stores its folder in `Unloading`, so it is closed before `ProposedFile`
    // reads that setting.
    CloseFormByName(u"frmExportToCsv"_s);
    const QString file = ProposedFile(*rows);
    (new frmExportToCsv(grid, file))->Open();
}

frmExportToCsv::frmExportToCsv(MyGrid& grid, const QString& file) : DocumentDialog(grid) {
    setWindowTitle(u"Экспорт в текстовый формат CSV"_s);
    setWindowIcon(GetIcon(u"ExportToCsv"_s));
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(MakeTip());
    layout->addWidget(MakePanel(), 1);
    layout->addWidget(MakeDialogButtons());

    // Connected before the file is set below, so that the button follows the first text as well as
    // later typing.
    connect(txtFile, &QLineEdit::textChanged, this,
            [this] { cmdOK->setEnabled(!File().isEmpty()); });
    // The content is restored before `setText`, so that the newly proposed file wins over a
    // remembered one.
    LoadFormContent(*this, Memory());
    txtFile->setText(file);
    // A box without footers in the grid is disabled but may keep a restored tick. `Accept`
    // therefore tests both states.
    chkFieldsFooters->setEnabled(grid.MainGrid().ColumnFooters());
    SetFormMinSize(6740, 4160);
    LoadPosition(9000, 4700);
    txtFile->setFocus();
}

QWidget* frmExportToCsv::MakePanel() {
    auto* label = Named<QLabel>("lblCsvFile", u"Выходной файл"_s);
    QFont bold = label->font();
    bold.setBold(true);
    label->setFont(bold);
    auto* file = new QHBoxLayout;
    file->addWidget(txtFile = Named<QLineEdit>("txtFile"));
    label->setBuddy(txtFile);
    file->addWidget(MakePictureButton("cmdChooseFile", u"document-open"_s,
                                      u"Указать имя выходного файла"_s, [this] { ChooseFile(); }));
    file->addWidget(MakePictureButton("cmdFormula", u"insert-math-expression"_s,
                                      u"Задать формулу для генерации имени файла"_s,
                                      [this] { EditFormula(); }));

    auto* caption = Named<QLabel>("txtCapDelimiter", u"Разделитель полей"_s);
    caption->setToolTip(
        u"Разделитель значений полей. Наиболее безопасный символ-разделитель - Tab"_s);
    // The box is editable, so other separators can be typed. `Accept` passes the text on as it
    // stands, including the word Tab.
    cboDelimiter = Named<ComboBox>("cboDelimiter", ComboBox::Editable);
    FillListFromArray(*cboDelimiter, {u";"_s, u","_s, u"|"_s, u"!"_s, u"."_s, u"Tab"_s});
    cboDelimiter->SetText(u";"_s);
    cboDelimiter->setMinimumWidth(80);
    caption->setBuddy(cboDelimiter);
    auto* delimiter = new QHBoxLayout;
    delimiter->addWidget(caption);
    delimiter->addWidget(cboDelimiter);
    delimiter->addStretch();

    chkFieldsHeaders =
        MakeCheckBox("chkFieldsHeaders", u"Первая строчка - заголовки полей"_s,
                     u"Записать в первую строчку выходного файла наименования полей"_s);
    chkFieldsFooters =
        MakeCheckBox("chkFieldsFooters", u"Последняя строчка - итоги полей"_s,
                     u"Записать в последнюю строчку выходного файла итоговые значения полей"_s);
    chkOpenAfter = MakeCheckBox(
        "chkOpenAfter", u"Открыть после создания"_s,
        u"Открыть выходной файл зарегистрированным приложением сразу после его создания"_s);
    // These are the first defaults. The constructor restores the remembered content after this,
    // which can replace them.
    chkFieldsHeaders->setChecked(true);
    chkOpenAfter->setChecked(true);

    auto* panel = Named<QFrame>("picMain");
    panel->setFrameShape(QFrame::StyledPanel);
    auto* rows = new QVBoxLayout(panel);
    rows->addWidget(label);
    rows->addLayout(file);
    rows->addLayout(delimiter);
    for (QCheckBox* box : {chkFieldsHeaders, chkFieldsFooters, chkOpenAfter})
        rows->addWidget(box);
    rows->addStretch();
    return panel;
}

ContentMemory frmExportToCsv::Memory() const {
    return {.key = Table() + u".frmExportToCsv.Content"_s};
}

// The OK button, the checks, the export and the stored folder all use this trimmed and converted
// path, not the raw text of the box.
QString frmExportToCsv::File() const {
    return FromStoredPath(txtFile->text().trimmed());
}

void frmExportToCsv::ChooseFile() {
    // Whether to replace a file is asked at OK.
    const QString file = ShowDialogSave({.title = {},
                                         .fileName = File(),
                                         .filter = u"Текстовые файлы (*.csv)|*.csv"_s,
                                         .focusControl = txtFile,
                                         .confirmOverwrite = false});
    if (!file.isEmpty())
        txtFile->setText(file);
}

// An empty formula ends the method and keeps the stored one. A new formula does not change the
// file now in the box: `ProposedFile` uses it when the dialog is next opened.
void frmExportToCsv::EditFormula() {
    SetFocusSafe(txtFile);
    const std::optional<RowSource> rows = Rows();
    const QString key = FormulaKey(Table());
    const QString formula =
        rows ? InputFileNameFormula(*rows, GetRegSetting(key), extension) : QString();
    if (formula.isEmpty())
        return;
    if (SaveRegSetting(key, formula))
        TellFormulaStored();
    else
        Messages::Installed().ShowNotice(u"Не удалось сохранить формулу"_s, 2);
}

// Only the parent of the file's folder has to exist. For "D:/Out/New/a.csv" there must be a
// "D:/Out", while "New" may be missing. Relative paths are refused. After a refusal the text is
// selected for retyping.
bool frmExportToCsv::CheckFile(const QString& file) {
    const QString folder = GetFolderOfPath(file);
    QString problem;
    // The writer makes the last folder.
    if (!QDir::isAbsolutePath(folder) || !QFileInfo(QDir::cleanPath(folder + u"/.."_s)).isDir())
        problem = u"Папка, в которой нужно создать файл \"%1\", не существует!"_s.arg(folder);
    else if (file.endsWith(u'/') || QFileInfo(file).isDir())
        problem = u"Укажите имя файла, а не только папку."_s;
    else
        return true;
    Messages::Installed().ShowMessage(problem, Messages::Icon::Warning, u"Экспорт в CSV"_s);
    SetFocusSafe(txtFile, {.selectAll = true});
    return false;
}

void frmExportToCsv::Accept() {
    const std::optional<RowSource> rows = Rows();
    const QString file = File();
    // For a name without an extension, trimming removes the space that is left in front.
    const QString target = (GetFileExtension(file) + u" файл"_s).trimmed();
    // The test of `rows` stands first, because the calls after it dereference `rows` and `Grid()`.
    // The path is checked before `AskForOutput`, so the user is not asked about replacing a file
    // at an unusable path.
    if (!rows || !AgreesToExport(rows->Caption(), target, Grid()->RecordCount()) ||
        !CheckFile(file))
        return;
    const std::optional<OutputFile> output = AskForOutput(file, txtFile);
    if (!output)
        return;
    hide();
    const CsvExport options{
        .file = *output,
        .separator = cboDelimiter->Text(),
        .captions = chkFieldsHeaders->isChecked(),
        .totals = chkFieldsFooters->isChecked() && chkFieldsFooters->isEnabled(),
        .openAfter = chkOpenAfter->isChecked()};
    // After a failure the user can try another place.
    if (!ExportToCsv(*rows, options) && IsLoaded())
        Open();
}

void frmExportToCsv::Unloading() {
    DocumentDialog::Unloading();
    SaveFormContent(*this, Memory());
    // The folder is stored however the dialog ends, so it is remembered after a cancel too.
    SaveRegSetting(FolderKey(Table()), GetFolderOfPath(File()));
}
