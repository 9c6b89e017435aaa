/*
 * Makes Word or Excel documents from one template: a file for the current record, a file for each
 * record in a folder, or one file with a page for each record. The controls start from
 * `m_choices`, and `Chosen` reads them back when OK is pressed. `Accept` checks the template and
 * passes on to the method for the ticked mode. `m_proposedFile` is the last name that the program
 * itself put into the box: as long as the box still shows it, the name is built again for the
 * record that is current at OK. A name that the user typed is kept, apart from its ending.
 */
#include "office/windows/frmexportbytemplate.h"

#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "office/templates/defaulttemplates.h"
#include "office/templates/documentfiles.h"
#include "office/templates/filenamefield.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/controls/wrappedtip.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/icons.h"
#include "util/files/paths.h"
#include "util/messages.h"
#include "util/text/trim.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

const QString WordHelp =
    u"Генерация документа для текущей записи таблицы. Шаблон - это обычный документ Word. Он "
    u"должен иметь набор закладок (меню Word \"Вставка\" -> \"Закладки\"), названия которых должны "
    u"соответствовать названиям полей текущей таблицы, именам подчиненных таблиц или глобальных "
    u"констант. В шаблон можно вставить любой статический текст, картинки, линии и другие "
    u"элементы, а также макросы, VBA-код с обработкой событий. Примеры названий закладок: Field, "
    u"Field_2, tblMain, tblSub, tblSub_Field1_Field2, tblSub_1_2, Field_Footer, "
    u"tblSub_Field1_Footer. Закладки можно вставлять в ячейки Word-таблицы, специально созданной "
    u"для целей форматирования документа."_s;
const QString ExcelHelp =
    u"Данная функциональность предназначена для генерации документа для текущей записи таблицы. "
    u"Шаблон - это обычный документ Excel, содержащий в нужных местах закладки, в которые будут "
    u"подставляться данные из базы данных при генерации документа. Закладка - это наименование или "
    u"внутреннее имя какого-либо поля главной таблицы или имя подчиненной таблицы в квадратных "
    u"скобках. Примеры: [Field1], [Поле1], [tblSubtable], [tblMain].[INN], "
    u"[tblSubtable_Field1_Field2], [tblSubtable_1_2] В шаблон можно вставить любой статический "
    u"текст, картинки, линии, другие элементы."_s;
// The %1 is still open here, and the text goes to `TemplateDialog` with it.
const QString SubTablesTip =
    u"При наличии в шаблоне закладок для подчиненных таблиц (вида \"tblSubtable\" или "
    u"\"tblSubtable_Field1_Field2\" или \"tblSubtable_1_2\") будут выводиться %1 полей подчиненной "
    u"таблицы"_s;
const QString MayTakeLong =
    u" (процесс может занять много времени в зависимости от количества записей в таблице)"_s;

}  // namespace

void frmExportByTemplate::FormOpen(MyGrid& grid, DocumentKind kind) {
    // Without rows to read from, no window is made.
    const std::optional<RowSource> rows = RowSourceOf(grid);
    if (!rows)
        return;
    auto* window = new frmExportByTemplate(grid, *rows, kind);
    window->Open();
    // Asked after opening, when the box already shows the template from the stored choices, if
    // there is one.
    if (window->txtTemplate->text().isEmpty())
        window->ChooseDefaultTemplate(*rows);
    SetFocusSafe(window->txtTemplate);
}

