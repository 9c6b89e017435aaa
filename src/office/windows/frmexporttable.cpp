/*
 * Builds and runs the dialog that exports the rows of a table to Word or Excel. The constructor
 * loads the earlier choices into m_choices, makes the panes, fills them and only then connects the
 * list signals. From then on the widgets hold the current state, and Chosen reads them back over a
 * copy of m_choices. Accept takes the rules, checks the folder and the fields, settles the file
 * name and passes everything to ExportTable. Unloading stores what the widgets show, so Accept
 * does not store it.
 */
#include "office/windows/frmexporttable.h"

#include "db/queries/filenameformula.h"
#include "db/upkeep/folders.h"
#include "grid/dialogs/exportquestions.h"
#include "grid/table/mygrid.h"
#include "grid/table/rowsourceof.h"
#include "office/windows/fieldrulespane.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/controls/wrappedtip.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/icons.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QCheckBox>
#include <QDir>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// The captions come in the order of the list's entries, which is how the order of the fields
// reaches the export.
QStringList TickedCaptions(const ListBox& list) {
    QStringList captions;
    for (const ListEntry& entry : list.Entries()) {
        if (entry.ticked)
            captions += entry.text;
    }
    return captions;
}

/// Compares in the stored form, so that a caption with a ";" in it is found too.
bool IsAmong(const QStringList& stored, const QString& caption) {
    // The outer separators make only whole captions match. With "Surname" stored, the text
    // searched is ";Surname;", so "name" is not found in it. A caption "x;y" that was split into
    // "x" and "y" is still found, because joining gives ";x;y;" again.
    return (u';' + stored.join(u';') + u';').contains(u';' + caption + u';');
}

ListBox* MakeList(const char* name, const QString& tip) {
    auto* list = Named<ListBox>(name);
    list->setToolTip(tip);
    // Keeps some rows in sight when the window is small. The list of sub-tables relies on it,
    // since its own height hint is ignored.
    list->setMinimumHeight(60);
    return list;
}

}  // namespace

// No window is made when the grid gives no source of rows.
void frmExportTable::FormOpen(MyGrid& grid, DocumentKind kind) {
    if (const std::optional<RowSource> rows = RowSourceOf(grid))
        (new frmExportTable(grid, *rows, kind))->Open();
}

// The name given to the base holds both the table and the kind, so the Word and Excel windows of
// one table have different names. The choices are loaded before the body runs because the panes
// made there already read m_choices.kind and m_choices.rules.
frmExportTable::frmExportTable(MyGrid& grid, const RowSource& rows, DocumentKind kind)
    : DocumentDialog(grid, u"frmExportTable.%1.%2"_s.arg(grid.DbTable(), KindName(kind))),
      m_choices(ExportChoices::Load(rows, kind)) {
    setWindowTitle(u"Экспорт таблицы в Microsoft "_s + KindName(kind));
    setWindowIcon(GetIcon(u"ExportTo"_s + KindName(kind)));
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(MakeFileRows());
    layout->addLayout(MakeOptions());
    // The field list and the rules below it share the spare height 3 to 2. While the rules are
    // hidden they take no room.
    layout->addLayout(MakeFieldsPane(rows.Caption()), 3);
    picFieldsRools = new FieldRulesPane(Table(), m_choices.rules);
    layout->addWidget(picFieldsRools, 2);
    layout->addWidget(MakeSubTablesPane());
    layout->addWidget(MakeDialogButtons());

    const bool isWord = kind == DocumentKind::Word;
    lblMore->setVisible(isWord);
    picSubTables->setVisible(!rows.SubTables().empty());
    // The lists and choices are filled before the signals are connected. Otherwise a tick set here
    // could run FollowSubTables, which would replace the loaded orientation.
    FillLists(rows);
    ShowChoices(rows);
    connect(lstFields, &ListBox::Clicked, this, &frmExportTable::FollowField);
    connect(lstSubTables, &ListBox::ItemCheck, this, &frmExportTable::FollowSubTables);
    // The button works as a switch: hidden rules are shown, shown ones are hidden. isHidden tells
    // the pane's own state, whether or not the window itself is on the screen.
    connect(lblMore, &QPushButton::clicked, this,
            [this] { ShowRules(picFieldsRools->isHidden()); });
    SetFormMinSize(6900, 5520);
    LoadPosition(isWord ? 11400 : 9900, 9000);
    txtFile->setFocus();
    // The rules start open only for Word and only if there are some. The call is made in the other
    // cases too, since ShowRules also sets the text of lblMore and brings the move buttons up to
    // date.
    ShowRules(isWord && !m_choices.rules.rules.empty());
}

