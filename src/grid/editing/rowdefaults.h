#pragma once

#include "db/recordview.h"
#include "db/settings/formulatext.h"
#include "ui/grid/gridsource.h"

#include <QHash>
#include <QStringList>

class Field;
class GridColumn;
class GridControl;
class TableSettings;

/// Returns whether the field holds Null, or a text of nothing but blanks and line ends. Zero and
/// "no" are values.
bool IsBlank(const Field& field);

/// Brings a field of a record form up to date before it is saved: an untouched running number is
/// taken anew, and a formula over other fields is offered when it gives another number. Returns the
/// new value, an empty text when the field stays as it is, and nothing when the user cancels.
///
/// `join` is given for a foreign key, so that the question names records as the user knows them.
std::optional<QString> RecalculateDefault(const ViewField& field, const TableSettings& settings,
                                          const RecordView& view, const ColumnJoin& join = {});

/// Puts the fields' defaults into a new row of a grid, and keeps formulas up to date in any row.
/// What the user has entered or emptied in this edit is never replaced without a question. Its
/// functions do nothing before `SetUp`, and throw when the database is locked.
class RowDefaults {
public:
    /// The arguments must live as long as the grid is open.
    void SetUp(GridControl& grid, const TableSettings& settings, const RecordView& view);

    /// Fills a row that has just been added.
    void StartRow();
    /// Recalculates the defaults that were put in by a formula over other fields.
    void FollowFields();
    /// Gives an empty cell of a new row its default, and offers the formula's result for another
    /// number.
    void EnterCell(GridColumn& column);
    /// Fills the cells of a new row that are still empty before it is saved, and takes a running
    /// number anew, since another user may have used it meanwhile.
    void CompleteRow();
    /// Recalculates the numbers whose default is a formula over other fields, and asks about each
    /// that holds another value. Returns false when the user cancels.
    bool ConfirmFormulas();
    /// Call this when the row is saved or left: until then a declined result is not offered again.
    void ForgetAnswers() { m_declined.clear(); }

private:
    FormulaText DefaultOf(const GridColumn& column) const;
    /// Returns null when the column has no default, or no field of the table behind it.
    Field* FieldWithDefault(const GridColumn& column) const;
    bool HoldsDefault(const Field& field) const;
    bool AwaitsDefault(const Field& field) const;
    void Fill(const GridColumn& column, Field& field);
    bool ConfirmFormula(GridColumn& column, bool mayCancel);

    GridControl* m_grid = nullptr;
    const TableSettings* m_settings = nullptr;
    const RecordView* m_view = nullptr;
    /// The fields that were given their default. A link to the record above is automatic too.
    QStringList m_filled;
    /// The result that the user has declined, by field.
    QHash<QString, QString> m_declined;
};
