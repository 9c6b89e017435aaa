/*
 * Runs a modal dialog with a list of tick boxes and, when a user name is passed in, a box to
 * choose an account. `Ask` builds the window from a `ChecklistChoice`, waits, and lets `Chosen`
 * turn the state of the controls into a `Checked` before the window is unloaded. Items travel as
 * positions counted from 0 in both directions, so the list must keep the order of `choice.items`.
 */
#include "grid/dialogs/frmlistchecked.h"

#include "db/users/signin.h"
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

namespace {

void Fill(ListBox& list, const ChecklistChoice& choice) {
    QList<ListEntry> entries;
    for (const QString& item : choice.items)
        entries += {.text = item};
    // Each number is a position in `choice.items` and must lie within it: with three items, 0 to
    // 2.
    for (const int item : choice.ticked)
        entries[item].ticked = true;
    list.SetEntries(entries);
}

QPushButton* MakeButton(const char* name, const QString& text, ListBox* list,
                        void (*change)(ListBox&)) {
    auto* button = Named<QPushButton>(name, text);
    QObject::connect(button, &QPushButton::clicked, list, [=] { change(*list); });
    return button;
}

}  // namespace

frmListChecked::frmListChecked(const ChecklistChoice& choice)
    : AppWindow(QApplication::activeWindow()),
      cboUser(Named<ComboBox>("cboUser")),
      lstList(Named<ListBox>("lstList")) {
    setWindowTitle(choice.title);
    if (!choice.icon.isEmpty())
        setWindowIcon(GetIcon(choice.icon));
    auto* rows = new QVBoxLayout(this);
    for (const QString& description : choice.descriptions) {
        auto* line = new QLabel(description);
        line->setWordWrap(true);
        rows->addWidget(line);
        // Only the first description passes: the layout then holds one label. The user box follows
        // it, so later descriptions find at least three entries.
        if (rows->count() > 1)
            continue;
        QFont bold = line->font();
        bold.setBold(true);
        line->setFont(bold);
        rows->addWidget(cboUser);
    }
    cboUser->setAccessibleName(u"Пользователь"_s);
    cboUser->setHidden(choice.userName.isEmpty());
    if (!choice.userName.isEmpty()) {
        for (const Account& account : GetAccounts())
            cboUser->addItem(account.name);
        cboUser->SetText(choice.userName);
    }
    lstList->setAccessibleName(choice.descriptions.value(0, choice.title));
    Fill(*lstList, choice);
    rows->addWidget(lstList, 1);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    if (!choice.items.isEmpty()) {
        buttons.box->addButton(
            MakeButton("cmdCheckAll", u"Отметить все"_s, lstList, SelectAllListItems),
            QDialogButtonBox::ResetRole);
        buttons.box->addButton(
            MakeButton("cmdUncheckAll", u"Снять отметки"_s, lstList, UnselectAllListItems),
            QDialogButtonBox::ResetRole);
    }
    // Makes Cancel the default button for a destructive choice, so a stray Enter changes nothing.
    SetDefaultButton(choice.isDestructive ? buttons.cancel : buttons.ok);
    connect(buttons.ok, &QPushButton::clicked, this, &frmListChecked::hide);
    rows->addWidget(buttons.box);
    SetFormMinSize(6080, 3375);
}

Checked frmListChecked::Chosen() const {
    // `isHidden` tells whether the constructor hid the box itself. `isVisible` would not do: OK
    // has hidden the window by now, so it would be false for the box in either case.
    Checked checked{.userName = cboUser->isHidden() ? QString() : cboUser->Text()};
    for (int item = 0; item < lstList->count(); ++item) {
        if (lstList->Ticked(item))
            checked.items.push_back(item);
    }
    return checked;
}

std::optional<Checked> frmListChecked::Ask(const ChecklistChoice& choice) {
    auto* window = new frmListChecked(choice);
    const bool isChosen = window->OpenModal();
    const std::optional<Checked> checked =
        isChosen ? std::optional(window->Chosen()) : std::nullopt;
    window->Unload();
    return checked;
}
