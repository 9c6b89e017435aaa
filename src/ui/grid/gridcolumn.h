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

/// One column of a grid: a field of its recordset and how it is shown and edited. Its object name
/// is its data field; its tags are a `TagStore` like those of every control. A removed column lives
/// on until no handler can be working with it.
///
/// Setters do nothing when the value is the same, so hosts may set freely.
class GridColumn : public QObject {
    Q_OBJECT
    // Lists are filled from these by name.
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
    /// Fixed, from 0; -1 once the column is removed.
    int ColIndex() const;
    /// Place on screen over all columns, hidden ones too, from 0. Others make room. Grouping leaves
    /// it as it is.
    int Order() const;
    void SetOrder(int order);
    /// Twips. The last column may be shown wider.
    int Width() const;
    void SetWidth(int width);
    bool Visible() const;
    void SetVisible(bool visible);

    /// Of the current row: the raw value, and the text that is shown, in an open cell what is
    /// typed. Writing starts an edit of the row, when the value differs, and raises none of the
    /// events of typing. False when the value was refused.
    QVariant Value() const;
    bool SetValue(const QVariant& value);
    QString Text() const;
    bool SetText(const QString& text);

    /// By the user.
    bool AllowSizing() const;
    void SetAllowSizing(bool allow);
    bool Locked() const;
    void SetLocked(bool locked);
    /// The cursor skips a column without it.
    bool AllowFocus() const;
    void SetAllowFocus(bool allow);

    // What the field is; its looks follow from it, under colours of the user's own.

    bool NotByHand() const;
    void SetNotByHand(bool on);
    /// A joined column shows another table's field. A value put into it shows until the row is
    /// saved and never reaches that table; choosing a record sets the foreign key instead.
    bool IsJoined() const;
    const ColumnJoin& Join() const;
    void SetJoin(const ColumnJoin& join);
    /// A column that the user may not see stays hidden and one that he may not change stays locked,
    /// whatever `SetVisible` and `SetLocked` are told.
    ColumnAccess Access() const;
    void SetAccess(ColumnAccess access);
    bool Required() const;
    void SetRequired(bool on);
    bool Unique() const;
    void SetUnique(bool on);

    const GridStyle& Style() const;
    void SetStyle(const GridStyle& style);
    /// Invalid: as the field asks.
    QColor HeadForeColor() const;
    void SetHeadForeColor(const QColor& color);
    Alignment GetAlignment() const;
    void SetAlignment(Alignment alignment);
    bool WrapText() const;
    void SetWrapText(bool wrap);

    /// A pattern of `Values::Format`; "FormatText Event" asks the host.
    QString NumberFormat() const;
    void SetNumberFormat(const QString& format);
    QString Formatted(const QVariant& value) const;
    /// Longest text; 0 any.
    int DataWidth() const;
    void SetDataWidth(int characters);
    /// An emptied text is stored as Null; emptied numbers and dates always are.
    bool ConvertEmptyCell() const;
    void SetConvertEmptyCell(bool on);
    /// "#" a digit, "?" a character, others as they are, and stored as they are. A value that does
    /// not fit is edited without the mask.
    QString EditMask() const;
    void SetEditMask(const QString& mask);
    /// Shown on the empty line; reads as empty until written.
    QVariant DefaultValue() const;
    void SetDefaultValue(const QVariant& value);

    ValueItems& Items();
    const ValueItems& Items() const;
    GridDropDown* DropDown() const;
    void SetDropDown(GridDropDown* dropDown);
    /// Only texts of the list are taken.
    bool DropDownList() const;
    void SetDropDownList(bool only);
    bool OpenWhileTyping() const;
    void SetOpenWhileTyping(bool on);
    bool CompleteWhileTyping() const;
    void SetCompleteWhileTyping(bool on);

    /// A button in the current cell: "..." for an icon without a picture. Nothing: none.
    std::optional<QIcon> CellButton() const;
    void SetCellButton(const std::optional<QIcon>& picture);

    /// The mark in the heading by its name: "DESC" in it points down, a digit at its end is the
    /// level of the sort. Empty: none.
    QString SortImageName() const;
    void SetSortImageName(const QString& name);
    bool HeadSort() const;
    void SetHeadSort(bool sorts);
    /// Equal neighbours are one cell, while the column is sorted or grouped.
    bool Merge() const;
    void SetMerge(bool merge);
    /// Lines are parted by carriage returns.
    QString FooterText() const;
    /// `value` is what the first line means, for formulas that cannot read a formatted text.
    void SetFooterText(const QString& text, const QVariant& value = {});
    QVariant FooterValue() const;
    /// Invalid: as the cells.
    QColor FooterColor() const;
    void SetFooterColor(const QColor& color);
    /// The host is asked for the style of each cell.
    bool FetchStyle() const;
    void SetFetchStyle(bool fetch);

    /// Draws the column anew; needed after its items changed.
    void Refresh();

private:
    friend class GridColumns;
    struct Private;
    /// In the recordset; -1 when it has no such field.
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
