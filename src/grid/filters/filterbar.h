#pragma once

#include "grid/opentable.h"

#include <QWidget>

class GridControl;

/// The small grid above a table in which the user edits filters, one condition in each row. It can
/// show the text of the query instead.
///
/// The bar only signals changes; its owner decides when to reload the table.
class FilterBar : public QWidget {
    Q_OBJECT

public:
    /// `rows` is the grid being filtered. Filters name fields by the captions of its columns.
    FilterBar(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~FilterBar() override;

    /// Loads the user's stored filters and the layout of the bar's columns.
    void Open();
    void Close();
    bool IsOpen() const;

    GridControl& Grid() const;
    /// Finishes the filter being edited. Returns false when it was refused.
    bool Commit();
    bool HasPendingEdit() const;

    /// Returns all filters in their stored form (see `FilterRow`).
    QString FullString() const;
    void SetFullString(const QString& text);
    int Count() const;
    int ActiveCount() const;
    /// Returns the switched-on filters as an SQL condition, or an empty text when there are none.
    /// Asks the user once about filters that contradict each other.
    QString Condition();
    /// Returns why the switched-on filters find nothing, or an empty text when all can be read.
    QString Problem() const;
    /// Shows filters supplied by the caller in place of the user's own. They are never stored.
    void ShowGiven(const QString& text);
    /// Stores the filters for the user if they have changed, except during start-up. A pick list
    /// has a setting of its own. Returns false when the write fails.
    bool Save() const;

    /// Notes that the table has been loaded with the current filters.
    void MarkApplied();
    /// Returns whether the rows on screen were read with the filters that are switched on now.
    bool AreApplied() const;

    bool ButtonsVisible() const;
    void SetButtonsVisible(bool visible);
    bool SqlVisible() const;
    void SetSqlVisible(bool visible);
    QString Sql() const;
    void SetSql(const QString& sql);

    // The toolbar's commands. They emit `Changed` when they change the switched-on filters.

    void AddFilter();
    void DeleteFilters();
    /// Asks for confirmation. Returns false when the user declines or there are no filters.
    bool DeleteAllFilters();
    void SwitchAll(bool on);

    /// Both ask the user for a file, and return false when the user cancels or after showing an
    /// error. Loaded filters replace the current ones and are applied at once.
    bool SaveToFile() const;
    bool LoadFromFile();

    /// Replaces all filters by a search for `text` in that field. A pick list calls it on each key.
    void SearchFor(const QString& text, const QString& dataField);
    /// Adds and applies a filter that finds the value of the current cell in its column.
    void FilterByCellValue();

Q_SIGNALS:
    /// Emitted when the switched-on filters differ from those that the table was loaded with.
    void Changed();
    /// Asks the owner to run the toolbar button with that key.
    void CommandWanted(const QString& toolbarKey);

private:
    QWidget* MakeButtons();
    void TellChange();

    struct Private;
    std::unique_ptr<Private> d;
};