// The name handed to the base class contains the table and the kind, so that Word and Excel, or
// two tables, don't share one.
frmExportByTemplate::frmExportByTemplate(MyGrid& grid, const RowSource& rows, DocumentKind kind)
    : TemplateDialog(grid, kind, SubTablesTip,
                     u"frmExportByTemplate.%1.%2"_s.arg(grid.DbTable(), KindName(kind))) {
    setWindowTitle(u"Новый документ Microsoft %1 по шаблону"_s.arg(KindName(kind)));
    setWindowIcon(GetIcon(u"New%1Doc"_s.arg(KindName(kind))));

    auto* layout = new QVBoxLayout(this);
    layout->addWidget(MakeHelp(kind == DocumentKind::Word ? WordHelp : ExcelHelp));
    layout->addSpacing(6);
    layout->addLayout(MakeFileRows());
    layout->addWidget(MakeMoreOptions());
    layout->addStretch(1);
    layout->addWidget(MakeDialogButtons());

    connect(txtTemplate, &QLineEdit::textChanged, this, &frmExportByTemplate::UpdateControls);
    connect(txtFileOrFolder, &QLineEdit::textChanged, this, &frmExportByTemplate::UpdateControls);
    connect(chkNewPageBefore, &QCheckBox::toggled, this, &frmExportByTemplate::UpdateControls);
    // `clicked` comes from the user alone, while `toggled` also comes from `setChecked`. So
    // `ShowChoices` can set the box without a second proposal. A name that the user has changed is
    // left alone, and one that is still the program's is replaced, as the two modes name their
    // files differently.
    connect(chkNewPageBefore, &QCheckBox::clicked, this, [this] {
        const bool isProposed = txtFileOrFolder->text() == m_proposedFile;
        if (const auto shown = isProposed && Grid() ? Rows() : std::nullopt)
            ProposeFile(*shown);
    });
    // Connected before `ShowChoices`, which relies on it: ticking the box there is what turns the
    // proposed file into a folder.
    connect(chkEachRecord, &QCheckBox::toggled, this, &frmExportByTemplate::SwitchToFolder);
    connect(lblMore, &QPushButton::clicked, this, [this] { ShowMore(picContMore->isHidden()); });
    ShowChoices(rows);
    SetFormMinSize(7460, 0);
    LoadPosition(10800, 3000);
    // Comes after `LoadPosition`, because the height that is needed depends on the width.
    FitHeight();
}

// `txtTemplate` and `chkOpenAfter` come from the base class and are just placed here, while the
// box for the output and its label are made here.
QLayout* frmExportByTemplate::MakeFileRows() {
    txtFileOrFolder = Named<QLineEdit>("txtFileOrFolder");
    txtTemplate->setAccessibleName(u"Файл-шаблон"_s);
    lblFile = Named<QLabel>("lblFile");
    lblFile->setBuddy(txtFileOrFolder);
    lblFile->setToolTip(
        WrappedTip(u"Начальная папка для выходного файла задается в общих "
                   u"настройках - \"Папка для хранения документов\""_s));
    SetTip(chkOpenAfter,
           u"По завершении генерации файла открыть его зарегистрированным приложением"_s);
    lblMore = Named<QPushButton>("lblMore");
    lblMore->setFlat(true);

    auto* rows = new QGridLayout;
    rows->addWidget(Named<QLabel>("lblTemplate", u"Файл-шаблон"_s), 0, 0);
    rows->addWidget(txtTemplate, 0, 1);
    rows->addWidget(MakePictureButton("cmdChooseTemplateFile", u"document-open"_s,
                                      u"Выбрать файл-шаблон"_s, [this] { ChooseTemplate(); }),
                    0, 2);
    rows->addWidget(
        MakePictureButton("cmdOpenTemplate", u"document-edit"_s,
                          u"Открыть файл-шаблон для редактирования"_s, [this] { OpenTemplate(); }),
        0, 3);
    rows->addWidget(lblFile, 1, 0);
    rows->addWidget(txtFileOrFolder, 1, 1);
    rows->addWidget(MakePictureButton("cmdChooseFile", u"document-open"_s,
                                      u"Указать имя выходного файла"_s, [this] { ChooseOutput(); }),
                    1, 2);
    rows->addWidget(MakePictureButton("cmdFormula", u"insert-math-expression"_s,
                                      u"Задать формулу для генерации имени файла"_s,
                                      [this] { EditFormula(txtFileOrFolder); }),
                    1, 3);
    auto* last = new QHBoxLayout;
    last->addWidget(chkOpenAfter, 1);
    last->addWidget(lblMore);
    rows->addLayout(last, 2, 0, 1, 4);
    return rows;
}

