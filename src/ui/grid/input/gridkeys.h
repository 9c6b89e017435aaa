#pragma once

class GridColumn;
class QKeyEvent;
struct GridParts;

/// What keys do in a grid, with a cell open or not.
class GridKeys {
public:
    explicit GridKeys(GridParts& parts) : m_parts(parts) {}

    /// False leaves the key to the open box, else to the window.
    bool Press(QKeyEvent& event);

private:
    bool PressInCell(QKeyEvent& event);
    void EnterInCell(const QKeyEvent& event);
    bool PressInGrid(QKeyEvent& event);
    bool Move(const QKeyEvent& event);
    bool Tab(bool forward);
    bool Enter();
    bool Type(const QKeyEvent& event);
    void Go(int line, GridColumn* column);

    GridParts& m_parts;
};
