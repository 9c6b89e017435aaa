#include "ui/grid/gridcolumn.h"

#include "ui/grid/celltext.h"
#include "ui/grid/griddropdown.h"
#include "ui/grid/gridparts.h"
#include "util/values/format.h"

#include <QPointer>

using namespace Qt::StringLiterals;

struct GridColumn::Private {
    GridParts& parts;

    QString caption = {};
    int width = 1544;
    bool visible = true;
    bool allowSizing = true;
    bool locked = false;
    bool allowFocus = true;

    bool notByHand = false;
    ColumnJoin join = {};
    ColumnAccess access = ColumnAccess::Full;
    bool required = false;
    bool unique = false;
    bool confidential = false;
    bool password = false;
    GridStyle style = {};
    QColor headForeColor = {};
    Alignment alignment = Alignment::General;
    bool wrapText = false;

    QString numberFormat = {};
    Values::FormatPattern pattern = {};
    int dataWidth = 0;
    bool convertEmptyCell = false;
    QString editMask = {};
    QVariant defaultValue = {};

    ValueItems items = {};
    QPointer<GridDropDown> dropDown = {};
    bool dropDownList = false;
    bool openWhileTyping = false;
    bool completeWhileTyping = false;
    std::optional<QIcon> cellButton = {};

    QString sortImageName = {};
    bool headSort = true;
    bool merge = false;
    QString footerText = {};
    QVariant footerValue = {};
    QColor footerColor = {};
    bool fetchStyle = false;
};

GridColumn::GridColumn(GridParts& parts) : d(std::make_unique<Private>(parts)) {}

GridColumn::~GridColumn() = default;

template <class T>
void GridColumn::Set(T Private::*member, const T& value, int change) {
    if ((*d).*member == value)
        return;
    (*d).*member = value;
    d->parts.Changed(*this, change);
}

GridControl& GridColumn::Grid() const {
    return d->parts.grid;
}

QString GridColumn::DataField() const {
    return objectName();
}

void GridColumn::SetDataField(const QString& field) {
    if (field == DataField())
        return;
    setObjectName(field);
    d->parts.Changed(*this, FieldChange);
}

QString GridColumn::Caption() const {
    return d->caption;
}

void GridColumn::SetCaption(const QString& caption) {
    Set(&Private::caption, caption, HeadingChange);
}

int GridColumn::ColIndex() const {
    return d->parts.columns.IndexOf(*this);
}

int GridColumn::Order() const {
    return int(d->parts.columns.InOrder().indexOf(this));
}

void GridColumn::SetOrder(int order) {
    d->parts.columns.Move(*this, order);
}

int GridColumn::Width() const {
    return d->width;
}

void GridColumn::SetWidth(int width) {
    Set(&Private::width, std::max(width, 0), PlacesChange);
}

bool GridColumn::Visible() const {
    return d->visible && d->access != ColumnAccess::Hidden;
}

void GridColumn::SetVisible(bool visible) {
    Set(&Private::visible, visible, PlacesChange);
}

QVariant GridColumn::Value() const {
    const GridParts& parts = d->parts;
    const QVariant value = parts.cell.IsOpenIn(*this)
                               ? parts.cell.Value()
                               : parts.model.Value(parts.cursor.Line(), m_field.number);
    return HostValue(value);
}

bool GridColumn::SetValue(const QVariant& value) {
    if (!d->parts.cell.IsOpenIn(*this))
        return d->parts.row.SetValue(*this, value);
    d->parts.cell.SetValue(value);
    return true;
}

QString GridColumn::Text() const {
    const GridParts& parts = d->parts;
    return parts.cell.IsOpenIn(*this) ? parts.cell.Text()
                                      : parts.painter.Text(*this, parts.cursor.Line());
}

bool GridColumn::SetText(const QString& text) {
    if (d->parts.cell.IsOpenIn(*this)) {
        d->parts.cell.SetText(text);
        return true;
    }
    const QVariant value =
        text.isEmpty() ? EmptyValue(*this) : ListedValue(*this, text).value_or(text);
    return d->parts.row.SetValue(*this, value);
}

bool GridColumn::AllowFocus() const {
    return d->allowFocus;
}

void GridColumn::SetAllowFocus(bool allow) {
    Set(&Private::allowFocus, allow, PlacesChange);
}

const GridStyle& GridColumn::Style() const {
    return d->style;
}

void GridColumn::SetStyle(const GridStyle& style) {
    d->style = style;
    d->parts.Changed(*this, CellsChange);
}

QString GridColumn::NumberFormat() const {
    return d->numberFormat;
}

void GridColumn::SetNumberFormat(const QString& format) {
    if (format != d->numberFormat)
        d->pattern = Values::FormatPattern(format == u"FormatText Event" ? QString() : format);
    Set(&Private::numberFormat, format, CellsChange);
}

QString GridColumn::Formatted(const QVariant& value) const {
    return d->numberFormat.isEmpty() ? CellText(value) : d->pattern.Apply(value);
}

ValueItems& GridColumn::Items() {
    return d->items;
}

const ValueItems& GridColumn::Items() const {
    return d->items;
}

GridDropDown* GridColumn::DropDown() const {
    return d->dropDown;
}

void GridColumn::SetDropDown(GridDropDown* dropDown) {
    Set(&Private::dropDown, QPointer(dropDown), CellsChange);
}