// All boxes are made for both kinds, and the one that doesn't suit the kind is hidden rather than
// left out. `Chosen` and `UpdateControls` can thus read each of them without asking for the kind.
QWidget* frmExportByTemplate::MakeMoreOptions() {
    chkEachRecord = MakeCheckBox("chkEachRecord", u"Создать отдельный файл для каждой записи"_s,
                                 u"Для каждой записи по единому шаблону будет сгенерирован "
                                 u"отдельный файл-документ и помещен в указанную папку"_s +
                                     MayTakeLong);
    chkNewPageBefore = MakeCheckBox(
        "chkNewPageBefore", u"В одном файле для каждой записи документ с нового листа"_s,
        u"Для каждой записи по единому шаблону будет сгенерирован общий файл, в котором каждый "
        u"документ будет начинаться с новой страницы"_s +
            MayTakeLong);
    chkAutoFit = MakeCheckBox("chkAutoFit", u"Автонастройка ширины ячеек Excel"_s,
                              u"Автоматическая подгонка ширины ячеек Excel по ширине их данных"_s);

    picContMore = Named<QWidget>("picContMore");
    auto* rows = new QVBoxLayout(picContMore);
    rows->setContentsMargins({});
    for (QCheckBox* box : {chkSubtablesFieldsHeaders, chkSubtablesFieldsFooters, chkEachRecord,
                           chkNewPageBefore, chkAutoFit})
        rows->addWidget(box);
    auto* link = new QHBoxLayout;
    rows->addLayout(link);
    link->addWidget(lblSaveFileNameInField);
    link->addWidget(txtSaveFileNameInField, 1);
    (m_choices.kind == DocumentKind::Word ? chkAutoFit : chkNewPageBefore)->hide();
    return picContMore;
}

// The choices.

void frmExportByTemplate::ShowChoices(const RowSource& rows) {
    // Without a stored formula, one is made from the rows, so that `ProposeFile` and
    // `MakeOneDocument` have something to build a name from.
    if (m_choices.fileFormula.isEmpty())
        m_choices.fileFormula = NumberFileFormula(rows, KindExtension(m_choices.kind));
    ShowCommonChoices();
    // Ticked together, each would lock the other.
    chkNewPageBefore->setChecked(m_choices.newPageBefore && !m_choices.eachRecord &&
                                 m_choices.kind == DocumentKind::Word);
    // Stands between the two boxes for a reason. It reads `chkNewPageBefore`, which has to be set
    // by now. It also has to fill in the file before `chkEachRecord` is ticked, as
    // `SwitchToFolder` then remembers that file and shows its folder instead.
    ProposeFile(rows);
    chkEachRecord->setChecked(m_choices.eachRecord);
    chkAutoFit->setChecked(m_choices.autoFit);
    ShowMore(m_choices.showsMore);
    // Setting a box to the state it already has sends no signal, so the controls are brought up to
    // date once more here.
    UpdateControls();
}

TemplateChoices frmExportByTemplate::Chosen() const {
    TemplateChoices chosen = CommonChoices(txtFileOrFolder->text());
    chosen.eachRecord = chkEachRecord->isChecked();
    chosen.newPageBefore = chkNewPageBefore->isChecked();
    chosen.autoFit = chkAutoFit->isChecked();
    // `isHidden` tells whether the options themselves were folded away. `isVisible` would also be
    // false while the whole window is hidden.
    chosen.showsMore = !picContMore->isHidden();
    // The output is a folder in this mode and gets a closing slash: "/srv/out" becomes
    // "/srv/out/". An empty text stays empty, as a slash alone would mean the root folder.
    if (chosen.eachRecord && !chosen.output.isEmpty())
        chosen.output = AddSuffixIfMissing(chosen.output, u"/");
    return chosen;
}

void frmExportByTemplate::ShowMore(bool shown) {
    lblMore->setText(shown ? u"скрыть <<"_s : u"ещё >>"_s);
    picContMore->setVisible(shown);
    // While the window is being built its width isn't final yet, and the constructor fits the
    // height itself at the end.
    if (isVisible())
        FitHeight();
}

// Drops the sizes that the layout has cached, sets the minimum for the present width and then
// shrinks or stretches the window to it. The minimum alone could make the window taller but never
// lower, so folding the options away would leave a gap.
void frmExportByTemplate::FitHeight() {
    layout()->invalidate();
    setMinimumSize(MinimumFor(width()));
    resize(width(), minimumHeight());
}

// Ticking keeps the file name and shows its folder. Unticking brings that name back and drops the
// folder, even one chosen meanwhile. A proposed name thus equals `m_proposedFile` again and still
// counts as the program's own.
void frmExportByTemplate::SwitchToFolder(bool eachRecord) {
    if (eachRecord) {
        m_rememberedFile = txtFileOrFolder->text();
        chkOpenAfter->setChecked(false);
    }
    txtFileOrFolder->setText(eachRecord ? GetFolderOfPath(m_rememberedFile) : m_rememberedFile);
    UpdateControls();
}

