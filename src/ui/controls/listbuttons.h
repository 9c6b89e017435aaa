#pragma once

#include <QAbstractButton>
#include <QString>

class ListBox;

/// The buttons beside a list that the user can edit. A dialog need not have all of them.
struct ListButtons {
    QAbstractButton* up = nullptr;
    QAbstractButton* down = nullptr;
    QAbstractButton* remove = nullptr;
    QAbstractButton* edit = nullptr;
};
/// Enables each button if it can be applied to the focused entry.
void UpdateListButtons(const ListBox& list, const ListButtons& buttons);
void AddListItem(ListBox& list, const QString& text, const ListButtons& buttons = {});
void RemoveListItem(ListBox& list, const ListButtons& buttons = {});
enum class ListMove { Up, Down };
void MoveListItem(ListBox& list, ListMove move, const ListButtons& buttons = {});
