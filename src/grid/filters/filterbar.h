#pragma once

#include "grid/opentable.h"

#include <QWidget>

class GridControl;

/// The conditions by which a user narrows a table, a row each, edited in place. In their stead it
/// can show the text of the query.
///
/// It tells when other rows are switched on; its grid decides when to read the table anew.
class FilterBar : public QWidget {
    Q_OBJECT

public:
    /// `rows`: the grid that is filtered; its captions are what conditions name.
    FilterBar(const OpenTable& table, GridControl& rows, QWidget* parent = nullptr);
    ~FilterBar() override;

    /// With the rows that the user left, and the layout of its columns.
    void Open();
    void Close();
    bool IsOpen() const;

    GridControl& Grid() const;
    /// Writes what is typed. False: it was refused.
    bool Commit();
    bool HasPendingEdit() const;

    /// All rows as they are stored; see `FilterRow`.
    QString FullString() const;
    void SetFullString(const QString& text);
    int Count() const;
    int ActiveCount() const;
    /// The switched-on rows as SQL; empty without any.
    QString Condition();
    /// Rows that whoever opens the table wants to see in place of the user's.
    void ShowGiven(const QString& text);
    /// Stores the rows for the user; of a pick list apart from those of the table. Given ones are
    /// not his.
    bool Save() const;

    /// The table was read with the rows as they are now.
    void MarkApplied();

    bool ButtonsVisible() const;
    void SetButtonsVisible(bool visible);
    bool SqlVisible() const;
    void SetSqlVisible(bool visible);
    QString Sql() const;
    void SetSql(const QString& sql);

    // Commands of the toolbar. They tell `Changed` when it is so.

    void AddFilter();
    void DeleteFilters();
    /// Asks first. False when the user said No or there is none.
    bool DeleteAllFilters();
    void SwitchAll(bool on);

    /// They ask for the file. False when the user cancelled or it failed, which was told. Loaded
    /// rows take the place of the present ones, and the table is read with them.
    bool SaveToFile() const;
    bool LoadFromFile();

    /// Narrows a pick list while the user types.
    void SearchFor(const QString& text, const QString& dataField);
    /// Adds a condition: the current column has the value of the current cell.
    void FilterByCellValue();

Q_SIGNALS:
    /// Other rows are switched on than the table was read with.
    void Changed();
    /// One of its buttons: the key of a toolbar button that does the same.
    void CommandWanted(const QString& toolbarKey);

private:
    QWidget* MakeButtons();
    void TellChange();

    struct Private;
    std::unique_ptr<Private> d;
};
