#include "settings/upkeep/frmnewdb.h"

#include "db/cdb.h"
#include "db/upkeep/compaction.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/messages.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// Stands above the tables, so that another practice doesn't take over this one's bank account.
const ListEntry constantsEntry{.text = u"Глобальные константы (организация, адрес, счёт в банке)"_s,
                               .data = u"Constants"_s,
                               .ticked = true};

QString Tip(bool onlyClearDb) {
    const QString warning = u"Будьте осторожны - удаленные данные нельзя восстановить назад!"_s;
    if (onlyClearDb && CDb::Instance().IsReplicated())
        return warning +
               u" При синхронизации эти записи будут удалены и во всех других репликах."_s;
    if (onlyClearDb)
        return warning;
    return CDb::Instance().Con().IsOnServer()
               ? u"Новая БД создается копированием структуры текущей БД и очисткой таблиц"_s
               : u"Новая БД создается копированием файла текущей БД и очисткой таблиц"_s;
}

QString ProposedPath() {
    CDb& db = CDb::Instance();
    return CombinePath(GetDataFolder(), db.Con().IsOnServer()
                                            ? CleanFileName(db.DbName()) + u".mdb"_s
                                            : GetNextNumberedFileName(u"NewDatabase*.mdb"_s));
}

}  // namespace

void frmNewDb::FormOpen(bool onlyClearDb) {
    if (!(onlyClearDb ? CDb::Instance().DatabaseIsOpen() : MayCreateDb()))
        return;
    CloseFormByName(u"frmNewDb"_s);
    try {
        auto* window = new frmNewDb(onlyClearDb, GetClearableTables());
        window->Open();
        SetFocusSafe(window->lstClearTables);
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"frmNewDb.FormOpen"_s, error);
    }
}

frmNewDb::frmNewDb(bool onlyClearDb, const std::vector<ClearableTable>& tables)
    : AppWindow(FindWindow(u"frmMain"_s)), m_onlyClearDb(onlyClearDb) {
    setWindowTitle(onlyClearDb ? u"Очистка текущей базы данных"_s
                               : u"Создание новой базы данных"_s);
    auto* tip = Named<QLabel>("lblTip", Tip(onlyClearDb));
    tip->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(tip);
    if (!onlyClearDb)
        rows->addWidget(MakeFileBox());
    rows->addWidget(MakeTablesBox(), 1);
    rows->addWidget(MakeButtons());

    QList<ListEntry> entries;
    if (!onlyClearDb)
        entries += constantsEntry;
    for (const ClearableTable& table : tables)
        entries += {.text = table.text, .data = table.name, .ticked = table.proposed};
    lstClearTables->SetEntries(entries);

    SetFormMinSize(7160, onlyClearDb ? 4860 : 5700);
    LoadFormPosition(
        *this,
        {.key = windowTitle(), .defaultWidth = 7800, .defaultHeight = onlyClearDb ? 5340 : 6900});
}

QWidget* frmNewDb::MakeFileBox() {
    txtDbFile = Named<QLineEdit>("txtDbFile", ProposedPath());
    auto* choose = Named<QPushButton>("cmdChooseDbFile", u"Обзор..."_s);
    connect(choose, &QPushButton::clicked, this, &frmNewDb::ChooseFile);
    chkRecreateDbStructure =
        Named<QCheckBox>("chkRecreateDbStructure", u"Пересоздать всю структуру БД"_s);
    chkRecreateDbStructure->setToolTip(
        u"В новой БД все таблицы и представления будут созданы заново (Если есть какие-то проблемы "
        u"со структурой текущей БД. Не включайте без необходимости!)"_s);

    auto* box = Named<QGroupBox>("picDbFile", u"Имя файла новой БД"_s);
    auto* rows = new QVBoxLayout(box);
    auto* file = new QHBoxLayout;
    rows->addLayout(file);
    file->addWidget(txtDbFile, 1);
    file->addWidget(choose);
    rows->addWidget(chkRecreateDbStructure);
    chkRecreateDbStructure->setHidden(CDb::Instance().Con().IsOnServer());
    return box;
}

