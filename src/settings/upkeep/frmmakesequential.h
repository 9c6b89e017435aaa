#pragma once

#include "db/upkeep/sequentialkeys.h"
#include "grid/gridwindow.h"
#include "ui/windows/appwindow.h"

class ListEditor;

/// The dialog that closes the gaps between the keys of a table.
class frmMakeSequential : public AppWindow {
    Q_OBJECT

public:
    /// `table` may be a view. Returns as soon as the dialog or a refusal has been shown.
    static void FormOpen(const QString& table, const QString& field);

private:
    frmMakeSequential(const StoredField& key, const std::vector<SubTableLinkRecord>& links);
    QWidget* MakeMainBox();
    QWidget* MakeButtons();
    void FillSubTablesList(const std::vector<SubTableLinkRecord>& links);

    std::vector<SubTableLinkRecord> TickedLinks() const;
    /// Returns false when a window refused.
    bool CloseOtherWindows();
    void Run();

    void Unloading() override;

    const StoredField m_key;
    ListEditor* const grdSubTables;
};

/// Returns the row "MakeSequential" of the table of grid windows.
GridWindow MakeSequentialWindow();
