#pragma once

#include <QString>
#include <QWidget>

class GridControl;

/// Returns whether the user must fill a control. The colour of its label shows this. The label's
/// name is "lbl" and the control's name without its three-letter prefix.
bool IsRequired(const QWidget& control);
void SetRequired(QWidget& control, bool required);

/// Finds the first required control that is empty and can be filled, shows a message and gives it
/// the focus. Returns true when there is none.
bool CheckRequiredControls(const QWidget& window,
                           const QString& message = QStringLiteral("Заполните обязательное поле "));
/// Does the same for the current row of a grid. A hidden column becomes visible.
bool CheckRequiredControls(GridControl& grid,
                           const QString& message = QStringLiteral("Заполните обязательное поле "));

/// Shows a message and returns false if this control is empty and can be filled, whether it is
/// required or not. The default message contains the name of the field.
bool CheckRequiredField(QWidget& control, const QString& message = {});
