/*
 * Shows a value as text that can be selected but not changed, in a box that grows with its content
 * instead of scrolling. TextViewer turns the value into text, and GrowingText shows it and tells
 * the layout how high it is at a given width. Measured heights are kept until the next value.
 */
#include "grid/boxes/editors/textviewer.h"

#include "db/records/confidential.h"
#include "ui/controls/memobox.h"
#include "ui/grid/valueitems.h"
#include "util/values/format.h"

#include <QHash>
#include <QTextEdit>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// A layout measures the whole text for every width that it tries. So of a huge one only the
/// beginning is shown, and the user is told where the rest is.
QString Beginning(const QString& text) {
    constexpr qsizetype longest = 250'000;
    return text.size() <= longest
               ? text
               : text.first(longest) +
                     u"…\n\n[Показано начало. Весь текст откроется в карточке записи.]"_s;
}

}  // namespace

// The scroll bars are off, so the height from heightForWidth() is what makes the whole text
// visible.
class GrowingText : public QTextEdit {
public:
    GrowingText() {
        setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        setFrameShape(QFrame::NoFrame);
        setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        document()->setDocumentMargin(0);
        QSizePolicy asLong(QSizePolicy::Ignored, QSizePolicy::Preferred);
        asLong.setHeightForWidth(true);
        setSizePolicy(asLong);
        connect(this, &QTextEdit::textChanged, this, &QWidget::updateGeometry);
    }

    void SetValue(const QString& text) {
        const QString shown = Beginning(text);
        clear();
        // Heights of the old text must be gone before the new one is set, because setting it makes
        // the layout ask again. The wrap mode is changed while the document is empty.
        m_heights.clear();
        setWordWrapMode(WrapModeFor(shown));
        setPlainText(shown);
    }

    int heightForWidth(int width) const override {
        if (m_heights.contains(width))
            return m_heights[width];
        QTextDocument& text = *document();
        const double shownWidth = text.textWidth();
        // The measuring uses the document that is on screen, so its width is put back afterwards.
        // The height is rounded up, from 40.2 to 41, so that the last line is not cut.
        text.setTextWidth(width);
        const int height = int(std::ceil(text.size().height()));
        text.setTextWidth(shownWidth);
        return m_heights[width] = height;
    }
    QSize minimumSizeHint() const override { return {0, 0}; }

private:
    /// By width. Layouts ask many times, and a long text takes long to measure.
    mutable QHash<int, int> m_heights;
};

TextViewer::TextViewer(const BoxField& field)
    : BoxEditor(field, nullptr), m_text(new GrowingText) {}

QWidget& TextViewer::Control() const {
    return *m_text;
}

void TextViewer::Show(const QVariant& value) {
    // A confidential value is replaced here, so Value() returns the mask too. For a huge text
    // Value() returns all of it, although only the beginning is shown.
    m_value = m_field.confidential       ? maskedValue
              : m_field.format.isEmpty() ? CellText(value)
                                         : Values::Format(value, m_field.format);
    m_text->SetValue(m_value);
}

QVariant TextViewer::Value() const {
    return m_value;
}
