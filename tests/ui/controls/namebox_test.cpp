#include "ui/controls/namebox.h"

#include "ui/controls/lists.h"
#include "ui/user.h"

#include <QLineEdit>
#include <QVBoxLayout>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(NameBox, FindsATableByItsCaptionOrNameAndTakesOtherTexts) {
    QWidget window;
    auto* rows = new QVBoxLayout(&window);
    auto* box = new NameBox;
    auto* next = new QLineEdit;
    rows->addWidget(box);
    rows->addWidget(next);
    window.show();
    FillListFromArray(*box, {u"Владельцы (qdfOwners)"_s, u"Владельцы (tblOwners)"_s,
                             u"Вес (кг) (Weight)"_s, u"ID"_s});
    const struct {
        QString typed, name, shown;
    } cases[] = {
        {u"вл"_s, u"qdfOwners"_s, u"Владельцы (qdfOwners)"_s},
        {u"tblowners"_s, u"tblOwners"_s, u"Владельцы (tblOwners)"_s},
        {u"вес (кг)"_s, u"Weight"_s, u"Вес (кг) (Weight)"_s},
        {u"ID"_s, u"ID"_s, u"ID"_s},
        {u"FORMULA: select Max(ID) from (tblOwners)"_s,
         u"FORMULA: select Max(ID) from (tblOwners)"_s,
         u"FORMULA: select Max(ID) from (tblOwners)"_s},
        {u"Питомцы"_s, u"Питомцы"_s, u"Питомцы"_s},
    };
    for (const auto& [typed, name, shown] : cases) {
        user.Click({*box, {8, box->height() / 2}});
        user.Press(Qt::Key_A, Qt::ControlModifier);
        user.Type(typed);
        EXPECT_EQ(box->Name(), name) << "before he leaves the box";
        user.Press(Qt::Key_Tab);
        EXPECT_EQ(box->Name(), name);
        EXPECT_EQ(box->Text(), shown);
        box->SetName(name);
        EXPECT_EQ(box->Text(), shown);
    }
}
