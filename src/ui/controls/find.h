#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <QWidget>

#include <utility>

/// Creates a control with an object name, by which it is found and stored. A layout sets its
/// parent.
template <class T, class... Arguments>
T* Named(const char* name, Arguments&&... arguments) {
    auto* control = new T(std::forward<Arguments>(arguments)...);
    control->setObjectName(QLatin1String(name));
    return control;
}

/// Returns the kind of a control, such as "TextBox", "ComboBox", "ListBox", "CheckBox",
/// "OptionButton" or "Column". Stored texts and rules use these names, whatever the C++ class is.
/// For a class of this program the kind is the name of the class.
QString KindOf(const QObject& object);

/// Returns the controls of a window that have a name, in tab order, including hidden ones. The tab
/// order is the order of creation unless it was changed. `kinds` limits the result to these kinds.
QList<QWidget*> Controls(const QWidget& window, const QStringList& kinds = {});

/// Returns the controls whose values a dialog stores: text, combo, check and list boxes, option
/// buttons and grids. Boxes that only explain something ("txtTip", "txtCapA...") are left out.
QList<QWidget*> InputControls(const QWidget& window);

/// Returns the field that a control shows. A grid column has a field of its own.
QString DataField(const QObject& control);
void SetDataField(QObject& control, const QString& field);

/// Returns null when there is no such control, and for an empty field.
QWidget* FindControlByDataField(const QWidget& window, const QString& field);
