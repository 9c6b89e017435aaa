#include "db/permissionrules.h"

#include <QStringList>

#include <algorithm>

namespace {

// In the order of `Permission`.
constexpr QStringView codes[] = {u"", u"RW", u"RO", u"NO"};

/// Older texts divide their rows by "~". It only ends a row that has all its cells, since a rule
/// that is cut at a "~" in its value would lose its permission and hide nothing.
QStringList SplitRows(const QString& text, int cellCount) {
    if (text.contains(u'\r'))
        return text.split(u'\r');
    QStringList rows;
    for (const QString& piece : text.split(u'~')) {
        if (rows.isEmpty() || rows.last().count(u'|') >= cellCount - 1)
            rows += piece;
        else
            rows.last() += u'~' + piece;
    }
    return rows;
}

/// Returns each row with at least `cellCount` cells, the missing ones empty.
std::vector<QStringList> ReadRows(const QString& text, int cellCount) {
    std::vector<QStringList> rows;
    for (const QString& row : SplitRows(QString(text).remove(u'\n'), cellCount)) {
        if (row.isEmpty())
            continue;
        QStringList& cells = rows.emplace_back(row.split(u'|'));
        cells.resize(std::max<qsizetype>(cells.size(), cellCount));
    }
    return rows;
}

/// Nothing is escaped, so a "|" in the value moves the permission to a later cell.
RecordPermissionRule ToRecordRule(const QStringList& cells) {
    constexpr qsizetype valueCell = 3;
    qsizetype last = valueCell + 1;
    while (last + 1 < cells.size() && PermissionFromText(cells[last]) == Permission::Unset)
        ++last;
    return {cells[0], cells[1], cells[2], cells.mid(valueCell, last - valueCell).join(u'|'),
            PermissionFromText(cells[last])};
}

}  // namespace

Permission PermissionFromText(QStringView code) {
    const auto found = std::ranges::find(codes, code);
    return found == std::end(codes) ? Permission::Unset : Permission(found - codes);
}

QString PermissionToText(Permission permission) {
    return codes[size_t(permission)].toString();
}

PermissionRules PermissionRules::FromText(const QString& fieldRules, const QString& recordRules) {
    PermissionRules rules;
    for (const QStringList& cells : ReadRows(fieldRules, 3))
        rules.fields.push_back({cells[0], cells[1], PermissionFromText(cells[2])});
    for (const QStringList& cells : ReadRows(recordRules, 5))
        rules.records.push_back(ToRecordRule(cells));
    return rules;
}

QString PermissionRules::FieldRulesToText() const {
    QStringList rows;
    for (const FieldPermissionRule& rule : fields)
        rows += QStringList{rule.table, rule.field, PermissionToText(rule.permission)}.join(u'|');
    return rows.join(u'\r');
}

QString PermissionRules::RecordRulesToText() const {
    QStringList rows;
    for (const RecordPermissionRule& rule : records)
        rows += QStringList{rule.table, rule.field, rule.op, rule.value,
                            PermissionToText(rule.permission)}
                    .join(u'|');
    return rows.join(u'\r');
}