QLayout* frmExportTable::MakeFileRows() {
    txtFile = Named<QLineEdit>("txtFile");
    txtFile->setAccessibleName(u"Выходной файл"_s);
    txtDocumentCaption = Named<QLineEdit>("txtDocumentCaption");
    txtDocumentCaption->setAccessibleName(u"Заголовок документа"_s);
    txtDocumentCaption->setToolTip(
        u"Произвольный текст или имя поля в квадратных скобках, например [Field1]"_s);
    const QString formulaIcon = u"insert-math-expression"_s;

    auto* rows = new QGridLayout;
    rows->addWidget(Named<QLabel>("lblFile", u"Выходной файл:"_s), 0, 0);
    rows->addWidget(txtFile, 0, 1);
    rows->addWidget(MakePictureButton("cmdChooseFile", u"document-open"_s,
                                      u"Указать имя выходного файла"_s, [this] { ChooseFile(); }),
                    0, 2);
    rows->addWidget(MakePictureButton("cmdFileFormula", formulaIcon,
                                      u"Задать формулу для генерации имени файла"_s,
                                      [this] { EditFileFormula(); }),
                    0, 3);
    rows->addWidget(Named<QLabel>("lblDocumentCaption", u"Заголовок документа:"_s), 1, 0);
    // Spans two columns, so that the formula button after it stands in column 3, right under the
    // one for the file.
    rows->addWidget(txtDocumentCaption, 1, 1, 1, 2);
    rows->addWidget(MakePictureButton("cmdDocumentCaptionFormula", formulaIcon,
                                      u"Задать формулу для генерации заголовка документа"_s,
                                      [this] { EditCaptionFormula(); }),
                    1, 3);
    return rows;
}

QLayout* frmExportTable::MakeOptions() {
    // This assigns the whole list, while MakeSubTablesPane appends to it. MakeOptions must
    // therefore run first, or the boxes of the sub-tables would be lost from ShowChoices and
    // Chosen.
    m_boxes = {
        {MakeCheckBox(
             "chkOpenAfter", u"Открыть файл после создания"_s,
             u"По завершении генерации файла открыть его зарегистрированным приложением"_s),
         &ExportChoices::openAfter},
        {MakeCheckBox("chkFieldsHeaders", u"Экспорт заголовков полей"_s,
                      u"Если данная галочка отмечена, сначала будут напечатаны наименования полей, "
                      u"а потом их значения"_s),
         &ExportChoices::headers},
        {MakeCheckBox(
             "chkFieldsFooters", u"Экспорт итогов полей"_s,
             u"Если данная галочка отмечена, в конце документа будут напечатаны итоги полей"_s),
         &ExportChoices::footers}};
    auto* boxes = new QVBoxLayout;
    for (const auto& [box, choice] : m_boxes)
        boxes->addWidget(box);

    optOrientPortrait = Named<QRadioButton>("optOrientPortrait", u"Книжная"_s);
    optOrientLandscape = Named<QRadioButton>("optOrientLandscape", u"Альбомная"_s);
    // The common parent makes the two radio buttons exclude each other. That is why the other
    // methods only ever check one of them and never uncheck the other.
    auto* orientation = Named<QGroupBox>("picOrient", u"Ориентация"_s);
    auto* pages = new QHBoxLayout(orientation);
    pages->addWidget(optOrientPortrait);
    pages->addWidget(optOrientLandscape);

    auto* options = new QHBoxLayout;
    options->addLayout(boxes, 1);
    options->addWidget(orientation);
    return options;
}

