/*
 * Gives the table settings dialogs their buttons, their lock and their way of storing. OK and
 * Apply share one path, and OK closes the window only after Store has reported success.
 */
#include "designer/tables/tabledialog.h"

#include "db/users/rights.h"
#include "designer/tables/listpanel.h"
#include "ui/controls/enabling.h"
#include "ui/forms/dialogparts.h"
#include "ui/grid/gridcontrol.h"
#include "ui/windows/formposition.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

QDialogButtonBox* TableDialog::MakeButtons(bool hasApply) {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    connect(buttons.ok, &QPushButton::clicked, this, [this] {
        if (Apply())
            Unload();
    });
    SetDefaultButton(buttons.ok);
    if (hasApply)
        connect(buttons.AddApply(), &QPushButton::clicked, this, &TableDialog::Apply);
    return buttons.box;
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

// The grids are committed first, so that Store also sees the text of an open cell. isStored stays
// false when Store throws, so a failure and a refusal look the same to the caller.
bool TableDialog::Apply() {
    bool isStored = false;
    return CommitGrids(*this) && Try([&] { isStored = Store(); }) && isStored;
}

void TableDialog::Unloading() {
    SaveFormPosition(*this);
}
