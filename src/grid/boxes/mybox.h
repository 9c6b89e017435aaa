#pragma once

#include "grid/boxes/boxlayout.h"
#include "util/values/typedtext.h"

#include <QEvent>
#include <QVariant>
#include <QWidget>

#include <memory>

class BoxForm;
class GridControl;
class QLineEdit;
struct ColumnJoin;
class TableSettings;

/// The field that a box shows, and where the box stands.
struct BoxSource {
    /// The grid of the record. Its column of the field gives caption, format, mask, colours and
    /// rights; a picture field has no column.
    GridControl* grid = nullptr;
    /// The settings of the grid's table. They outlive the box.
    const TableSettings* settings = nullptr;
    QString field;
    /// Null in the right panel of a grid.
    BoxForm* form = nullptr;
    bool onlyView = false;
};

/// One field of a record: its caption, the editor that suits the field, and its description. The
/// box is named "mbx" and the field. Its host sets the width and asks `heightForWidth`.
class MyBox : public QWidget {
    Q_OBJECT

public:
    enum Type { Text, Memo, DropDown, CheckedList, CheckBox, Date, Picture };

    explicit MyBox(QWidget* parent = nullptr);
    ~MyBox() override;

    /// Binds the box to its field and chooses the editor. Call it once. No list is read yet.
    void Init(const BoxSource& source);
    void SetBoxLayout(const BoxLayout& layout);

    QString DbTable() const;
    QString DataField() const;
    QString Caption() const;
    QString Description() const;
    int FieldType() const;  ///< ADO type
    Type MainType() const;
    QWidget* MainControl() const;
    bool Required() const;
    bool OnlyView() const;
    /// Returns false for a box that only shows its value: it is view-only, its field is calculated
    /// or read-only for the user, or the form may not write the record.
    bool IsEditable() const;
    /// Of a box that shows another table's field: the field that links to that record.
    QString ForeignKey() const;
    const ColumnJoin& Join() const;

    /// Shows the value of a record and makes it the `InitValue`. Emits nothing. Calls
    /// `FollowRights`.
    void Load(const QVariant& value);
    /// Asks the form again whether the record may be written.
    void FollowRights();
    /// Returns the value as it was loaded, with the detail that the editor may not show.
    QVariant InitValue() const;
    /// Returns what the editor holds as the field's value, or the typed text when the field can't
    /// hold it. A picture box returns null, since it stores its picture itself.
    QVariant Value() const;
    /// Puts a value into the editor as if the user had entered it.
    void SetValue(const QVariant& value);
    /// Returns whether the editor holds something other than it did right after `Load`. The text
    /// of a joined box is never saved: it hands its foreign key to the form.
    bool IsChanged() const;
    /// Returns whether the user has entered something. A default that the box proposed by itself
    /// does not count, nor does a joined text that follows its foreign key.
    bool HasInput() const;
    /// Checks a changed value against the field's type, size, mask and list. When it does not pass,
    /// takes the focus, says why below the box and returns false.
    [[nodiscard]] bool CheckValue();

    /// Reads the items of a checked list again when a formula over other boxes gives them. What is
    /// ticked stays.
    void FillCheckedListBox();

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;

Q_SIGNALS:
    /// The user, or `SetValue`, has changed the value.
    void Changed();

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Arrange();
    void ApplyColors();
    void Enter();
    void Leave();
    bool HoldsDefault() const;
    void SelectByClick(QLineEdit& line, QEvent::Type type);
    Values::TypedValue Read() const;
    void ShowAsStored();
    /// Returns why the value can't be saved, or an empty text.
    QString Problem();
    void WarnIfNotUnique();

    struct Private;
    std::unique_ptr<Private> d;
};
