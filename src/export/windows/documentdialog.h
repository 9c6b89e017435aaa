#pragma once

#include "db/queries/rowsource.h"
#include "ui/windows/appwindow.h"
#include "util/files/outputfile.h"

class MyGrid;
class QAbstractButton;
class QCheckBox;
class QLineEdit;

/// A dialog that makes documents of a table's records. The user may go on working in the table
/// while it is open, so the rows are taken from the grid each time they are needed.
class DocumentDialog : public AppWindow {
    Q_OBJECT

protected:
    /// The window's position is stored under `positionKey`, or else under its name.
    DocumentDialog(MyGrid& grid, const QString& positionKey = {});

    const QString& Table() const { return m_table; }
    /// Returns null when the grid is gone, closed or shows another table.
    MyGrid* Grid() const;
    /// These return nothing, and the user has been told why, when there is no table or no record.
    std::optional<RowSource> Rows() const;
    std::optional<SourceRecord> CurrentRecord() const;
    /// Returns the permission to write the file that the box names. Returns nothing when the user
    /// keeps an existing file or it may not be replaced, and lets him type another name then.
    static std::optional<OutputFile> AskForOutput(const QString& path, QLineEdit* box);
    /// Has the grid show what was written into its current record or below it.
    void ShowStoredFileNames() const;

    /// Returns the buttons `cmdOK`, which calls `Accept`, and `cmdCancel`.
    QWidget* MakeDialogButtons();
    /// Returns a button with a picture only. What `work` throws is reported.
    QAbstractButton* MakePictureButton(const char* name, const QString& icon, const QString& tip,
                                       std::function<void()> work);
    /// Sizes are in twips.
    void LoadPosition(int defaultWidth, int defaultHeight);

    virtual void Accept() = 0;
    void Unloading() override;

    QPushButton* cmdOK = nullptr;

private:
    void Run(const QString& handler, const std::function<void()>& work) const;

    const QPointer<MyGrid> m_grid;
    const QString m_table;
    const QString m_positionKey;
};

/// Returns the record on which the grid's cursor stands. Without one it returns nothing.
std::optional<SourceRecord> CurrentRecordOf(MyGrid& grid);
/// The same, but tells the user when there is none.
std::optional<SourceRecord> RequireCurrentRecord(MyGrid& grid);
