#include "db/settings/totalslines.h"

#include <QStringList>

TotalsLines TotalsFromText(const QString& text) {
    TotalsLines lines;
    for (const QString& line : text.split(u'\r')) {
        if (!line.trimmed().isEmpty())
            lines.push_back({line.section(u'|', 0, 0).trimmed(), line.section(u'|', 1)});
    }
    return lines;
}

QString TotalsToText(const TotalsLines& totals) {
    QStringList lines;
    for (const TotalsLine& total : totals)
        lines += total.column + u'|' + total.operation;
    return lines.join(u'\r');
}
