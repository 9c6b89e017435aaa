/*
 * Runs a modal dialog that offers a list of names in a box and hands back the text left in it.
 * `Ask` builds the window, waits for the answer, reads the box and unloads the window, in that
 * order.
 */
#include "grid/dialogs/frmlist.h"

#include "ui/controls/find.h"
#include "ui/controls/lists.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/icons.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

frmList::frmList(const ListChoice& choice)
    : AppWindow(QApplication::activeWindow()), cboList(Named<NameBox>("cboList")) {
    setWindowTitle(choice.title);
    if (!choice.icon.isEmpty())
        setWindowIcon(GetIcon(choice.icon));
    FillListFromCollection(*cboList, choice.items);
    cboList->SetText(choice.chosen);

    auto* description = Named<QLabel>("lblDescription", choice.description);
    description->setWordWrap(true);
    // Callers pass the label without its colon; an empty one falls back to the caption for a list
    // of tables.
    auto* label = Named<QLabel>("lblList",
                                choice.label.isEmpty() ? u"Список таблиц:"_s : choice.label + u':');
    label->setBuddy(cboList);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    SetDefaultButton(buttons.ok);
    // OK merely hides the window, so `Ask` can still read the box afterwards.
    connect(buttons.ok, &QPushButton::clicked, this, &frmList::hide);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(description);
    rows->addSpacing(6);
    rows->addWidget(label);
    rows->addWidget(cboList);
    rows->addStretch();
    rows->addWidget(buttons.box);
    SetFormMinSize(6000, 2400);
}

QString frmList::Ask(const ListChoice& choice) {
    auto* window = new frmList(choice);
    const bool isChosen = window->OpenModal();
    const QString item = isChosen ? window->cboList->Item() : QString();
    window->Unload();
    return item;
}
