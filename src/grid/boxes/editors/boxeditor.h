#pragma once

#include "grid/boxes/boxfield.h"

#include <QObject>

#include <memory>

class QAbstractButton;

/// The part of a field box that differs by the kind of field: one control and its buttons. The box
/// puts the widgets into its layout and so owns them.
class BoxEditor : public QObject {
    Q_OBJECT

public:
    /// `form` is null in the right panel of a grid.
    BoxEditor(const BoxField& field, BoxForm* form) : m_field(field), m_form(form) {}

    virtual QWidget& Control() const = 0;
    virtual QList<QAbstractButton*> Buttons() const { return {}; }

    virtual void Show(const QVariant& value) = 0;
    virtual QVariant Value() const = 0;
    /// An editor that is not editable can still be read, scrolled and copied from.
    virtual void SetEditable(bool editable) = 0;
    /// Gives the control its height. By default that is the height of one line.
    virtual void SetBoxLayout(const BoxLayout& layout);

    /// The control has got or lost the focus.
    virtual void FocusChanged(bool /*hasFocus*/) {}
    /// The user works in another box now.
    virtual void Left() {}
    /// Reads the list again if it depends on other boxes.
    virtual void RefreshList() {}
    enum class Listed { Taken, Missing, Several };
    /// Spells the value as the list does. It is missing when only listed values may be entered and
    /// it is not one of them, and several when it is the beginning of more than one.
    virtual Listed TakeFromList() { return Listed::Taken; }
    /// Returns whether the text can be typed, or only picked by a button.
    virtual bool TakesTyping() const { return true; }
    /// Returns whether the user has typed a name into a joined field, and `LinkToTyped` has not yet
    /// found its record.
    virtual bool HoldsTypedName() const { return false; }
    /// Returns why the typed name can't be taken, or an empty text.
    virtual QString LinkToTyped() { return {}; }

Q_SIGNALS:
    void Changed();

protected:
    const BoxField& m_field;
    BoxForm* const m_form;
};

/// `field` must outlive the editor.
std::unique_ptr<BoxEditor> MakeBoxEditor(MyBox::Type type, const BoxField& field, BoxForm* form);
