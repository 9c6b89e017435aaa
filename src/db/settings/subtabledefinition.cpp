/*
 * Turns the list of sub-tables into the text that is stored as a setting, and back. Both
 * directions rely on the same order of seven fields.
 */
#include "db/settings/subtabledefinition.h"

#include "util/text/numbers.h"

#include <QStringList>

using namespace Qt::StringLiterals;

std::vector<SubTableDefinition> SubTableDefinition::FromText(const QString& text) {
    std::vector<SubTableDefinition> subTables;
    // Trimming also removes a line feed left over from "\r\n". Splitting gives at least one field,
    // so `fields[0]` exists even for an empty line.
    for (const QString& line : text.split(u'\r')) {
        const QStringList fields = line.trimmed().split(u'|');
        if (fields[0].isEmpty())
            continue;
        // Older rows end sooner.
        subTables.push_back({.table = fields[0],
                             .isManyToMany = fields.value(1) == manyToMany,
                             .boundField = fields.value(2),
                             .op = fields.value(3),
                             .mainTableField = fields.value(4),
                             .addCondition = fields.value(5).trimmed(),
                             .readOnly = TextToBoolean(fields.value(6))});
    }
    return subTables;
}

// Separators aren't escaped, so no field may contain "|" or a carriage return.
QString SubTableDefinition::ToText(const std::vector<SubTableDefinition>& subTables) {
    QStringList lines;
    for (const SubTableDefinition& each : subTables)
        lines += QStringList{each.table,
                             (each.isManyToMany ? manyToMany : oneToMany).toString(),
                             each.boundField,
                             each.op,
                             each.mainTableField,
                             each.addCondition,
                             each.readOnly ? u"1"_s : u"0"_s}
                     .join(u'|');
    return lines.join(u'\r');
}
