#pragma once

#include "grid/filters/filterlists.h"

#include <QPointer>
#include <QString>
#include <QStringList>

#include <vector>

class MyGrid;

/// The table or view whose properties are being edited. The dialog is modeless, so the grid that it
/// was opened from may be closed or gone at any time; the answers then come from the database.
class EditedTable {
public:
    struct Column {
        QString field;
        QString caption;
        int type = 0;
    };

    explicit EditedTable(MyGrid& grid);

    const QString& Name() const { return m_name; }
    /// Returns null unless the grid still shows the table.
    MyGrid* Grid() const;
    /// Leaves out the fields of replication and those that are hidden from the user.
    std::vector<Column> Columns() const;
    QStringList Captions() const;
    FilteredTable Filtered() const;

private:
    QString m_name;
    QPointer<MyGrid> m_grid;
};
