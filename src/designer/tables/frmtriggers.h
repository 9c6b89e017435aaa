#pragma once

#include "db/settings/trigger.h"
#include "designer/tables/tabledialog.h"

class TriggersPanel;

/// The triggers of a table or view. There is one such dialog at a time.
class frmTriggers : public TableDialog {
    Q_OBJECT

public:
    static void FormOpen(QWidget& owner, const QString& table);

private:
    frmTriggers(QWidget& owner, const QString& table);

    bool Store() override;

    const QString m_table;
    TriggersPanel* const m_panel;
    Triggers m_unedited;
};
