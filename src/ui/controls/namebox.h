#pragma once

#include "ui/controls/combobox.h"

/// A combo box of tables or fields, whose items read "Пациенты (qdfMain)". The user finds them by
/// typing a caption or an internal name. He may also type a text that is not listed.
class NameBox : public ComboBox {
    Q_OBJECT

public:
    explicit NameBox(QWidget* parent = nullptr);

    /// Returns the item that the text stands for, or else the text itself.
    QString Item() const;
    /// Returns the internal name of that item, or else the text itself.
    QString Name() const;
    /// Shows the item with this name, or the name itself when it is not listed.
    void SetName(const QString& name);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    QString FindItem(const QString& text) const;
    void Show(const QString& text);
};
