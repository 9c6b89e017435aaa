#pragma once

#include "db/queries/lookupsource.h"
#include "ui/grid/griddropdown.h"

#include <functional>
#include <optional>

/// The rows of another table under a cell. It reads them when it is asked for them, and of a long
/// table only those that fit the typed text. Each user has his own sort and layout of it.
class LookupList : private GridEvents {
public:
    LookupList();

    /// A row was chosen for a cell, which holds its value already.
    std::function<void(GridColumn& cell)> chosen;

    GridDropDown& DropDown() { return m_dropDown; }
    /// Rows whose text is this one or begins so.
    void Read(const LookupSource& source, const QString& text, bool beginning);
    /// Chooses the row with this text. Gives the number of such rows; of several it chooses none.
    int Find(const LookupSource& source, const QString& text);
    /// The next reading asks the database again.
    void Forget() { m_read.reset(); }
    /// Of the chosen row.
    QVariant Value(const QString& field) const;
    /// Empty when it has no such column, or none that the user may see.
    QString FieldByCaption(const QString& caption) const;

private:
    /// What the rows answer.
    struct LastSearch {
        QString text = {};
        bool beginning = false;
        /// There were more.
        bool isCut = true;

        bool Answers(const QString& wanted, bool asBeginning) const;
    };

    void ReadAgain();
    /// Nothing when the query failed.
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
