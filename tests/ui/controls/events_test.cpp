#include "ui/controls/combobox.h"
#include "ui/controls/datepicker.h"
#include "ui/controls/listbox.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/memobox.h"
#include "ui/controls/tabstrip.h"
#include "ui/controls/treebox.h"
#include "ui/user.h"
#include "ui/windows/keys.h"
#include "ui/windows/wait.h"
#include "util/values/clock.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QAbstractItemView>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QCoreApplication>
#include <QLineEdit>
#include <QVBoxLayout>
#include <QWheelEvent>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

/// How often a signal came since it was last asked.
class Count {
public:
    template <class Sender, class Signal>
    Count(Sender& sender, Signal signal) {
        QObject::connect(&sender, signal, &sender, [this] { ++m_count; });
    }
    int Take() { return std::exchange(m_count, 0); }

private:
    int m_count = 0;
};

void Type(QWidget& widget, const QString& text) {
    QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, text);
    QCoreApplication::sendEvent(&widget, &press);
}

const QList<ListEntry> towns = {{u"Ржев"_s, 1}, {u"Тверь"_s, 2}, {u"Торжок"_s, 3}};

}  // namespace

TEST(ControlEvents, FillingAndClearingAComboRaisesNothingAndAChosenItemOneClick) {
    ComboBox combo;
    Count clicks(combo, &ComboBox::Clicked);
    combo.SetEntries(towns);
    EXPECT_EQ(combo.ListIndex(), -1);
    combo.clear();
    combo.SetEntries(towns);
    EXPECT_EQ(clicks.Take(), 0);

    combo.SetListIndex(1);
    EXPECT_EQ(clicks.Take(), 1);
    combo.SetListIndex(1);
    combo.SetText(u"Тверь"_s);
    EXPECT_EQ(clicks.Take(), 0);
    combo.SetText(u"Москва"_s);
    EXPECT_EQ(combo.Text(), u"Тверь"_s) << "a list-only box refuses foreign texts";

    combo.insertItem(0, u"Бежецк"_s);
    EXPECT_EQ(combo.ListIndex(), 2);
    combo.removeItem(2);
    EXPECT_EQ(combo.ListIndex(), -1) << "the next entry must not be chosen by itself";
    EXPECT_EQ(clicks.Take(), 0);
}

TEST(ControlEvents, AnEditableComboTellsTypedTextsFromChosenItems) {
    ComboBox combo(ComboBox::Editable);
    Count clicks(combo, &ComboBox::Clicked);
    Count changes(combo, &ComboBox::Changed);
    combo.SetText(u"Рже"_s);
    EXPECT_EQ(changes.Take(), 1);
    combo.SetEntries(towns);
    combo.clear();
    combo.SetEntries(towns);
    EXPECT_EQ(combo.Text(), u"Рже"_s) << "what was typed outlives the list";
    EXPECT_EQ(clicks.Take() + changes.Take(), 0);

    Type(combo, u"в"_s);
    EXPECT_EQ(changes.Take(), 1);
    SendKey(combo, Qt::Key_Return);
    EXPECT_EQ(clicks.Take() + changes.Take(), 0) << "leaving the box changes no value";

    combo.SetListIndex(2);
    EXPECT_EQ(combo.Text(), u"Торжок"_s);
    EXPECT_EQ(clicks.Take(), 1);
    EXPECT_EQ(changes.Take(), 0);
    Type(combo, u"!"_s);
    EXPECT_EQ(combo.ListIndex(), -1);
    EXPECT_EQ(changes.Take(), 1);
    combo.SetListIndex(2);
    EXPECT_EQ(combo.Text(), u"Торжок"_s);
    EXPECT_EQ(clicks.Take(), 1);
}

TEST(ControlEvents, AListTellsOfItsFocusedEntryAndOfTicksApart) {
    ListBox list;
    Count clicks(list, &ListBox::Clicked);
    Count checks(list, &ListBox::ItemCheck);
    list.SetEntries({{u"Фамилия"_s, {}, true}, {u"Имя"_s}, {u"Отчество"_s}});
    list.show();
    list.setFocus();
    Pause(0);
    EXPECT_EQ(list.ListIndex(), -1) << "the focus of the list chooses no entry";
    EXPECT_EQ(clicks.Take() + checks.Take(), 0);

    list.SetTicked(1, true);
    list.SetTicked(1, true);
    EXPECT_EQ(checks.Take(), 1);
    list.SetListIndex(1);
    EXPECT_EQ(clicks.Take(), 1);
    SendKey(list, Qt::Key_Space);
    EXPECT_FALSE(list.Ticked(1));
    EXPECT_EQ(checks.Take(), 1);
    list.Take(1);
    list.clear();
    EXPECT_EQ(clicks.Take() + checks.Take(), 0);
}