/// A file for all records is named after their table, so that it can't take the place of one
/// patient's own document.
void frmExportByTemplate::ProposeFile(const RowSource& rows) {
    const QString formula = chkNewPageBefore->isChecked() ? QString() : m_choices.fileFormula;
    // Faults in the formula go to the status bar, since this is merely a proposal and may run
    // while the window is being built. `MakeOneDocument` reports them in a box.
    m_proposedFile = BuildFileNameByFormula(formula, GetDocumentsFolder(), rows,
                                            KindExtension(m_choices.kind), TellFault::InStatusBar);
    txtFileOrFolder->setText(m_proposedFile);
}

void frmExportByTemplate::UpdateControls() {
    const bool eachRecord = chkEachRecord->isChecked();
    lblFile->setText(eachRecord ? u"Папка для файлов"_s : u"Выходной файл"_s);
    chkOpenAfter->setEnabled(!eachRecord);
    // Each of the two modes for many records locks the other, so that they can't be ticked
    // together. The user unticks one to reach the other.
    chkNewPageBefore->setEnabled(!eachRecord);
    chkEachRecord->setEnabled(!chkNewPageBefore->isChecked());
    // Blanks count as empty. The methods behind OK can therefore expect a template and an output
    // that aren't blank.
    cmdOK->setEnabled(!txtTemplate->text().trimmed().isEmpty() &&
                      !txtFileOrFolder->text().trimmed().isEmpty());
}

// The template and the output.

void frmExportByTemplate::OfferDefaultTemplate(const RowSource& rows) {
    if (Messages::Installed().AskYesNo(
            u"Файл-шаблон не указан. Создать файл-шаблон по умолчанию?"_s))
        txtTemplate->setText(CreateDefaultTemplate(rows, m_choices.kind));
}

void frmExportByTemplate::ChooseTemplate() {
    const QString file = ShowDialogOpen({.title = {},
                                         .fileName = txtTemplate->text(),
                                         .filter = KindFileFilter(m_choices.kind),
                                         .initialFolder = GetTemplatesFolder(),
                                         .focusControl = txtTemplate});
    // An empty path means that nothing was chosen, and the box keeps its text.
    if (!file.isEmpty())
        txtTemplate->setText(file);
}

// A blank box leads to the offer of a default template, a name that can't be found to a notice,
// and any other to the file itself. The name is looked up first because the box may have something
// other than a full path.
void frmExportByTemplate::OpenTemplate() {
    SetFocusSafe(txtTemplate);
    const QString name = txtTemplate->text().trimmed();
    if (name.isEmpty()) {
        if (const std::optional<RowSource> rows = Rows())
            OfferDefaultTemplate(*rows);
    } else if (const QString path = LocateDocumentTemplate(name); path.isEmpty()) {
        Messages::Installed().ShowNotice(u"Файл \"%1\" не найден"_s.arg(name), 3);
    } else {
        OpenDocument(path);
        Messages::Installed().ShowStatus(u"Готово"_s);
    }
}

void frmExportByTemplate::ChooseOutput() {
    SetFocusSafe(txtFileOrFolder);
    // Replacing a file is asked about at OK.
    const QString path = chkEachRecord->isChecked()
                             ? BrowseForFolder(u"Выберите папку"_s)
                             : ShowDialogSave({.title = {},
                                               .fileName = txtFileOrFolder->text(),
                                               .filter = KindFileFilter(m_choices.kind),
                                               .confirmOverwrite = false});
    // A folder may come without a closing slash, which `Chosen` adds.
    if (!path.isEmpty())
        txtFileOrFolder->setText(path);
}

// Making the documents.

void frmExportByTemplate::Accept() {
    if (!CheckTemplate())
        return;
    // This mode needs just the current record, so it goes off before the rows of the table are
    // asked for.
    if (!chkEachRecord->isChecked() && !chkNewPageBefore->isChecked())
        return MakeOneDocument();
    // Read at OK rather than kept from the opening, so that the documents follow what the table
    // shows now.
    const std::optional<RowSource> rows = Rows();
    if (!rows)
        return;
    // With no records the window stays open, and no folder or file has been touched.
    if (rows->RowCount() == 0)
        Messages::Installed().ShowMessage(u"В таблице нет записей."_s, Messages::Icon::Warning);
    else if (chkEachRecord->isChecked())
        MakeFiles(*rows);
    else
        MakePages(*rows);
}

