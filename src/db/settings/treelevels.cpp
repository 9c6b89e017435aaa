/*
 * Converts the levels of a tree between their stored text and `TreeLevels`, one line per level.
 */
#include "db/settings/treelevels.h"

#include <QStringList>

using namespace Qt::StringLiterals;

TreeLevels TreeLevelsFromText(const QString& text) {
    TreeLevels levels;
    for (const QString& line : text.split(u'\r')) {
        if (line.trimmed().isEmpty())
            continue;
        // The source is read from the last part, not the third, so "City|FromTable" also takes its
        // nodes from the table. That line is ascending, as is any whose second part isn't
        // "Descending".
        levels.push_back({.field = line.section(u'|', 0, 0).trimmed(),
                          .descending = line.section(u'|', 1, 1).trimmed() == u"Descending",
                          .fromTable = line.section(u'|', -1).trimmed() == u"FromTable"});
    }
    return levels;
}

QString TreeLevelsToText(const TreeLevels& levels) {
    QStringList lines;
    for (const TreeLevel& level : levels)
        lines += level.field + (level.descending ? u"|Descending"_s : u"|Ascending"_s) +
                 (level.fromTable ? u"|FromTable"_s : u"|FromReferenceBook"_s);
    return lines.join(u'\r');
}
