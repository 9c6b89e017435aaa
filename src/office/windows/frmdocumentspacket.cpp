/*
 * Edits the list of documents that belong to a table and makes them for its current record.
 * Opening loads the stored packet, names its files for the record and turns it into rows of the
 * editor. OK goes the other way: the rows become a packet again, its templates are looked up, its
 * files are named anew and then it is made. Closing stores the rows for the table, whether or not
 * anything was made.
 */
#include "office/windows/frmdocumentspacket.h"

#include "db/upkeep/folders.h"
#include "grid/columns/layoutstore.h"
#include "grid/dialogs/listeditor.h"
#include "grid/menus/columnitems.h"
#include "grid/table/mygrid.h"
#include "office/templates/documentfiles.h"
#include "office/templates/documentkind.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/controls/wrappedtip.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString TemplateField = u"Template"_s;
const QString FileField = u"File"_s;
const QString FormulaField = u"FileFormula"_s;
const QString AllFiles = u"Все файлы (*.*)|*.*"_s;

/// In the order of the members of `PacketDocument`.
QList<ListColumn> DocumentColumns() {
    return {
        {.field = u"TurnOn"_s,
         .caption = u"Включить"_s,
         .width = 1150,
         .kind = ListColumn::Check,
         .defaultValue = u"1"_s,
         .tip = u"Включение/выключение генерации конкретного документа"_s},
        {.field = TemplateField,
         .caption = u"Файл-шаблон"_s,
         .width = 3000,
         .tip = u"Файл-шаблон формата Microsoft Word (.docx, .doc), Excel (.xlsx, .xls) или HTML "
                u"(.htm), на основе которого будет сгенерирован выходной файл"_s},
        {.field = FileField,
         .caption = u"Выходной файл"_s,
         .width = 5400,
         .tip = u"Имя выходного файла"_s},
        {.field = FormulaField,
         .caption = u"Формула"_s,
         .width = 3300,
         .tip = u"Формула для генерации имени выходного файла, например '/srv/Documents/' & "
                u"[Field1] & '_' & LEFT(NOW, 10) & '.docx'"_s},
        {.field = u"OpenAfter"_s,
         .caption = u"Открыть после создания"_s,
         .width = 1700,
         .kind = ListColumn::Check,
         .tip = u"Открыть файл ассоциированным приложением сразу после его создания"_s},
        {.field = u"SaveFileNameInField"_s,
         .caption = u"Вставить ссылку в поле"_s,
         .width = 1700,
         .tip = u"Для сохранения полного имени выходного файла в поле главной или подчиненной "
                u"таблицы введите имя поля, например [Field1] или [tblSubtable].[Field1]"_s},
    };
}

// Turns a button with a text into one with a picture. The text moves to the tip and the accessible
// name, so it has to be read before it is cleared. With `TabFocus` a click doesn't take the focus
// away from the grid, yet the button can still be reached by keyboard.
QPushButton* WithPicture(QPushButton* button, const char* name, const QString& icon) {
    button->setObjectName(name);
    button->setToolTip(button->text());
    button->setAccessibleName(button->text());
    button->setText({});
    button->setIcon(QIcon::fromTheme(icon));
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

}  // namespace

void frmDocumentsPacket::FormOpen(MyGrid& grid) {
    // Has to come before `Load`: the closing window writes its rows in `Unloading`, and a packet
    // loaded earlier would lack the latest changes.
    CloseFormByName(u"frmDocumentsPacket"_s);
    DocumentsPacket packet = DocumentsPacket::Load(grid.DbTable());
    const std::optional<SourceRecord> record = CurrentRecordOf(grid);
    // A formula that fails is just a notice here, so that the list can still be opened and put
    // right. `Accept` refuses the same problem. Without a current record no files are named, and
    // the window opens all the same.
    if (const auto problem = record ? packet.NameFiles(*record) : std::nullopt)
        Messages::Installed().ShowNotice(problem->text, 4);
    (new frmDocumentsPacket(grid, packet))->Open();
}

