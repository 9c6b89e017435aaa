/*
 * Draws the line above the rows: type icon, caption, type note, description and count. Each text
 * is a `CaptionText`, which paints itself on one line, cuts what doesn't fit and puts the full
 * text into its tool tip. The setters of `CaptionRow` only pass values on to these labels.
 * `SetType` also rewrites the type note and the tool tips, and `Clear` goes through the same
 * setters with empty values.
 */
#include "grid/panes/captionrow.h"

#include "ui/controls/find.h"
#include "ui/looks/colours.h"
#include "ui/looks/icons.h"
#include "util/text/replace.h"

#include <QHBoxLayout>
#include <QHelpEvent>
#include <QLabel>
#include <QPainter>
#include <QToolTip>

using namespace Qt::StringLiterals;

/// One line of text, as much of it as there is room for.
class CaptionText : public QLabel {
public:
    // The text is painted as it stands, so the size hint, which still comes from `QLabel`, must
    // measure it as plain text too.
    CaptionText() { setTextFormat(Qt::PlainText); }

    /// Invalid: as the palette has it. Made legible where it would not be.
    void SetColour(const QColor& colour) {
        m_colour = colour;
        update();
    }

    // Lets a long text shrink to 80 pixels but asks no more than a short one needs: 200 becomes
    // 80, while 50 stays 50. The height is not cut.
    QSize minimumSizeHint() const override { return sizeHint().boundedTo({80, QWIDGETSIZE_MAX}); }

protected:
    bool event(QEvent* event) override {
        if (event->type() != QEvent::ToolTip)
            return QLabel::event(event);
        QStringList lines;
        // Compared with `Line()`, not `text()`: a text with line breaks differs from its single
        // line even when nothing was cut.
        if (Shown() != Line())
            lines += text();
        lines += toolTip();
        // Drops a missing tip. If nothing is left, the empty string makes `QToolTip` hide a tip
        // that is still open.
        lines.removeAll({});
        QToolTip::showText(
            static_cast<QHelpEvent*>(event)->globalPos(),
            lines.isEmpty() ? QString() : Qt::convertFromPlainText(lines.join(u'\n')), this);
        // Handled here, so `QLabel` doesn't show the plain tool tip over this one.
        return true;
    }
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        const QColor usual = palette().color(foregroundRole());
        // Only a colour set by `SetColour` is adjusted to the background; the palette's own is
        // used as it is.
        painter.setPen(m_colour.isValid() ? LegibleOn(palette().color(backgroundRole()), m_colour)
                                          : usual);
        painter.drawText(rect(), int(alignment()) | Qt::TextSingleLine, Shown());
    }

private:
    QString Line() const { return ReplaceLineBreaks(text(), u" "_s); }
    // Cut anew for each painting and each tool tip, so it follows the present width and font.
    QString Shown() const { return fontMetrics().elidedText(Line(), Qt::ElideRight, width()); }

    QColor m_colour;
};

namespace {

/// Drawn from its icon each time, so that it follows screen and palette.
class TypeIcon : public QLabel {
public:
    TypeIcon() { setFixedSize(16, 16); }

    void SetKey(const QString& key) {
        // Without a key the label hides, and the layout gives its room to the caption.
        m_icon = key.isEmpty() ? QIcon() : GetIcon(key);
        setVisible(!key.isEmpty());
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        m_icon.paint(&painter, rect());
    }

private:
    QIcon m_icon;
};

}  // namespace

CaptionRow::CaptionRow(QWidget* parent)
    : QWidget(parent),
      picTableTypeIcon(Named<TypeIcon>("picTableTypeIcon")),
      txtTableCaption(Named<CaptionText>("txtTableCaption")),
      txtTableTypeCaption(Named<CaptionText>("txtTableTypeCaption")),
      txtTableDescription(Named<CaptionText>("txtTableDescription")),
      txtTotalCount(Named<CaptionText>("txtTotalCount")) {
    QFont bold = font();
    bold.setBold(true);
    txtTableCaption->setFont(bold);
    for (QLabel* quiet : {txtTableTypeCaption, txtTableDescription})
        quiet->setForegroundRole(QPalette::PlaceholderText);
    // It is the first to give way.
    txtTableDescription->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(6, 4, 6, 4);
    row->setSpacing(6);
    row->addWidget(picTableTypeIcon);
    row->addWidget(txtTableCaption);
    row->addWidget(txtTableTypeCaption);
    row->addWidget(txtTableDescription, 1);
    row->addWidget(txtTotalCount);
    // A new row thus starts in the same state as one that was cleared.
    Clear();
}

QString CaptionRow::Caption() const {
    return txtTableCaption->text();
}

void CaptionRow::SetCaption(const QString& caption) {
    txtTableCaption->setText(caption);
}

QString CaptionRow::TypeCaption() const {
    return txtTableTypeCaption->text();
}

void CaptionRow::SetTypeCaption(const QString& caption, const QString& tip) {
    txtTableTypeCaption->setText(caption);
    // Hidden when empty, or the layout would keep its spacing on both sides of nothing.
    txtTableTypeCaption->setVisible(!caption.isEmpty());
    txtTableTypeCaption->setToolTip(tip);
}

QString CaptionRow::Description() const {
    return txtTableDescription->text();
}

void CaptionRow::SetDescription(const QString& description) {
    txtTableDescription->setText(description);
}

void CaptionRow::SetType(const QString& type, const QString& table, bool updatable) {
    const bool isView = type == u"VIEW";
    const bool isKnown = isView || type == u"TABLE";
    // The cast holds because the constructor makes a `TypeIcon`. The header knows only `QLabel`,
    // as the class is local to this file.
    static_cast<TypeIcon*>(picTableTypeIcon)->SetKey(isKnown ? type : QString());
    picTableTypeIcon->setToolTip(isView ? u"Тип таблицы: представление (VIEW)"_s
                                        : u"Тип таблицы: физическая таблица (TABLE)"_s);
    txtTableCaption->setToolTip(isKnown ? u"Внутреннее имя таблицы: "_s + table : QString());
    // Removes the note of the table shown before; an updatable table returns right after this.
    SetTypeCaption({});
    if (updatable)
        return;
    SetTypeCaption(u"(необновляемое представление)"_s,
                   u"Необновляемое, так как присутствуют вычисляемые поля с подзапросом SELECT "
                   u"в скобках"_s);
    // Replaces the tip set above, which named only the kind of table.
    picTableTypeIcon->setToolTip(u"Тип таблицы: необновляемое представление"_s);
}

void CaptionRow::SetCount(const Count& count) {
    txtTotalCount->setText(count.text);
    txtTotalCount->setToolTip(count.tip);
    // Set each time, so a default `Count` also takes back the colour of the one before.
    txtTotalCount->SetColour(count.colour);
}

void CaptionRow::Clear() {
    SetCaption({});
    SetDescription({});
    SetType({}, {}, true);
    SetCount({});
}
