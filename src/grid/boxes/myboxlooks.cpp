/*
 * Arranges the parts of a box and colours them. `Arrange` rebuilds the Qt layout from the wanted
 * one and ends with `ApplyColors`, which also runs alone when the rights or the application's
 * palette change. Colours are worked out from back to front: the ground of the box, then that of
 * the caption, then the texts that must be legible on them. Both need the editor, so a layout set
 * before `Init` is only remembered.
 */
#include "grid/boxes/myboxparts.h"
#include "sql/fieldtypes.h"
#include "ui/controls/find.h"
#include "ui/looks/colours.h"
#include "ui/looks/twips.h"

#include <QAbstractButton>
#include <QApplication>
#include <QBoxLayout>

namespace {

constexpr int gap = 4;

/// Gives a widget a ground of its own, unless the colour is the one that windows have anyway.
/// Returns the colour that the widget's text stands on.
QColor FillGround(QWidget& widget, const QColor& color, const QColor& behind) {
    const QPalette usual = QApplication::palette();
    // An invalid colour, or the usual one of buttons or windows, counts as none: the widget isn't
    // filled, and `behind` shows through and is returned.
    const bool isOwn = color.isValid() && color != usual.color(QPalette::Button) &&
                       color != usual.color(QPalette::Window);
    // Starts from an empty palette, so that a ground set by an earlier call goes away when none is
    // wanted now.
    QPalette palette;
    if (isOwn)
        palette.setColor(QPalette::Window, color);
    widget.setPalette(palette);
    widget.setAutoFillBackground(isOwn);
    return isOwn ? color : behind;
}

void SetTextColor(QLabel& label, const QColor& color, const QColor& ground) {
    const QColor wanted =
        color.isValid() ? color : QApplication::palette().color(QPalette::WindowText);
    // Starts from the label's own palette, because `FillGround` has just put the caption's ground
    // into it.
    QPalette palette = label.palette();
    palette.setColor(QPalette::WindowText, LegibleOn(ground, wanted));
    label.setForegroundRole(QPalette::WindowText);
    label.setPalette(palette);
}

/// A field that is calculated, or only picked by a button, is pale yellow. One that can't be
/// changed has the window's colour.
QColor EditorGround(const BoxField& field, bool editable, bool takesTyping) {
    const QPalette usual = QApplication::palette();
    // A colour set for the field wins over the tints below, whether or not the box is editable.
    if (field.backColor.isValid())
        return field.backColor;
    const QColor base = usual.color(QPalette::Base);
    // An editable box is tinted when it takes no typing, any other only when its field is
    // calculated. A base with a lightness of 0.5 or less, as in a dark theme, gets the weaker tint
    // of 0.05.
    if (editable ? !takesTyping : IsCalcField(field.name))
        return Blend(base, Qt::yellow, base.lightnessF() > 0.5 ? 0.125 : 0.05);
    return editable ? base : usual.color(QPalette::Window);
}

QLabel* MakeDescription(const QString& text) {
    auto* label = Named<QLabel>("txtDescription");
    // Keeps Qt from reading a "<" in the description as markup.
    label->setTextFormat(Qt::PlainText);
    label->setText(text);
    label->setWordWrap(true);
    // A long description must not widen the box. It wraps within the width that the host gives.
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    QFont italic;
    italic.setItalic(true);
    label->setFont(italic);
    return label;
}

}  // namespace

void MyBox::SetBoxLayout(const BoxLayout& layout) {
    // The exchange comes first, so the layout is stored even without an editor. An equal layout
    // rebuilds nothing.
    if (std::exchange(d->layout, layout) != layout && d->editor)
        Arrange();
}

