#include "ui/boxes/frmtip.h"

#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"
#include "ui/forms/dialogparts.h"
#include "ui/looks/fonts.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QScreen>
#include <QToolTip>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// Moves the window above the place, or to the left, when it would leave the screen.
QPoint Fit(QPoint place, QSize size, const QRect& screen) {
    if (place.y() + size.height() > screen.bottom())
        place.ry() -= size.height();
    place.rx() = std::min(place.x(), screen.right() - size.width() - 7);
    return {std::max(place.x(), screen.left()), std::max(place.y(), screen.top())};
}

}  // namespace

frmTip::frmTip(QWidget& owner, const Tip& tip)
    : AppWindow(&owner), txtText(Named<MemoBox>("txtText")) {
    // A popup closes when the user clicks elsewhere, even over a modal window. A text that can be
    // edited gets a normal window, so that the user can move and enlarge it.
    setWindowFlags(tip.save ? Qt::Window : Qt::Popup);
    setPalette(QToolTip::palette());
    auto* rows = new QVBoxLayout(this);
    const auto addLine = [&](const char* name, const QString& text, const QFont& font) {
        if (text.isEmpty())
            return;
        auto* line = Named<QLabel>(name, text);
        line->setWordWrap(true);
        line->setFont(font);
        rows->addWidget(line);
    };
    QFont bold = font();
    bold.setBold(true);
    addLine("txtHeader", tip.header, bold);
    txtText->SetText(tip.text);
    txtText->setAccessibleName(tip.header.isEmpty() ? u"Пояснение"_s : tip.header);
    txtText->setFont(MakeFont(tip.font, tip.points));
    txtText->setReadOnly(!tip.save);
    txtText->document()->setModified(false);
    rows->addWidget(txtText);
    if (!tip.picture.isNull()) {
        txtText->hide();
        auto* picture = Named<QLabel>("imgPicture");
        picture->setPixmap(tip.picture);
        rows->addWidget(picture);
    }
    addLine("txtFooter", tip.footer, font());
    if (tip.save)
        AddButtons(tip);
    resize(tip.size);
    move(Fit(tip.place, size(), owner.screen()->availableGeometry()));
}

void frmTip::AddButtons(const Tip& tip) {
    const DialogButtons buttons = MakeOkAndCancel(*this);
    connect(buttons.ok, &QPushButton::clicked, this, [this, save = tip.save] {
        if (!txtText->document()->isModified() || save(txtText->Text()))
            Unload();
    });
    layout()->addWidget(buttons.box);
}

void frmTip::Deactivate() {
    if (!txtText->document()->isModified())
        Unload();
}

void frmTip::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Dark));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void frmTip::Show(QWidget& owner, const Tip& tip) {
    auto* window = new frmTip(owner, tip);
    window->Open();
    SetFocusSafe(window->txtText);
}

Tip FormulaExamples(QPoint place) {
    const QStringList examples{
        u"[Field1] + [Field2] / [Field3] * 100"_s,
        u"[Sessions] * [Price] - Nz([Paid], 0) — без Nz пустое поле даёт пустой итог"_s,
        u"[Field1] & ' и ' & [Field2]"_s,
        u"'Первые три символа: ' & Left([Field], 3)"_s,
        u"'Последние четыре символа: ' & Right([Field], 4)"_s,
        u"'Начиная с 3-го символа длиною 5: ' & Mid([Field], 3, 5)"_s,
        u"'Индекс символа пробела в строке: ' & InStr([Field], ' ')"_s,
        u"IIf([Price] > 2000, 'цена велика', 'нормальная цена')"_s,
        u"Switch([Price] <= 2000, 'До двух', [Price] <= 3000, 'До трех', [Price] <= 4000, 'До "
        u"четырех', True, 'Более четырех')"_s,
        u"CBool([Field] Like '%срочно%')"_s,
        u"(select top 1 Name from tblMyBooks where ID = tblMain.BookID)"_s,
        u"(select SUM(Amount) from tblTable1 where Field = tblMain.ID)"_s,
        u"(select MAX(Amount) from [tblTable1] where [Field] = 'abc')"_s,
    };
    return {.place = place,
            .text = u"• "_s + examples.join(u"\r\n• "_s),
            .header = u"ПРИМЕРЫ ФОРМУЛ"_s};
}
