#pragma once

#include "db/rows/textsearch.h"
#include "grid/gridwindow.h"
#include "ui/grid/gridevents.h"
#include "ui/windows/appwindow.h"

class ComboBox;
class QButtonGroup;
class QCheckBox;
class QLabel;
class QLayout;

/// Finds a text in one column of a table or sub-table, and goes to the next match or lists all. The
/// texts and options stay for the next opening, as long as the database and its user do.
class frmFind : public AppWindow, private GridEvents {
    Q_OBJECT

public:
    /// Replaces a find dialog that is open for another grid.
    static void FormOpen(const GridWindowCall& call);
    ~frmFind() override;

private:
    frmFind(MyGrid& owner, GridControl& grid);
    QLayout* MakeTexts();
    QLayout* MakeOptions();
    QLayout* MakeButtons();
    void Restore();

    bool TakesEarlierKeys() const override { return true; }
    void Activate() override;
    void Unloading() override;
    void DblClick(GridControl&) override { GoToResult(); }
    void FetchCellTips(GridColumn& column, int screenRow, QString& text, bool) override;

    /// Returns false once the grid is closed or shows another table.
    bool HasRows() const;
    /// Offers the visible columns and chooses the current one.
    void OfferFields();
    TextSearch Search() const;
    void FindNext();
    /// Both return false when nothing matches.
    bool GoToNextMatch(const TextSearch& search);
    bool ListMatches(const TextSearch& search);
    void ShowList(bool shown);
    void GoToResult();

    const QPointer<MyGrid> m_owner;
    const QPointer<GridControl> m_grid;
    const QString m_table;
    /// The fields of the entries of `cboField`.
    QStringList m_fields;
    /// The grid's current column at the last look, so that the user's own choice is not undone.
    QString m_currentField;
    /// The bookmarks in the searched grid of the rows of `grdResults`.
    QVariantList m_found;

    ComboBox* const cboFindWhat;
    ComboBox* const cboField;
    QCheckBox* const chkWholeWord;
    QCheckBox* const chkMatchCase;
    QCheckBox* const chkUseMask;
    QCheckBox* const chkResultsInList;
    QButtonGroup* const m_direction;
    QPushButton* const cmdFindNext;
    QPushButton* const cmdGoTo;
    QLabel* const lblFound;
    GridControl* const grdResults;
};
