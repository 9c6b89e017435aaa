#pragma once

#include <QString>
#include <QWidget>

class GridControl;

/// Whether the user must fill a control. Its label shows it: the one called "lbl" and the control's
/// name without its three-letter prefix.
bool IsRequired(const QWidget& control);
void SetRequired(QWidget& control, bool required);

/// Tells of the first required control that can be filled and is empty, and gives it the focus.
/// True when there is none.
bool CheckRequiredControls(const QWidget& window,
                           const QString& message = QStringLiteral("Заполните обязательное поле "));
/// The same for the current row of a grid; a hidden column is shown.
bool CheckRequiredControls(GridControl& grid,
                           const QString& message = QStringLiteral("Заполните обязательное поле "));

/// Tells when this one is empty and can be filled, whether it is required or not. An empty message
/// names the field.
bool CheckRequiredField(QWidget& control, const QString& message = {});
