#include "grid/filters/quicksearch.h"

#include "sql/fieldtypes.h"
#include "sql/text/likewildcards.h"
#include "util/text/editmask.h"
#include "util/values/date.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Few digits are compared as they are written, so the list would be empty between the third and
/// the fifth of "94838", and nobody would type on. So they may stand apart here.
QString FewDigitsPattern(const QString& typed) {
    QString digits = typed;
    digits.removeIf([](QChar sign) { return !sign.isDigit(); });
    // The 8 that is dialled first may be stored as +7.
    if (digits.startsWith(u'7') || digits.startsWith(u'8'))
        digits.remove(0, 1);
    return u'*' + digits.split(QString(), Qt::SkipEmptyParts).join(u'*') + u'*';
}

}  // namespace

FilterRow QuickSearchRow(const SearchedField& field, const QString& typed) {
    FilterRow row{.conjunction = u"И"_s, .field = field.caption, .op = u"LIKE"_s};
    row.value = typed + u'*';
    if (IsTextFieldType(field.type)) {
        // Without punctuation in the mask, people type a number from its beginning.
        const bool isNumber =
            IsPunctuatedMask(field.mask) &&
            std::ranges::none_of(typed, [](QChar sign) { return sign.isLetter(); });
        if (isNumber && SoughtDigits(typed, field.mask).isEmpty()) {
            row.value = FewDigitsPattern(typed);
        } else {
            row.op = isNumber ? u"Содержит"_s : u"Начинается с"_s;
            row.value = typed;
        }
    } else if (IsDateFieldType(field.type) && Values::ReadDate(typed)) {
        row.op = u">="_s;
        row.value = typed;
    } else if (IsDateFieldType(field.type) || field.type == 0) {
        row.field = field.name;
    }
    return row;
}

FilterRow CellTextRow(const QString& caption, const QString& text) {
    // These separate alternatives and stored filters, or are spelled in several ways.
    static const QRegularExpression separators(u"[;|~]"_s);
    static const QRegularExpression lineBreaks(u"[\\r\\n]+"_s);
    constexpr qsizetype longest = 1000;  // servers refuse long patterns
    FilterRow row{.conjunction = u"И"_s, .field = caption, .op = u"="_s, .value = text};
    if (text.size() <= longest && !text.contains(separators) && !text.contains(lineBreaks))
        return row;
    row.op = u"LIKE"_s;
    row.value = ToProgramWildcards(EscapeLike(text.left(longest)));
    row.value.replace(separators, u"?"_s).replace(lineBreaks, u"*"_s);
    if (text.size() > longest)
        row.value += u'*';
    return row;
}
