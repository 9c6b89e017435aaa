#pragma once

#include "commands/menurecords.h"

/// What the menu editor allows on one row.
struct MenuRowRules {
    bool canEditFlags = false;
    bool canEditCaption = false;
    /// Holds for the parameter too.
    bool canEditCommand = false;
    bool canAddItem = false;
    bool canAddSeparator = false;
    bool canDelete = false;
    bool canMoveUp = false;
    bool canMoveDown = false;
};

/// A user's menu while it is being edited. Items whose commands the program does not offer are not
/// shown, but keep their places. Rows are counted from 0 among those that are shown.
class EditedMenu {
public:
    explicit EditedMenu(const MenuRecords& menu = {});

    /// Returns the whole menu, to be stored.
    const MenuRecords& Records() const { return m_menu; }
    int RowCount() const { return int(m_shown.size()); }
    const MenuItemRecord& Row(int row) const { return m_menu[m_shown[row]]; }
    void SetRow(int row, const MenuItemRecord& record) { m_menu[m_shown[row]] = record; }
    /// Allows nothing for a row that does not exist.
    MenuRowRules RulesOf(int row) const;

    // Each of these returns the row that should be current afterwards.

    /// Adds an empty item at the end of the row's menu.
    int AddItem(int row);
    /// Adds a separator below the last one of the row's menu, or at its end when it has none.
    int AddSeparator(int row);
    /// Deletes those of the rows, given in ascending order, that may be deleted.
    int Delete(const QList<int>& rows);
    /// Exchanges the row with the one above (`step` -1) or below (1).
    int Move(int row, int step);

private:
    int Insert(qsizetype index, const MenuItemRecord& item);
    qsizetype EndOfMenu(const QString& title) const;
    bool IsMovable(qsizetype index, const QString& title) const;
    void Renumber();

    MenuRecords m_menu;
    /// For each shown row, its index in `m_menu`.
    QList<qsizetype> m_shown;
};