bool frmExportByTemplate::CheckTemplate() {
    const QString name = Chosen().templateName;
    if (!LocateDocumentTemplate(name).isEmpty())
        return true;
    Messages::Installed().ShowMessage(u"Файл \"%1\" не найден!"_s.arg(name),
                                      Messages::Icon::Critical);
    SetFocusSafe(txtTemplate, {.selectAll = true});
    return false;
}

// Takes a folder with a closing slash from `MakeFiles` and the path of a file from `AskForFile`.
// On failure the cursor goes to the box so that the path can be corrected.
bool frmExportByTemplate::CheckFolder(const QString& output) {
    const bool isFine = PrepareDocumentFolder(output);
    if (!isFine)
        SetFocusSafe(txtFileOrFolder, {.selectAll = true});
    return isFine;
}

/// Asks before the file that the box names is replaced. Where the user has left its name to the
/// program, `nameIn` gives it.
std::optional<OutputFile> frmExportByTemplate::AskForFile(
    const std::function<QString(const QString& folder)>& nameIn) {
    const TemplateChoices chosen = Chosen();
    // Becomes the final path in three steps: a name from `nameIn` or the user's own, the ending of
    // the kind, the ending that suits the template.
    QString output = chosen.output;
    // The user may have gone to another patient since the name was proposed.
    const bool isProposed = txtFileOrFolder->text() == m_proposedFile;
    // A text that ends with a slash names a folder alone, so the file still needs a name. A name
    // typed in full is kept, and if its ending is of another kind, the right one is added rather
    // than put in its place: "report.txt" keeps its ".txt" and gets the ending of the kind after
    // it.
    if (isProposed || output.endsWith(u'/') || QFileInfo(output).isDir())
        output = nameIn(GetFolderOfPath(output));
    else if (KindOfTemplate(output) != chosen.kind)
        output += KindExtension(chosen.kind);
    output = WithEndingOfTemplate(output, chosen.templateName);
    txtFileOrFolder->setText(output);
    // The box now shows the final name, and the proposal has to follow it. Otherwise a user who
    // says no to replacing the file and presses OK again on another record would get the name of
    // the first record, as if it had been typed.
    if (isProposed)
        m_proposedFile = output;
    // The folder comes first: if it can't be prepared, there is no point in asking about the file
    // in it. An empty result stops the caller while the window is still open.
    return CheckFolder(output) ? AskForOutput(output, txtFileOrFolder) : std::nullopt;
}

void frmExportByTemplate::MakeOneDocument() {
    const std::optional<SourceRecord> record = CurrentRecord();
    if (!record)
        return;
    // The formula is applied to the same record that fills the document below, so the name and the
    // content can't belong to two different records.
    const std::optional<OutputFile> output = AskForFile([&](const QString& folder) {
        return BuildFileNameByFormula(m_choices.fileFormula, folder, *record,
                                      KindExtension(m_choices.kind), TellFault::InBox);
    });
    if (!output)
        return;

    // Read after `AskForFile`, which has written the final name into the box. Choices read earlier
    // would still have the old output.
    const TemplateChoices chosen = Chosen();
    hide();
    const QString file = MakeDocumentByTemplate(*record, chosen, *output);
    // An empty path stands for a failure, and then no name is stored in a field and no success is
    // reported.
    if (file.isEmpty())
        return;
    if (SaveFileNameToField(file, chosen.saveFileNameInField, *record))
        ShowStoredFileNames();
    // A document that opens by itself needs no notice.
    if (!chosen.openAfter)
        Messages::Installed().ShowNotice(u"Документ создан"_s, 2);
}

void frmExportByTemplate::MakeFiles(const RowSource& rows) {
    const TemplateChoices chosen = Chosen();
    // Checked while the window is visible, so that the user can correct the folder. After `hide`
    // there is no box to return to.
    if (!CheckFolder(chosen.output))
        return;
    hide();
    if (MakeDocumentForEachRecord(rows, chosen))
        Messages::Installed().ShowNotice(u"Генерация документов завершена"_s, 2);
}

void frmExportByTemplate::MakePages(const RowSource& rows) {
    const std::optional<OutputFile> output = AskForFile([&](const QString& folder) {
        // The empty formula makes the same kind of name as `ProposeFile` does for this mode, one
        // that goes by the table and not by a record.
        return BuildFileNameByFormula({}, folder, rows, KindExtension(m_choices.kind));
    });
    if (!output)
        return;
    // As with a single document, the choices are read once the box has its final name.
    const TemplateChoices chosen = Chosen();
    hide();
    MakePageForEachRecord(rows, chosen, *output);
}