QLayout* frmExportTable::MakeFieldsPane(const QString& tableCaption) {
    auto* label = Named<QLabel>("lblFields", u"Поля таблицы \"%1\":"_s.arg(tableCaption));
    // The caption is data: without this, a caption that looks like markup would be shown as
    // formatted text.
    label->setTextFormat(Qt::PlainText);
    lstFields = MakeList("lstFields", u"Отметьте поля, которые нужно экспортировать в документ"_s);
    lstFields->setAccessibleName(u"Поля таблицы"_s);
    lblMore = Named<QPushButton>("lblMore");
    lblMore->setFlat(true);
    lblMore->setToolTip(WrappedTip(
        u"Правила экспорта полей и условного форматирования. Например, если какое-то поле равно "
        u"какому-то значению, добавляем текст (в начало или в конец), заменяем, выделяем жирным "
        u"шрифтом или цветом, вообще не выводим поле и др. действия"_s));

    auto* buttons = new QVBoxLayout;
    // Makes a button that gives the focus back to the list and then runs its work on it. The click
    // handler keeps its own copy of the work, since it outlives this method.
    const auto add = [&](const char* name, const QString& text, auto work) {
        auto* button = Named<QPushButton>(name, text);
        buttons->addWidget(button);
        connect(button, &QPushButton::clicked, this, [=, this] {
            lstFields->setFocus();
            work(*lstFields);
        });
        return button;
    };
    // The work reads m_moveButtons at the click, not now, so it finds both buttons although "down"
    // is assigned only after this.
    m_moveButtons.up = add("cmdFieldsMoveUp", u"Наверх"_s, [this](ListBox& list) {
        MoveListItem(list, ListMove::Up, m_moveButtons);
    });
    m_moveButtons.down = add("cmdFieldsMoveDown", u"Вниз"_s, [this](ListBox& list) {
        MoveListItem(list, ListMove::Down, m_moveButtons);
    });
    add("cmdCheckAllItems", u"Отметить все"_s, SelectAllListItems);
    add("cmdUncheckAllItems", u"Снять отметки"_s, UnselectAllListItems);
    buttons->addStretch(1);

    auto* pane = new QGridLayout;
    pane->addWidget(label, 0, 0);
    pane->addWidget(lstFields, 1, 0);
    pane->addLayout(buttons, 1, 1);
    pane->addWidget(lblMore, 2, 0, Qt::AlignLeft);
    pane->setRowStretch(1, 1);
    return pane;
}

QWidget* frmExportTable::MakeSubTablesPane() {
    lstSubTables = MakeList(
        "lstSubTables", u"Отметьте подчиненные таблицы, которые нужно экспортировать в документ"_s);
    lstSubTables->setAccessibleName(u"Подчиненные таблицы"_s);
    // With the height hint ignored, the check boxes beside the list decide how tall the pane wants
    // to be, down to the minimum set in MakeList.
    lstSubTables->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored);
    picSubTables = Named<QWidget>("picSubTables");
    auto* pane = new QGridLayout(picSubTables);
    pane->setContentsMargins({});
    pane->setColumnStretch(0, 1);
    pane->addWidget(Named<QLabel>("lblSubTables", u"Подчиненные таблицы:"_s), 0, 0);
    pane->addWidget(lstSubTables, 1, 0);
    auto* boxes = new QVBoxLayout;
    // The layout joins the pane before it gets any boxes, so each box has picSubTables as its
    // parent at once. The setVisible call below needs that: a widget shown without a parent would
    // open as a window of its own.
    pane->addLayout(boxes, 1, 1);

    // Entering the box in m_boxes is enough for ShowChoices to fill it and for Chosen to read it.
    const auto add = [&](bool ExportChoices::*choice, QCheckBox* box) {
        m_boxes.emplace_back(box, choice);
        boxes->addWidget(box);
        return box;
    };
    add(&ExportChoices::subTableCaptions,
        MakeCheckBox("chkSubtablesCaptions", u"Экспорт наименований подчиненных таблиц"_s));
    add(&ExportChoices::subTableHeaders,
        MakeCheckBox("chkSubtablesFieldsHeaders",
                     u"Экспорт заголовков полей подчиненных таблиц"_s));
    add(&ExportChoices::subTableFooters,
        MakeCheckBox("chkSubtablesFieldsFooters", u"Экспорт итогов полей подчиненных таблиц"_s));
    // For Word the box is hidden but stays in m_boxes, so its loaded value passes through the
    // dialog unchanged.
    add(&ExportChoices::alignSameFields,
        MakeCheckBox("chkAlignSameFields", u"Совмещать одноименные поля"_s,
                     u"При совпадении наименований полей главной и подчиненной таблиц выводить "
                     u"поле подчиненной таблицы под полем главной таблицы. Несовпадающие поля "
                     u"подчиненной таблицы выводиться не будут"_s))
        ->setVisible(m_choices.kind == DocumentKind::Excel);
    return picSubTables;
}

