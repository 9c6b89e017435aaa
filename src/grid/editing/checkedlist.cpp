/*
 * Shows the offered values with ticks in a popup and hands back the ticked ones as one text.
 * `Open` finds out which values the cell's text holds already and fills the list; `Confirm` joins
 * the ticked ones and calls `confirmed`, which must be set by then. Cancelling or clicking
 * elsewhere hides the popup without that call.
 */
#include "grid/editing/checkedlist.h"

#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/grid/cellpopup.h"
#include "ui/grid/gridcontrol.h"
#include "util/values/value.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString separator = u", "_s;

}  // namespace

CheckedList::CheckedList() {
    setObjectName(u"picCheckedList"_s);
    setWindowFlag(Qt::Popup);
    // `mousePressEvent` does it, but not for the cell's button, which would open the list again.
    setAttribute(Qt::WA_NoMouseReplay);
    setFrameStyle(Box | Plain);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(4, 4, 4, 4);
    layout->addWidget(lstCheckedList = Named<ListBox>("lstCheckedList"));
    auto* buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    auto* cmdOk = Named<QPushButton>("cmdCheckedListOK", u"ОК"_s);
    auto* cmdCancel = Named<QPushButton>("cmdCheckedListCancel", u"Отмена"_s);
    buttons->addStretch();
    buttons->addWidget(cmdOk);
    buttons->addWidget(cmdCancel);
    buttons->addStretch();
    connect(cmdOk, &QPushButton::clicked, this, &CheckedList::Confirm);
    connect(cmdCancel, &QPushButton::clicked, this, &QWidget::hide);
    connect(lstCheckedList, &QListWidget::itemActivated, this, &CheckedList::Confirm);
}

void CheckedList::Open(GridColumn& column, const QVariantList& offered,
                       const std::function<QString(const QString& value)>& shownAs) {
    m_column = &column;
    // Separators at both ends let a value be searched for as a whole: ", йод, " is not found in ",
    // йодид, ", and the first and last values match like the others.
    const QString text = separator + column.Text() + separator;
    QString unknown = text;
    QList<ListEntry> entries;
    for (const QVariant& each : offered) {
        const QString value = Values::ToText(each);
        if (value.isEmpty())
            continue;
        const QString inList = separator + value + separator;
        entries += {shownAs ? shownAs(value) : value, value, text.contains(inList)};
        // One separator stays behind, so that the neighbours remain enclosed: ", йод, пыльца, "
        // becomes ", пыльца, ".
        unknown.replace(inList, separator);
    }
    // What the list lacks must not get lost.
    for (const QString& value : unknown.split(separator, Qt::SkipEmptyParts))
        entries += {value, value, true};
    lstCheckedList->SetEntries(entries);
    lstCheckedList->SetListIndex(0);

    // Two entries still get 3 lines; forty get 12, and the user scrolls to the rest.
    const int lines = std::clamp(int(entries.size()), 3, 12);
    lstCheckedList->setFixedHeight(lines * lstCheckedList->sizeHintForRow(0) +
                                   2 * lstCheckedList->frameWidth());
    setGeometry(PlaceAtCell(column.Grid().CellOnScreen(column), sizeHint()));
    show();
    lstCheckedList->setFocus();
}

void CheckedList::mousePressEvent(QMouseEvent* event) {
    if (rect().contains(event->position().toPoint()))
        return;
    hide();
    const QPoint place = event->globalPosition().toPoint();
    // A press on the list's own cell just closes the list, since passing it on could open the list
    // again. Other presses outside are passed on, unless the column is gone.
    if (m_column && !m_column->Grid().CellOnScreen(*m_column).contains(place))
        PassClickOn(*event);
}

void CheckedList::Confirm() {
    hide();
    QStringList values;
    for (const ListEntry& entry : lstCheckedList->Entries()) {
        if (entry.ticked)
            values += entry.data.toString();
    }
    // The `QPointer` is null if the column was destroyed while the list was open. A negative index
    // stops the call too.
    if (m_column && m_column->ColIndex() >= 0)
        confirmed(*m_column, values.join(separator));
}
