#pragma once

#include "ui/grid/cellpopup.h"
#include "ui/grid/gridcontrol.h"

/// A list with several columns that opens under a cell. It shows a recordset of its own. When the
/// user chooses a row, the cell gets the value of its `DataField`. All grids of a window can share
/// one such list and attach it to their columns.
///
/// Its columns and events are those of `List`, the grid inside it.
class GridDropDown : public QObject, public CellPopup {
    Q_OBJECT

public:
    explicit GridDropDown(QObject* parent = nullptr);
    ~GridDropDown() override;

    GridControl& List() { return *m_list; }
    std::shared_ptr<Recordset> DataSource() const { return m_list->DataSource(); }
    void SetDataSource(std::shared_ptr<Recordset> rows) { m_list->SetDataSource(std::move(rows)); }
    /// An empty name stands for the first visible column, also for `ListField`.
    QString DataField() const;
    void SetDataField(const QString& field) { m_dataField = field; }
    /// The column that is searched while the user types.
    QString ListField() const;
    void SetListField(const QString& field) { m_listField = field; }
    /// The user may also type the text of this column, when `ListField` has none that begins so.
    void SetCaptionField(const QString& field) { m_captionField = field; }

    bool IsOpen() const { return m_popup.isVisible(); }
    /// Returns the bookmark of the chosen row, or Null.
    QVariant Bookmark() const { return m_list->Bookmark(); }
    QVariant Value() const override;
    QString Text() const override;

    // These are called by the cells.
    QWidget& Window() override { return m_popup; }
    QSize WantedSize() const override { return m_list->sizeHint(); }
    bool Find(const QString& text, bool beginning) override;
    /// Returns the texts of all rows that begin with this one.
    QStringList TextsBeginning(const QString& text) const;
    void Unmark() override;
    void MoveBy(int lines) override;
    bool HasChoice() const override;
    void TellShown();
    void TellChosen(GridColumn& cell);

private:
    void ShowFromCurrent();
    QStringList SearchedFields() const;
    QString ConditionFor(const QString& field, const QString& text, bool beginning) const;

    QFrame m_popup;
    GridControl* m_list;
    QString m_dataField;
    QString m_listField;
    QString m_captionField;
};