std::optional<QIcon> GridColumn::CellButton() const {
    return d->cellButton;
}

void GridColumn::SetCellButton(const std::optional<QIcon>& picture) {
    d->cellButton = picture;
    d->parts.Changed(*this, CellsChange);
}

void GridColumn::Refresh() {
    d->parts.Changed(*this, CellsChange);
}

bool GridColumn::AllowSizing() const {
    return d->allowSizing;
}

void GridColumn::SetAllowSizing(bool value) {
    Set(&Private::allowSizing, value, 0);
}

bool GridColumn::Locked() const {
    return d->locked || d->access != ColumnAccess::Full;
}

void GridColumn::SetLocked(bool value) {
    Set(&Private::locked, value, 0);
}

bool GridColumn::NotByHand() const {
    return d->notByHand;
}

void GridColumn::SetNotByHand(bool value) {
    Set(&Private::notByHand, value, CellsChange);
}

bool GridColumn::IsJoined() const {
    return !d->join.table.isEmpty();
}

const ColumnJoin& GridColumn::Join() const {
    return d->join;
}

void GridColumn::SetJoin(const ColumnJoin& join) {
    d->join = join;
}

ColumnAccess GridColumn::Access() const {
    return d->access;
}

void GridColumn::SetAccess(ColumnAccess access) {
    Set(&Private::access, access, PlacesChange);
}

bool GridColumn::Required() const {
    return d->required;
}

void GridColumn::SetRequired(bool value) {
    Set(&Private::required, value, HeadingChange);
}

bool GridColumn::Unique() const {
    return d->unique;
}

void GridColumn::SetUnique(bool value) {
    Set(&Private::unique, value, HeadingChange);
}

bool GridColumn::Confidential() const {
    return d->confidential;
}

void GridColumn::SetConfidential(bool value) {
    d->confidential = value;
}

bool GridColumn::IsPassword() const {
    return d->password;
}

void GridColumn::SetPassword(bool on) {
    d->password = on;
}

QColor GridColumn::HeadForeColor() const {
    return d->headForeColor;
}

void GridColumn::SetHeadForeColor(const QColor& value) {
    Set(&Private::headForeColor, value, HeadingChange);
}

GridColumn::Alignment GridColumn::GetAlignment() const {
    return d->alignment;
}

void GridColumn::SetAlignment(Alignment value) {
    Set(&Private::alignment, value, CellsChange | FooterChange);
}

bool GridColumn::WrapText() const {
    return d->wrapText;
}

void GridColumn::SetWrapText(bool value) {
    Set(&Private::wrapText, value, CellsChange);
}

int GridColumn::DataWidth() const {
    return d->dataWidth;
}

void GridColumn::SetDataWidth(int value) {
    Set(&Private::dataWidth, value, 0);
}

bool GridColumn::ConvertEmptyCell() const {
    return d->convertEmptyCell;
}

void GridColumn::SetConvertEmptyCell(bool value) {
    Set(&Private::convertEmptyCell, value, 0);
}

QString GridColumn::EditMask() const {
    return d->editMask;
}

void GridColumn::SetEditMask(const QString& value) {
    Set(&Private::editMask, value, 0);
}

QVariant GridColumn::DefaultValue() const {
    return d->defaultValue;
}

void GridColumn::SetDefaultValue(const QVariant& value) {
    Set(&Private::defaultValue, value, CellsChange);
}

bool GridColumn::DropDownList() const {
    return d->dropDownList;
}

void GridColumn::SetDropDownList(bool value) {
    Set(&Private::dropDownList, value, 0);
}

bool GridColumn::OpenWhileTyping() const {
    return d->openWhileTyping;
}

void GridColumn::SetOpenWhileTyping(bool value) {
    Set(&Private::openWhileTyping, value, 0);
}

bool GridColumn::CompleteWhileTyping() const {
    return d->completeWhileTyping;
}

void GridColumn::SetCompleteWhileTyping(bool value) {
    Set(&Private::completeWhileTyping, value, 0);
}

QString GridColumn::SortImageName() const {
    return d->sortImageName;
}

void GridColumn::SetSortImageName(const QString& value) {
    Set(&Private::sortImageName, value, HeadingChange | CellsChange);
}

bool GridColumn::HeadSort() const {
    return d->headSort;
}

void GridColumn::SetHeadSort(bool value) {
    Set(&Private::headSort, value, 0);
}

bool GridColumn::Merge() const {
    return d->merge;
}

void GridColumn::SetMerge(bool value) {
    Set(&Private::merge, value, CellsChange);
}

QString GridColumn::FooterText() const {
    return d->footerText;
}

void GridColumn::SetFooterText(const QString& text, const QVariant& value) {
    d->footerValue = value;
    Set(&Private::footerText, text, FooterChange);
}

QVariant GridColumn::FooterValue() const {
    return d->footerValue;
}

QColor GridColumn::FooterColor() const {
    return d->footerColor;
}

void GridColumn::SetFooterColor(const QColor& value) {
    Set(&Private::footerColor, value, FooterChange);
}

bool GridColumn::FetchStyle() const {
    return d->fetchStyle;
}

void GridColumn::SetFetchStyle(bool value) {
    Set(&Private::fetchStyle, value, CellsChange);
}
