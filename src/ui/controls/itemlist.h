#pragma once

#include <QList>
#include <QString>
#include <QVariant>

struct ListEntry {
    QString text;
    /// A value that belongs to the entry but is never shown, such as the key of a record.
    QVariant data = {};
    /// Used only by lists, not by combo boxes.
    bool ticked = false;
};

/// The common interface of combo boxes and lists. Filling and clearing them selects no entry and
/// emits no signal.
class ItemList {
public:
    virtual QList<ListEntry> Entries() const = 0;
    virtual void SetEntries(const QList<ListEntry>& entries) = 0;
    /// Returns the selected entry of a combo box or the focused one of a list, or -1 when there is
    /// none.
    virtual int ListIndex() const = 0;
    virtual void SetListIndex(int index) = 0;

protected:
    ~ItemList() = default;
};
