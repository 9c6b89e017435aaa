#include "ui/grid/cells/drawtext.h"

#include <QGuiApplication>
#include <QPainter>
#include <QRegularExpression>
#include <QScreen>
#include <QTextLayout>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// Qt would measure even what has no room on any screen or page.
QString WhatIsDrawn(const QString& text) {
    constexpr qsizetype most = 20'000;
    return text.size() > most ? text.left(most) + u'…' : text;
}

qreal TabDistance(const QFontMetricsF& metrics) {
    return 8 * metrics.horizontalAdvance(u'x');
}

QStringList BreakText(const QFont& font, QPaintDevice* device, int width, QString text, int lines) {
    text.replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n').replace(u'\n', QChar::LineSeparator);
    QTextLayout layout(text, font, device);
    QTextOption option;
    option.setWrapMode(QTextOption::WordWrap);
    // Qt enlarges the distance for a printer, whose painter is enlarged already.
    option.setTabStopDistance(TabDistance(QFontMetricsF(font, device)) *
                              QGuiApplication::primaryScreen()->logicalDotsPerInchY() /
                              device->logicalDpiY());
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

/// Draws one line, with "…" where it has no more room.
void DrawLine(QPainter& painter, const QRect& rect, int flags, const QString& line) {
    painter.drawText(rect, flags,
                     painter.fontMetrics().elidedText(line, Qt::ElideRight, rect.width()));
}

void DrawLineWithTabs(QPainter& painter, const QRect& rect, int flags, const QString& line) {
    if (!line.contains(u'\t'))
        return DrawLine(painter, rect, flags, line);
    const QFontMetricsF metrics(painter.font(), painter.device());
    const qreal distance = TabDistance(metrics);
    const QStringList parts = line.split(u'\t');
    int left = 0;
    for (qsizetype i = 0; i < parts.size() && left < rect.width(); ++i) {
        const qreal end = left + metrics.horizontalAdvance(parts[i]);
        const int next = int((std::floor(end / distance) + 1) * distance);
        const bool isCut = i + 1 < parts.size() && next >= rect.width();
        DrawLine(painter, rect.adjusted(left, 0, 0, 0), flags, isCut ? parts[i] + u'…' : parts[i]);
        left = next;
    }
}

}  // namespace

void DrawText(QPainter& painter, const QRect& rect, Qt::Alignment alignment, const QString& whole,
              int lines) {
    const QString text = WhatIsDrawn(whole);
    const QFontMetrics metrics = painter.fontMetrics();
    const int height = metrics.lineSpacing();
    const int fitting = std::clamp(rect.height() / height, 1, std::max(lines, 1));
    const QStringList broken =
        fitting == 1 ? QStringList(text)
                     : BreakText(painter.font(), painter.device(), rect.width(), text, fitting);
    const auto draw = lines > 1 && !(alignment & (Qt::AlignRight | Qt::AlignHCenter))
                          ? DrawLineWithTabs
                          : DrawLine;
    const int flags =
        int(alignment & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter | Qt::TextSingleLine;
    int top = rect.top();
    if (alignment & Qt::AlignVCenter)
        top += (rect.height() - int(broken.size()) * height) / 2;
    for (const QString& line : broken) {
        draw(painter, {rect.left(), top, rect.width(), height}, flags, WithoutBreaks(line));
        top += height;
    }
}

int CountLines(const QString& text, int width, const QFont& font, QPaintDevice& device) {
    const auto isControl = [](QChar sign) { return sign < u' '; };
    if (text.size() < width && std::ranges::none_of(text, isControl) &&
        QFontMetricsF(font, &device).horizontalAdvance(text) <= width)
        return 1;
    return int(BreakText(font, &device, width, WhatIsDrawn(text), 0).size());
}

QString LinesOf(const QString& text, int first, int count, int width, const QFont& font,
                QPaintDevice& device) {
    return BreakText(font, &device, width, WhatIsDrawn(text), 0).mid(first, count).join(u'\n');
}
