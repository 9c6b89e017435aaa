#pragma once

#include "export/windows/documentdialog.h"
#include "office/templates/documentspacket.h"

class GridColumn;
class ListEditor;
class QLabel;

/// Edits a table's packet of documents, and makes them for the current record.
class frmDocumentsPacket : public DocumentDialog {
    Q_OBJECT

public:
    /// A window that is open already is closed first, which stores its list.
    static void FormOpen(MyGrid& grid);

private:
    frmDocumentsPacket(MyGrid& grid, const DocumentsPacket& packet);

    QLayout* MakeListButtons();
    void SetUpGrid();
    void AddDocument();
    void ChooseFile(GridColumn& column);
    void ShowCount();
    /// Shows the warning and puts the cursor into the cell that it is about.
    void Refuse(const QString& text, int row, const QString& field);
    void Accept() override;
    void Unloading() override;

    ListEditor* const m_editor;
    QLabel* const lblTotalCount;
};
