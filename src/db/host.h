#pragma once

#include "util/service.h"

#include <QString>

#include <optional>
#include <vector>

class RecordView;
struct Checked;
struct ChecklistChoice;
struct FileChoice;
struct ListChoice;
struct TextChoice;

/// What the `db` library needs from the windows of the program. The default is a `SilentHost`.
class Host : public Service<Host> {
public:
    static Host& Default();

    // Open grids. Each of these returns null when there is no such grid.

    /// Returns the grid that shows the table, looking in the active window first, then on the tabs.
    virtual RecordView* GetGridByDbTable(const QString& table) = 0;
    /// Returns the main grid of the active tab or table window.
    virtual RecordView* GetCurrentGrid() = 0;
    /// Returns the current main grid if it shows the field, else the sub-table that does.
    virtual RecordView* GetGridByField(const QString& fieldOrCaption) = 0;

    /// Returns the INI file that the program was started with, or an empty text.
    virtual QString ProfilePath() const = 0;

    // Dialogs. Each returns an empty value when the user cancels.

    virtual QString ChooseFileToOpen(const FileChoice& choice) = 0;
    virtual QString ChooseFileToSave(const FileChoice& choice) = 0;
    virtual QString AskText(const TextChoice& choice) = 0;
    /// Shows the text and asks for a new password, which the user types twice.
    virtual QString AskNewPassword(const QString& text) = 0;
    /// Returns the chosen item, or the text that the user typed instead.
    virtual QString ChooseFromList(const ListChoice& choice) = 0;
    virtual std::optional<Checked> ChooseChecked(const ChecklistChoice& choice) = 0;

    /// Saves the rows that are being edited in any grid. Call it before changing the structure or
    /// closing the file, and stop when it returns false: a row was refused, and the user has been
    /// shown the row and the reason.
    [[nodiscard]] virtual bool CommitAllGrids() = 0;
    /// Closes the grids of all tabs and table windows; `OpenCurrentGrid` reopens the visible ones.
    virtual void CloseCurrentGrid() = 0;
    /// Closes the grids that show the table itself, through a view, or as a sub-table.
    virtual void CloseGridsShowingTable(const QString& table) = 0;
    virtual void OpenCurrentGrid() = 0;
    /// Removes the windows, tabs and sub-tables that show the table or view.
    virtual void CloseTable(const QString& table) = 0;

    virtual void RefreshTabs() = 0;
    virtual void RefreshTablesMenu() = 0;
    virtual void RefreshReportsMenu() = 0;
    virtual void SetTotalsText(const QString& text) = 0;
    /// Sets a panel of the status bar, such as "DatabaseSize". An empty `tip` keeps the old one.
    virtual void SetStatusPanel(const QString& key, const QString& text,
                                const QString& tip = {}) = 0;
    virtual void ShowStatusPanel(const QString& key, bool show) = 0;

    virtual void OpenFileInShell(const QString& path, const QString& messageTitle) = 0;
    /// Opens a web page in the browser.
    virtual void OpenAddress(const QString& address) = 0;
    virtual void CopyToClipboard(const QString& text) = 0;

    /// While the program starts, table lists and settings are answered from their caches.
    virtual bool IsStarting() const = 0;
    virtual bool IsClosingTabs() const = 0;
    /// While the program shuts down, caches are not reloaded.
    virtual bool IsShuttingDown() const = 0;
    /// Tells an administrator that these accounts have no toolbars yet, and offers to copy his own.
    virtual void OfferOwnSettings(const std::vector<int>& userIds) = 0;
    /// Ends the program. With `maintenance`, the database is compacted and backed up first if its
    /// settings ask for that.
    virtual void ExitApp(bool maintenance) = 0;
};
