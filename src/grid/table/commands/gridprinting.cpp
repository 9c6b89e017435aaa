#include "grid/table/commands/gridprinting.h"

#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "grid/editing/rowactions.h"
#include "grid/table/mygrid.h"
#include "grid/table/tablegrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/fonts.h"
#include "util/messages.h"
#include "util/text/trim.h"
#include "util/values/clock.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

QString HeaderOf(const MyGrid& grid) {
    const QString caption = StripSuffixes(grid.TableCaption(), false, {u":"_s}).trimmed();
    const qsizetype marked = grid.MainGrid().SelBookmarks().size();
    return marked > 0 ? u"Отмеченные %1 (всего %2)"_s.arg(caption.toLower()).arg(marked)
                      : u"%1 (всего %2)"_s.arg(caption).arg(grid.RecordCount());
}

/// Returns the column that names the patient to whom a row belongs, or else the first one that
/// shows anything of him. Without a name on each sheet, one patient's advice could get to another.
QString NamingField(const MyGrid& grid) {
    const QString patients = u"qdfMain"_s;
    const QString name = GetFirstTextField(patients, false, u"FullNameCalc"_s);
    QString first;
    for (const GridColumn* column : grid.MainGrid().ColumnsInOrder()) {
        const ColumnJoin& join = column->Join();
        if (!column->Visible() || (join.table != patients && join.table != PairName(patients)))
            continue;
        if (join.field == name)
            return column->DataField();
        if (first.isEmpty())
            first = column->DataField();
    }
    return first;
}

GridPrint PagesOf(const MyGrid& grid) {
    QFont headerFont = MakeFont(u"Arial CYR"_s, 10);
    headerFont.setBold(true);
    const QString now = Values::ToText(Values::Now());
    return {.orientation = QPageLayout::Landscape,
            .header = HeaderOf(grid),
            .headerFont = headerFont,
            .footer = now + u"\\tСтраница \\p из \\P"_s,
            .footerFont = MakeFont(u"Arial CYR"_s, 8),
            .namingField = NamingField(grid),
            .markedOnly = !grid.MainGrid().SelBookmarks().isEmpty()};
}

/// Prints the marked rows, or else all that match the filters in the database now.
void WithPages(MyGrid& grid, const std::function<void(const GridPrint& pages)>& print) {
    const auto printPages = [&] { print(PagesOf(grid)); };
    RunRecordOperation(u"PrintGrid"_s, [&] {
        if (grid.MainGrid().SelBookmarks().isEmpty())
            TableGrid::Of(grid.MainGrid()).WithMatchingRows(printPages);
        else
            printPages();
    });
    // This also ends the hourglass.
    Messages::Installed().ShowStatus(u"Готово"_s);
}

}  // namespace

void PrintGrid(MyGrid& grid) {
    Messages::Installed().ShowStatus(u"Печатаем..."_s);
    bool printed = false;
    WithPages(grid, [&](const GridPrint& pages) { printed = grid.MainGrid().Print(pages); });
    if (!printed)
        Messages::Installed().ShowStatus(u"Таблица не напечатана"_s);
}

void PreviewGrid(MyGrid& grid) {
    Messages::Installed().ShowStatus(u"Показываем отчет..."_s);
    WithPages(grid, [&](const GridPrint& pages) { grid.MainGrid().Preview(pages); });
}
