#include "settings/upkeep/frmcreatereplica.h"

#include "db/replicas/replicas.h"
#include "db/rows/choicelists.h"
#include "db/upkeep/newdatabase.h"
#include "grid/cells/listgrid.h"
#include "grid/dialogs/listeditor.h"
#include "settings/conditioncells.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/griddropdown.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/values/value.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString replicaTip =
    u"Репликация - это процесс создания нескольких копий одной БД для использования на разных "
    u"компьютерах, не имеющих доступа к сети, с последующей синхронизацией данных. При создании "
    u"первой реплики текущая БД превратится в основную реплику (добавятся служебные поля, значения "
    u"полей-счетчиков будут выдаваться случайные). Репликация - это сложная технология, не "
    u"используйте ее без лишней необходимости!"_s;

const QString tableField = u"Table"_s;

/// Rich text is wrapped; a plain replicaTip of this length would cross the screen.
void SetLongTip(QWidget& control, const QString& text) {
    control.setToolTip(u"<p>%1</p>"_s.arg(text.toHtmlEscaped()));
}

ListEditor* MakeFilterList() {
    auto* list = new ListEditor("grdPartial", u"Условия отбора записей"_s,
                                {{.field = tableField, .caption = u"Таблица"_s, .width = 2100},
                                 ConditionCells::FieldColumn(),
                                 ConditionCells::OpColumn(),
                                 ConditionCells::ValueColumn()});
    const QStringList tables = GetTablesCollection({.views = false}, TableItem::CaptionAndName,
                                                   {u"tblSettings"_s, u"tblUpdatesHistory"_s});
    BindDropDownToRecordset(list->Column(tableField), *new GridDropDown(list),
                            CreateListRecordset(tables, u"DbTable"_s, u"TableCaption"_s));
    new ConditionCells(*list, [list] { return Values::ToText(list->Column(tableField).Value()); });
    return list;
}

}  // namespace

void frmCreateReplica::FormOpen() {
    if (!MayReplicate())
        return;
    auto* window = qobject_cast<frmCreateReplica*>(FindWindow(u"frmCreateReplica"_s));
    if (window)
        window->grdPartial->SetRows({});
    else
        window = new frmCreateReplica;
    window->Open();
    SetFocusSafe(window->txtNewReplica);
}

frmCreateReplica::frmCreateReplica() : AppWindow(FindWindow(u"frmMain"_s)) {
    setWindowTitle(u"Создать реплику"_s);
    auto* explanation = Named<QLabel>("txtTip", replicaTip);
    explanation->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(explanation);
    rows->addWidget(
        Named<QLabel>("lblNewDbFile", u"Имя файла новой копии базы данных - реплики"_s));
    rows->addLayout(MakeFileRow());
    rows->addWidget(MakeOptionsBox(), 1);
    rows->addWidget(MakeButtons());
    SetFormMinSize(7300, 5800);
    LoadFormPosition(*this, {.defaultWidth = 10200, .defaultHeight = 7500});
}

QLayout* frmCreateReplica::MakeFileRow() {
    txtNewReplica = Named<QLineEdit>("txtNewReplica", ProposedReplicaPath());
    txtNewReplica->setAccessibleName(u"Имя файла реплики"_s);
    auto* choose = Named<QPushButton>("cmdChooseFile", u"Обзор..."_s);
    connect(choose, &QPushButton::clicked, this, &frmCreateReplica::ChooseFile);
    auto* row = new QHBoxLayout;
    row->addWidget(txtNewReplica, 1);
    row->addWidget(choose);
    return row;
}

