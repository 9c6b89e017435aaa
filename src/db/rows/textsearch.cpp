/*
 * Finds the rows whose field matches a text, in two stages. Candidates filters a clone with a
 * rough LIKE pattern, and ScanRows then puts each remaining value to TextSearch::Matches, which
 * alone decides. The pattern may let too much through but must admit whatever Matches accepts, or
 * rows are lost, so the two have to be changed together. FindNext first tries the rows close to
 * the current one, while FindAll goes straight to the candidates. Reading happens on clones, which
 * keeps the caller's current row where it is.
 */
#include "db/rows/textsearch.h"

#include "data/dberror.h"
#include "data/recordset.h"
#include "sql/filters/texttest.h"
#include "util/text/editmask.h"
#include "util/text/listedtexts.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/trim.h"
#include "util/values/value.h"

#include <QRegularExpression>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

/// Returns whether the mask gives the text more spellings than the typed one.
bool HasMoreSpellings(const TextSearch& search) {
    // A text that the mask can't fill counts as unchanged here. It may still have more spellings
    // through its digits.
    return !search.useMask && !search.editMask.isEmpty() &&
           (FillEditMask(search.text, search.editMask).value_or(search.text) != search.text ||
            !SoughtDigits(search.text.trimmed(), search.editMask).isEmpty());
}

/// Returns a pattern for LIKE that every match meets. Other values may meet it too.
QString CoarsePattern(const TextSearch& search) {
    if (HasMoreSpellings(search)) {
        // Only punctuation may differ, and the first digit: 7 or 8.
        QString signs = search.text;
        signs.removeIf([](QChar sign) { return !sign.isLetterOrNumber(); });
        // The first character is dropped because it may differ, and the others may have anything
        // between them: "8 (912) 34" leaves "891234" and gives "%9%1%2%3%4%".
        return u'%' + signs.mid(1).split(QString(), Qt::SkipEmptyParts).join(u'%') + u'%';
    }
    static const QRegularExpression characterClass(uR"(\[[^\]]*\])"_s);
    QString text = search.useMask ? search.text : WithoutBlanksBehind(search.text);
    const bool hasBlankBehind = text != search.text;
    // A character class is widened to any text, which Matches narrows again: "A[0-9]#" becomes
    // "A*#" and then "A%_".
    if (search.useMask)
        text.replace(characterClass, u"*"_s);
    QString pattern;
    // Signs that LIKE would read as wildcards are put in brackets when they are meant literally,
    // so "50%" becomes "50[%]".
    for (const QChar sign : std::as_const(text)) {
        if (search.useMask && sign == u'*')
            pattern += u'%';
        else if (search.useMask && (sign == u'?' || sign == u'#'))
            pattern += u'_';
        else if (sign == u'%' || sign == u'_' || sign == u'[')
            pattern += u'[' + QString(sign) + u']';
        else
            pattern += sign;
    }
    // Matches compares both texts after WithoutYo, so the pattern has to admit either spelling.
    pattern = WithEitherYo(pattern);
    // The conditions for a whole match mirror those in Matches. A blank behind the text opens the
    // pattern at both ends, since Matches then also accepts the value without that blank. Letter
    // case is left to Matches.
    const bool isWhole = search.wholeField && (search.useMask || !HasLikeWildcards(search.text));
    return isWhole && !hasBlankBehind ? pattern : u'%' + pattern + u'%';
}

/// Tests the rows from `first` to `last` in steps of 1 or -1, and returns the bookmarks of up to
/// `limit` matches.
QVariantList ScanRows(const TextSearch& search, Recordset& rows, qint64 first, qint64 last,
                      int step, qsizetype limit) {
    const int field = rows.FieldIndex(search.field);
    const int type = rows.Fields(search.field).Type();
    QVariantList found;
    // Multiplying by the step makes one test serve both directions. A range that is already past
    // its end, such as 0 to 1 with step -1, reads nothing.
    for (qint64 row = first; (last - row) * step >= 0 && found.size() < limit; row += step) {
        try {
            if (search.Matches(rows.ValueAt(row, field), type))
                found += rows.BookmarkAt(row);
        } catch (const DbError& error) {
            // A row that has gone meanwhile is skipped. Other errors end the search, so that it
            // doesn't pass for one without matches.
            if (error.kind() != DbError::Kind::RowGone)
                throw;
        }
    }
    return found;
}

/// The rows that can match, in the order of the searched ones. They count from 1.
class Candidates {
public:
    Candidates(const TextSearch& search, const Recordset& rows);

    qint64 Count() const { return m_rows->RecordCount(); }
    /// Returns how many stand before this position of the searched rows.
    qint64 CountBefore(qint64 position) const;
    QVariantList Scan(qint64 first, qint64 last, int step, qsizetype limit) const;

private:
    // Held by reference, so the search must outlive this object.
    const TextSearch& m_search;
    // This clone stays unfiltered and translates a candidate's bookmark into its position among
    // the searched rows. Members are initialized in the order of declaration, so `m_rows` has to
    // stand before `m_type`, which reads it.
    const std::unique_ptr<Recordset> m_all;
    const std::unique_ptr<Recordset> m_rows;
    const int m_type = m_rows->Fields(m_search.field).Type();
};

