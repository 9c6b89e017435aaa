#include "grid/rules/totals.h"

#include "db/queries/footers.h"
#include "db/tables/fields.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/tags.h"

using namespace Qt::StringLiterals;

namespace {

FooterQuery QueryOf(const GridControl& grid, const TotalsLines& totals, const TableView& view) {
    FooterQuery query{.sql = view.MatchingSql(), .totals = totals, .view = view};
    for (const GridColumn* column : grid.ColumnsInOrder()) {
        const QString field = column->DataField();
        const QString format = column->NumberFormat();
        if (!field.isEmpty())
            query.columns.push_back({.field = field,
                                     .caption = column->Caption(),
                                     .type = GetFieldTypeInRecordset(view.Rows(), field),
                                     .format = format == u"FormatText Event" ? QString() : format});
    }
    if (const GridTable& table = grid.Table(); !table.mainTable.isEmpty())
        query.place =
            table.isManyToMany ? FooterQuery::Place::ManyToMany : FooterQuery::Place::OneToMany;
    return query;
}

void ShowFooters(GridControl& grid, const Footers& footers) {
    constexpr int lightYellow = 13303807;
    constexpr int darkRed = 128;
    for (GridColumn* column : grid.ColumnsInOrder()) {
        const Footer* found = FindFooter(footers, column->DataField());
        const Footer footer = found ? *found : Footer();
        column->SetFooterText(footer.Text(), footer.value);
        column->SetFooterColor(ToColor(darkRed));
        SetTagValue(column, u"GroupOperation"_s, footer.operations.join(u", "_s));
    }
    const bool isDark = grid.palette().color(QPalette::Base).lightnessF() < 0.5;
    grid.SetFooterBackColor(isDark ? QColor() : ToColor(lightYellow));
    grid.SetColumnFooters(!footers.empty());
}

}  // namespace

void RefreshTotals(GridControl& grid, const TotalsLines& totals, const TableView& view,
                   QueryCache* cache) {
    ShowFooters(grid, QueryOf(grid, totals, view).Calculate(cache));
}

void ReserveTotals(GridControl& grid, const TotalsLines& totals, const TableView& view) {
    ShowFooters(grid, QueryOf(grid, totals, view).Blank());
}

void ClearTotals(GridControl& grid) {
    for (GridColumn* column : grid.ColumnsInOrder())
        column->SetFooterText(QString(column->FooterText().count(u'\r'), u'\r'));
}

KeptFooter::KeptFooter(GridControl& grid) : m_grid(grid), m_hasFooter(grid.ColumnFooters()) {
    for (GridColumn* column : grid.ColumnsInOrder())
        m_totals.push_back({column, column->FooterText(), column->FooterValue()});
}

void KeptFooter::Restore() const {
    for (const auto& [column, text, value] : m_totals)
        column->SetFooterText(text, value);
    m_grid.SetColumnFooters(m_hasFooter);
}

QString GetTotalsLine(GridControl& grid, const TotalsLines& totals, const TableView& view,
                      const QString& gridSql) {
    FooterQuery query = QueryOf(grid, totals, view);
    if (!gridSql.isEmpty())
        query.sql = gridSql;
    QStringList pairs;
    for (const Footer& footer : query.Calculate())
        pairs += footer.field + u'=' + footer.Text();
    return pairs.join(u'~');
}
