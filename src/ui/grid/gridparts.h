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

/// What a grid was told about its looks and rights.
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

/// What stands behind a grid: each part does one thing and finds the others here.
///
/// "Lines" are the rows as the grid counts them, from 0 and with the empty line.
struct GridParts {
    explicit GridParts(GridControl& control);
    ~GridParts();
    Q_DISABLE_COPY_MOVE(GridParts)

    /// Nothing: nobody is told.
    void SetEvents(GridEvents* host);
    using Event = std::function<void(GridEvents&)>;
    /// Calls the host. False when its handler raised an error, which was told.
    bool Tell(const Event& event);
    /// Asks the host for looks, which may fail silently: nothing can be told while one paints.
    void AskLooks(const Event& event);
    /// Tells why something was not written. False, for callers to hand on.
    bool Refuse(const DbError& error);
    /// Tells the host once nobody paints any more.
    void TellUnreadable(const DbError& error);
    /// Lets go of something only when no handler can be working with it any more.
    void KeepForHandlers(std::shared_ptr<void> thing);
    /// `changes`: of `GridChange`.
    void Changed(const GridColumn& column, int changes);
    void PressButton(GridColumn& column);

    GridControl& grid;
    GridEvents* events;
    GridSettings settings;
    QString errorText;
    /// In a list to choose from: a click takes the row.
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
