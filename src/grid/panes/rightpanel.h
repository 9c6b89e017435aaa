#pragma once

#include "grid/opentable.h"

#include <QMap>
#include <QStringList>
#include <QWidget>

class ShownField;
class GridControl;
class QVBoxLayout;

/// Chosen fields of the current record, one below the other, to be read where columns are too
/// narrow for them.
class RightPanel : public QWidget {
    Q_OBJECT

public:
    RightPanel(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);

    /// Names of fields, divided by ";".
    QString Fields() const;
    void SetFields(const QString& fields);
    void ShowRecord();
    /// Takes the boxes away: another table may be shown next.
    void Clear();

Q_SIGNALS:
    void SetupWanted();

protected:
    /// The menu is there for those who can do what it offers.
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    /// Makes the boxes that are missing. Fields that the user may not see get none.
    void Build();

    const OpenTable& m_table;
    GridControl& m_rows;
    QStringList m_fields;
    QMap<QString, ShownField*> m_boxes;
    QVBoxLayout* m_places;
};
