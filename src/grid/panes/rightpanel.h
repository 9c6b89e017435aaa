#pragma once

#include "grid/opentable.h"

#include <QMap>
#include <QStringList>
#include <QWidget>

class GridControl;
class MyBox;
class QMenu;
class QVBoxLayout;

/// Shows chosen fields of the current record one below the other, read-only, so that long values
/// can be read in full.
class RightPanel : public QWidget {
    Q_OBJECT

public:
    RightPanel(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);

    /// Returns the names of the chosen fields, separated by ";".
    QString Fields() const;
    void SetFields(const QString& fields);
    void ShowRecord();
    /// Removes the boxes and forgets the chosen fields.
    void Clear();

Q_SIGNALS:
    void SetupWanted();

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    /// Creates the boxes that are missing, except for fields that the user may not see.
    void Build();
    /// Opens the menu and deletes it when it closes. It offers the set-up too, but only when
    /// something is connected to `SetupWanted`.
    void ShowMenu(QMenu& menu, QPoint place);

    const OpenTable& m_table;
    GridControl& m_rows;
    QStringList m_fields;
    QMap<QString, MyBox*> m_boxes;
    QVBoxLayout* m_places;
};
