#include "util/text/editmask.h"

#include "util/text/patterns.h"

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

bool IsForm(const QString& mask) {
    return std::ranges::none_of(mask, [](QChar sign) { return "*[]"_L1.contains(sign); });
}

bool IsPlace(QChar sign) {
    return sign == u'#' || sign == u'?';
}

bool IsPunctuation(QChar sign) {
    return !IsPlace(sign) && !sign.isLetterOrNumber();
}

bool Fits(QChar typed, QChar sign) {
    return sign == u'#' ? typed.isDigit() : sign == u'?' || typed.toUpper() == sign.toUpper();
}

}  // namespace

std::optional<QString> FillEditMask(const QString& text, const QString& mask) {
    if (IsLike(text, mask, true))
        return text;
    if (!IsForm(mask))
        return {};
    QString typed = text;
    if (!mask.contains(u'?'))
        typed.removeIf(IsPunctuation);
    // Either all letters and digits of the mask were typed too, or none.
    QString signs = mask;
    signs.removeIf(IsPunctuation);
    // In Russia +7 is dialled as 8.
    if (typed.size() == signs.size() && signs.startsWith(u'7') && typed.startsWith(u'8'))
        typed[0] = u'7';
    const bool withOwn = std::ranges::equal(typed, signs, Fits);
    if (!withOwn)
        signs.removeIf(std::not_fn(IsPlace));
    if (!withOwn && !std::ranges::equal(typed, signs, Fits))
        return {};

    QString filled = mask;
    auto next = typed.cbegin();
    for (QChar& sign : filled) {
        if (IsPlace(sign))
            sign = *next++;
        else if (withOwn && !IsPunctuation(sign))
            ++next;
    }
    return filled;
}

bool HasPlaceInMask(QChar character, const QString& mask) {
    return IsPunctuation(character) || !IsForm(mask) || mask.contains(u'?') ||
           mask.contains(character, Qt::CaseInsensitive) ||
           (character.isDigit() && mask.contains(u'#'));
}

QString EditMaskExample(const QString& mask) {
    return IsForm(mask) ? QString(mask).replace(u'#', u'0') : mask;
}
