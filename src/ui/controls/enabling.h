#pragma once

#include <QAbstractButton>
#include <QStringList>
#include <QWidget>

class GridControl;

/// Disables or enables a grid. A disabled grid is grey and its columns are locked, but its rows can
/// still be read and scrolled. Columns that were locked before stay locked when it is enabled
/// again.
void EnableGrid(GridControl& grid, bool enabled, const QList<QAbstractButton*>& buttons = {});

/// Disables or enables the labels in a window and all controls with which the user can change
/// something. Pictures and menus are not affected.
void EnableControlsByType(const QWidget& window, bool enabled, const QStringList& exceptNames = {});
