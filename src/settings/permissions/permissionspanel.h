#pragma once

#include "db/permissionrules.h"

#include <QGroupBox>

class ListEditor;

/// One of the two lists of the permission editor, with its buttons.
class PermissionsPanel : public QGroupBox {
public:
    enum class Kind { Fields, Records };

    explicit PermissionsPanel(Kind kind);

    /// Shows the rules of this panel's kind.
    void Show(const PermissionRules& rules);
    /// Adds the rules in the list to `rules`.
    void AddTo(PermissionRules& rules) const;
    /// Returns false when a rule can't be applied; the cursor is then on it, and the user was told
    /// why. Throws when the database can't be read.
    bool Check();

    void LoadLayout();
    void SaveLayout();

private:
    QLayout* MakeHead();
    void OfferTables();

    const Kind m_kind;
    ListEditor* const m_list;
};
