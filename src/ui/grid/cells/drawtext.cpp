#include "ui/grid/cells/drawtext.h"

#include <QPainter>
#include <QRegularExpression>
#include <QTextLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype mostLettersDrawn = 20'000;

QStringList BreakText(const QFont& font, QPaintDevice* device, int width, QString text, int lines) {
    text.replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n').replace(u'\n', QChar::LineSeparator);
    QTextLayout layout(text, font, device);
    QTextOption option;
    option.setWrapMode(QTextOption::WordWrap);
    layout.setTextOption(option);
    QStringList broken;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width);
        const bool isLast = broken.size() + 1 == lines;
        QString& words =
            broken.emplace_back(text.mid(line.textStart(), isLast ? -1 : line.textLength()));
        // A tab at the beginning stays, since it indents the line.
        while (!words.isEmpty() && words.back().isSpace())
            words.chop(1);
        if (isLast)
            break;
    }
    layout.endLayout();
    return broken;
}

/// Removes line breaks, since Qt places the "…" correctly only in a text without them.
QString WithoutBreaks(QString text) {
    static const QRegularExpression breaks(u"[\\r\\n\\x{2028}]+"_s);
    return text.replace(breaks, u" "_s);
}

}  // namespace

void DrawText(QPainter& painter, const QRect& rect, Qt::Alignment alignment, const QString& whole,
              int lines) {
    // Qt would measure even what has no room on any screen or page.
    const QString text = whole.left(mostLettersDrawn);
    const QFontMetrics metrics = painter.fontMetrics();
    const int height = metrics.lineSpacing();
    const int fitting = std::clamp(rect.height() / height, 1, std::max(lines, 1));
    const QStringList broken =
        fitting == 1 ? QStringList(text)
                     : BreakText(painter.font(), painter.device(), rect.width(), text, fitting);
    const int tabs = lines > 1 ? Qt::TextExpandTabs : 0;
    int top = rect.top();
    if (alignment & Qt::AlignVCenter)
        top += (rect.height() - int(broken.size()) * height) / 2;
    for (const QString& line : broken) {
        painter.drawText(QRect(rect.left(), top, rect.width(), height),
                         int(alignment & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter |
                             Qt::TextSingleLine | tabs,
                         metrics.elidedText(WithoutBreaks(line), Qt::ElideRight, rect.width()));
        top += height;
    }
}

int CountLines(const QString& text, int width, const QFont& font, QPaintDevice& device) {
    const auto isBreak = [](QChar sign) { return sign == u'\n' || sign == u'\r'; };
    if (text.size() < width && std::ranges::none_of(text, isBreak) &&
        QFontMetricsF(font, &device).horizontalAdvance(text) <= width)
        return 1;
    return int(BreakText(font, &device, width, text.left(mostLettersDrawn), 0).size());
}
