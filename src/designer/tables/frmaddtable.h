#pragma once

#include "db/schema/design/tabledesign.h"
#include "ui/windows/appwindow.h"

class ListEditor;
class MemoBox;
class QLabel;
class QLayout;
class QLineEdit;
class QRadioButton;

/// Creates a table with its fields, or a view, and opens it in a window. It stays open with its
/// inputs until that has succeeded or the user cancels.
class frmAddTable : public AppWindow {
    Q_OBJECT

public:
    /// Raises the dialog, with what was typed, when it is open already.
    static void FormOpen(QWidget* owner);

    frmAddTable();

private:
    QLayout* MakeKind();
    QLayout* MakeNames();
    QWidget* MakeFieldsPanel();
    QWidget* MakeSqlPanel();

    TableDesign Inputs() const;
    void ChangeKind();
    /// Proposes the text type when the cursor enters a type cell that was emptied.
    void FillEmptyType();
    void CopyFields();
    void Save();
    void GoTo(const DesignFinding& finding);

    void Load() override;
    void Unloading() override;

    QRadioButton* optView;
    QLineEdit* txtDbTable;
    QLabel* lblDbTableTip;
    QLineEdit* txtTableCaption;
    QWidget* picContTable;
    ListEditor* m_fields;
    QWidget* picContView;
    MemoBox* txtSql;
};
