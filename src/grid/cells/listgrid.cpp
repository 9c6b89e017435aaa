#include "grid/cells/listgrid.h"

#include "ui/grid/gridcontrol.h"

void SetupListGrid(GridControl& grid, const QString& captions) {
    grid.SetColumnHeaders(true);
    grid.SetRowHeight(225);
    grid.SetMarqueeStyle(GridControl::RowMarquee);
    const QStringList names = captions.isEmpty() ? QStringList() : captions.split(u'|');
    for (int i = 0; i < grid.ColumnCount(); ++i) {
        grid.Columns(i).SetAllowSizing(true);
        if (i < names.size())
            grid.Columns(i).SetCaption(names[i]);
    }
}
