#include "db/settings/totalslines.h"

TotalsLines TotalsFromText(const QString& text) {
    TotalsLines lines;
    for (const QString& line : text.split(u'\r')) {
        if (!line.trimmed().isEmpty())
            lines.push_back({line.section(u'|', 0, 0).trimmed(), line.section(u'|', 1)});
    }
    return lines;
}
