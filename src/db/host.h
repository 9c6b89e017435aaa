#pragma once

#include <QString>

#include <optional>

class RecordView;
struct Checked;
struct ChecklistChoice;
struct FileChoice;
struct ListChoice;

/// What this room asks of the program above it. The program installs its own when it starts, tests
/// install theirs; until then nothing is open and nothing happens.
class Host {
public:
    Host() = default;
    virtual ~Host();
    Q_DISABLE_COPY_MOVE(Host)

    static Host& Installed();
    /// Nothing installs the silent one again. Gives back the one that was installed.
    static Host* Install(Host* host);

    /// The grid that shows the table: in the active window first, then on the tabs.
    virtual RecordView* GetGridByDbTable(const QString& table);
    /// The main grid of the active tab or table window.
    virtual RecordView* GetCurrentGrid();
    /// The current table's main grid when it shows the field (by name or caption), else the
    /// sub-grid that does.
    virtual RecordView* GetGridByField(const QString& fieldOrCaption);

    /// Settings that belong to this machine, not to the database.
    virtual QString GetRegSetting(const QString& key, const QString& defaultValue);
    virtual void SaveRegSetting(const QString& key, const QString& value);
    virtual void DeleteRegSetting(const QString& key);
    /// The INI file that the program was started with; empty without one.
    virtual QString ProfilePath() const;
    /// A secret in the form in which such settings may hold it: only this user of the machine can
    /// read it. Empty when there is no way to protect it.
    virtual QString Protect(const QString& secret);
    virtual QString Unprotect(const QString& stored);

    // Windows in which the user chooses. Nothing comes back when he cancels.

    virtual QString ChooseFileToOpen(const FileChoice& choice);
    virtual QString ChooseFileToSave(const FileChoice& choice);
    /// An item of the list, or what he typed in its place.
    virtual QString ChooseFromList(const ListChoice& choice);
    virtual std::optional<Checked> ChooseChecked(const ChecklistChoice& choice);

    virtual void CloseCurrentGrid();
    /// Closes the grids that show the table, a view that names it, or it as a sub-table.
    virtual void CloseGridsShowingTable(const QString& table);
    /// Opens the grids that were closed.
    virtual void OpenCurrentGrid();
    /// Closes the windows, tabs and sub-tables that show the table or view.
    virtual void CloseTable(const QString& table);
    virtual void RefreshTabs();
    virtual void RefreshTablesMenu();
    virtual void RefreshReportsMenu();
    virtual void SetTotalsText(const QString& text);
    /// Of the main window, by its key ("DatabaseSize"); without a tip it keeps the one it has.
    virtual void SetStatusPanel(const QString& key, const QString& text, const QString& tip = {});
    virtual void ShowStatusPanel(const QString& key, bool show);
    virtual void OpenFileInShell(const QString& path, const QString& messageTitle);
    /// A page of the web.
    virtual void OpenAddress(const QString& address);
    virtual void CopyToClipboard(const QString& text);

    /// The program is starting: table lists and settings are answered from memory.
    virtual bool IsStarting() const;
    /// Tabs are being closed one after the other.
    virtual bool IsClosingTabs() const;
    /// The program is ending: caches are not loaded anew.
    virtual bool IsShuttingDown() const;
    /// Ends the program. `maintenance`: the database is compacted and backed up as its settings
    /// say.
    virtual void ExitApp(bool maintenance);
};