QWidget* frmNewDb::MakeTablesBox() {
    lstClearTables = Named<ListBox>("lstClearTables");
    lstClearTables->setAccessibleName(u"Таблицы, которые нужно очистить"_s);
    auto* checkAll = Named<QPushButton>("cmdCheckAllItems", u"Отметить все"_s);
    auto* uncheckAll = Named<QPushButton>("cmdUncheckAllItems", u"Снять отметки"_s);
    connect(checkAll, &QPushButton::clicked, this, [this] { SelectAllListItems(*lstClearTables); });
    connect(uncheckAll, &QPushButton::clicked, this,
            [this] { UnselectAllListItems(*lstClearTables); });

    auto* box = Named<QGroupBox>("picClearTables", u"Очистить таблицы"_s);
    auto* rows = new QVBoxLayout(box);
    rows->addWidget(Named<QLabel>("lblTables", u"Список таблиц, которые нужно очистить:"_s));
    rows->addWidget(lstClearTables, 1);
    auto* buttons = new QHBoxLayout;
    rows->addLayout(buttons);
    buttons->addWidget(checkAll);
    buttons->addWidget(uncheckAll);
    buttons->addStretch(1);
    return box;
}

QWidget* frmNewDb::MakeButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    connect(buttons.ok, &QPushButton::clicked, this, &frmNewDb::Run);
    // All tables are ticked, so a stray Enter must not even begin to clear them.
    SetDefaultButton(m_onlyClearDb ? buttons.cancel : buttons.ok);
    if (m_onlyClearDb)
        return buttons.box;

    buttons.ok->setText(u"Создать"_s);
    SetBold(buttons.ok);
    connect(txtDbFile, &QLineEdit::textChanged, buttons.ok,
            [ok = buttons.ok](const QString& text) { ok->setEnabled(!text.trimmed().isEmpty()); });
    return buttons.box;
}

void frmNewDb::ChooseFile() {
    // "Создать" asks before a file is replaced.
    const QString path =
        ShowDialogSave({.fileName = txtDbFile->text(),
                        .filter = u"Все файлы (*.*)|*.*|Файлы баз данных (*.mdb)|*.mdb"_s,
                        .filterIndex = 2,
                        .focusControl = txtDbFile,
                        .confirmOverwrite = false});
    if (!path.isEmpty())
        txtDbFile->setText(path);
}

QStringList frmNewDb::TickedTables() const {
    QStringList tables;
    for (const ListEntry& entry : lstClearTables->Entries())
        if (entry.ticked)
            tables += entry.data.toString();
    return tables;
}

bool frmNewDb::Clear() {
    hide();
    return ClearDb(TickedTables());
}

bool frmNewDb::Create() {
    Messages& messages = Messages::Installed();
    const QString path = NewDbPath(txtDbFile->text());
    if (!CanStoreDbAt(path) ||
        (QFileInfo::exists(path) &&
         !messages.AskDestructive(u"Файл \"%1\" уже существует. Заместить его?"_s.arg(path)))) {
        SetFocusSafe(txtDbFile);
        return false;
    }
    hide();
    QStringList clearTables = TickedTables();
    const bool clearConstants = clearTables.removeAll(constantsEntry.data.toString()) > 0;
    return CreateAccessDb({.path = path,
                           .clearTables = clearTables,
                           .recreateStructure = chkRecreateDbStructure->isChecked(),
                           .clearConstants = clearConstants});
}

void frmNewDb::Run() {
    const bool isDone = m_onlyClearDb ? Clear() : Create();
    Messages::Installed().ShowStatus(u"Готово"_s);
    if (isDone)
        Unload();
    else if (IsLoaded())
        Open();
}

void frmNewDb::Unloading() {
    SaveFormPosition(*this, {.key = windowTitle()});
}
