/*
 * Answers every request that the database code makes of its host without showing anything or
 * waiting for anybody. Questions get the answer of a cancelled dialog, lookups of grids find none,
 * and commands do nothing. It holds no state, so calls may come in any order, and a derived class
 * can override a single answer without regard to the others.
 */
#pragma once

#include "db/choices.h"
#include "db/host.h"

/// The host of a program without windows: no grid is open and every dialog is cancelled. Tests
/// derive from it and override what they watch.
class SilentHost : public Host {
public:
    RecordView* GetGridByDbTable(const QString&) override { return nullptr; }
    RecordView* GetCurrentGrid() override { return nullptr; }
    RecordView* GetGridByField(const QString&) override { return nullptr; }
    QString ProfilePath() const override { return {}; }
    QString ChooseFileToOpen(const FileChoice&) override { return {}; }
    QString ChooseFileToSave(const FileChoice&) override { return {}; }
    QString AskText(const TextChoice&) override { return {}; }
    QString AskNewPassword(const QString&) override { return {}; }
    QString ChooseFromList(const ListChoice&) override { return {}; }
    // This is an absent answer, which a caller can tell from a confirmed list with nothing
    // checked.
    std::optional<Checked> ChooseChecked(const ChecklistChoice&) override { return {}; }
    // With no grid open there is no edit to save, so this reports success; false would tell
    // callers that an edit could not be saved.
    bool CommitAllGrids() override { return true; }
    void CloseCurrentGrid() override {}
    void CloseGridsShowingTable(const QString&) override {}
    void OpenCurrentGrid() override {}
    void CloseTable(const QString&) override {}
    void RefreshTabs() override {}
    void RefreshTablesMenu() override {}
    void RefreshReportsMenu() override {}
    void SetTotalsText(const QString&) override {}
    void SetStatusPanel(const QString&, const QString&, const QString&) override {}
    void ShowStatusPanel(const QString&, bool) override {}
    void OpenFileInShell(const QString&, const QString&) override {}
    void OpenAddress(const QString&) override {}
    void CopyToClipboard(const QString&) override {}
    bool IsStarting() const override { return false; }
    bool IsClosingTabs() const override { return false; }
    bool IsShuttingDown() const override { return false; }
    void OfferOwnSettings(const std::vector<int>&) override {}
    void ExitApp(bool) override {}
};
