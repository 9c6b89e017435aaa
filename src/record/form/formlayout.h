#pragma once

#include "grid/boxes/boxlayout.h"
#include "util/files/keyedlist.h"

#include <QSize>
#include <QStringList>

/// Where the boxes of one tab stand, in pixels.
struct BoxColumns {
    int left = 0;  ///< Also the gap between two columns.
    int top = 0;
    int width = 0;
    int maxHeight = 0;  ///< 0 lets a column fill the tab.
    int belowControl = 0;
};

/// The layout of a table's record form, stored in the setting "EditProperties". A property that the
/// stored text lacks has its default.
class FormLayout {
public:
    /// A table with very many columns gets narrower boxes by default.
    static FormLayout FromText(const QString& text, int columnCount);
    /// Returns all properties, the stored ones first.
    QString ToText() const;

    QString Value(const QString& name) const { return m_properties.Value(name); }
    bool IsOn(const QString& name) const;
    BoxLayout Boxes() const;
    BoxColumns Columns() const;

    /// Returns an empty list for a form without tabs.
    QStringList TabCaptions() const;
    /// Returns the last tab that asks for the field, 0 without tabs, and -1 when no tab does.
    int TabOf(const QString& field) const;
    /// Returns a number by which the boxes of a tab are sorted: the fields that its list names come
    /// in that order, before those that only match its pattern.
    qsizetype PlaceInTab(int tab, const QString& field) const;

private:
    KeyedList<> m_properties;
};

/// Returns the size in twips from which the form of a table starts when it is first opened.
QSize DefaultFormSize(int visibleColumns, int screenWidth);
