#include "db/cdb.h"
#include "db/currenterror.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QString CDb::GetLookups(const QString& table, const QString& field, const SettingsList* settings) {
    return GetDbSetting(table + u'.' + field + u".Lookups"_s, {.settings = settings});
}

bool CDb::UpdateLookups(const QString& table, const QString& field, const QString& lookups) {
    return UpdateDbSetting(table + u'.' + field + u".Lookups"_s, lookups);
}

QString CDb::GetFieldFormula(const QString& table, const QString& field) {
    return GetDbSetting(table + u'.' + field + u".Formula"_s);
}

bool CDb::UpdateFieldFormula(const QString& table, const QString& field, const QString& formula) {
    return UpdateDbSetting(table + u'.' + field + u".Formula"_s, formula);
}

// The buttons of all fields of a table stand in one setting: "Photo=1 Site=2".

int CDb::GetLinkButton(const QString& table, const QString& field, const SettingsList* settings) {
    const QString buttons = GetDbSetting(table + u".LinkButtons"_s, {.settings = settings});
    for (const QString& button : buttons.split(u' '))
        if (button.startsWith(field + u'='))
            return button.sliced(field.size() + 1).toInt();
    return 0;
}

bool CDb::UpdateLinkButton(const QString& table, const QString& field, int linkButton) {
    if (field.isEmpty())
        return true;
    const QString name = table + u".LinkButtons"_s;
    const QString before = GetDbSetting(name);
    if (CurrentError::Last())
        return false;
    QStringList buttons = before.split(u' ', Qt::SkipEmptyParts);
    const QString text = linkButton > 0 ? field + u'=' + QString::number(linkButton) : QString();
    const auto found = std::find_if(buttons.begin(), buttons.end(), [&](const QString& button) {
        return button.startsWith(field + u'=');
    });
    if (found != buttons.end())
        *found = text;
    else
        buttons += text;
    buttons.removeAll({});
    const QString after = buttons.join(u' ');
    return after == before || UpdateDbSetting(name, after);
}
