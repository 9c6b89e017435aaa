#pragma once

#include <QToolButton>

class BoxForm;
struct BoxField;

/// The button beside a text. It opens the field's link, the colour dialog or a pick list. Tab
/// passes it by; F4 in the text presses it.
class ChooseButton : public QToolButton {
public:
    /// Returns null when the field has no use for a button.
    static ChooseButton* For(const BoxField& field, BoxForm* form, QWidget& editor);

    /// A link can be opened either way.
    void SetEditable(bool editable);
    /// Sets what joins several values that are picked at once.
    void SetDelimiter(const QString& delimiter) { m_delimiter = delimiter; }

protected:
    /// Lets F4 in the text press the button, and Delete in a joined field unlink the record.
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    ChooseButton(const BoxField& field, BoxForm& form, QWidget& editor);
    void OpenLink();
    void OpenPickList();

    const BoxField& m_field;
    BoxForm& m_form;
    QWidget& m_editor;
    QString m_delimiter;
    bool m_editable = false;
};
