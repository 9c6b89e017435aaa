#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <QWidget>

#include <utility>

/// Makes a control with its name, by which it is found and stored. Layouts give it its parent.
template <class T, class... Arguments>
T* Named(const char* name, Arguments&&... arguments) {
    auto* control = new T(std::forward<Arguments>(arguments)...);
    control->setObjectName(QLatin1String(name));
    return control;
}

/// "TextBox", "ComboBox", "ListBox", "CheckBox", "OptionButton", "Column" ...: how stored texts and
/// rules tell controls apart, whatever class stands behind. A class of the program's own is its
/// kind by name.
QString KindOf(const QObject& object);

/// The named controls of a window, hidden ones too, in tab order, which is the order of their
/// making unless another was set; of the given kinds only, when there are any.
QList<QWidget*> Controls(const QWidget& window, const QStringList& kinds = {});

/// What a dialog's contents are stored from: text, combo, check and list boxes, option buttons and
/// grids, without the boxes that only explain ("txtTip", "txtCapA...").
QList<QWidget*> InputControls(const QWidget& window);

/// The field that a control shows. A column has its own.
QString DataField(const QObject& control);
void SetDataField(QObject& control, const QString& field);

/// Nothing for an empty field.
QWidget* FindControlByDataField(const QWidget& window, const QString& field);
