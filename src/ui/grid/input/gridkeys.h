#pragma once

class GridColumn;
class QKeyEvent;
struct GridParts;

/// Handles the keys in a grid, whether a cell is open or not.
class GridKeys {
public:
    explicit GridKeys(GridParts& parts) : m_parts(parts) {}

    /// Returns false when the open cell or the window should handle the key.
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
