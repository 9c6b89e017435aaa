/*
 * Fits typed texts into edit masks and derives from a mask what may be typed or searched for. Each
 * function first splits the mask with `SignsOf` into places to fill in and characters that stand
 * there already. Masks that aren't forms, because they have an unescaped "*", "[" or "]", can
 * merely be matched as patterns, so `IsForm` is asked before signs are compared one by one.
 * `SoughtDigits` builds on `FillEditMask`, so a search follows the same rules as storing.
 */
#include "util/text/editmask.h"

#include "util/text/patterns.h"

#include <algorithm>
#include <functional>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

/// One character of a mask: a place to fill in, or one that stands there already.
struct MaskSign {
    QChar sign;
    bool isPlace = false;

    bool IsPunctuation() const { return !isPlace && !sign.isLetterOrNumber(); }
    bool Takes(QChar typed) const {
        if (!isPlace)
            return typed.toUpper() == sign.toUpper();
        // Callers have ruled out "*", "[" and "]" by `IsForm`, so a place other than "?" is "#".
        return sign == u'?' || typed.isDigit();
    }
};
using MaskSigns = std::vector<MaskSign>;

/// Reads a mask, in which a "\" makes the next character stand for itself.
MaskSigns SignsOf(const QString& mask) {
    MaskSigns signs;
    for (qsizetype i = 0; i < mask.size(); ++i) {
        // A "\" at the very end has nothing to escape and stands for itself.
        const bool isEscaped = mask[i] == u'\\' && i + 1 < mask.size();
        if (isEscaped)
            ++i;
        signs.push_back({mask[i], !isEscaped && u"#?*[]"_s.contains(mask[i])});
    }
    return signs;
}

/// Returns the mask as a pattern, which has classes in place of "\".
QString PatternOf(const MaskSigns& signs) {
    QString pattern;
    // A fixed "#", "?", "*" or "[" would act as a wildcard, so it gets a class of its own: the
    // mask "\##" becomes "[#]#". A lone "]" needs none.
    for (const auto& [sign, isPlace] : signs)
        pattern += isPlace || !u"#?*["_s.contains(sign) ? QString(sign) : u'[' + sign + u']';
    return pattern;
}

bool IsForm(const MaskSigns& signs) {
    // Escaped signs are no places, so "\*" leaves a mask a form.
    return std::ranges::none_of(
        signs, [](const MaskSign& each) { return each.isPlace && u"*[]"_s.contains(each.sign); });
}

bool HasPlaceFor(const MaskSigns& signs, QChar kind) {
    return std::ranges::any_of(
        signs, [&](const MaskSign& each) { return each.isPlace && each.sign == kind; });
}

bool Fit(const QString& typed, const MaskSigns& signs) {
    // Texts of unequal length never fit, so a missing or surplus character is refused here.
    return std::ranges::equal(typed, signs,
                              [](QChar each, const MaskSign& sign) { return sign.Takes(each); });
}

}  // namespace

std::optional<QString> FillEditMask(const QString& text, const QString& mask) {
    const MaskSigns all = SignsOf(mask);
    // A text that already matches is kept as it is. For masks that aren't forms, this is the one
    // way to succeed.
    if (IsLike(text, PatternOf(all), true))
        return text;
    if (!IsForm(all))
        return {};
    QString typed = text;
    // "916 765-43-21" becomes "9167654321". With a "?" in the mask, punctuation may be part of the
    // value, so it stays.
    if (!HasPlaceFor(all, u'?'))
        typed.removeIf([](QChar sign) { return !sign.isLetterOrNumber(); });
    // Either all letters and digits of the mask were typed too, or none.
    MaskSigns signs = all;
    // "+7 (###) ###-##-##" leaves eleven signs: the 7 and ten places.
    std::erase_if(signs, std::mem_fn(&MaskSign::IsPunctuation));
    // In Russia +7 is dialled as 8.
    if (typed.size() == qsizetype(signs.size()) && !signs.empty() && signs[0].sign == u'7' &&
        typed.startsWith(u'8'))
        typed[0] = u'7';
    // "8 (916) 7654321" has eleven digits and fits once its 8 has become 7. Ten digits don't fit,
    // so the mask's own 7 is dropped below and they are compared with the ten places alone.
    const bool withOwn = Fit(typed, signs);
    if (!withOwn)
        std::erase_if(signs, std::not_fn(&MaskSign::isPlace));
    if (!withOwn && !Fit(typed, signs))
        return {};

    // The full mask is walked again, now with its punctuation. `next` moves on just for signs that
    // were typed, and since `Fit` has matched the lengths, it can't run past the end.
    QString filled;
    auto next = typed.cbegin();
    for (const MaskSign& each : all) {
        const bool wasTyped = each.isPlace || (withOwn && !each.IsPunctuation());
        // A fixed letter comes from the mask, so its letter case wins over the typed one.
        filled += each.isPlace ? *next : each.sign;
        if (wasTyped)
            ++next;
    }
    return filled;
}

