#pragma once

#include <pugixml.hpp>
#include <vector>

/// The widths and styles of a sheet's columns. Widths count digits of the workbook's default font.
class SheetColumns {
public:
    /// Edits the `worksheet` element in place.
    explicit SheetColumns(pugi::xml_node sheet);

    int Style(int column) const { return size_t(column) < m_styles.size() ? m_styles[column] : 0; }
    /// No column to the right of this one has a style.
    int LastStyled() const { return int(m_styles.size()) - 1; }
    void SetStyle(int column, int style);

    double Width(int column) const;
    void SetWidth(int column, double width);
    /// Widens a column that is narrower, unless its width was set on purpose.
    void Widen(int column, double width);

private:
    pugi::xml_node Find(int column) const;
    pugi::xml_node Isolate(int column);
    void RememberStyle(int first, int last, int style);

    pugi::xml_node m_sheet;
    std::vector<int> m_styles;
};