frmDocumentsPacket::frmDocumentsPacket(MyGrid& grid, const DocumentsPacket& packet)
    : DocumentDialog(grid),
      m_editor(new ListEditor("grdDocuments", u"Документы"_s, DocumentColumns())),
      lblTotalCount(Named<QLabel>("lblTotalCount")) {
    setWindowTitle(u"Создание пакета документов"_s);
    setWindowIcon(GetIcon(u"DocumentsPacket"_s));
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(MakeListButtons());
    layout->addWidget(m_editor, 1);
    auto* bottom = new QHBoxLayout;
    layout->addLayout(bottom);
    bottom->addWidget(lblTotalCount, 1);
    bottom->addWidget(MakeDialogButtons());

    // Comes before the rows are set, so that `ShowCount` is already connected when they arrive.
    SetUpGrid();
    m_editor->SetRows(packet.ToRows());
    SetFormMinSize(11040, 2820);
    LoadPosition(17100, 4500);
    m_editor->setFocus();
}

// The editor makes the buttons for moving and deleting and handles them itself. Those for adding,
// loading and saving are handled by this window.
QLayout* frmDocumentsPacket::MakeListButtons() {
    using enum ListEditor::Button;
    auto* label = Named<QLabel>("lblDocuments", u"Список создаваемых по шаблонам документов:"_s);
    label->setToolTip(WrappedTip(
        u"Список файлов, которые будут созданы по указанным файлам-шаблонам, по данным текущей "
        u"записи основной таблицы (а также по связанным записям подчиненных таблиц)"_s));
    auto* add = new QPushButton(u"Добавить"_s);
    auto* load = new QPushButton(u"Загрузить список"_s);
    auto* save = new QPushButton(u"Сохранить список"_s);
    connect(add, &QPushButton::clicked, this, &frmDocumentsPacket::AddDocument);
    connect(load, &QPushButton::clicked, this, [this] {
        if (m_editor->LoadGridFromFile())
            Messages::Installed().ShowNotice(u"Список загружен"_s, 2);
    });
    connect(save, &QPushButton::clicked, this, [this] {
        if (m_editor->SaveGridToFile(u"Documents.ini"_s, u"Documents"_s))
            Messages::Installed().ShowNotice(u"Список сохранен"_s, 2);
    });

    auto* row = new QHBoxLayout;
    row->addWidget(label, 1);
    row->addWidget(WithPicture(m_editor->MakeButton(MoveUp), "cmdButtonMoveUp", u"go-up"_s));
    row->addWidget(WithPicture(m_editor->MakeButton(MoveDown), "cmdButtonMoveDown", u"go-down"_s));
    row->addSpacing(12);
    row->addWidget(WithPicture(add, "cmdButtonAdd", u"list-add"_s));
    row->addWidget(WithPicture(m_editor->MakeButton(Delete), "cmdButtonDelete", u"edit-delete"_s));
    row->addWidget(WithPicture(load, "cmdButtonLoad", u"document-open"_s));
    row->addWidget(WithPicture(save, "cmdButtonSave", u"document-save"_s));
    return row;
}

void frmDocumentsPacket::SetUpGrid() {
    GridControl& grid = m_editor->Grid();
    grid.SetRecordSelectors(true);
    grid.SetAllowRowSizing(true);
    grid.SetHeadLines(2);
    grid.SetTipDelay(1000);
    // Both buttons lead to `ChooseFile`, which tells the two columns apart by their data field.
    for (const QString& field : {TemplateField, FileField})
        m_editor->Column(field).SetCellButton(QIcon());
    LoadGridRowHeight(grid);
    // `Unloading` saves the visibility and the widths with the same option. A change to one side
    // needs the same change on the other, or the saved layout isn't found again.
    LoadGridColVisible(grid, {.registry = true});
    LoadGridColWidths(grid, {.registry = true});
    OfferColumnMenu(grid);
    connect(m_editor, &ListEditor::CurrentChanged, this, &frmDocumentsPacket::ShowCount);
    connect(m_editor, &ListEditor::CellButtonClicked, this, &frmDocumentsPacket::ChooseFile);
}