TEST(ControlEvents, TextsAndTicksSetByCodeRaiseOneChange) {
    QLineEdit line;
    Count lineChanges(line, &QLineEdit::textChanged);
    line.setText(u"a\rb"_s);
    line.setText(u"a\rb"_s);
    EXPECT_EQ(lineChanges.Take(), 1);
    EXPECT_EQ(line.text(), u"a\rb"_s);

    MemoBox memo;
    Count memoChanges(memo, &MemoBox::textChanged);
    memo.SetText(u"первая\r\nвторая"_s);
    memo.SetText(u"первая\r\nвторая"_s);
    EXPECT_EQ(memoChanges.Take(), 1);
    EXPECT_EQ(memo.Text(), u"первая\r\nвторая"_s);

    QCheckBox check;
    Count toggles(check, &QCheckBox::toggled);
    check.setChecked(true);
    check.setChecked(true);
    EXPECT_EQ(toggles.Take(), 1);
}

TEST(ControlEvents, TabsClickWhenAnotherOneBecomesCurrent) {
    MainTabs tabs;
    Count clicks(tabs, &MainTabs::Clicked);
    tabs.SetTabs(4);
    EXPECT_EQ(clicks.Take(), 0);
    tabs.SetTab(1);
    tabs.SetTab(1);
    EXPECT_EQ(clicks.Take(), 1);

    tabs.setTabVisible(2, false);
    tabs.SetTab(2);
    EXPECT_FALSE(tabs.isTabVisible(2));
    EXPECT_EQ(tabs.Tab(), 3) << "the next shown tab takes the place of a hidden one";
    EXPECT_EQ(clicks.Take(), 1);
    tabs.setTabVisible(3, false);
    EXPECT_EQ(tabs.Tab(), 1);
    EXPECT_EQ(clicks.Take(), 1);
    tabs.SetTabs(1);
    EXPECT_EQ(tabs.Tab(), 0);

    TabStrip strip;
    Count stripClicks(strip, &TabStrip::Clicked);
    strip.Add(u"tblVisits"_s, u"Приемы (3)"_s);
    StripTab& bills = strip.Add(u"tblBills"_s, u"Счета"_s);
    EXPECT_EQ(stripClicks.Take(), 0);
    strip.Select(bills);
    strip.Select(bills);
    EXPECT_EQ(stripClicks.Take(), 1);
    EXPECT_EQ(strip.currentIndex(), 1);
    strip.Remove(*strip.Find(u"tblVisits"_s));
    EXPECT_EQ(strip.currentIndex(), 0);
    EXPECT_EQ(strip.Selected(), &bills);
}

// Else what is typed for the next box marks another entry.
TEST(ControlEvents, TabTakesTheMarkedEntryOfAnOpenListAndGoesOn) {
    QWidget window;
    QVBoxLayout layout(&window);
    ComboBox combo;
    QLineEdit next;
    layout.addWidget(&combo);
    layout.addWidget(&next);
    combo.SetEntries(towns);
    window.show();
    window.activateWindow();
    combo.setFocus();
    combo.showPopup();
    user.Keys(u"Down Tab 'Мира'"_s);
    EXPECT_EQ(combo.Text(), u"Тверь");
    EXPECT_EQ(next.text(), u"Мира");
}

