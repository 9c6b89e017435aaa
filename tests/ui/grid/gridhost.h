#pragma once

#include "ui/grid/gridcontrol.h"
#include "ui/user.h"

#include <QStringList>
#include <QTableView>

#include <functional>
#include <gtest/gtest.h>
#include <string>

/// A host that writes down what it is told, and does with it what a test wants.
class GridHost : public GridEvents {
public:
    /// What happened since the last call: "BeforeColEdit Name; ColEdit Name".
    std::string Log();
    /// Events that are not written down.
    QStringList quiet;
    /// Events that are cancelled.
    QStringList refused;
    /// Called by each event after it was written down.
    std::function<void(const QString& event)> on;

    void BeforeColEdit(GridColumn& column, QChar, bool& cancel) override;
    void ColEdit(GridColumn& column) override;
    void NewRow(GridControl&) override;
    void Change(GridColumn& column) override;
    void ComboSelect(GridColumn& column) override;
    void BeforeColUpdate(GridColumn& column, const QVariant& oldValue, bool& cancel) override;
    void AfterColUpdate(GridColumn& column) override;
    void AfterColEdit(GridColumn& column) override;
    void BeforeUpdate(GridControl&, bool& cancel) override;
    void WriteRow(GridControl&, bool& cancel) override;
    void AfterUpdate(GridControl&) override;
    void Error(GridControl&, const DbError& error, bool& shown) override;
    void RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) override;
    void BeforeDelete(GridControl&, bool& cancel) override;
    void AfterDelete(GridControl&) override;
    void ButtonClick(GridColumn& column) override;
    void HeadClick(GridColumn& column) override;
    void MouseDown(GridControl&, Qt::MouseButton, QPoint) override;
    void MouseUp(GridControl&, Qt::MouseButton, QPoint) override;
    void DblClick(GridControl&) override;
    void ColResize(GridColumn& column, bool& cancel) override;
    void RowResize(GridControl&, bool& cancel) override;
    void ColMove(GridColumn& column, int order, bool& cancel) override;
    void GroupColMove(GridControl&) override;
    void SelChange(GridControl&) override;
    void GotFocus(GridControl&) override;
    void LostFocus(GridControl&) override;
    void PostEvent(GridControl&, int message) override;
    void ListShown(GridDropDown&) override;
    void RowChosen(GridDropDown&, GridColumn& cell) override;

private:
    void Tell(const QString& event, const QString& what = {}, bool* cancel = nullptr);

    QStringList m_log;
};

/// A grid in a window, on a list of people: Name, Age, Born, Paid.
struct ShownGrid {
    ShownGrid();
    ~ShownGrid() { delete window; }
    Q_DISABLE_COPY_MOVE(ShownGrid)

    /// What a user does, parted by blanks: names of keys ("Down", "Shift+Tab"), texts in quotes,
    /// "Name:2" for a click into that column and line.
    void Do(const char* steps);
    QRect Cell(const QString& column, int line) const;
    /// Rows of the recordset as text: "Анна 30; Борис 40".
    std::string Rows(int fields = 2) const;

    GridHost host;
    std::shared_ptr<Recordset> people = std::make_shared<Recordset>();
    QPointer<QWidget> window = new QWidget;
    GridControl& grid = *new GridControl(window);
    QTableView& view = *grid.findChild<QTableView*>();
};

struct GridTest : testing::Test, ShownGrid {};
