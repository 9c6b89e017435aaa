#pragma once

#include <QList>
#include <QString>
#include <QVariant>

struct ListEntry {
    QString text;
    /// Kept with the entry and never shown, such as the key of a record.
    QVariant data = {};
    /// Lists only.
    bool ticked = false;
};

/// What combo boxes and lists have in common. Filling and clearing choose nothing and raise no
/// event.
class ItemList {
public:
    virtual QList<ListEntry> Entries() const = 0;
    virtual void SetEntries(const QList<ListEntry>& entries) = 0;
    /// The chosen entry of a combo box, the focused one of a list; -1 when there is none.
    virtual int ListIndex() const = 0;
    virtual void SetListIndex(int index) = 0;

protected:
    ~ItemList() = default;
};