Candidates::Candidates(const TextSearch& search, const Recordset& rows)
    : m_search(search), m_all(rows.Clone()), m_rows(rows.Clone()) {
    const QString field = u'[' + search.field + u']';
    // A yes/no field has three cases. If the text matches No, there is no filter, since it would
    // lose the Null rows. If it matches Yes, the filter asks for True. Any other text, such as
    // "abc", gets a condition that leaves no rows.
    if (m_type != Ado::Boolean)
        m_rows->SetFilter(field + u" LIKE "_s + QuoteValue(CoarsePattern(search)));
    // Null counts as No, which a filter can't say.
    else if (!search.Matches(false, m_type))
        m_rows->SetFilter(field + (search.Matches(true, m_type) ? u" = True"_s : u" LIKE ''"_s));
}

qint64 Candidates::CountBefore(qint64 position) const {
    const auto numbers = std::views::iota(1, int(Count()) + 1);
    const auto isBefore = [&](int number) {
        m_all->SetBookmark(m_rows->BookmarkAt(number));
        return m_all->AbsolutePosition() < position;
    };
    // Candidates keep the order of the searched rows, so their positions ascend and a binary
    // search will do. With candidates on rows 3, 8 and 15, position 9 gives 2. Positions up to 1
    // have nothing before them, which also covers a missing current row.
    return position <= 1 ? 0 : std::ranges::partition_point(numbers, isBefore) - numbers.begin();
}

QVariantList Candidates::Scan(qint64 first, qint64 last, int step, qsizetype limit) const {
    return ScanRows(m_search, *m_rows, first, last, step, limit);
}

/// A frequent text is among the next rows, which saves filtering the whole table for it.
QVariantList ScanNearby(const TextSearch& search, const Recordset& rows) {
    constexpr qint64 nearby = 200;
    const qint64 current = rows.AbsolutePosition();
    if (current < 1)
        return {};
    const std::unique_ptr<Recordset> clone = rows.Clone();
    // The current row itself is left out in both directions. On the first row, going up gives the
    // range 0 to 1, which is empty.
    if (search.direction == TextSearch::Direction::Up)
        return ScanRows(search, *clone, current - 1, std::max<qint64>(current - nearby, 1), -1, 1);
    return ScanRows(search, *clone, current + 1, std::min(current + nearby, rows.RecordCount()), 1,
                    1);
}

}  // namespace

bool TextSearch::Matches(const QVariant& value, int adoType) const {
    // Null converts to false and so is found as No. This has to come before the test for a missing
    // value, which would reject it.
    if (adoType == Ado::Boolean)
        return value.toBool() ? text == u"1" || text.toLower() == u"да"
                              : text == u"0" || text.toLower() == u"нет";
    if (!Values::HasValue(value))
        return false;
    const QString shown = WithoutYo(Values::ToText(value));
    const QString sought = WithoutYo(text);
    // Without `wholeField` the mask may match anywhere, so "a?c" is tested as "*a?c*".
    if (useMask)
        return IsLike(shown, wholeField ? sought : QString(u'*' + sought + u'*'), matchCase);
    // The original text goes to the filter test, along with the edit mask that gives it further
    // spellings.
    if (HasMoreSpellings(*this)) {
        const auto* op = FilterOperator::Find(wholeField ? u"="_s : u"Содержит"_s);
        return TestText(*op, text, editMask).Matches(value);
    }
    const Qt::CaseSensitivity letterCase = matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive;
    const bool isWhole = wholeField && !HasLikeWildcards(sought);
    const auto has = [&](const QString& part) {
        return isWhole ? shown.compare(part, letterCase) == 0 : shown.contains(part, letterCase);
    };
    if (has(sought))
        return true;
    // As in filters, a blank behind the text may also be the end of the value.
    const QString words = WithoutBlanksBehind(sought);
    // "Road " thus finds "Main Road", where the value ends with the word, but not "Roadside". For
    // a whole field, both "Road" and "Road " match.
    return words != sought &&
           (has(words + u' ') || (isWhole ? has(words) : shown.endsWith(words, letterCase)));
}

QVariant TextSearch::FindNext(const Recordset& rows) const {
    // A hit here is the nearest one in the direction of the search, so the candidates needn't be
    // filtered at all.
    if (const QVariantList near = ScanNearby(*this, rows); !near.isEmpty())
        return near.first();
    const Candidates candidates(*this, rows);
    const qint64 current = rows.AbsolutePosition();
    if (direction == Direction::Up)
        return candidates.Scan(candidates.CountBefore(current), 1, -1, 1).value(0, Values::Null());
    // Counts the candidates up to and including the current row. With candidates on rows 3, 8 and
    // 15 and row 8 current, it is 2: the scan begins at row 15, and `All` then goes round through
    // 3 to 8 itself.
    const qint64 passed = candidates.CountBefore(current + 1);
    QVariantList found = candidates.Scan(passed + 1, candidates.Count(), 1, 1);
    if (found.isEmpty() && direction == Direction::All)
        found = candidates.Scan(1, passed, 1, 1);
    return found.value(0, Values::Null());
}

QVariantList TextSearch::FindAll(const Recordset& rows, qsizetype limit) const {
    const Candidates candidates(*this, rows);
    const qint64 current = rows.AbsolutePosition();
    // The current row is left out when going down or up, and included for `All`. Scanning runs
    // downwards in each case, so with `Up` the limit keeps the topmost matches, not the nearest.
    const qint64 first = direction == Direction::Down ? candidates.CountBefore(current + 1) + 1 : 1;
    const qint64 last =
        direction == Direction::Up ? candidates.CountBefore(current) : candidates.Count();
    return candidates.Scan(first, last, 1, limit);
}