TEST(ControlEvents, TheWheelChangesNoValue) {
    ComboBox combo;
    combo.SetEntries(towns);
    combo.SetListIndex(1);
    DatePicker picker;
    picker.SetValue(Values::MakeDate(2024, 5, 6));
    for (QWidget* control : std::initializer_list<QWidget*>{&combo, &picker}) {
        control->show();
        control->activateWindow();
        control->setFocus();
        QCoreApplication::processEvents();
        ASSERT_TRUE(control->hasFocus());
        QWheelEvent down({5, 5}, {5, 5}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(control, &down);
    }
    EXPECT_EQ(combo.Text(), u"Тверь");
    EXPECT_EQ(picker.Value(), Values::MakeDate(2024, 5, 6));
}

TEST(ControlEvents, ADatePickerHoldsNoDateUntilOneIsEntered) {
    DatePicker picker;
    Count changes(picker, &DatePicker::Changed);
    EXPECT_TRUE(Values::IsNull(picker.Value()));
    picker.SetValue(u"29.02.1992 10:15:00"_s);
    EXPECT_EQ(changes.Take(), 1);
    EXPECT_EQ(picker.Value(), Values::MakeDate(1992, 2, 29)) << "the pattern shows no time";
    picker.SetValue(Values::MakeDate(1992, 2, 29));
    EXPECT_EQ(changes.Take(), 0);

    SendKey(picker, Qt::Key_Delete);
    EXPECT_TRUE(Values::IsNull(picker.Value()));
    EXPECT_EQ(changes.Take(), 1);
    SendKey(picker, Qt::Key_Up);
    EXPECT_FALSE(Values::IsNull(picker.Value()));
    EXPECT_EQ(changes.Take(), 1);
    SendKey(picker, Qt::Key_Delete);
    SendKey(picker, Qt::Key_F4);
    SendKey(*picker.findChild<QAbstractItemView*>(), Qt::Key_Return);
    EXPECT_EQ(picker.Value(), Values::Today()) << "the day that the calendar shows";
    changes.Take();

    picker.SetValue(u"завтра"_s);
    EXPECT_TRUE(Values::IsNull(picker.Value()));

    picker.SetFormat(u"hh:mm"_s);
    picker.SetValue(u"10:15"_s);
    EXPECT_EQ(picker.text(), u"10:15"_s);
    EXPECT_EQ(picker.buttonSymbols(), QAbstractSpinBox::UpDownArrows);
    picker.SetFormat(u"dd.mm.yyyy hh:mm"_s);
    picker.SetValue(Values::MakeDate(2024, 5, 6, 7, 8));
    EXPECT_EQ(picker.text(), u"06.05.2024 07:08"_s);
}

TEST(ControlEvents, ADatePickerNeverCorrectsWhatIsTyped) {
    using Values::MakeDate;
    const struct {
        QString format, typed;
        QVariant value;
    } cases[] = {{u""_s, u"29.02.1992"_s, MakeDate(1992, 2, 29)},
                 {u""_s, u"05031990"_s, MakeDate(1990, 3, 5)},
                 {u"d mmmm yyyy"_s, u"5,3,90"_s, MakeDate(1990, 3, 5)},
                 {u"dd.mm.yyyy hh:mm"_s, u"05.03.1990 9:15"_s, MakeDate(1990, 3, 5, 9, 15)},
                 {u"hh:mm"_s, u"0915"_s, MakeDate(1899, 12, 30, 9, 15)},
                 {u""_s, u"31.02.1990"_s, u"31.02.1990"_s},
                 {u""_s, u"05.13.1990"_s, u"05.13.1990"_s},
                 {u""_s, u"05.03.199"_s, u"05.03.199"_s},
                 {u"hh:mm"_s, u"25:00"_s, u"25:00"_s}};
    for (const auto& [format, typed, value] : cases) {
        DatePicker picker;
        picker.SetFormat(format);
        picker.SetValue(MakeDate(2023, 4, 6, 7, 8));
        picker.selectAll();
        for (const QChar sign : typed) {
            QKeyEvent key(QEvent::KeyPress, sign.unicode(), Qt::NoModifier, sign);
            QCoreApplication::sendEvent(&picker, &key);
        }
        EXPECT_EQ(picker.Value(), value) << typed.toStdString();
    }
}

TEST(ControlEvents, WhatRaisesAnEventMayGoInItsHandler) {
    MainTabs tabs;
    tabs.SetTabs(3);
    QObject::connect(&tabs, &MainTabs::Clicked, [&] { tabs.SetTabs(1); });
    tabs.SetTab(2);
    EXPECT_EQ(tabs.count(), 1);

    TabStrip strip;
    strip.Add(u"a"_s, u"a"_s);
    StripTab& second = strip.Add(u"b"_s, u"b"_s);
    QObject::connect(&strip, &TabStrip::Clicked, [&] {
        if (strip.Tabs().size() > 1)
            strip.Remove(*strip.Selected());
    });
    strip.Select(second);
    EXPECT_EQ(strip.Tabs().size(), 1);

    ComboBox combo(ComboBox::Editable);
    combo.SetEntries(towns);
    QObject::connect(&combo, &ComboBox::Clicked, [&] { combo.clear(); });
    combo.SetListIndex(1);
    EXPECT_EQ(combo.Text(), u"Тверь"_s);

    ListBox list;
    list.SetEntries(towns);
    QObject::connect(&list, &ListBox::ItemCheck, [&] { list.clear(); });
    list.SetListIndex(1);
    SendKey(list, Qt::Key_Space);
    EXPECT_EQ(list.count(), 0);

    TreeBox tree;
    tree.Add(tree.Add(nullptr, u"All"_s, u"(Все)"_s), u"Ржев"_s, u"Ржев"_s);
    QObject::connect(&tree, &QTreeWidget::itemExpanded, [&] { tree.clear(); });
    tree.Find(u"All"_s)->setExpanded(true);
    EXPECT_EQ(tree.Find(u"All"_s), nullptr);
}
