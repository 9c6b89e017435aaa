#pragma once

#include "ui/grid/gridsource.h"
#include "ui/grid/gridstyle.h"
#include "ui/grid/valueitems.h"

#include <QObject>
#include <QString>
#include <QVariant>

#include <memory>
#include <optional>

class GridControl;
class GridDropDown;

/// One column of a grid: a field of the recordset, with the settings for showing and editing it.
/// Its object name is the name of the field. It can have tags (see `TagStore`), as every control
/// can. A removed column is destroyed only when no event handler can be using it any more.
///
/// Setters do nothing when the value is the same, so they can be called freely.
class GridColumn : public QObject {
    Q_OBJECT
    // Code that fills lists reads these properties by name.
    Q_PROPERTY(QString DataField READ DataField WRITE SetDataField)
    Q_PROPERTY(QString Caption READ Caption WRITE SetCaption)
    Q_PROPERTY(bool Visible READ Visible WRITE SetVisible)

public:
    enum class Alignment { General, Left, Right, Center };

    ~GridColumn() override;

    GridControl& Grid() const;
    QString DataField() const;
    void SetDataField(const QString& field);
    QString Caption() const;
    void SetCaption(const QString& caption);
    /// Returns the fixed index of the column, from 0, or -1 when it was removed.
    int ColIndex() const;
    /// The place of the column on screen, counted from 0 and including hidden columns. Setting it
    /// moves the other columns. Grouping does not change it.
    int Order() const;
    void SetOrder(int order);
    /// In twips. The last column may be shown wider.
    int Width() const;
    void SetWidth(int width);
    bool Visible() const;
    void SetVisible(bool visible);

    /// The value and the shown text in the current row. For an open cell this is the typed text.
    /// Setting them starts an edit of the row if the value differs, without the events that typing
    /// causes. The setters return false when the value was refused.
    QVariant Value() const;
    bool SetValue(const QVariant& value);
    QString Text() const;
    bool SetText(const QString& text);

    /// Whether the user may change the width.
    bool AllowSizing() const;
    void SetAllowSizing(bool allow);
    bool Locked() const;
    void SetLocked(bool locked);
    /// Without this, the cursor skips the column.
    bool AllowFocus() const;
    void SetAllowFocus(bool allow);

    // These describe the field. The colours of the column follow from them unless the user has set
    // others.

    bool NotByHand() const;
    void SetNotByHand(bool on);
    /// A joined column shows a field of another table. A value that is assigned to it is shown
    /// until the row is saved, and never stored in the other table. To change it, the user chooses
    /// another record, which sets the foreign key.
    bool IsJoined() const;
    const ColumnJoin& Join() const;
    void SetJoin(const ColumnJoin& join);
    /// The user's rights for this column. They take precedence over `SetVisible` and `SetLocked`.
    ColumnAccess Access() const;
    void SetAccess(ColumnAccess access);
    bool Required() const;
    void SetRequired(bool on);
    bool Unique() const;
    void SetUnique(bool on);
    /// Returns whether the values are masked, and left out of searches.
    bool Confidential() const;
    void SetConfidential(bool on);
    /// Returns whether the value is never shown, as that of a password. A cell then opens empty,
    /// and one that is left empty keeps its value.
    bool IsPassword() const;
    void SetPassword(bool on);

    const GridStyle& Style() const;
    void SetStyle(const GridStyle& style);
    /// An invalid colour means that the kind of field decides.
    QColor HeadForeColor() const;
    void SetHeadForeColor(const QColor& color);
    Alignment GetAlignment() const;
    void SetAlignment(Alignment alignment);
    bool WrapText() const;
    void SetWrapText(bool wrap);

    /// A pattern of `Values::Format`. With "FormatText Event" the host formats the text.
    QString NumberFormat() const;
    void SetNumberFormat(const QString& format);
    QString Formatted(const QVariant& value) const;
    /// The maximum length of a text; 0 for no limit.
    int DataWidth() const;
    void SetDataWidth(int characters);
    /// Whether an emptied text is stored as Null. Emptied numbers and dates always are.
    bool ConvertEmptyCell() const;
    void SetConvertEmptyCell(bool on);
    /// In a mask, "#" stands for a digit and "?" for any character. All other signs are fixed and
    /// stored with the text. A value that does not fit is edited without the mask.
    QString EditMask() const;
    void SetEditMask(const QString& mask);
    /// Shown on the empty line at the end. It is no value until the user edits that line.
    QVariant DefaultValue() const;
    void SetDefaultValue(const QVariant& value);

    ValueItems& Items();
    const ValueItems& Items() const;
    GridDropDown* DropDown() const;
    void SetDropDown(GridDropDown* dropDown);
    /// Whether the cell accepts only texts from its list.
    bool DropDownList() const;
    void SetDropDownList(bool only);
    bool OpenWhileTyping() const;
    void SetOpenWhileTyping(bool on);
    bool CompleteWhileTyping() const;
    void SetCompleteWhileTyping(bool on);

    /// The button in the current cell, or null for none. An icon without a picture gives a button
    /// "...".
    std::optional<QIcon> CellButton() const;
    void SetCellButton(const std::optional<QIcon>& picture);

    /// The name of the sort mark in the heading. If it contains "DESC", the mark points down. A
    /// digit at its end is the level of the sort. Empty for no mark.
    QString SortImageName() const;
    void SetSortImageName(const QString& name);
    bool HeadSort() const;
    void SetHeadSort(bool sorts);
    /// Merges equal cells that are next to each other, while the column is sorted or grouped.
    bool Merge() const;
    void SetMerge(bool merge);
    /// Carriage returns separate the lines.
    QString FooterText() const;
    /// `value` is the value in the first line, for formulas, which can't read a formatted text.
    void SetFooterText(const QString& text, const QVariant& value = {});
    QVariant FooterValue() const;
    /// An invalid colour means that of the cells.
    QColor FooterColor() const;
    void SetFooterColor(const QColor& color);
    /// Whether the host is asked for the style of each cell.
    bool FetchStyle() const;
    void SetFetchStyle(bool fetch);

    /// Repaints the column. Call it after its items have changed.
    void Refresh();

private:
    friend class GridColumns;
    struct Private;
    /// The field in the recordset. Its number is -1 when the recordset has no such field.
    struct Field {
        int number = -1;
        int type = 0;
    };
    explicit GridColumn(struct GridParts& parts);

    template <class T>
    void Set(T Private::*member, const T& value, int change);

    std::unique_ptr<Private> d;
    Field m_field;
};
