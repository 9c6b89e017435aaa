#pragma once

#include "db/schema/design/fielddesign.h"
#include "grid/gridwindow.h"

#include <QPointer>

#include <optional>

/// The place on screen from which the field dialog was opened. The dialog is modeless, so the grid
/// may be gone by the time the field is saved; the field is then saved all the same.
class FieldPlace {
public:
    explicit FieldPlace(const GridWindowCall& call);

    /// Returns the table or view whose field is designed.
    const QString& Table() const { return m_table; }
    /// Returns the position from 1 of the field's column, behind the last one for a new field, and
    /// nothing for a field without a column.
    std::optional<int> PositionOf(const FieldDesign& field) const;

    /// Saves the field and shows its column, at `position` when one is given. Throws what
    /// `SaveField` throws.
    SavedField Save(const FieldDesign& field, std::optional<int> position);

private:
    GridControl* FindGrid() const;
    /// Makes the place show the view into which a field of its table went.
    void FollowToView(const QString& view);
    void ShowColumn(const FieldDesign& field, const SavedField& saved, std::optional<int> position);

    QPointer<MyGrid> m_owner;
    QPointer<QWidget> m_window;
    /// Empty when the field is in the owner's main grid.
    QString m_subTable;
    QString m_table;
};
