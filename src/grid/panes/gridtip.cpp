/*
 * Shows a locked text box under a heading with a close button. The button only passes its click on
 * as `Closed`; the box neither hides itself nor clears its text.
 */
#include "grid/panes/gridtip.h"

#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

GridTip::GridTip(QWidget* parent) : QWidget(parent), txtGridTip(Named<MemoBox>("txtGridTip")) {
    SetLocked(*txtGridTip, true);
    txtGridTip->setAccessibleName(u"Описание таблицы"_s);
    // There to be read: Tab goes from the filters on to the rows.
    txtGridTip->setFocusPolicy(Qt::ClickFocus);
    auto* caption = Named<QLabel>("lblGridTip", u"Описание таблицы:"_s);
    // Allows the pane to become narrower than the heading; otherwise the label's text would set
    // its least width.
    caption->setMinimumWidth(1);
    auto* close = Named<QToolButton>("picCloseGridTip");
    close->setText(u"×"_s);
    close->setAutoRaise(true);
    // A click on the button leaves the focus where it was, and Tab passes it by.
    close->setFocusPolicy(Qt::NoFocus);
    close->setToolTip(u"Закрыть"_s);
    close->setAccessibleName(u"Закрыть описание таблицы"_s);
    // The text begins beside the first line of the filters.
    const int line = caption->sizeHint().height();
    // A square as high as the caption, so the button can't make the heading line taller.
    close->setFixedSize(line, line);
    connect(close, &QToolButton::clicked, this, &GridTip::Closed);

    auto* heading = new QHBoxLayout;
    heading->addWidget(caption, 1);
    heading->addWidget(close);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addLayout(heading);
    all->addWidget(txtGridTip, 1);
}

QString GridTip::Text() const {
    return txtGridTip->Text();
}

void GridTip::SetText(const QString& text) {
    txtGridTip->SetText(text);
}
