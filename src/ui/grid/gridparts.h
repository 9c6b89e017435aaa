#pragma once

#include "ui/grid/cells/celleditor.h"
#include "ui/grid/cells/cellpainter.h"
#include "ui/grid/cells/celltips.h"
#include "ui/grid/frame/gridcolumns.h"
#include "ui/grid/frame/gridframe.h"
#include "ui/grid/gridcontrol.h"
#include "ui/grid/input/gridkeys.h"
#include "ui/grid/input/headingdrag.h"
#include "ui/grid/rows/gridcursor.h"
#include "ui/grid/rows/gridmodel.h"
#include "ui/grid/rows/gridview.h"
#include "ui/grid/rows/roweditor.h"
#include "ui/grid/rows/rowmarks.h"

#include <QTimer>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// The settings of a grid for its looks and for what the user may do.
struct GridSettings {
    bool allowAddNew = false;
    bool allowUpdate = true;
    bool allowDelete = false;
    bool allowColMove = true;
    bool allowRowSizing = true;

    GridControl::MarqueeStyle marquee = GridControl::RaisedCellMarquee;
    int rowHeight = 225;
    int headLines = 1;
    bool columnHeaders = true;
    bool recordSelectors = true;
    bool columnFooters = false;
    bool extendRightColumn = false;
    bool grouping = false;
    QColor backColor = {};
    QColor emptyColor = {};
    QColor footerBackColor = {};
    GridControl::CellTips cellTips = GridControl::AtCell;
    int tipDelay = 1000;
};

/// The parts of a grid. Each has one task and reaches the others through this struct.
///
/// A "line" is a row as the grid counts it, from 0 and including the empty line at the end.
struct GridParts {
    explicit GridParts(GridControl& control);
    ~GridParts();
    Q_DISABLE_COPY_MOVE(GridParts)

    /// Null stands for no host.
    void SetEvents(GridEvents* host);
    using Event = std::function<void(GridEvents&)>;
    /// Calls an event handler of the host. If it throws, shows the error and returns false.
    bool Tell(const Event& event);
    /// Asks the host how something looks. Errors are ignored, since no message can be shown during
    /// painting.
    void AskLooks(const Event& event);
    /// Informs the host or the user why something was not saved. Always returns false, which
    /// callers return in turn.
    bool Refuse(const DbError& error);
    /// Informs the host when painting has ended.
    void TellUnreadable(const DbError& error);
    /// Keeps an object alive until no event handler can be using it any more.
    void KeepForHandlers(std::shared_ptr<void> thing);
    /// Updates the grid after a column has changed. `changes` are values of `GridChange`.
    void Changed(const GridColumn& column, int changes);
    void PressButton(GridColumn& column);

    GridControl& grid;
    GridEvents* events;
    GridSettings settings;
    QString errorText;
    /// Called when the user clicks a row. Set only in the list of a `GridDropDown`.
    std::function<void()> rowClicked;

    GridColumns columns;
    GridModel model;
    GridCursor cursor;
    RowEditor row;
    CellEditor cell;
    RowMarks marks;
    CellPainter painter;
    GridKeys keys;
    HeadingDrag drag;
    GridView view;
    GridFrame frame;
    CellTips tips;

private:
    void Call(const Event& event);
    void LetGo();

    bool m_toldInit = false;
    std::optional<DbError> m_unreadable;
    int m_handlers = 0;
    std::vector<std::shared_ptr<void>> m_kept;
    QTimer m_letGo;
};
