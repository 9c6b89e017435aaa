/*
 * Keeps the complete menu in `m_menu` and the positions of its shown rows in `m_shown`. Callers
 * speak in rows, which are translated through `m_shown`, while insertions, deletions and moves
 * work on `m_menu`. Each of these ends in `Renumber`, which renews the item names and the row
 * positions; until then the old positions apply.
 */
#include "commands/editors/editedmenu.h"

#include "commands/commandtable.h"

#include <QHash>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString ownMenu = u"mnuUserMenu"_s;

/// Only in these menus can rows be added, deleted and moved.
bool CanBeArranged(const QString& title) {
    return title == u"mnuTables" || title == u"mnuReports" || title == ownMenu;
}

/// These commands end the menus of tables and reports, and stay there.
bool EndsMenu(const MenuItemRecord& item) {
    static const QStringList commands{u"AddTable"_s, u"DeleteTable"_s, u"AddReport"_s,
                                      u"DeleteReport"_s};
    return item.Title() != ownMenu && commands.contains(item.command, Qt::CaseInsensitive);
}

}  // namespace

EditedMenu::EditedMenu(const MenuRecords& menu) : m_menu(menu) {
    Renumber();
}

/// Also finds the rows to show.
void EditedMenu::Renumber() {
    QHash<QString, int> counts;
    m_shown.clear();
    for (qsizetype index = 0; index < m_menu.size(); ++index) {
        MenuItemRecord& record = m_menu[index];
        const QString title = record.Title();
        // Items are numbered from 1 within their menu, withheld ones included: the second item of
        // mnuTables becomes mnuTablesItems2. Names in menus that can't be arranged stay as they
        // are.
        if (!record.IsTitle() && CanBeArranged(title))
            record.name = title + u"Items"_s + QString::number(++counts[title]);
        // Rows of the user's own menu are shown even when their command is withheld.
        if (title == ownMenu || (!title.isEmpty() && !IsCommandWithheld(record.command)))
            m_shown += index;
    }
}

bool EditedMenu::IsMovable(qsizetype index, const QString& title) const {
    return index >= 0 && index < m_menu.size() && CanBeArranged(title) &&
           m_menu[index].IsItemOf(title) && !EndsMenu(m_menu[index]);
}

MenuRowRules EditedMenu::RulesOf(int row) const {
    if (row < 0 || row >= RowCount() || Row(row).Title() == u"mnuHelp")
        return {};
    const MenuItemRecord& record = Row(row);
    const QString title = record.Title();
    const bool isItem = !record.IsTitle();
    const qsizetype index = m_shown[row];
    return {
        .canEditFlags = true,
        .canEditCaption = isItem || title == ownMenu,
        .canEditCommand = isItem && !record.IsSeparator(),
        .canAddItem = title == ownMenu,
        .canAddSeparator = CanBeArranged(title),
        .canDelete = isItem && (title == ownMenu || (CanBeArranged(title) && record.IsSeparator())),
        .canMoveUp = IsMovable(index, title) && IsMovable(index - 1, title),
        .canMoveDown = IsMovable(index, title) && IsMovable(index + 1, title)};
}

// Returns the position just after the last record with this title. The title must occur in the
// menu, as the loop has no other end; the callers take it from an existing row.
qsizetype EditedMenu::EndOfMenu(const QString& title) const {
    qsizetype end = m_menu.size();
    while (m_menu[end - 1].Title() != title)
        --end;
    return end;
}

int EditedMenu::Insert(qsizetype index, const MenuItemRecord& item) {
    m_menu.insert(index, item);
    Renumber();
    return int(m_shown.indexOf(index));
}

int EditedMenu::AddItem(int row) {
    const QString title = Row(row).Title();
    return Insert(EndOfMenu(title), {.name = title + u"Items"_s});
}

// With the items A, "-", B the new separator goes between "-" and B, as the last match sets the
// place.
int EditedMenu::AddSeparator(int row) {
    const QString title = Row(row).Title();
    qsizetype place = EndOfMenu(title);
    for (qsizetype index = 0; index < m_menu.size(); ++index) {
        if (m_menu[index].IsItemOf(title) && m_menu[index].IsSeparator())
            place = index + 1;
    }
    return Insert(place, {.name = title + u"Items"_s, .caption = u"-"_s});
}

int EditedMenu::Delete(const QList<int>& rows) {
    // Deleting from the bottom up keeps the positions in `m_shown` right for the rows above, since
    // they are not renewed until `Renumber`.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row) {
        if (RulesOf(*row).canDelete)
            m_menu.removeAt(m_shown[*row]);
    }
    Renumber();
    // Deleting rows 3 and 4 of five leaves three, so the result is 2, the new last row. An emptied
    // menu gives -1.
    return std::min(rows.value(0), RowCount() - 1);
}

// Checks nothing itself: `canMoveUp` or `canMoveDown` must hold for the row.
int EditedMenu::Move(int row, int step) {
    const qsizetype index = m_shown[row];
    m_menu.swapItemsAt(index, index + step);
    Renumber();
    return int(m_shown.indexOf(index + step));
}
