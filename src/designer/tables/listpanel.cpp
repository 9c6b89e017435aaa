/*
 * Builds the common frame of the set-up lists: a wrapped label and a row of icon buttons on top,
 * with the list editor filling the rest. Derived panels add their buttons and rows through the
 * protected methods, and both kinds of AddButton end in Place, which gives the buttons one look
 * and one naming scheme.
 */
#include "designer/tables/listpanel.h"

#include "ui/controls/wrappedtip.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "util/values/value.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

ListPanel::ListPanel(const QString& name, const Texts& texts, const QList<ListColumn>& columns)
    : QGroupBox(texts.title),
      m_name(name),
      m_rows(new QVBoxLayout(this)),
      m_buttons(new QWidget),
      m_list(new ListEditor(qPrintable(u"grd"_s + name), texts.title, columns)) {
    setObjectName(u"pic"_s + name);
    auto* label = new QLabel(texts.label);
    label->setWordWrap(true);
    // Rich text is wrapped; a plain tip of this length would cross the screen.
    if (!texts.tip.isEmpty())
        label->setToolTip(WrappedTip(texts.tip));
    auto* buttons = new QHBoxLayout(m_buttons);
    buttons->setContentsMargins({});
    buttons->setSpacing(2);
    auto* head = new QHBoxLayout;
    head->addWidget(label, 1);
    head->addWidget(m_buttons);
    m_rows->setSpacing(4);
    m_rows->addLayout(head);
    m_rows->addWidget(m_list, 1);
    m_list->Grid().SetEmptyColor(palette().color(QPalette::Window));
}

// IsEditing is false from then on, as it asks for AllowUpdate.
void ListPanel::SetReadOnly() {
    GridControl& grid = m_list->Grid();
    grid.SetAllowAddNew(false);
    grid.SetAllowUpdate(false);
    grid.SetAllowDelete(false);
    m_buttons->setEnabled(false);
}

QString ListPanel::Cell(const QString& field) const {
    return Values::ToText(Column(field).Value());
}

bool ListPanel::IsEditing(const QString& field) const {
    return m_list->Grid().AllowUpdate() && m_list->Grid().Col() == Column(field).ColIndex();
}

QPushButton* ListPanel::AddButton(ListEditor::Button button) {
    QPushButton* made = m_list->MakeButton(button);
    // Drops a prefix of three letters: what is left, say "Add", names the icon and gives
    // "cmdTotalsAdd" in a panel called "Totals".
    const QString name = made->objectName().sliced(3);
    // The text is copied out before Place clears it, and lives on as the tip and accessible name.
    return Place(made, name, name, made->text());
}

QPushButton* ListPanel::AddButton(const QString& name, const QString& icon, const QString& tip) {
    return Place(new QPushButton, name, icon, tip);
}

void ListPanel::AddMoveButtons() {
    AddButton(ListEditor::Button::MoveUp);
    AddButton(ListEditor::Button::MoveDown);
}

QPushButton* ListPanel::Place(QPushButton* button, const QString& name, const QString& icon,
                              const QString& tip) {
    button->setObjectName(u"cmd"_s + m_name + name);
    button->setText({});
    button->setIcon(GetIcon(icon));
    button->setToolTip(tip);
    button->setAccessibleName(tip);
    // A click leaves the focus in the list; the buttons can still be reached with Tab.
    button->setFocusPolicy(Qt::TabFocus);
    m_buttons->layout()->addWidget(button);
    return button;
}

void ListPanel::AddTopRow(QWidget* row) {
    m_rows->insertWidget(0, row);
}
