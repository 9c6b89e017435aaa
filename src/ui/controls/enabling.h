#pragma once

#include <QAbstractButton>
#include <QStringList>
#include <QWidget>

class GridControl;

/// Greys a grid and locks its columns: its rows can still be read and scrolled. Columns that were
/// locked before stay so when it is enabled again.
void EnableGrid(GridControl& grid, bool enabled, const QList<QAbstractButton*>& buttons = {});

/// Everything in a window that a user can change, and its labels. Pictures and menus stay as they
/// are.
void EnableControlsByType(const QWidget& window, bool enabled, const QStringList& exceptNames = {});
