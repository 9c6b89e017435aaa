/*
 * Builds the switches for a grid's columns and the ticked, orderable list of right panel fields,
 * and converts both to and from ColumnOptions. Show fills the controls and Options reads them
 * back, so the controls are the sole store of what was edited. FollowSwitches keeps dependent
 * controls in step: moving columns needs sorting, and the field list and its buttons need the
 * right panel. It runs on a toggle of either leading switch, on a click in the list and at the end
 * of Show.
 */
#include "settings/columns/columnoptionspanel.h"

#include "ui/controls/find.h"
#include "ui/controls/listbox.h"

#include <QCheckBox>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

ColumnOptionsPanel::ColumnOptionsPanel(bool offersRightPanel)
    : chkShowFieldsInContextMenu(Named<QCheckBox>(
          "chkShowFieldsInContextMenu",
          u"Показывать список полей в контекстном меню по правому клику на заголовках"_s)),
      chkAllowColSizing(Named<QCheckBox>("chkAllowColSizing", u"Разрешить менять ширину полей"_s)),
      chkAllowSort(Named<QCheckBox>("chkAllowSort",
                                    u"Разрешить сортировку таблицы по клику на заголовок поля"_s)),
      chkAllowColMove(Named<QCheckBox>(
          "chkAllowColMove", u"Разрешить менять позиции полей перетаскиванием их заголовков"_s)),
      chkRightPanelVisible(Named<QCheckBox>("chkRightPanelVisible", u"Показывать панель справа"_s)),
      lstRightPanelFields(Named<ListBox>("lstRightPanelFields")),
      m_moveButtons{.up = Named<QPushButton>("cmdRightPanelFieldsMoveUp", u"Наверх"_s),
                    .down = Named<QPushButton>("cmdRightPanelFieldsMoveDown", u"Вниз"_s)} {
    auto* parts = new QHBoxLayout(this);
    parts->setContentsMargins({});
    parts->setSpacing(18);
    parts->addLayout(MakeSwitches());
    QWidget* rightPanel = MakeRightPanelPart();
    parts->addWidget(rightPanel, 1);
    // The part is hidden rather than left out for a grid without a right panel. Show and Options
    // can thus use its controls in both cases, and stored values pass through them unseen.
    rightPanel->setVisible(offersRightPanel);
    connect(chkAllowSort, &QCheckBox::toggled, this, &ColumnOptionsPanel::FollowSwitches);
    connect(chkRightPanelVisible, &QCheckBox::toggled, this, &ColumnOptionsPanel::FollowSwitches);
}

QLayout* ColumnOptionsPanel::MakeSwitches() {
    chkShowFieldsInContextMenu->setToolTip(
        u"<p>Показывать список полей в контекстном меню по правому клику на заголовках полей "
        u"таблицы (для быстрого сокрытия или показа полей)</p>"_s);
    chkAllowSort->setToolTip(
        u"<p>Разрешить сортировать записи таблицы по клику на заголовке поля (включая "
        u"множественную сортировку по нескольким полям при удерживании Shift)</p>"_s);
    auto* rows = new QVBoxLayout;
    rows->setSpacing(6);
    for (QCheckBox* box :
         {chkShowFieldsInContextMenu, chkAllowColSizing, chkAllowSort, chkAllowColMove})
        rows->addWidget(box);
    rows->addStretch(1);
    return rows;
}

