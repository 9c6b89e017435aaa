/*
 * Lets an administrator edit the list of global constants, which is kept as one text in a single
 * setting. The stored text, or the default when there is none, goes to a property list editor, and
 * the edited text comes back to be stored. A failed attempt opens the editor again with the same
 * text, until storing succeeds or the editor returns nothing.
 */
#include "commands/globalconstants.h"

#include "db/allornothing.h"
#include "db/cdb.h"
#include "db/settings/knownsettings.h"
#include "db/users/rights.h"
#include "grid/dialogs/frmproperties.h"
#include "util/messages.h"

using namespace Qt::StringLiterals;

namespace {

const QString constantsSetting = u"Constants"_s;

const QString tip =
    u"Глобальные константы - это величины, имеющие постоянное значение - любой текст или числа. "
    u"Каждая константа имеет имя и значение. Имена констант можно вставлять в шаблоны документов, "
    u"а также использовать в качестве передаваемых параметров при вызове пользовательского "
    u"скрипта (по нажатию на пользовательскую кнопку или пункт меню). При обработке имени будет "
    u"подставляться значение константы."_s;

/// Returns false, after showing why, when the list was not stored.
bool Store(const QString& list) {
    // The result of AllOrNothing decides whether the loop in ShowGlobalConstants ends.
    return AllOrNothing(u"ShowGlobalConstants"_s,
                        [&] { CDb::Instance().StoreSetting(constantsSetting, list); });
}

}  // namespace

void ShowGlobalConstants(QWidget* owner) {
    if (!IsAdministrator())
        return Messages::Installed().ShowNotice(DbError::ChangeDenied().Text(), 2);
    const QString stored = CDb::Instance().ReadOwnSetting(constantsSetting);
    // An empty stored text counts as no list, so the editor then starts from the default. Store is
    // also handed to the editor, as storeLoaded, so it must work without the loop below.
    PropertyList list{.formCaption = u"Глобальные константы"_s,
                      .tabCaption = u"Константы"_s,
                      .fullString = stored.isEmpty() ? DefaultOfSetting(constantsSetting) : stored,
                      .recordSelectors = true,
                      .tip = tip,
                      .label = u"Список констант и их значений:"_s,
                      .fileName = u"Constants.ini"_s,
                      .storeLoaded = Store};
    // When the list can't be stored, the editor comes back with what was typed.
    while (const std::optional<QString> edited = frmProperties::FormOpen(owner, list)) {
        if (Store(*edited))
            return;
        list.fullString = *edited;
    }
}
