/*
 * Builds a box that shows facts about the program. The constructor does all the work: it fills a
 * form with the product's constants and the texts from `producttexts`, puts the description below
 * and stacks both above one button. Afterwards only the links and that button react.
 */
#include "app/frmabout.h"

#include "app/frmmain.h"
#include "app/producttexts.h"
#include "ui/controls/find.h"
#include "ui/services/shell.h"
#include "util/product.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QFrame>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

// Makes a label that is nothing but a link. Both texts go into the HTML as they are, so neither
// may contain quotes or angle brackets.
QLabel* MakeLink(const char* name, const QString& text, const QString& address) {
    auto* link = Named<QLabel>(name, u"<a href=\"%1\">%2</a>"_s.arg(address, text));
    link->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    // A QLabel only reports a clicked link unless told to open it, so the address is handed on
    // here.
    QObject::connect(link, &QLabel::linkActivated,
                     [](const QString& opened) { OpenAddress(opened); });
    return link;
}

}  // namespace

frmAbout::frmAbout() : AppWindow(&MainWindow()) {
    setWindowTitle(u"О программе"_s);

    auto* icon = Named<QLabel>("imgIcon");
    icon->setPixmap(windowIcon().pixmap(QSize(48, 48)));
    auto* facts = new QFormLayout;
    facts->addRow(u"Название:"_s, Named<QLabel>("lblTitle", QString(ProductTitle)));
    facts->addRow(u"Версия:"_s, Named<QLabel>("lblVersion", QString(ProductVersion)));
    facts->addRow(u"Дата релиза:"_s, Named<QLabel>("lblDate", QString(ProductReleaseDate)));
    if (HasProductSite)
        facts->addRow(u"Сайт:"_s, MakeLink("lblSite", ProductSite, ProductSite));
    // The prefix belongs to the address alone; the reader sees the bare e-mail.
    facts->addRow(u"E-mail:"_s, MakeLink("lblEmail", ProductEmail, u"mailto:"_s + ProductEmail));
    facts->addRow(u"Авторские права:"_s, Named<QLabel>("lblCopyright", ProductCopyright()));
    auto* head = new QHBoxLayout;
    head->setSpacing(18);
    head->addWidget(icon, 0, Qt::AlignTop);
    head->addLayout(facts, 1);

    auto* description = Named<QLabel>("txtDesc", ProductDescFull());
    description->setWordWrap(true);
    description->setFrameStyle(QFrame::StyledPanel);
    description->setMargin(9);
    // Word-wrapped text has no width of its own. With this one fixed, the layout can work out the
    // height.
    description->setFixedWidth(420);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
    // The only button is both the default and the cancel button, as there is nothing to refuse.
    SetDefaultButton(ok);
    SetCancelButton(ok);
    connect(ok, &QPushButton::clicked, this, &frmAbout::Unload);

    auto* rows = new QVBoxLayout(this);
    rows->setSpacing(12);
    // The window takes exactly the size its contents need, and the user cannot change it.
    rows->setSizeConstraint(QLayout::SetFixedSize);
    rows->addLayout(head);
    rows->addWidget(description);
    rows->addWidget(buttons);
}
