/*
 * Reads and edits the `col` elements of a sheet, each of which describes a run of columns from min
 * to max. Reading looks up the run that covers a column, while writing first isolates the column,
 * so that its neighbours keep their look. Styles are also mirrored in a vector, which the
 * constructor fills and SetStyle keeps up to date, so asking for a style needs no search. A style
 * attribute changed past this class would not reach the mirror.
 */
#include "formats/workbook/sheetcolumns.h"

#include "formats/workbook/cellreference.h"
#include "formats/workbook/sheetxml.h"

using namespace SheetXml;

namespace {

constexpr double DefaultWidth = 9.140625;

int First(pugi::xml_node run) {
    return std::max(run.attribute("min").as_int(), 1);
}

// The cap also limits how far RememberStyle grows its vector for a run with an oversized max.
int Last(pugi::xml_node run) {
    return std::min(run.attribute("max").as_int(), MaxSheetColumns);
}

void SetColumns(pugi::xml_node run, int first, int last) {
    Set(run, "min", first);
    Set(run, "max", last);
}

}  // namespace

SheetColumns::SheetColumns(pugi::xml_node sheet) : m_sheet(sheet) {
    for (const pugi::xml_node run : Children(Child(sheet, "cols"), "col")) {
        if (const int style = run.attribute("style").as_int())
            RememberStyle(First(run), Last(run), style);
    }
}

void SheetColumns::SetStyle(int column, int style) {
    Set(Isolate(column), "style", style);
    RememberStyle(column, column, style);
}

double SheetColumns::Width(int column) const {
    const pugi::xml_attribute sheetDefault =
        Child(m_sheet, "sheetFormatPr").attribute("defaultColWidth");
    // The width falls back from the run to the sheet's default and then to DefaultWidth, because
    // pugixml returns the given default for a missing attribute.
    return Find(column).attribute("width").as_double(sheetDefault.as_double(DefaultWidth));
}

void SheetColumns::SetWidth(int column, double width) {
    const pugi::xml_node run = Isolate(column);
    Set(run, "width", QString::number(width, 'f', 2));
    // This mark is what keeps Widen from changing the column later. Widen itself doesn't set it,
    // so a column can be widened repeatedly.
    Set(run, "customWidth", 1);
}

void SheetColumns::Widen(int column, double width) {
    if (width > Width(column) && !Find(column).attribute("customWidth").as_bool())
        Set(Isolate(column), "width", QString::number(width, 'f', 2));
}

pugi::xml_node SheetColumns::Find(int column) const {
    for (const pugi::xml_node run : Children(Child(m_sheet, "cols"), "col")) {
        if (First(run) <= column && column <= Last(run))
            return run;
    }
    return {};
}

/// Returns an element that describes this column alone; a run of several columns is split for it.
pugi::xml_node SheetColumns::Isolate(int column) {
    // Isolating column 4 of a run from 2 to 6 leaves three elements, 2 to 3, 4, and 5 to 6, all
    // with the same width and style.
    pugi::xml_node list = Ensure(m_sheet, "cols", SheetOrder);
    if (const pugi::xml_node run = Find(column)) {
        if (First(run) < column)
            SetColumns(list.insert_copy_before(run, run), First(run), column - 1);
        if (Last(run) > column)
            SetColumns(list.insert_copy_after(run, run), column + 1, Last(run));
        // The run is narrowed last, because both tests above need its old bounds.
        SetColumns(run, column, column);
        return run;
    }

    // Excel hides a column that is described without a width.
    const double width = Width(column);
    // The elements must stay sorted by column, so the new one goes before the first that starts
    // further right.
    const pugi::xml_node next =
        list.find_child([column](pugi::xml_node run) { return First(run) > column; });
    const pugi::xml_node run = Append(list, "col");
    SetColumns(run, column, column);
    Set(run, "width", QString::number(width));
    return next ? list.insert_move_before(run, next) : run;
}

void SheetColumns::RememberStyle(int first, int last, int style) {
    for (int column = first; column <= last; ++column) {
        // Column numbers serve as indexes and start at 1, so slot 0 stays unused. Columns skipped
        // on the way get style 0.
        m_styles.resize(std::max<size_t>(m_styles.size(), column + 1));
        m_styles[column] = style;
    }
}
