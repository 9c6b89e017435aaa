#pragma once

#include <QMap>
#include <QString>

class QCheckBox;
class QLabel;
class QLineEdit;
class QWidget;

/// Makes the controls of the settings dialog and moves values in and out of them. Each control
/// belongs to one key of `ProgramSettings`.
class SettingControls {
public:
    /// Makes the check box "chk" + key, with the caption and tip of that setting.
    QCheckBox* MakeCheckBox(const QString& key);
    QLineEdit* MakeTextBox(const QString& key, const char* name);
    /// Makes a box that takes whole numbers only.
    QLineEdit* MakeNumberBox(const QString& key, const char* name);
    /// Makes a label that has the setting's tip and is enabled with its control.
    QLabel* MakeLabel(const QString& key, const char* name, const QString& text);
    /// Has a button enabled with the setting's control.
    void Attach(const QString& key, QWidget* companion);

    /// Shows the values, and enables the controls of those that the signed-in user may change.
    void Show(const QMap<QString, QString>& values);
    QMap<QString, QString> Values() const;
    QWidget* Control(const QString& key) const { return m_controls.value(key); }

private:
    QMap<QString, QWidget*> m_controls;
    QMultiMap<QString, QWidget*> m_companions;
};
