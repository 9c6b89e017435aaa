/*
 * Builds the frameless start-up window and lets other code change its status line. The constructor
 * lays out a title, a random picture beside the product facts, and `lblStatus` at the bottom.
 * `ShowSplashStep` and `ReplaceSplashStep` find the loaded window by name and do nothing without
 * it, so callers need not know whether it is shown. They differ in how the new text gets painted:
 * the first pauses, the second paints the label directly.
 */
#include "app/frmsplash.h"

#include "app/producttexts.h"
#include "ui/controls/find.h"
#include "ui/looks/colours.h"
#include "ui/looks/fonts.h"
#include "ui/looks/twips.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/loadedwindows.h"
#include "ui/windows/wait.h"
#include "util/product.h"

#include <QGridLayout>
#include <QPainter>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

// Given in twips and converted to pixels by integer division.
constexpr QSize splashSize(7500 / TwipsPerPixel, 4320 / TwipsPerPixel);

// What sets a label apart from plain text. Callers name just the members they change; the rest
// keep these defaults.
struct Look {
    double points = 0;  ///< 0: as the program's other texts
    bool bold = false;
    // A default QColor is invalid, which `MakeLabel` takes as "keep the usual text colour".
    QColor color = {};
};

QLabel* MakeLabel(const char* name, const QString& text, const Look& look = {}) {
    auto* label = Named<QLabel>(name, text);
    QFont font = MakeFont({}, look.points);
    font.setBold(look.bold);
    label->setFont(font);
    if (look.color.isValid()) {
        // The wished colour is passed through `LegibleOn` with the window's background, since a
        // fixed blue or red may not suit every colour scheme.
        QPalette palette;
        palette.setColor(QPalette::WindowText,
                         LegibleOn(palette.color(QPalette::Window), look.color));
        label->setPalette(palette);
    }
    return label;
}

/// One of three, as it falls.
QLabel* MakePicture() {
    // `bounded(3)` below gives 0, 1 or 2, so the 3 has to change together with this list.
    const QString pictures[] = {u"heart"_s, u"record"_s, u"calendar"_s};
    auto* picture = Named<QLabel>("imgSomePicture");
    picture->setPixmap(
        QIcon(u":/pictures/%1.svg"_s.arg(pictures[QRandomGenerator::global()->bounded(3)]))
            .pixmap(QSize(160, 130)));
    return picture;
}

}  // namespace

frmSplash::frmSplash() : lblStatus(MakeLabel("lblStatus", u"Запуск программы..."_s)) {
    // Without a frame from the system, the window draws its own border in `paintEvent`.
    setWindowFlags(Qt::SplashScreen | Qt::FramelessWindowHint);
    setWindowTitle(ProductTitle);
    setFixedSize(splashSize);

    auto* logo = Named<QLabel>("imgLogo");
    logo->setPixmap(windowIcon().pixmap(QSize(48, 48)));
    const QColor red(222, 0, 0);
    const QColor blue(0, 0, 192);
    auto* facts = new QVBoxLayout;
    facts->addWidget(MakeLabel("lblVersion", u"версия %1"_s.arg(ProductVersion), {.bold = true}));
    facts->addWidget(MakeLabel("lblDate", u"дата релиза %1"_s.arg(ProductReleaseDate)));
    facts->addSpacing(18);
    facts->addWidget(MakeLabel("lblCopyright", ProductCopyright(), {.color = blue}));
    facts->addWidget(MakeLabel("lblEmail", ProductEmail, {.color = blue}));
    facts->addWidget(MakeLabel("lblSite", ProductSite, {.color = blue}));
    facts->addStretch();

    auto* title = new QHBoxLayout;
    title->addWidget(MakeLabel("lblAppName", ProductTitle, {.points = 22, .color = red}), 1);
    title->addWidget(logo);
    auto* grid = new QGridLayout(this);
    grid->setContentsMargins(27, 18, 27, 12);
    grid->setHorizontalSpacing(27);
    grid->setVerticalSpacing(12);
    // The facts get the width that the picture leaves over.
    grid->setColumnStretch(1, 1);
    grid->addLayout(title, 0, 0, 1, 2);
    grid->addWidget(MakeLabel("lblDescShort", ProductDescShort(), {.bold = true}), 1, 0, 1, 2);
    grid->addWidget(MakePicture(), 2, 0, Qt::AlignTop);
    grid->addLayout(facts, 2, 1);
    grid->addWidget(lblStatus, 3, 0, 1, 2);
    // Spare height goes to the row of picture and facts, which keeps the status line at the bottom
    // edge.
    grid->setRowStretch(2, 1);
}

void frmSplash::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    // A one-pixel pen draws the right and bottom lines at x + width and y + height. For a width of
    // 100 that is column 100, while the last visible one is 99, hence the -1.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void ShowSplashStep(const QString& text) {
    if (!IsFormLoaded(u"frmSplash"_s, true))
        return;
    TheForm<frmSplash>().lblStatus->setText(text);
    // Lets waiting events run, the repaint among them. Callers must therefore expect other
    // handlers to run here.
    Pause(0);
}

QString ReplaceSplashStep(const QString& text) {
    if (!IsFormLoaded(u"frmSplash"_s, true))
        return {};
    QLabel& label = *TheForm<frmSplash>().lblStatus;
    // Read before the label changes, so that the caller can put the old text back later. Without a
    // splash window the result is empty.
    const QString before = label.text();
    label.setText(text);
    BusyInput::Paint(label);
    return before;
}