QWidget* ColumnOptionsPanel::MakeRightPanelPart() {
    ListBox& list = *lstRightPanelFields;
    list.setAccessibleName(u"Поля панели справа"_s);
    list.setFixedHeight(6 * fontMetrics().lineSpacing());
    // A click can change which entry is current, and the move buttons depend on that.
    connect(&list, &ListBox::Clicked, this, &ColumnOptionsPanel::FollowSwitches);
    auto* buttons = new QVBoxLayout;
    for (QAbstractButton* button : {m_moveButtons.up, m_moveButtons.down}) {
        // The direction is worked out per button and captured by value, as the loop variable is
        // gone by the time of a click.
        const ListMove move = button == m_moveButtons.up ? ListMove::Up : ListMove::Down;
        connect(button, &QPushButton::clicked, this,
                [this, move] { MoveListItem(*lstRightPanelFields, move, m_moveButtons); });
        buttons->addWidget(button);
    }
    buttons->addStretch(1);
    auto* part = new QWidget(this);
    auto* rows = new QGridLayout(part);
    rows->setContentsMargins({});
    rows->setSpacing(6);
    rows->addWidget(chkRightPanelVisible, 0, 0, 1, 2);
    rows->addWidget(&list, 1, 0);
    rows->addLayout(buttons, 1, 1);
    return part;
}

// Can be called at any time and repeatedly, since it derives everything from the present state of
// the two leading switches.
void ColumnOptionsPanel::FollowSwitches() {
    chkAllowColMove->setEnabled(chkAllowSort->isChecked());
    // The tick is cleared as well as disabled, so Options reports false for moving while sorting
    // is off. Turning sorting on again makes the box available but does not bring the tick back.
    if (!chkAllowSort->isChecked())
        chkAllowColMove->setChecked(false);
    lstRightPanelFields->setEnabled(chkRightPanelVisible->isChecked());
    // With the panel on, the buttons depend on the list's state. With it off, both are disabled
    // outright, as they are separate widgets that disabling the list does not reach.
    if (chkRightPanelVisible->isChecked()) {
        UpdateListButtons(*lstRightPanelFields, m_moveButtons);
    } else {
        m_moveButtons.up->setEnabled(false);
        m_moveButtons.down->setEnabled(false);
    }
}

void ColumnOptionsPanel::Show(const ColumnOptions& options, const ColumnSettingList& columns) {
    const QStringList& chosen = options.rightPanelFields;
    QList<ListEntry> entries;
    // Entries come from the columns, so a chosen field that has no column gets no entry and is
    // absent from the next Options.
    for (const ColumnSetting& column : columns)
        entries += {column.caption, column.field, chosen.contains(column.field)};
    // Ticked entries sort by their place in the chosen list, and the others share the key after
    // the last place. Being stable, the sort leaves those in column order. With columns A, B, C, D
    // and chosen D, B the keys are 2, 1, 2, 0, which gives D, B, A, C.
    std::ranges::stable_sort(entries, {}, [&](const ListEntry& entry) {
        return entry.ticked ? chosen.indexOf(entry.data.toString()) : chosen.size();
    });
    lstRightPanelFields->SetEntries(entries);

    chkShowFieldsInContextMenu->setChecked(options.showFieldsInContextMenu);
    chkAllowColSizing->setChecked(options.allowColSizing);
    chkAllowSort->setChecked(options.allowSort);
    chkRightPanelVisible->setChecked(options.rightPanelVisible);
    chkAllowColMove->setChecked(options.allowColMove);
    // A box emits toggled only when its state changes, so a value equal to the one shown would
    // leave the dependent controls as they were. The call also clears moving when the options have
    // it on with sorting off.
    FollowSwitches();
}

ColumnOptions ColumnOptionsPanel::Options() const {
    ColumnOptions options{.showFieldsInContextMenu = chkShowFieldsInContextMenu->isChecked(),
                          .allowColSizing = chkAllowColSizing->isChecked(),
                          .allowSort = chkAllowSort->isChecked(),
                          .allowColMove = chkAllowColMove->isChecked(),
                          .rightPanelVisible = chkRightPanelVisible->isChecked()};
    // The list order becomes the order of the fields, which is how the move buttons take effect.
    // Ticked fields are returned even while the right panel is switched off, so hiding it does not
    // lose the choice.
    for (const ListEntry& entry : lstRightPanelFields->Entries()) {
        if (entry.ticked)
            options.rightPanelFields += entry.data.toString();
    }
    return options;
}
