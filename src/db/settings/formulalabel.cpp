/*
 * Cuts the label off a formula at the first colon, so "FORMULA: A + B" gives "A + B".
 */
#include "db/settings/formulalabel.h"

#include "util/text/match.h"

using namespace Qt::StringLiterals;

std::optional<QString> FormulaBehindLabel(const QString& text) {
    if (!StartsWithAny(text.trimmed(), {u"Формула:"_s, u"FORMULA:"_s}))
        return {};
    return text.sliced(text.indexOf(u':') + 1).trimmed();
}
