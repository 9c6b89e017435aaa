#pragma once

#include "grid/boxes/editors/boxeditor.h"

#include <optional>

class ListBox;

/// Several values of a list in one text, "йод, пыльца". A value that the list does not offer is
/// shown at its end, so that it stays until the user removes its tick.
class CheckedListEditor : public BoxEditor {
public:
    CheckedListEditor(const BoxField& field, BoxForm* form);

    QWidget& Control() const override;
    void Show(const QVariant& value) override;
    QVariant Value() const override;
    void SetEditable(bool editable) override;
    void SetBoxLayout(const BoxLayout& layout) override;
    void RefreshList() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ReadList();
    void FillList();

    ListBox* const lstListBox;
    /// Empty until the list is first on screen.
    std::optional<QStringList> m_choices;
    QString m_text;
    bool m_editable = true;
};
