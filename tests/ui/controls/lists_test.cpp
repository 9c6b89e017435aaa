#include "ui/controls/lists.h"

#include "data/recordset.h"
#include "ui/controls/combobox.h"
#include "ui/controls/listbox.h"
#include "ui/controls/listbuttons.h"
#include "ui/user.h"
#include "util/values/adotype.h"

#include <QPushButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Lists, AreFilledFromListTexts) {
    struct Case {
        const char* name;
        QString text;
        ListTextFilling options;
        QString result;
    };
    const Case cases[] = {
        {"lines with ticks", u"Имя|1\r\nАдрес|0\r\nТелефон"_s, {}, u"Имя+1;Адрес+0;Телефон+0"_s},
        {"asked by CR", u"б\r\nа"_s, {.rowSeparator = u"\r"_s, .sort = true}, u"а+0;б+0"_s},
        {"Ё after Е", u"Ёлкин~Жук~Ежов"_s, {.sort = true}, u"Ежов+0;Ёлкин+0;Жук+0"_s},
        {"masks",
         u"ID;Name;NameCalc"_s,
         {.includeMask = u"*Name*"_s, .excludeMask = u"*Calc"_s, .tickAll = true},
         u"Name+1"_s},
        {"nothing to fill with", u""_s, {}, u"было+0"_s},
    };
    for (const Case& test : cases) {
        ListBox list;
        FillListFromArray(list, {u"было"_s});
        FillListFromListText(list, test.text, test.options);
        EXPECT_EQ(GetListText(list, u";"_s, {.tickSeparator = u"+"_s}), test.result) << test.name;
    }
}

TEST(Lists, AreFilledFromARecordsetThatKeepsItsRow) {
    Recordset rows;
    rows.AppendField(u"ID"_s, Ado::Integer);
    rows.AppendField(u"UserName"_s, Ado::VarWChar, 50);
    rows.Open();
    int id = 0;
    for (const QString& name : {u"Яшин"_s, u""_s, u"Ильин"_s, u"Лишний"_s}) {
        rows.AddNew();
        rows.Fields(u"ID"_s).SetValue(++id);
        rows.Fields(u"UserName"_s).SetValue(name);
        rows.Update();
    }
    rows.SetFilter(u"ID < 4"_s);
    rows.SetAbsolutePosition(2);

    ComboBox combo;
    FillListWithFieldValues(combo, rows,
                            {.field = u"UserName"_s,
                             .itemDataField = u"ID"_s,
                             .sort = true,
                             .skipEmpty = true,
                             .emptyFirst = true});
    EXPECT_EQ(GetListText(combo, u";"_s), u";Ильин;Яшин"_s);
    EXPECT_EQ(rows.AbsolutePosition(), 2);
    EXPECT_EQ(GetSelectedItemData(combo, u"1"_s), u"1"_s);
    SelectListItemByData(combo, 3);
    EXPECT_EQ(combo.Text(), u"Ильин"_s);
    EXPECT_EQ(GetSelectedItemData(combo), u"3"_s);
}

TEST(Lists, TickWhatATextNames) {
    ListBox list;
    FillListFromArray(list, {u"Имя"_s, u"Имя отца"_s, u"Адрес"_s});
    list.SetListIndex(1);
    SelectListItemsFromText(list, u"Адрес;Имя;имя отца"_s);
    EXPECT_EQ(GetListSelectionText(list, u" "_s), u"1 0 1"_s);
    EXPECT_EQ(list.ListIndex(), -1);
    SelectListItemsFromText(list, u" "_s, {.keepWhenEmpty = true});
    EXPECT_EQ(GetSelectedListFields(list, u";"_s), u"Имя;Адрес"_s);
    EXPECT_EQ(GetSelectedListFields(list, u","_s, u" DESC"_s,
                                    [](const QString& caption) { return caption.toUpper(); }),
              u"ИМЯ DESC,АДРЕС DESC"_s);

    SetListSelectionFromText(list, u"0 -1"_s, u" "_s, true);
    EXPECT_EQ(GetListSelectionText(list, {}), u"011"_s);
    UnselectAllListItems(list);
    EXPECT_EQ(GetListSelectionText(list, {}), u"000"_s);
}

// Else a patient's allergy looks chosen and is not noted.
TEST(Lists, ADoubleClickTicksWhereverItHits) {
    ListBox list;
    FillListFromArray(list, {u"йод"_s, u"пыльца"_s, u"новокаин"_s});
    list.resize(200, 100);
    list.show();
    const QRect line = list.visualItemRect(list.item(1));
    for (const int x : {line.left() + 8, line.center().x()}) {
        user.DoubleClick({*list.viewport(), {x, line.center().y()}});
        EXPECT_EQ(GetListSelectionText(list, {}), u"010"_s) << x;
        list.SetTicked(1, false);
    }
}

TEST(Lists, ButtonsActOnTheFocusedEntryOnly) {
    ListBox list;
    QPushButton up, down, remove;
    const ListButtons buttons{.up = &up, .down = &down, .remove = &remove};
    const auto enabled = [&] {
        return QString(up.isEnabled() ? u"^"_s : QString()) +
               (down.isEnabled() ? u"v"_s : QString()) + (remove.isEnabled() ? u"x"_s : QString());
    };
    FillListFromListText(list, u"Пациенты|1;Счета"_s);
    list.show();
    RemoveListItem(list, buttons);
    EXPECT_EQ(list.count(), 2) << "nothing was chosen, so nothing may go";

    AddListItem(list, u"Врачи"_s, buttons);
    EXPECT_EQ(enabled(), u"^x"_s);
    MoveListItem(list, ListMove::Up, buttons);
    EXPECT_EQ(enabled(), u"^vx"_s);
    MoveListItem(list, ListMove::Up, buttons);
    MoveListItem(list, ListMove::Up, buttons);
    EXPECT_EQ(enabled(), u"vx"_s);
    EXPECT_EQ(GetListText(list, u";"_s, {.tickSeparator = u"|"_s}),
              u"Врачи|1;Пациенты|1;Счета|0"_s);
    list.SetListIndex(2);
    RemoveListItem(list, buttons);
    EXPECT_EQ(list.ListIndex(), 1);
}
