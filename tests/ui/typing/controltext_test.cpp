#include "ui/typing/controltext.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(ControlText, IsTypedToItsEndWhileTheControlLives) {
    QLineEdit city(u"Тверь"_s);
    QStringList seen;
    QObject::connect(&city, &QLineEdit::textChanged, [&](const QString& text) { seen += text; });
    SetControlText(city, u"Ржевъ"_s, 0);
    EXPECT_EQ(seen.join(u'|'), u"|Рж|Ржев|Ржевъ");

    QLabel label;
    SetControlText(label, u"Снимите трубку"_s, 0);
    EXPECT_EQ(label.text(), u"Снимите трубку");

    QCheckBox paid(u"Оплачено"_s);
    SetControlText(paid, u"1"_s, 0);
    EXPECT_EQ(paid.text(), u"Оплачено");
    EXPECT_FALSE(paid.isChecked());

    auto* closing = new QLineEdit;
    QObject::connect(closing, &QLineEdit::textChanged, closing, &QObject::deleteLater);
    SetControlText(*closing, u"Ржев"_s, 0);
}
