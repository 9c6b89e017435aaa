#include "designer/tables/tabledialog.h"

#include "db/users/rights.h"
#include "designer/tables/listpanel.h"
#include "ui/controls/enabling.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"
#include "util/messages.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

QDialogButtonBox* TableDialog::MakeButtons(QDialogButtonBox::StandardButtons others) {
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | others);
    QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
    ok->setObjectName("cmdOK");
    connect(ok, &QPushButton::clicked, this, [this] {
        if (Apply())
            Unload();
    });
    QPushButton* cancel = buttons->button(QDialogButtonBox::Cancel);
    cancel->setObjectName("cmdCancel");
    // A cell that would be refused must not keep the user from leaving.
    cancel->setFocusPolicy(Qt::TabFocus);
    connect(cancel, &QPushButton::clicked, this, &TableDialog::Unload);
    SetDefaultButton(ok);
    SetCancelButton(cancel);
    if (QPushButton* apply = buttons->button(QDialogButtonBox::Apply)) {
        apply->setObjectName("cmdApply");
        apply->setText(u"При&менить"_s);
        connect(apply, &QPushButton::clicked, this, &TableDialog::Apply);
    }
    return buttons;
}

void TableDialog::LockUnlessAdministrator() {
    if (IsAdministrator())
        return;
    // The frames stay enabled, so that their lists can be scrolled.
    QStringList spared{u"cmdCancel"_s};
    for (ListPanel* panel : findChildren<ListPanel*>()) {
        panel->SetReadOnly();
        spared += panel->objectName();
    }
    EnableControlsByType(*this, false, spared);
}

bool TableDialog::Apply() {
    bool isStored = false;
    return CommitGrids(*this) && Try([&] { isStored = Store(); }) && isStored;
}

bool TableDialog::Try(const std::function<void()>& work) {
    try {
        work();
        return true;
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(Name(), error);
        return false;
    }
}

void TableDialog::Unloading() {
    SaveFormPosition(*this);
}
