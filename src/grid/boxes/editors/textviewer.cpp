#include "grid/boxes/editors/textviewer.h"

#include "db/records/confidential.h"
#include "ui/grid/valueitems.h"
#include "util/values/format.h"

#include <QHash>
#include <QRegularExpression>
#include <QTextEdit>

#include <cmath>

using namespace Qt::StringLiterals;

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
        // Qt looks for the end of a word anew on every line, which takes minutes in a huge one.
        static const QRegularExpression hugeWord(u"(?<!\\S)\\S{1000}"_s);
        clear();
        m_heights.clear();
        setWordWrapMode(text.contains(hugeWord) ? QTextOption::WrapAnywhere
                                                : QTextOption::WrapAtWordBoundaryOrAnywhere);
        setPlainText(text);
    }

    int heightForWidth(int width) const override {
        if (m_heights.contains(width))
            return m_heights[width];
        QTextDocument& text = *document();
        const double shownWidth = text.textWidth();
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
    if (m_field.confidential)
        m_text->SetValue(maskedValue);
    else
        m_text->SetValue(m_field.format.isEmpty() ? CellText(value)
                                                  : Values::Format(value, m_field.format));
}

QVariant TextViewer::Value() const {
    return m_text->toPlainText();
}
