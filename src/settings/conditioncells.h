#pragma once

#include <QObject>

#include <functional>

class GridColumn;
class GridDropDown;
class ListEditor;
struct ListColumn;

/// Fills the drop-down lists of a list of rules. Its column "Field" offers the fields of a table by
/// name and caption; "Op" and "Value", where it has them, offer what suits the chosen field.
class ConditionCells : public QObject {
public:
    static ListColumn FieldColumn();
    static ListColumn OpColumn();
    static ListColumn ValueColumn();

    /// The list owns the new object. `table` returns the table of the current rule.
    ConditionCells(ListEditor& list, std::function<QString()> table);

private:
    void OfferFields();
    void FillList(GridColumn& column);
    void FollowChange(const GridColumn& column);

    ListEditor& m_list;
    const std::function<QString()> m_table;
    GridDropDown* const m_fields;
    /// The table whose fields `m_fields` holds.
    QString m_offeredTable;
};
