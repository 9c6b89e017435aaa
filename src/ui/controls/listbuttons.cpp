/*
 * Adds, removes and moves entries of a list and keeps the buttons beside it in step. Each edit
 * first focuses the list, then works from its current row, and once completed calls
 * UpdateListButtons for the new position.
 */
#include "ui/controls/listbuttons.h"

#include "ui/controls/listbox.h"
#include "ui/controls/value.h"

#include <algorithm>

void UpdateListButtons(const ListBox& list, const ListButtons& buttons) {
    const int index = list.ListIndex();
    const auto enable = [](QAbstractButton* button, bool enabled) {
        if (button)
            button->setEnabled(enabled);
    };
    enable(buttons.up, index > 0);
    enable(buttons.down, index >= 0 && index < list.count() - 1);
    enable(buttons.remove, index >= 0);
    enable(buttons.edit, index >= 0);
}

void AddListItem(ListBox& list, const QString& text, const ListButtons& buttons) {
    SetFocusSafe(&list);
    list.Insert(list.count(), {.text = text, .ticked = true});
    list.SetListIndex(list.count() - 1);
    UpdateListButtons(list, buttons);
}

void RemoveListItem(ListBox& list, const ListButtons& buttons) {
    SetFocusSafe(&list);
    const int index = list.ListIndex();
    if (index < 0)
        return;
    list.Take(index);
    // The old index now belongs to the next entry. After removing index 2 of three entries, min(2,
    // 1) selects the new last one, and an emptied list gives -1.
    list.SetListIndex(std::min(index, list.count() - 1));
    UpdateListButtons(list, buttons);
}

void MoveListItem(ListBox& list, ListMove move, const ListButtons& buttons) {
    SetFocusSafe(&list);
    const int from = list.ListIndex();
    const int to = move == ListMove::Up ? from - 1 : from + 1;
    if (from < 0 || to < 0 || to >= list.count())
        return;
    // `to` counts the rows without the moved entry: moving A down in A, B, C leaves B, C, and
    // inserting at 1 gives B, A, C.
    list.Insert(to, list.Take(from));
    list.SetListIndex(to);
    UpdateListButtons(list, buttons);
}
