#include "util/text/textrows.h"

#include "util/text/replace.h"

using namespace Qt::StringLiterals;

TextRow TextRowFromText(const QString& text, RowShape shape) {
    TextRow row = text.split(u'|');
    row.resize(shape.fields);
    if (shape.lastTakesRest)
        row.last() = text.section(u'|', shape.fields - 1);
    return row;
}

TextRows TextRowsFromText(const QString& text, RowShape shape) {
    const QChar separator = text.contains(u'~') ? u'~' : u'\r';
    TextRows rows;
    for (const QString& line :
         ReplaceLineBreaks(text, u"\r"_s).split(separator, Qt::SkipEmptyParts))
        rows += TextRowFromText(line, shape);
    return rows;
}

QString TextRowsToText(const TextRows& rows, const QString& rowSeparator) {
    QStringList lines;
    for (const TextRow& row : rows)
        lines += ReplaceLineBreaks(row.join(u'|'), u"\r"_s);
    // A single row needs a "~" at its end, or its line breaks would be read as ends of rows.
    if (lines.size() == 1 && lines.first().contains(u'\r'))
        lines += QString();
    return lines.join(rowSeparator);
}
