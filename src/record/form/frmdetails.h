#pragma once

#include "grid/boxes/boxform.h"
#include "grid/gridwindow.h"
#include "grid/table/subtables/parentrecord.h"
#include "record/form/formlayout.h"
#include "record/form/formrecord.h"
#include "ui/windows/appwindow.h"

class BoxPage;
class QTabWidget;
class QToolBar;

/// One record of a grid as a form: a box for each field, in columns and on tabs. It saves by the
/// record's key and writes only what the user has changed.
class frmDetails : public AppWindow, public BoxForm {
    Q_OBJECT

public:
    enum class Mode { Add, Edit, View };

    /// Throws when the record can't be read. Unless it adds one, the grid must have a current row.
    frmDetails(const GridWindowCall& call, Mode mode);
    ~frmDetails() override;

    /// Checks and saves the record. Returns false when it was not saved: the user has been shown
    /// why, and the boxes keep their values.
    [[nodiscard]] bool Save();

    const RecordView& View() const override { return m_record; }
    bool AddNewMode() const override { return m_record.IsAddingRow(); }
    QVariant Key() const override { return m_record.Key(); }
    bool MayWrite() const override { return m_mayWrite; }
    bool Apply() override { return Save(); }
    void PictureStored() override;

    QString DbTable() const override { return m_settings.Table(); }
    QList<FieldBox> Boxes() const override;
    void Fill(const QString& dataField, const QString& text) override;
    void SetForeignKey(const QString& field, const QString& key) override;

protected:
    /// Whoever knows the form types before it is there.
    bool TakesEarlierKeys() const override { return true; }
    bool AboutToClose() override;
    void Unloading() override;
    bool KeyDown(QKeyEvent& event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void Resized() override { setWindowTitle(Caption()); }

private:
    // Its controls and their places (frmdetailslayout.cpp).

    QStringList FieldsWithBoxes() const;
    void CreateFieldControls();
    QLayout* MakeButtons();
    void FillToolbar();
    void ApplyLayout();
    void EditLayout();
    /// Arranges the boxes, and widens the window when they need it.
    void Arrange();
    void Place();
    QSize Margins() const;
    QString PositionKey() const;
    QString Caption() const;

    // Its record (frmdetails.cpp).

    void LoadNewRecord();
    void LoadCurrentRow();
    QVariant Neighbour(int step) const;
    /// Goes to another record of the list. `step` is 1 for the next one, -1 for the previous one,
    /// and 0 for the first or last one.
    void Move(void (*move)(Recordset*), int step = 0);
    /// Closes this record and opens the form for a new one of the same table.
    void AddAnother();
    /// Asks whether to save what was entered. Returns false when the user stays in the record.
    bool MayLeaveRecord();
    void CloseUnasked();
    void ShowRecordState();
    void BoxChanged(const MyBox& box);
    void ShowHistory();
    void FocusBox(MyBox& box);
    void FocusFirstBox(const QString& wantedField);
    MyBox* FirstBox(const QString& wantedField) const;
    void PlaceCaret(const MyBox& box);

    // Saving (frmdetailssave.cpp).

    bool CheckBoxes();
    bool ApplyFormulaDefaults();
    bool CheckUniqueFieldsOnForm();
    bool Write();
    void ShowSaved(const SaveResult& saved, bool isNew);
    /// Goes on behind a save that has succeeded although its commit got no answer. Returns whether
    /// nothing was changed since then. Throws while nobody knows.
    bool CompleteUnansweredSave();
    void RefreshGrid(const QVariant& addedKey);

    /// The table may be closed while the form is open.
    const QPointer<MyGrid> m_host;
    const QPointer<GridControl> m_grid;
    const bool m_isSubTable;
    const std::optional<ParentRecord> m_parent;
    const bool m_readOnly;
    const TableSettings m_settings;
    FormLayout m_layout;
    FormRecord m_record;
    std::optional<UnansweredSave> m_unanswered;
    bool m_mayWrite = false;
    bool m_isSaving = false;
    bool m_closesUnasked = false;

    QList<BoxPage*> m_pages;
    QTabWidget* tbsEdit = nullptr;
    QToolBar* tbrNav = nullptr;
    QPushButton* cmdOK = nullptr;
    QPushButton* cmdCancel = nullptr;
    QPushButton* cmdApply = nullptr;
};

/// Shows the form and returns when it is closed. Does nothing when there is no record to show.
void OpenDetailsForm(const GridWindowCall& call, frmDetails::Mode mode);
/// Returns the windows "Add", "Edit" and "ViewRecord".
QList<GridWindow> RecordFormWindows();