void frmDocumentsPacket::AddDocument() {
    GridControl& grid = m_editor->Grid();
    SetFocusSafe(&grid);
    // Stops where the grid can't go to a new line, so that the steps below don't write into the
    // row that is current now.
    if (!grid.GoToNewLine())
        return;
    grid.SetCol(m_editor->Column(TemplateField).ColIndex());
    grid.StartRow();
    grid.SetEditActive(true);
}

void frmDocumentsPacket::ChooseFile(GridColumn& column) {
    // `AllFiles` comes fourth here, and the dialog for templates refers to that place with
    // `filterIndex`. A kind added before it would shift the place.
    const QString templates = u"%1|%2|%3|%4"_s.arg(KindFileFilter(DocumentKind::Word),
                                                   KindFileFilter(DocumentKind::Excel),
                                                   KindFileFilter(DocumentKind::Html), AllFiles);
    // The save dialog merely picks a name, and no file is written at this point, so it doesn't ask
    // about overwriting.
    const QString file =
        column.DataField() == TemplateField
            ? ShowDialogOpen({.title = u"Выберите файл-шаблон Word, Excel или HTML"_s,
                              .fileName = column.Text(),
                              .filter = templates,
                              .filterIndex = 4,
                              .initialFolder = GetTemplatesFolder()})
            : ShowDialogSave({.title = u"Укажите имя файла"_s,
                              .fileName = column.Text(),
                              .filter = AllFiles,
                              .initialFolder = GetDocumentsFolder(),
                              .confirmOverwrite = false});
    // An empty path means that nothing was chosen, and the cell keeps its text.
    if (!file.isEmpty())
        m_editor->SetCell(column.DataField(), file);
}

void frmDocumentsPacket::ShowCount() {
    // Counts the rows that are turned off as well.
    lblTotalCount->setText(u"всего %1"_s.arg(m_editor->Rows().size()));
}

// `row` is an index into the rows of the editor, from 0. Handing the editor its own rows again,
// together with this index, is what makes that row the current one. The column is set after that.
void frmDocumentsPacket::Refuse(const QString& text, int row, const QString& field) {
    Messages::Installed().ShowMessage(text, Messages::Icon::Warning);
    m_editor->ReplaceRows(m_editor->Rows(), row);
    m_editor->Grid().SetCol(m_editor->Column(field).ColIndex());
    SetFocusSafe(m_editor);
}

void frmDocumentsPacket::Accept() {
    // Takes in the open cell first, as the packet is built from the rows of the editor. When the
    // cell is refused, the window stays open.
    if (!m_editor->Commit())
        return;
    DocumentsPacket packet = DocumentsPacket::FromRows(m_editor->Rows());
    // Looks up the templates before anything is made, so that a missing one doesn't stop the
    // packet halfway. Rows that are turned off may name a template that doesn't exist. If the
    // second of three rows is on and its template is missing, `row` is 1 and the cursor goes to
    // that row's template.
    for (int row = 0; row < std::ssize(packet.documents); ++row) {
        const PacketDocument& document = packet.documents[row];
        if (document.turnOn && LocateDocumentTemplate(document.templateName).isEmpty())
            return Refuse(u"Файл-шаблон \"%1\" не найден!"_s.arg(document.templateName), row,
                          TemplateField);
    }
    // The user may have gone to another patient since the dialog opened.
    const std::optional<SourceRecord> record = CurrentRecord();
    if (!record)
        return;
    // Names the files again for the record that is current now, as the names in the rows may come
    // from another one. The problem carries the index of its document, which serves as the row,
    // and the cursor goes to the formula.
    if (const auto problem = packet.NameFiles(*record))
        return Refuse(problem->text, problem->document, FormulaField);
    // Comes after the last check that can send the user back to a cell, since `Refuse` needs a
    // visible grid.
    hide();
    if (packet.Make(*record))
        ShowStoredFileNames();
}

void frmDocumentsPacket::Unloading() {
    DocumentDialog::Unloading();
    GridControl& grid = m_editor->Grid();
    // Closing can't wait for a correction, so a row that is refused is dropped and the others are
    // stored.
    if (!m_editor->Commit())
        grid.DiscardRow();
    DocumentsPacket::FromRows(m_editor->Rows()).Store(Table());
    SaveGridColWidths(grid, {.registry = true});
    SaveGridColVisible(grid, {.registry = true});
}
