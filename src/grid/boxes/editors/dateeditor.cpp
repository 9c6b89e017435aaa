/*
 * Edits a date or time in a DatePicker whose pattern is derived from the field's format. Values go
 * in through Show() and come out through Value(), and the picker's changes are passed on as the
 * editor's own Changed signal. A context menu removes the date by showing Null.
 */
#include "grid/boxes/editors/dateeditor.h"

#include "grid/boxes/boxform.h"
#include "ui/controls/datepicker.h"
#include "ui/controls/find.h"
#include "ui/menus/menuarray.h"
#include "util/values/value.h"

#include <QHash>
#include <QMenu>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

/// Returns the pattern for a column's format. A format that the picker can't show gives the whole
/// date and time.
QString PickerPattern(const QString& format) {
    static const QHash<QString, QString> named = {{u"Short Date"_s, u"dd.mm.yyyy"_s},
                                                  {u"Long Date"_s, u"d mmmm yyyy"_s},
                                                  {u"Short Time"_s, u"hh:nn"_s},
                                                  {u"Long Time"_s, u"hh:nn:ss"_s}};
    static const QRegularExpression pattern(u"^[dmyhns .,:/-]*$"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    // A format made only of date letters and separators is used as it is, so "dd/mm/yy" passes
    // unchanged. "Short Date" fails the match on its "o" and is looked up by name, giving
    // "dd.mm.yyyy". A name that is not in the table falls back to "dd.mm.yyyy hh:nn".
    return pattern.match(format).hasMatch() ? format : named.value(format, u"dd.mm.yyyy hh:nn"_s);
}

}  // namespace

DateEditor::DateEditor(const BoxField& field, BoxForm* form)
    : BoxEditor(field, form), dtpDate(Named<DatePicker>("dtpDate")) {
    dtpDate->SetFormat(PickerPattern(field.format));
    dtpDate->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(dtpDate, &QWidget::customContextMenuRequested, this, &DateEditor::ShowMenu);
    connect(dtpDate, &DatePicker::Changed, this, &BoxEditor::Changed);
}

QWidget& DateEditor::Control() const {
    return *dtpDate;
}

void DateEditor::Show(const QVariant& value) {
    // In a new record the value is handed over as a default, not as a value of the record.
    // Removing the date from the menu takes the same path.
    if (m_form && m_form->AddNewMode())
        dtpDate->SetDefault(value);
    else
        dtpDate->SetValue(value);
}

QVariant DateEditor::Value() const {
    return dtpDate->Value();
}

void DateEditor::SetEditable(bool editable) {
    dtpDate->setReadOnly(!editable);
}

void DateEditor::ShowMenu(QPoint place) {
    auto* menu = Named<QMenu>("popCommon", dtpDate);
    // popup() returns while the menu is still open, so the menu has to outlive this method and is
    // deleted when it closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const QAction* remove =
        AddMenuArrayItem(*menu, {.caption = u"Удалить дату"_s, .enabled = !dtpDate->isReadOnly()});
    connect(remove, &QAction::triggered, this, [this] { Show(Values::Null()); });
    menu->popup(dtpDate->mapToGlobal(place));
}
