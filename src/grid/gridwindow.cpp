/*
 * Keeps one list of the windows that a grid can open by key. Installing replaces the whole list,
 * and opening an unknown key does nothing.
 */
#include "grid/gridwindow.h"

#include "ui/grid/gridcontrol.h"

#include <algorithm>

namespace {

QList<GridWindow> installed;

// The result points into `installed`, so it is valid until the next installation. Of two equal
// keys the first wins.
const GridWindow* FindWindow(const QString& key) {
    const auto found = std::ranges::find(installed, key, &GridWindow::key);
    return found == installed.end() ? nullptr : &*found;
}

}  // namespace

GridWindowCall GridWindowCall::AtCurrentColumn(MyGrid& owner, GridControl& grid) {
    const int column = grid.Col();
    const bool exists = column >= 0 && column < grid.ColumnCount();
    return {owner, grid, exists ? grid.Columns(column).DataField() : QString()};
}

void InstallGridWindows(const QList<GridWindow>& windows) {
    installed = windows;
}

bool HasGridWindow(const QString& key) {
    return FindWindow(key);
}

void OpenGridWindow(const QString& key, const GridWindowCall& call) {
    if (const GridWindow* window = FindWindow(key))
        window->open(call);
}