QWidget* frmCreateReplica::MakeOptionsBox() {
    chkBackup = Named<QCheckBox>("chkBackup",
                                 u"Сделать резервную копию базы данных перед созданием реплики"_s);
    chkBackup->setChecked(true);
    SetLongTip(*chkBackup,
               u"Перед преобразованием БД в основную реплику рекомендуется сделать резервную "
               u"копию, поскольку структура БД будет значительно изменена (добавятся служебные "
               u"поля, системные таблицы)"_s);
    chkMakeReadOnly = Named<QCheckBox>("chkMakeReadOnly", u"Реплика только для чтения"_s);
    chkPartial = Named<QCheckBox>("chkPartial", u"Частичная реплика"_s);
    SetLongTip(*chkPartial,
               u"В реплику попадут не все записи, а только в соответствие с указанными фильтрами "
               u"(например, можно указать фильтр по пользователю)"_s);
    QWidget* filters = MakeFiltersPane();
    filters->setEnabled(false);
    connect(chkPartial, &QCheckBox::toggled, filters, &QWidget::setEnabled);

    auto* box = Named<QGroupBox>("picSettings", u"Опции"_s);
    auto* rows = new QVBoxLayout(box);
    for (QCheckBox* option : {chkBackup, chkMakeReadOnly, chkPartial})
        rows->addWidget(option);
    rows->addWidget(filters, 1);
    return box;
}

QWidget* frmCreateReplica::MakeFiltersPane() {
    grdPartial = MakeFilterList();
    auto* label = Named<QLabel>("lblFilters", u"Фильтры частичной реплики:"_s);
    label->setToolTip(u"Пример фильтра: tblMain  UserName  =  Иванов"_s);
    QPushButton* add = grdPartial->MakeButton(ListEditor::Button::Add);
    QPushButton* remove = grdPartial->MakeButton(ListEditor::Button::Delete);
    add->setObjectName("cmdPartialAdd");
    add->setText(u"Добавить фильтр"_s);
    remove->setObjectName("cmdPartialDelete");
    auto* note =
        Named<QLabel>("lblFiltersNote",
                      u"Таблица без фильтра будет в реплике пустой. Чтобы справочник попал в "
                      u"нее целиком, задайте ему фильтр ID > 0."_s);
    note->setWordWrap(true);

    auto* pane = new QWidget;
    auto* rows = new QVBoxLayout(pane);
    rows->setContentsMargins({});
    auto* head = new QHBoxLayout;
    rows->addLayout(head);
    head->addWidget(label, 1);
    head->addWidget(add);
    head->addWidget(remove);
    rows->addWidget(grdPartial, 1);
    rows->addWidget(note);
    return pane;
}

QWidget* frmCreateReplica::MakeButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    buttons.ok->setText(u"Создать"_s);
    connect(buttons.ok, &QPushButton::clicked, this, &frmCreateReplica::Run);
    // Enter and Esc belong to the cells of the filters.
    SetDefaultButton(nullptr);
    SetCancelButton(nullptr);
    return buttons.box;
}

void frmCreateReplica::ChooseFile() {
    // "Создать" asks before a file is replaced.
    const QString path =
        ShowDialogSave({.title = u"Выбор файла"_s,
                        .fileName = txtNewReplica->text(),
                        .filter = u"Все файлы (*.*)|*.*|Файлы баз данных (*.mdb)|*.mdb"_s,
                        .filterIndex = 2,
                        .initialFolder = GetDataFolder(),
                        .focusControl = txtNewReplica,
                        .confirmOverwrite = false});
    if (!path.isEmpty())
        txtNewReplica->setText(path);
}

NewReplica frmCreateReplica::TypedReplica() const {
    NewReplica replica{.path = NewDbPath(txtNewReplica->text()),
                       .backup = chkBackup->isChecked(),
                       .readOnly = chkMakeReadOnly->isChecked(),
                       .partial = chkPartial->isChecked()};
    for (const TextRow& row : grdPartial->Rows())
        replica.filters.push_back({row[0], row[1], row[2], row[3]});
    return replica;
}

void frmCreateReplica::Run() {
    if (txtNewReplica->text().trimmed().isEmpty() || !grdPartial->Commit())
        return;
    const NewReplica replica = TypedReplica();
    if (!ConfirmReplica(replica))
        return;
    hide();
    if (MakeReplica(replica))
        Unload();
    else if (IsLoaded())
        Open();
}

void frmCreateReplica::Unloading() {
    SaveFormPosition(*this);
}