QString MaskPunctuation(const QString& mask) {
    // The blank is there even when the mask has none, since people part digits with it.
    QString punctuation = u" "_s;
    for (const MaskSign& each : SignsOf(mask)) {
        if (each.IsPunctuation() && !punctuation.contains(each.sign))
            punctuation += each.sign;
    }
    return punctuation;
}

QStringList SoughtDigits(const QString& text, const QString& mask) {
    constexpr int fewest = 5;
    const QString punctuation = MaskPunctuation(mask);
    const auto digitsOf = [&](QString each) {
        return each.removeIf([&](QChar sign) { return punctuation.contains(sign); });
    };
    const MaskSigns signs = SignsOf(mask);
    const QString typed = digitsOf(text);
    // An empty mask counts as a form, so it is excluded separately. The lower limit on the length
    // also lets `sliced(1)` below work.
    if (mask.isEmpty() || !IsForm(signs) || typed.size() < fewest ||
        !std::ranges::all_of(typed, [](QChar sign) { return sign.isDigit(); }))
        return {};
    QStringList sought{typed};
    // This succeeds for a complete number: "9167654321" also gives "79167654321", with the 7 of
    // the mask.
    if (const std::optional<QString> filled = FillEditMask(text, mask))
        sought += digitsOf(*filled);
    // In "+7 (###) ###-##-##" the "+" is passed over and the fixed 7 is found. "84951" is then
    // sought as "74951" too.
    const auto first = std::ranges::find_if_not(signs, &MaskSign::IsPunctuation);
    // In Russia +7 is dialled as 8, and many numbers are stored so.
    if (first != signs.end() && !first->isPlace && first->sign == u'7' &&
        (typed.startsWith(u'7') || typed.startsWith(u'8')))
        sought += (typed.startsWith(u'7') ? u'8' : u'7') + typed.sliced(1);
    // A complete number typed with 8 yields the same text with 7 twice, from the filled mask and
    // from the exchange.
    sought.removeDuplicates();
    return sought;
}

bool IsPunctuatedMask(const QString& mask) {
    const MaskSigns signs = SignsOf(mask);
    return IsForm(signs) && std::ranges::any_of(signs, &MaskSign::IsPunctuation);
}

bool HasPlaceInMask(QChar character, const QString& mask) {
    const MaskSigns signs = SignsOf(mask);
    // Punctuation is let through, because `FillEditMask` drops it where the mask has no "?". A
    // mask that isn't a form can't be judged sign by sign.
    return !character.isLetterOrNumber() || !IsForm(signs) ||
           std::ranges::any_of(signs, [&](const MaskSign& each) { return each.Takes(character); });
}

QString EditMaskExample(const QString& mask) {
    const MaskSigns signs = SignsOf(mask);
    if (!IsForm(signs))
        return mask;
    QString example;
    // An escaped "#" is no place and stays "#", and "?" is shown as it is.
    for (const auto& [sign, isPlace] : signs)
        example += isPlace && sign == u'#' ? QChar(u'0') : sign;
    return example;
}
