/*
 * Edits the triggers of one table and stores them only when they have changed. FormOpen brings
 * back the loaded dialog if it is for the same table; otherwise it unloads that one, then builds
 * and fills another. Store compares the panel with the state noted right after filling.
 */
#include "designer/tables/frmtriggers.h"

#include "db/cdb.h"
#include "db/settings/tableproperties.h"
#include "designer/tables/triggerspanel.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

void frmTriggers::FormOpen(QWidget& owner, const QString& table) {
    auto* dialog = qobject_cast<frmTriggers*>(FindWindow(u"frmTriggers"_s));
    if (!dialog || dialog->m_table != table) {
        if (dialog)
            dialog->Unload();
        dialog = new frmTriggers(owner, table);
        // If loading fails, the half-made dialog is unloaded without having been opened.
        if (!dialog->Try([&] { dialog->m_panel->SetTriggers(LoadTriggers(table)); })) {
            dialog->Unload();
            return;
        }
        // Read back from the panel, so that Store compares two values that both came through the
        // controls.
        dialog->m_unedited = dialog->m_panel->EditedTriggers();
        dialog->LockUnlessAdministrator();
    }
    dialog->Open();
}

frmTriggers::frmTriggers(QWidget& owner, const QString& table)
    : TableDialog(&owner), m_table(table), m_panel(new TriggersPanel(table)) {
    setWindowTitle(u"Триггеры таблицы \"%1\""_s.arg(CDb::Instance().GetTableCaption(table, true)));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(m_panel, 1);
    rows->addWidget(MakeButtons());
    m_panel->findChild<ListEditor*>()->setFocus();
    SetFormMinSize(9000, 4500);
    LoadFormPosition(*this, {.defaultWidth = 15600, .defaultHeight = 6900});
}

bool frmTriggers::Store() {
    const Triggers triggers = m_panel->EditedTriggers();
    if (triggers == m_unedited)
        return true;
    // Triggers that do not pass the panel's review are not saved.
    if (!m_panel->Review())
        return false;
    SaveTriggers(m_table, triggers);
    return true;
}
