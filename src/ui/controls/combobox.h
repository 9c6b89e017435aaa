#pragma once

#include "ui/controls/itemlist.h"

#include <QComboBox>
#include <QPersistentModelIndex>

/// Qt's combo box tells of every change of its index, also while it is filled or cleared. This one
/// raises `Clicked` and `Changed` for values only: connect to these.
class ComboBox : public QComboBox, public ItemList {
    Q_OBJECT
    Q_PROPERTY(QString Text READ Text WRITE SetText USER true)

public:
    enum Style { ListOnly, Editable };

    explicit ComboBox(Style style = ListOnly, QWidget* parent = nullptr);

    /// What the box shows. An editable one keeps it when its entries change.
    QString Text() const { return currentText(); }
    /// Without a list entry for it a list-only box stays as it was.
    void SetText(const QString& text);

    QList<ListEntry> Entries() const override;
    void SetEntries(const QList<ListEntry>& entries) override;
    /// -1 for a typed text that no longer is the entry.
    int ListIndex() const override;
    void SetListIndex(int index) override { setCurrentIndex(index); }

Q_SIGNALS:
    /// Another entry was chosen, by the user or by code.
    void Clicked();
    /// Another text was typed or set.
    void Changed();
    void GotFocus();

protected:
    void focusInEvent(QFocusEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    void HoldValue();
    void RestoreValue();
    void TellText(const QString& text);
    void TellIndex(int index);

    bool m_filling = false;
    QPersistentModelIndex m_held;
    /// The value that was last told.
    QString m_text;
    int m_index = -1;
};
