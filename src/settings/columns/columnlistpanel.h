#pragma once

#include "db/settings/columnsettings.h"

#include <QWidget>

class GridColumn;
class ListEditor;
struct GridStyle;

/// The list of a grid's columns, in which they are ordered, sized, hidden and coloured.
class ColumnListPanel : public QWidget {
    Q_OBJECT

public:
    ColumnListPanel();

    ListEditor& List() const { return *m_list; }
    void Show(const ColumnSettingList& columns);
    ColumnSettingList Columns() const;
    /// Takes in the open cell. Returns false when a number can't be read or no column is shown; the
    /// cursor is then on the cell, and the user was told why.
    bool Check();

Q_SIGNALS:
    void LoadWanted();
    void SaveWanted();

private:
    QLayout* MakeHead();
    void SetUpList();
    void Renumber();
    bool Refuse(int row, int cell, const QString& reason);
    void ChooseColour(GridColumn& column);
    void StyleColourCell(const GridColumn& column, int row, GridStyle& style) const;

    ListEditor* const m_list;
};
