#include "ui/typing/typingaids.h"

#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/replace.h"
#include "util/values/number.h"

#include <QApplication>
#include <QLineEdit>
#include <QScopedValueRollback>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr QChar decimalSign = u',';

/// Replaces "." by the decimal sign and removes repeated ones.
TypedText WithDecimalSign(const TypedText& typed) {
    TypedText result{.text = {}, .caret = typed.caret};
    for (qsizetype at = 0; at < typed.text.size(); ++at) {
        const QChar letter = typed.text[at] == u'.' ? decimalSign : typed.text[at];
        if (letter == decimalSign && result.text.endsWith(decimalSign))
            result.caret -= at < typed.caret;
        else
            result.text += letter;
    }
    return result;
}

bool IsAllowed(const QString& text, const NumberRules& rules) {
    // A single minus sign is the beginning of a number.
    if (text.isEmpty() || (text == "-"_L1 && rules.allowNegative))
        return true;
    const std::optional<double> number = Values::ReadNumber(text);
    if (!number || (*number < 0 && !rules.allowNegative))
        return false;
    if (Ado::IsWhole(rules.adoType) && text.contains(decimalSign))
        return false;
    const bool hasRange = rules.minimum != 0 || rules.maximum != 0;
    // While the user types, the first digits may be below the minimum.
    return !hasRange || (*number >= std::min(rules.minimum, 0.0) && *number <= rules.maximum);
}

/// Applies the result of `aid` to the box. This emits the box's signal again, which is ignored.
bool Settle(const TypingBox& box, const QString& message,
            const std::function<TypingResult(const TypedText&, const QString&)>& aid) {
    static bool correcting = false;
    if (correcting)
        return true;
    const QScopedValueRollback guard(correcting, true);

    const TypedText typed = box.read();
    const TypingResult result = aid(typed, GetTagValue(&box.owner, u"PreviousValue"_s));
    if (result.typed != typed)
        box.write(result.typed);
    SetTagValue(&box.owner, u"PreviousValue"_s, result.typed.text);
    if (result.refused)
        Messages::Installed().ShowNotice(message, 2);
    return !result.refused;
}

}  // namespace

TypingResult TypeNumber(const TypedText& typed, const QString& previous, const NumberRules& rules) {
    const TypedText number = WithDecimalSign(typed);
    if (IsAllowed(number.text, rules))
        return {number};
    const QString text = Values::ReadNumber(previous)
                             ? previous
                             : KeepNumberChars(number.text, QString(decimalSign) + u'-');
    const int caret = std::clamp(number.caret - 1, 0, int(text.size()));
    return {.typed = {text, caret}, .refused = true};
}

TypingResult TypeDate(const TypedText& typed) {
    TypedText result{.text = {}, .caret = typed.caret};
    for (qsizetype at = 0; at < typed.text.size(); ++at) {
        const QChar letter = typed.text[at];
        if ((letter >= u'0' && letter <= u'9') || u"/. :"_s.contains(letter))
            result.text += letter;
        else
            result.caret -= at < typed.caret;
    }
    return {.typed = result, .refused = result.text != typed.text};
}

TypingBox::TypingBox(QLineEdit& box)
    : owner(box),
      read([&box] {
          return TypedText{box.text(), box.cursorPosition()};
      }),
      write([&box](const TypedText& typed) {
          box.setText(typed.text);
          box.setCursorPosition(typed.caret);
      }) {}

bool NumberTypingAid(const TypingBox& box, const NumberRules& rules, const QString& message) {
    const bool taken = Settle(box, message, [&](const TypedText& typed, const QString& previous) {
        return TypeNumber(typed, previous, rules);
    });
    if (!taken)
        QApplication::beep();
    return taken;
}

bool DateTypingAid(const TypingBox& box, const QString& message) {
    return Settle(box, message,
                  [](const TypedText& typed, const QString&) { return TypeDate(typed); });
}

bool DropDownTypingAid(const TypingBox& box, bool allowed, const QString& message) {
    return Settle(box, message, [&](const TypedText& typed, const QString& previous) {
        if (allowed || typed.text == previous)
            return TypingResult{typed};
        return TypingResult{.typed = {previous, std::max(typed.caret - 1, 0)},
                            .refused = !typed.text.isEmpty()};
    });
}
