#include "ui/grid/gridhost.h"

#include "data/recordset_rows.h"
#include "ui/grid/griddropdown.h"
#include "util/values/adotype.h"
#include "util/values/date.h"

#include <QApplication>
#include <QVBoxLayout>

#include <utility>

using namespace Qt::StringLiterals;

std::string GridHost::Log() {
    return std::exchange(m_log, {}).join(u"; "_s).toStdString();
}

void GridHost::Tell(const QString& event, const QString& what, bool* cancel) {
    if (!quiet.contains(event))
        m_log += what.isEmpty() ? event : event + u' ' + what;
    if (cancel && refused.contains(event))
        *cancel = true;
    if (on)
        on(event);
}

void GridHost::BeforeColEdit(GridColumn& column, QChar, bool& cancel) {
    Tell(u"BeforeColEdit"_s, column.DataField(), &cancel);
}

void GridHost::ColEdit(GridColumn& column) {
    Tell(u"ColEdit"_s, column.DataField());
}

void GridHost::NewRow(GridControl&) {
    Tell(u"NewRow"_s);
}

void GridHost::Change(GridColumn& column) {
    Tell(u"Change"_s, column.Text());
}

void GridHost::ComboSelect(GridColumn& column) {
    Tell(u"ComboSelect"_s, column.Value().toString());
}

void GridHost::BeforeColUpdate(GridColumn& column, const QVariant& oldValue, bool& cancel) {
    Tell(u"BeforeColUpdate"_s, column.DataField() + u' ' + oldValue.toString(), &cancel);
}

void GridHost::AfterColUpdate(GridColumn& column) {
    Tell(u"AfterColUpdate"_s, column.DataField());
}

void GridHost::AfterColEdit(GridColumn& column) {
    Tell(u"AfterColEdit"_s, column.DataField());
}

void GridHost::BeforeUpdate(GridControl&, bool& cancel) {
    Tell(u"BeforeUpdate"_s, {}, &cancel);
}

void GridHost::WriteRow(GridControl&, bool& cancel) {
    Tell(u"WriteRow"_s, {}, &cancel);
}

void GridHost::AfterUpdate(GridControl&) {
    Tell(u"AfterUpdate"_s);
}

void GridHost::Error(GridControl&, const DbError& error, bool& shown) {
    shown = true;
    Tell(u"Error"_s, error.KindName());
}

void GridHost::RowColChange(GridControl&, const QVariant& lastRow, int lastColumn) {
    const QString row = lastRow.isNull() ? u"-"_s : lastRow.toString();
    Tell(u"RowColChange"_s, row + u' ' + QString::number(lastColumn));
}

void GridHost::BeforeDelete(GridControl&, bool& cancel) {
    Tell(u"BeforeDelete"_s, {}, &cancel);
}

void GridHost::AfterDelete(GridControl&) {
    Tell(u"AfterDelete"_s);
}

void GridHost::ButtonClick(GridColumn& column) {
    Tell(u"ButtonClick"_s, column.DataField());
}

void GridHost::HeadClick(GridColumn& column) {
    Tell(u"HeadClick"_s, column.DataField());
}

void GridHost::MouseDown(GridControl&, Qt::MouseButton, QPoint) {
    Tell(u"MouseDown"_s);
}

void GridHost::MouseUp(GridControl&, Qt::MouseButton, QPoint) {
    Tell(u"MouseUp"_s);
}

void GridHost::DblClick(GridControl&) {
    Tell(u"DblClick"_s);
}

void GridHost::ColResize(GridColumn& column, bool& cancel) {
    Tell(u"ColResize"_s, column.DataField(), &cancel);
}

void GridHost::RowResize(GridControl&, bool& cancel) {
    Tell(u"RowResize"_s, {}, &cancel);
}

void GridHost::ColMove(GridColumn& column, int order, bool& cancel) {
    Tell(u"ColMove"_s, column.DataField() + u' ' + QString::number(order), &cancel);
}

void GridHost::GroupColMove(GridControl&) {
    Tell(u"GroupColMove"_s);
}

void GridHost::SelChange(GridControl& grid) {
    Tell(u"SelChange"_s, QString::number(grid.SelBookmarks().size()));
}

void GridHost::GotFocus(GridControl&) {
    Tell(u"GotFocus"_s);
}

void GridHost::LostFocus(GridControl&) {
    Tell(u"LostFocus"_s);
}

void GridHost::PostEvent(GridControl&, int message) {
    Tell(u"PostEvent"_s, QString::number(message));
}

void GridHost::ListShown(GridDropDown&) {
    Tell(u"ListShown"_s);
}

void GridHost::RowChosen(GridDropDown& dropDown, GridColumn& cell) {
    Tell(u"RowChosen"_s, cell.DataField() + u' ' + dropDown.Text());
}

ShownGrid::ShownGrid() {
    people->AppendField(u"Name"_s, Ado::VarWChar, 50);
    people->AppendField(u"Age"_s, Ado::Integer);
    people->AppendField(u"Born"_s, Ado::Date);
    people->AppendField(u"Paid"_s, Ado::Boolean);
    people->Open();
    const std::pair<QString, int> rows[] = {{u"Анна"_s, 30}, {u"Борис"_s, 40}, {u"Вера"_s, 50}};
    for (const auto& [name, age] : rows) {
        people->AddNew();
        people->Fields(0).SetValue(name);
        people->Fields(1).SetValue(age);
        people->Update();
    }
    people->MoveFirst();

    auto* layout = new QVBoxLayout(window);
    layout->setContentsMargins({});
    layout->addWidget(&grid);
    window->resize(500, 300);
    grid.SetDataSource(people);
    grid.SetEvents(&host);
    host.quiet = {u"MouseDown"_s, u"MouseUp"_s, u"GotFocus"_s, u"LostFocus"_s, u"SelChange"_s};
    window->show();
    window->activateWindow();
    grid.setFocus();
    QApplication::processEvents();
    host.Log();
}

QRect ShownGrid::Cell(const QString& column, int line) const {
    const GridColumn* found = grid.FindColumn(column);
    return found ? view.visualRect(view.model()->index(line, found->ColIndex())) : QRect();
}

void ShownGrid::Do(const char* steps) {
    for (const QString& step : QString::fromUtf8(steps).split(u' ', Qt::SkipEmptyParts)) {
        // A handler may have closed it.
        if (!window->isVisible())
            return;
        const QStringList cell = step.split(u':');
        if (cell.size() == 2 && !step.startsWith(u'\''))
            user.Click(CellOf(grid, cell[1].toInt(), cell[0]));
        else
            user.Keys(step);
    }
}

std::string ShownGrid::Rows(int fields) const {
    QStringList rows;
    for (int row = 1; row <= people->RecordCount(); ++row) {
        QStringList values;
        for (int field = 0; field < fields; ++field)
            values += Values::ToText(people->ValueAt(row, field));
        rows += values.join(u' ');
    }
    return rows.join(u"; "_s).toStdString();
}
