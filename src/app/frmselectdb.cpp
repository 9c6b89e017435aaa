/*
 * Lets the user pick a database from the known ones or look for another. Both ways store the path
 * in `m_path` and hide the window, which ends the modal wait in `Ask`. `Ask` returns that path
 * only if the window was not cancelled.
 */
#include "app/frmselectdb.h"

#include "db/opening/knowndatabases.h"
#include "db/openingscreen.h"
#include "ui/controls/find.h"
#include "ui/forms/dialogparts.h"
#include "util/product.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

frmSelectDb::frmSelectDb() : lstDbList(Named<QListWidget>("lstDbList")) {
    setWindowTitle(u"Выбор базы данных"_s);
    lstDbList->setAccessibleName(u"Базы данных"_s);
    lstDbList->addItems(GetDbList());
    // Long paths lose their middle, so the beginning and the file name stay readable.
    lstDbList->setTextElideMode(Qt::ElideMiddle);
    // Preselects the first entry, so OK works at once; an empty list stays without a current item.
    lstDbList->setCurrentRow(0);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    QPushButton* browse = buttons.box->addButton(u"Обзор..."_s, QDialogButtonBox::ActionRole);
    SetDefaultButton(buttons.ok);
    // Shared by OK and a double click. Without a current item it does nothing, and the window
    // stays open.
    const auto choose = [this] {
        if (const QListWidgetItem* item = lstDbList->currentItem()) {
            m_path = item->text();
            hide();
        }
    };
    connect(buttons.ok, &QPushButton::clicked, this, choose);
    connect(lstDbList, &QListWidget::itemDoubleClicked, this, choose);
    connect(browse, &QPushButton::clicked, this, &frmSelectDb::Browse);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(new QLabel(u"Открыть базу данных:"_s));
    rows->addWidget(lstDbList);
    rows->addWidget(buttons.box);
    SetFormMinSize(6000, 3600);
}

// An empty answer means that nothing was chosen, and the list stays open. `m_path` is then empty,
// but `choose` sets it anew.
void frmSelectDb::Browse() {
    m_path = OpeningScreen::Installed().ChooseDatabase();
    if (!m_path.isEmpty())
        hide();
}

QString frmSelectDb::Ask() {
    auto* window = new frmSelectDb;
    const bool isChosen = window->OpenModal();
    const QString path = isChosen ? window->m_path : QString();
    window->Unload();
    return path;
}
