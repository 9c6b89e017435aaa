#pragma once

#include "db/queries/lookupsource.h"
#include "ui/grid/griddropdown.h"

#include <functional>
#include <optional>

/// A drop-down with the rows of another table. It reads them on demand, and of a long table only
/// those that match the typed text. Its sort and layout are stored for each user.
class LookupList : private GridEvents {
public:
    LookupList();

    /// Called when a row was chosen; the cell already holds its value.
    std::function<void(GridColumn& cell)> chosen;

    /// Called when the list was opened.
    std::function<void()> shown;

    GridDropDown& DropDown() { return m_dropDown; }
    /// Reads the rows whose text equals `text` or, with `beginning`, starts with it.
    void Read(const LookupSource& source, const QString& text, bool beginning);
    /// Makes the next `Read` query the database again.
    void Forget() { m_read.reset(); }
    /// Drops the columns too, so that the next `Read` sets them up by the present settings.
    void Clear();
    /// Returns a value of the chosen row.
    QVariant Value(const QString& field) const;
    /// Returns an empty text when the list has no such column that the user may see.
    QString FieldByCaption(const QString& caption) const;

private:
    /// The search that the present rows were read for.
    struct LastSearch {
        QString text = {};
        bool beginning = false;
        /// True when more rows matched than were read.
        bool isCut = true;

        bool Answers(const QString& wanted, bool asBeginning) const;
    };

    void ReadAgain();
    /// Returns null when the query fails.
    std::shared_ptr<Recordset> Open();
    QString SortName() const;
    void Show(std::shared_ptr<Recordset> rows);
    void SetUpColumns();
    void MaskConfidentialColumns();
    void ShowAsInItsTable();
    void MarkValueColumn();
    void SaveLayout();

    void ListShown(GridDropDown& list) override;
    void RowChosen(GridDropDown& list, GridColumn& cell) override;
    void FormatText(GridColumn&, QString& text, const QVariant&, bool) override;
    void HeadClick(GridColumn& column) override;
    void ColResize(GridColumn& column, bool& cancel) override;
    void ColMove(GridColumn& column, int order, bool& cancel) override;
    void PostEvent(GridControl& grid, int message) override;

    GridDropDown m_dropDown;
    GridControl& m_rows = m_dropDown.List();
    LookupSource m_source;
    std::optional<LastSearch> m_read;
};
