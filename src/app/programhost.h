/*
 * Connects the libraries, which know only the interfaces BoxMessages, Host and OpeningScreen, to
 * the windows of the program. Messages, requests about grids and dialogs, and the steps of opening
 * a database each have a class of their own. Only the last one holds data, the dialog of a running
 * conversion.
 */
#pragma once

#include "db/host.h"
#include "db/openingscreen.h"
#include "ui/boxes/boxmessages.h"

#include <QPointer>
#include <QProgressDialog>

/// Shows the messages and questions of the lower libraries in this program's windows.

class ProgramMessages : public BoxMessages {
public:
    ProgramMessages();

    void ShowNotice(const QString& text, double seconds) override;
    void ShowErrorMessage(const QString& place, const std::exception& error,
                          const ErrorReport& report) override;
};

// Has no data of its own: what it answers is looked up at each call, so it can't go stale when
// tabs or windows change.
class ProgramHost : public Host {
public:
    RecordView* GetGridByDbTable(const QString& table) override;
    RecordView* GetCurrentGrid() override;
    RecordView* GetGridByField(const QString& fieldOrCaption) override;

    QString ProfilePath() const override;

    QString ChooseFileToOpen(const FileChoice& choice) override;
    QString ChooseFileToSave(const FileChoice& choice) override;

    QString AskText(const TextChoice& choice) override;
    QString AskNewPassword(const QString& text) override;
    QString ChooseFromList(const ListChoice& choice) override;
    std::optional<Checked> ChooseChecked(const ChecklistChoice& choice) override;

    bool CommitAllGrids() override;
    void CloseCurrentGrid() override;
    void CloseGridsShowingTable(const QString& table) override;
    void OpenCurrentGrid() override;
    void CloseTable(const QString& table) override;
    void RefreshTabs() override;
    void RefreshTablesMenu() override;
    void RefreshReportsMenu() override;
    void SetTotalsText(const QString& text) override;
    void SetStatusPanel(const QString& key, const QString& text, const QString& tip) override;
    void ShowStatusPanel(const QString& key, bool show) override;
    void OpenFileInShell(const QString& path, const QString& messageTitle) override;
    void OpenAddress(const QString& address) override;
    void CopyToClipboard(const QString& text) override;

    bool IsStarting() const override;
    bool IsClosingTabs() const override;
    bool IsShuttingDown() const override;
    void OfferOwnSettings(const std::vector<int>& userIds) override;
    void ExitApp(bool maintenance) override;
};

class ProgramOpeningScreen : public OpeningScreen {
public:
    void ShowProgressStep(const QString& text) override;
    // Call it with rising percents and finish with 100, which closes the dialog. False means that
    // the user cancelled or the program is ending.
    bool ShowConversion(int percent, const QString& table) override;
    QString ChooseDatabase() override;
    std::optional<ServerAccess> AskServerAccess() override;
    std::optional<CDb::User> SignIn() override;
    void CloseTables() override;
    void OpenTables() override;
    void ReviewMenuItems() override;
    void RefreshStatusBarPanels() override;

private:
    // Null between conversions. A QPointer, because the dialog is a child of the window active at
    // the time and is deleted along with it.
    QPointer<QProgressDialog> m_conversion;
};
