/*
 * Keeps the lookups, formula and link button of a field in settings. Lookups and formulas have one
 * setting for each field, while link buttons share one for the whole table, so storing a button
 * means editing a list inside a transaction. Each `Update` method runs its `Store` counterpart
 * through `Succeeds` and returns the outcome as a bool.
 */
#include "db/cdb.h"
#include "db/currenterror.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QString CDb::GetLookups(const QString& table, const QString& field, const SettingsList* settings) {
    return GetDbSetting(table + u'.' + field + u".Lookups"_s, {.settings = settings});
}

void CDb::StoreLookups(const QString& table, const QString& field, const QString& lookups) {
    StoreSetting(table + u'.' + field + u".Lookups"_s, lookups);
}

bool CDb::UpdateLookups(const QString& table, const QString& field, const QString& lookups) {
    return Succeeds([&] { StoreLookups(table, field, lookups); });
}

QString CDb::GetFieldFormula(const QString& table, const QString& field) {
    return GetDbSetting(table + u'.' + field + u".Formula"_s);
}

void CDb::StoreFieldFormula(const QString& table, const QString& field, const QString& formula) {
    StoreSetting(table + u'.' + field + u".Formula"_s, formula);
}

bool CDb::UpdateFieldFormula(const QString& table, const QString& field, const QString& formula) {
    return Succeeds([&] { StoreFieldFormula(table, field, formula); });
}

// The buttons of all fields of a table stand in one setting: "Photo=1 Site=2".

int CDb::GetLinkButton(const QString& table, const QString& field, const SettingsList* settings) {
    const QString buttons = GetDbSetting(table + u".LinkButtons"_s, {.settings = settings});
    // The equals sign belongs to the comparison, or "Photo" would also match "Photo2=1". A number
    // that can't be read gives 0, the same as no button.
    for (const QString& button : buttons.split(u' '))
        if (button.startsWith(field + u'='))
            return button.sliced(field.size() + 1).toInt();
    return 0;
}

void CDb::StoreLinkButton(const QString& table, const QString& field, int linkButton) {
    // An empty name would store an entry such as "=1", which belongs to no field.
    if (field.isEmpty())
        return;
    const QString name = table + u".LinkButtons"_s;
    // Others may change the buttons of other fields meanwhile.
    Transaction transaction(m_con);
    const QString before = GetDbSetting(name);
    QStringList buttons = before.split(u' ', Qt::SkipEmptyParts);
    // A number of 0 or less makes an empty entry, which replaces the old one or is appended, and
    // is dropped below. So "Photo=1 Site=2" with 0 for Photo becomes "Site=2".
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
    if (after != before)
        StoreSetting(name, after);
    transaction.Commit();
}

bool CDb::UpdateLinkButton(const QString& table, const QString& field, int linkButton) {
    return Succeeds([&] { StoreLinkButton(table, field, linkButton); });
}
