/*
 * Resolves a named constant to text, trying stored constants first, then the current user, then
 * the clock, and at last the caller's default.
 */
#include "db/cdb.h"
#include "db/dictionary.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/clock.h"
#include "util/values/format.h"

using namespace Qt::StringLiterals;

namespace {

const QStringList userNames = {u"CurrentUser"_s, u"CurrentUserName"_s, u"ТЕКУЩИЙ?ПОЛЬЗОВАТЕЛЬ"_s};

struct Moment {
    QStringList names;
    QString format;
};
// The question marks stand for any one character, so the words may be joined by a blank or an
// underscore.
const Moment moments[] = {
    {{u"DATE"_s, u"ТЕКУЩАЯ?ДАТА"_s, u"ДАТА"_s}, u"Short Date"_s},
    {{u"TIME"_s, u"ТЕКУЩЕЕ?ВРЕМЯ"_s, u"ВРЕМЯ"_s}, u"Short Time"_s},
    {{u"DATE?AND?TIME"_s, u"DATEANDTIME"_s, u"ТЕКУЩАЯ?ДАТА?И?ВРЕМЯ"_s, u"ДАТА?И?ВРЕМЯ"_s},
     u"dd.MM.yyyy HH:mm"_s},
};

}  // namespace

QString CDb::GetGlobalConstant(const QString& name, const QString& defaultValue) {
    const QString bare =
        IsEnclosedOnce(name, u"[", u"]") ? RemoveEnclosing(name, u"[", u"]") : name;
    const KeyedList<> constants = GetConstantsDictionary(*this);
    // Stored constants come first, so one named "DATE" hides the built-in date.
    if (constants.Contains(bare))
        return constants.Value(bare);
    if (IsLikeAny(bare, false, userNames))
        return UserName();
    // Compared exactly, unlike the names around it, which are matched as patterns.
    if (bare == u"CurrentUserID")
        return QString::number(UserID());
    for (const Moment& moment : moments)
        if (IsLikeAny(bare, false, moment.names))
            return Values::Format(Values::Now(), moment.format);
    return defaultValue;
}
