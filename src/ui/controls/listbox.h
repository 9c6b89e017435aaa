#pragma once

#include "ui/controls/itemlist.h"

#include <QListWidget>

/// A list with a check box for each entry. The focused entry and the ticked ones are independent.
class ListBox : public QListWidget, public ItemList {
    Q_OBJECT
    /// The texts of the ticked entries, joined by ", ".
    Q_PROPERTY(QString Text READ Text WRITE SetText USER true)

public:
    explicit ListBox(QWidget* parent = nullptr);

    QString Text() const;
    void SetText(const QString& text);

    bool Ticked(int index) const;
    void SetTicked(int index, bool ticked);

    QList<ListEntry> Entries() const override;
    void SetEntries(const QList<ListEntry>& entries) override;
    int ListIndex() const override { return currentRow(); }
    void SetListIndex(int index) override { setCurrentRow(index); }

    void Insert(int index, const ListEntry& entry);
    ListEntry Take(int index);

Q_SIGNALS:
    /// Emitted when another entry got the focus, by the user or by code.
    void Clicked();
    void ItemCheck(int index);

protected:
    void focusInEvent(QFocusEvent* event) override;
    void rowsAboutToBeRemoved(const QModelIndex& parent, int first, int last) override;

private:
    bool m_filling = false;
};