/// The caption stands above the editor or, for an inline editor, beside it. The buttons of a
/// picture stand beside the caption, all others beside the editor.
void MyBox::Arrange() {
    const BoxLayout& wanted = d->layout;
    QWidget& control = d->editor->Control();
    const bool isShort = IsNumericFieldType(d->field.type, {.booleans = true, .dates = true}) &&
                         d->type != CheckedList && d->type != Memo;
    // A view-only tick stands beside its caption whatever the layout says. Otherwise a date goes
    // inline with `numericInline`, while a plain text never does.
    const bool isInline = (wanted.numericInline && isShort) || (OnlyView() && d->type == CheckBox);

    d->editor->SetBoxLayout(wanted);
    QFont font;
    font.setBold(Required() && wanted.requiredFontBold && !OnlyView());
    d->lblCaption->setFont(font);
    // Measured after `setFont`, so that the height suits the bold font too.
    d->lblCaption->setMinimumHeight(
        std::max(ToPixels(wanted.labelHeight), d->lblCaption->fontMetrics().height()));
    d->lblCaption->SetWraps(wanted.labelsWrapText);

    // Qt doesn't replace a layout that a widget already has. Deleting it takes the nested rows
    // along but leaves the caption, the editor and the buttons alive to be placed again.
    delete layout();
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(ToPixels(wanted.belowLabel));
    auto* captionRow = new QHBoxLayout;
    auto* editorRow = new QHBoxLayout;
    rows->addLayout(captionRow);
    captionRow->setSpacing(isInline ? gap : 0);
    captionRow->addWidget(d->lblCaption, 1);
    // With stretch 0 a tick takes only the room it needs and the caption gets the rest. Other
    // editors share the width with the caption 1 to 1.
    if (isInline)
        captionRow->addLayout(editorRow, d->type == CheckBox ? 0 : 1);
    else
        rows->addLayout(editorRow);
    editorRow->setSpacing(gap);
    // The empty alignment lets an editor fill its cell, while a tick keeps its own width at the
    // left.
    editorRow->addWidget(&control, 1, d->type == CheckBox ? Qt::AlignLeft : Qt::Alignment());
    for (QAbstractButton* button : d->editor->Buttons()) {
        (d->type == Picture ? captionRow : editorRow)->addWidget(button, 0, Qt::AlignTop);
        if (d->type == Text)
            button->setFixedHeight(control.minimumHeight());
    }

    // `ApplyColors` tests this pointer, so it must be null when no description follows.
    delete std::exchange(d->txtDescription, nullptr);
    if (wanted.showDescriptions && !Description().isEmpty()) {
        d->txtDescription = MakeDescription(Description());
        rows->addWidget(d->txtDescription);
    }
    // Takes up spare height, so that the rows stay together at the top of a box that is higher
    // than it needs.
    rows->addStretch();
    // Comes last because a new description label has no colours yet.
    ApplyColors();
}

void MyBox::ApplyColors() {
    const BoxLayout& wanted = d->layout;
    const QPalette usual = QApplication::palette();
    const QColor ground = FillGround(*this, wanted.backColor, usual.color(QPalette::Window));
    const bool isMarked = Required() && !OnlyView() && wanted.requiredForeColor.isValid();
    // The inner `FillGround` runs first, as an argument: it paints the caption's ground and
    // returns what the text will stand on, which is the ground of the box when the caption has
    // none.
    SetTextColor(*d->lblCaption, isMarked ? wanted.requiredForeColor : wanted.labelsForeColor,
                 FillGround(*d->lblCaption, wanted.labelsBackColor, ground));
    if (d->txtDescription)
        SetTextColor(*d->txtDescription, wanted.descriptionsForeColor, ground);

    if (!d->source.form) {
        // In a panel the values stand out and their captions step back.
        if (d->type != CheckBox)
            d->lblCaption->setForegroundRole(QPalette::PlaceholderText);
    } else if (d->type != CheckBox) {
        // Depends on the present rights, which is why `FollowRights` colours the box again when
        // they change.
        const QColor base = EditorGround(d->field, d->editable, d->editor->TakesTyping());
        const QColor text =
            d->field.foreColor.isValid() ? d->field.foreColor : usual.color(QPalette::Text);
        QPalette palette;
        palette.setColor(QPalette::Base, base);
        palette.setColor(QPalette::Text, LegibleOn(base, text));
        MainControl()->setPalette(palette);
    }
}

int MyBox::heightForWidth(int width) const {
    if (!layout())
        return 0;
    // Wrapped labels make the height depend on the width. Without such a part the size hint is
    // enough.
    return layout()->hasHeightForWidth() ? layout()->totalHeightForWidth(width)
                                         : layout()->totalSizeHint().height();
}

bool MyBox::event(QEvent* event) {
    // The colours were derived from the old application palette and set on the widgets themselves,
    // so they would not follow a change of theme.
    if (event->type() == QEvent::ApplicationPaletteChange && d->editor)
        ApplyColors();
    return QWidget::event(event);
}
