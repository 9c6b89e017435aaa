#pragma once

#include "db/settings/trigger.h"
#include "designer/tables/listpanel.h"

/// Edits the triggers of a table.
class TriggersPanel : public ListPanel {
public:
    explicit TriggersPanel(const QString& table);

    void SetTriggers(const Triggers& triggers);
    Triggers EditedTriggers() const;
    /// Returns false when a trigger that is switched on lacks a cell or quotes a field's reference.
    /// The user is then told, and the cursor stands in that cell.
    [[nodiscard]] bool Review();

private:
    const QStringList m_fields;
};