// The choices.

void frmExportTable::FillLists(const RowSource& rows) {
    // An empty list of fields counts as no choice yet, and then the visible columns and the binary
    // ones are ticked, even hidden binary ones. Otherwise only the listed captions are ticked. The
    // field goes into data, because FollowField needs it to find the rules.
    QList<ListEntry> fields;
    for (const SourceColumn& column : rows.Columns())
        fields +=
            {.text = column.caption,
             .data = column.field,
             .ticked = m_choices.fields.isEmpty() ? column.visible || column.IsBinary()
                                                  : IsAmong(m_choices.fields, column.caption)};
    lstFields->SetEntries(fields);

    // Here too an empty list means the default: the selected sub-tables for Word and none for
    // Excel.
    QList<ListEntry> subTables;
    for (const SourceSubTable& subTable : rows.SubTables())
        subTables += {.text = subTable.Caption(),
                      .ticked = m_choices.subTables.isEmpty()
                                    ? subTable.selected && m_choices.kind == DocumentKind::Word
                                    : IsAmong(m_choices.subTables, subTable.Caption())};
    lstSubTables->SetEntries(subTables);
}

void frmExportTable::ShowChoices(const RowSource& rows) {
    const QString extension = KindExtension(m_choices.kind);
    // The default formula is kept in m_choices and not just used once, so that EditFileFormula
    // starts from it and Chosen passes it on.
    if (m_choices.fileFormula.isEmpty())
        m_choices.fileFormula = TextFileFormula(rows, extension);
    txtFile->setText(BuildFileNameByFormula(m_choices.fileFormula, m_choices.file, rows, extension,
                                            TellFault::InStatusBar));
    txtDocumentCaption->setText(m_choices.caption);
    (m_choices.landscape ? optOrientLandscape : optOrientPortrait)->setChecked(true);
    for (const auto& [box, choice] : m_boxes)
        box->setChecked(m_choices.*choice);
}

// Starts from a copy of m_choices, so that what has no widget here, such as the kind and the two
// formulas, is carried along. m_choices itself is not changed.
ExportChoices frmExportTable::Chosen() const {
    ExportChoices chosen = m_choices;
    chosen.file = FromStoredPath(txtFile->text().trimmed());
    chosen.caption = txtDocumentCaption->text().trimmed();
    chosen.landscape = optOrientLandscape->isChecked();
    chosen.fields = TickedCaptions(*lstFields);
    chosen.subTables = TickedCaptions(*lstSubTables);
    // Accept and Unloading call Commit on the pane before they come here, so that a cell still
    // being edited is dealt with first.
    chosen.rules = picFieldsRools->Rules();
    for (const auto& [box, choice] : m_boxes)
        chosen.*choice = box->isChecked();
    return chosen;
}

void frmExportTable::ShowRules(bool shown) {
    lblMore->setText(u"Правила экспорта полей "_s + (shown ? u"<<"_s : u">>"_s));
    picFieldsRools->setVisible(shown);
    if (shown) {
        lstFields->setFocus();
        // With no current row the index is negative and becomes 0, the first field; a current row
        // such as 4 stays 4. The pane then has a field whose rules it can show.
        lstFields->SetListIndex(std::max(lstFields->ListIndex(), 0));
    }
    // Called directly, because the signal behind FollowField comes from clicks on the list and not
    // from this method.
    FollowField();
}

void frmExportTable::FollowField() {
    UpdateListButtons(*lstFields, m_moveButtons);
    // Without a current row the pane keeps what it showed before.
    if (const int index = lstFields->ListIndex(); index >= 0) {
        const ListEntry field = lstFields->Entries()[index];
        picFieldsRools->ShowFieldRules(field.data.toString(), field.text);
    }
}

// Each change of a tick sets the orientation anew: landscape with at least one sub-table, portrait
// with none. It overrides what the user picked earlier, but the user can pick again afterwards.
// The check boxes are only disabled and keep their ticks, which Chosen still reads.
void frmExportTable::FollowSubTables() {
    const bool any = !TickedCaptions(*lstSubTables).isEmpty();
    (any ? optOrientLandscape : optOrientPortrait)->setChecked(true);
    for (QCheckBox* box : picSubTables->findChildren<QCheckBox*>())
        box->setEnabled(any);
}

