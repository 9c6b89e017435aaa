#include "settings/upkeep/frmsynchronize.h"

#include "db/replicas/exchange.h"
#include "db/replicas/replicas.h"
#include "db/upkeep/newdatabase.h"
#include "ui/boxes/filedialogs.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/forms/formcontent.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"
#include "util/messages.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

const QString synchronizationTip =
    u"Если используется механизм репликации, выберите реплику, с которой нужно синхронизировать "
    u"данные. Синхронизация - это процесс объединения данных в разных БД - репликах из одного "
    u"набора реплик. После синхронизации данные в обоих репликах становятся одинаковыми. При "
    u"изменении одного и того же поля в одной и той же записи в разных репликах могут возникать "
    u"конфликты."_s;

const QString noInternet =
    u"Синхронизация через Интернет не поддерживается. Выберите файл реплики на диске или в сетевой "
    u"папке."_s;

}  // namespace

void frmSynchronize::FormOpen() {
    if (!MayReplicate())
        return;
    auto* window = qobject_cast<frmSynchronize*>(FindWindow(u"frmSynchronize"_s));
    if (!window)
        window = new frmSynchronize;
    window->cboDir->setCurrentIndex(window->cboDir->count() - 1);
    window->Open();
    SetFocusSafe(window->txtDBToSynch);
}

frmSynchronize::frmSynchronize() : AppWindow(FindWindow(u"frmMain"_s)) {
    setWindowTitle(u"Синхронизация реплики с репликой"_s);
    auto* explanation = Named<QLabel>("txtTip", synchronizationTip);
    explanation->setWordWrap(true);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(explanation);
    rows->addWidget(MakeOptionsBox(), 1);
    rows->addWidget(MakeButtons());
    LoadFormContent(*this);
    FollowInternetOption();
    SetFormMinSize(6690, 3480);
    LoadFormPosition(*this, {.defaultWidth = 9000, .defaultHeight = 4800});
}

QWidget* frmSynchronize::MakeOptionsBox() {
    lblDBToSynch = Named<QLabel>("lblDBToSynch");
    lblDBToSynch->setToolTip(
        u"Как правило, одна из двух баз данных является основной репликой (но не обязательно)"_s);
    txtDBToSynch = Named<QLineEdit>("txtDBToSynch");
    cmdChooseFile = Named<QPushButton>("cmdChooseFile", u"Обзор..."_s);
    connect(cmdChooseFile, &QPushButton::clicked, this, &frmSynchronize::ChooseFile);
    cboDir = Named<QComboBox>("cboDir");
    cboDir->addItem(u"Экспорт изменений"_s, int(Replica::Direction::Send));
    cboDir->addItem(u"Импорт изменений"_s, int(Replica::Direction::Receive));
    cboDir->addItem(u"Экспорт и импорт"_s, int(Replica::Direction::Both));
    chkInternet = Named<QCheckBox>("chkInternet", u"Синхронизация через Интернет"_s);
    chkInternet->setToolTip(noInternet);
    connect(chkInternet, &QCheckBox::toggled, this, &frmSynchronize::FollowInternetOption);

    auto* box = Named<QGroupBox>("picSettings", u"Опции"_s);
    auto* rows = new QVBoxLayout(box);
    rows->addWidget(lblDBToSynch);
    auto* file = new QHBoxLayout;
    rows->addLayout(file);
    file->addWidget(txtDBToSynch, 1);
    file->addWidget(cmdChooseFile);
    rows->addWidget(Named<QLabel>("lblChangesDirection", u"Направление изменений"_s));
    rows->addWidget(cboDir, 0, Qt::AlignLeft);
    rows->addWidget(chkInternet);
    rows->addStretch(1);
    return box;
}

QWidget* frmSynchronize::MakeButtons() {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    buttons.ok->setText(u"Старт"_s);
    buttons.ok->setEnabled(false);
    SetDefaultButton(buttons.ok);
    connect(buttons.ok, &QPushButton::clicked, this, &frmSynchronize::Run);
    connect(txtDBToSynch, &QLineEdit::textChanged, buttons.ok,
            [ok = buttons.ok](const QString& text) { ok->setEnabled(!text.trimmed().isEmpty()); });
    return buttons.box;
}

void frmSynchronize::FollowInternetOption() {
    const bool isOn = chkInternet->isChecked();
    lblDBToSynch->setText(isOn ? u"URL к сайту, на котором расположена БД и синхронизатор"_s
                               : u"Путь к файлу БД - реплике, с которой синхронизировать"_s);
    cmdChooseFile->setEnabled(!isOn);
}

void frmSynchronize::ChooseFile() {
    const QString path =
        ShowDialogOpen({.title = u"Выбор файла - реплики"_s,
                        .fileName = txtDBToSynch->text(),
                        .filter = u"Все файлы (*.*)|*.*|Файлы баз данных (*.mdb)|*.mdb"_s,
                        .filterIndex = 2,
                        .focusControl = txtDBToSynch});
    if (!path.isEmpty())
        txtDBToSynch->setText(path);
}

void frmSynchronize::Run() {
    if (chkInternet->isChecked())
        return Messages::Installed().ShowMessage(noInternet, Messages::Icon::Information,
                                                 replicationTitle);
    const QString path = NewDbPath(txtDBToSynch->text());
    if (!CanExchangeWith(path)) {
        SetFocusSafe(txtDBToSynch);
        return;
    }
    hide();
    if (ExchangeChanges(path, Replica::Direction(cboDir->currentData().toInt())))
        Unload();
    else if (IsLoaded())
        Open();
}

void frmSynchronize::Unloading() {
    SaveFormPosition(*this);
    SaveFormContent(*this);
}