void frmExportTable::ChooseFile() {
    // Replacing a file is asked about at OK.
    const QString file = ShowDialogSave({.title = {},
                                         .fileName = txtFile->text(),
                                         .filter = KindFileFilter(m_choices.kind),
                                         .focusControl = txtFile,
                                         .confirmOverwrite = false});
    // An empty answer leaves the name in the box as it was.
    if (!file.isEmpty())
        txtFile->setText(file);
}

void frmExportTable::EditFileFormula() {
    SetFocusSafe(txtFile);
    const std::optional<RowSource> rows = Rows();
    const QString formula =
        rows ? InputFileNameFormula(*rows, m_choices.fileFormula, KindExtension(m_choices.kind))
             : QString();
    // Without rows, with an empty answer or when storing fails, the former formula stays in force.
    // The formula is stored at once and does not wait for the window to close. The name already in
    // txtFile is not built again.
    if (formula.isEmpty() || !m_choices.StoreFileFormula(formula))
        return;
    m_choices.fileFormula = formula;
    TellFormulaStored();
}

void frmExportTable::EditCaptionFormula() {
    SetFocusSafe(txtDocumentCaption);
    const std::optional<RowSource> rows = Rows();
    const QString formula =
        rows ? InputDocumentCaptionFormula(*rows, m_choices.captionFormula) : QString();
    if (formula.isEmpty() || !m_choices.StoreCaptionFormula(formula))
        return;
    // m_choices has to follow, since Chosen copies it: Unloading would otherwise pass the former
    // formula to Store.
    m_choices.captionFormula = formula;
    TellFormulaStored();
}

void frmExportTable::Accept() {
    // Commit comes first, so that Chosen sees the finished rules. If it refuses, the window stays
    // open and nothing is exported. The rows are taken afresh and are not those the dialog was
    // built with.
    const std::optional<RowSource> rows = picFieldsRools->Commit() ? Rows() : std::nullopt;
    if (!rows)
        return;
    ExportChoices chosen = Chosen();
    Messages& messages = Messages::Installed();
    const QString folder = GetFolderOfPath(chosen.file);
    // The user must not be refused the folder that the program proposed.
    if (folder == GetDocumentsFolder())
        QDir().mkdir(folder);
    if (!QFileInfo(folder).isDir()) {
        messages.ShowMessage(u"Папка \"%1\" не найдена!"_s.arg(folder),
                             Messages::Icon::Information);
        return SetFocusSafe(txtFile, {.selectAll = true});
    }
    if (!AgreesToExport(rows->Caption(), u"Microsoft "_s + KindName(chosen.kind),
                        Grid()->RecordCount()))
        return;
    if (chosen.fields.isEmpty())
        return messages.ShowMessage(u"Как минимум одно поле должно быть отмечено для экспорта!"_s,
                                    Messages::Icon::Critical);
    // A folder in the box gets a file name built without the user's formula. Any other name that
    // is not of the chosen kind gets the extension added to it, never swapped: a name ending in
    // ".xlsx" keeps that ending and gets the Word one after it.
    if (QFileInfo(chosen.file).isDir())
        chosen.file = BuildFileNameByFormula({}, folder, *rows, KindExtension(chosen.kind));
    else if (KindOfTemplate(chosen.file) != chosen.kind)
        chosen.file += KindExtension(chosen.kind);
    // Asked only now that the name is final, since an added extension can point to another file.
    // Without an answer the window stays open.
    const std::optional<OutputFile> output = AskForOutput(chosen.file, txtFile);
    if (!output)
        return;
    hide();
    // The notice is left out when the document is to be opened, since the user then sees the
    // result.
    if (ExportTable(*rows, chosen, *output) && !chosen.openAfter)
        messages.ShowNotice(u"Документ создан"_s, 2);
}

void frmExportTable::Unloading() {
    DocumentDialog::Unloading();
    // A cell that is refused is left out, and the other rules are stored.
    std::ignore = picFieldsRools->Commit();
    // Takes the state of the widgets at this moment, not the choices as they were loaded.
    Chosen().Store();
}
