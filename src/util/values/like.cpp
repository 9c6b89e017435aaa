/*
 * Parses a LIKE pattern into items and matches texts against them. Characters are compared by the
 * ranks that `TakeRank` takes off the front of a text, so one template serves both UTF-16 and
 * UTF-8. A plain text between two `%` also gets a table of steps, with which UTF-8 texts are
 * searched byte by byte from the end of the wanted text.
 */
#include "util/values/like.h"

#include "util/values/compare.h"
#include "util/values/ranks.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace Values {

LikePattern::LikePattern(QStringView pattern) {
    // The items are built even when the fast search applies, since the overload for QStringView
    // uses them alone.
    PrepareSearch(pattern);
    while (!pattern.empty()) {
        const QChar first = pattern[0];
        if (first == u'[') {
            pattern = pattern.sliced(AddClass(pattern));
        } else if (first == u'%' || first == u'_') {
            m_items.push_back({first == u'%' ? Item::AnyRun : Item::AnyCharacter});
            pattern = pattern.sliced(1);
        } else {
            m_items.push_back({Item::Character, TakeRank(pattern)});
        }
    }
}

/// Adds the class "[...]" at the start of the pattern, and returns its length.
qsizetype LikePattern::AddClass(QStringView pattern) {
    const qsizetype end = pattern.indexOf(u']');
    if (end < 0) {
        m_items.push_back({Item::Character, u'['});
        return 1;
    }
    QStringView members = pattern.sliced(1, end - 1);
    if (members.empty())
        return end + 1;
    Item item{Item::OneOf};
    if (members.size() > 1 && members[0] == u'!') {
        item.kind = Item::NoneOf;
        members = members.sliced(1);
    }
    while (!members.empty()) {
        const char32_t first = TakeRank(members);
        char32_t last = first;
        // A hyphen makes a range only between two members; in `[a-]` and `[-a]` it is a member
        // itself. The bounds are sorted below, so `[c-a]` equals `[a-c]`.
        if (members.size() > 1 && members[0] == u'-') {
            members = members.sliced(1);
            last = TakeRank(members);
        }
        item.ranges.push_back({std::min(first, last), std::max(first, last)});
    }
    m_items.push_back(std::move(item));
    return end + 1;
}

inline bool LikePattern::Item::Accepts(char32_t character) const {
    if (kind == Character)
        return character == rank;
    if (kind == AnyCharacter)
        return true;
    const bool found = std::ranges::any_of(ranges, [character](const Range& range) {
        return character >= range.first && character <= range.last;
    });
    return found == (kind == OneOf);
}

// `retry` remembers where the items behind the last `%` began to match. With `%ab` and "aab" the
// first a matches, but the second is no b; `retry` then moves on to "ab", and the items behind the
// `%` start again there.
template <class Text>
bool LikePattern::MatchesItems(Text text) const {
    size_t item = 0;
    size_t afterRun = 0;
    Text retry;
    for (;;) {
        if (item < m_items.size() && m_items[item].kind == Item::AnyRun) {
            if (++item == m_items.size())
                return true;
            afterRun = item;
            retry = text;
        } else if (text.empty()) {
            // There is no retry here: more text for a `%` would leave even less for the remaining
            // items.
            return item == m_items.size();
        } else if (item < m_items.size() && m_items[item].Accepts(TakeRank(text))) {
            ++item;
        } else if (afterRun == 0) {
            // Once a `%` has been passed, `afterRun` is at least 1, so 0 means that there is no
            // other place to start from.
            return false;
        } else {
            // Only the last `%` can have to match more text: the items before it already match at
            // their first possible place.
            TakeRank(retry);
            for (text = retry; !text.empty(); retry = text) {
                if (m_items[afterRun].Accepts(TakeRank(text)))
                    break;
            }
            if (retry.empty())
                return false;
            item = afterRun + 1;
        }
    }
}

bool LikePattern::Matches(QStringView text) const {
    return MatchesItems(text);
}

bool LikePattern::Matches(std::string_view utf8) const {
    return m_searched.empty() ? MatchesItems(utf8) : Contains(utf8);
}

/// The fast search works only for ASCII and Russian letters: there both letter cases have the same
/// number of bytes, and no other character is equal to them.
void LikePattern::PrepareSearch(QStringView pattern) {
    if (pattern.size() < 3 || pattern.front() != u'%' || pattern.back() != u'%')
        return;
    const QStringView text = pattern.sliced(1, pattern.size() - 2);
    const bool plain = std::ranges::all_of(text, [](QChar character) {
        return character < u'\x80' ? !"%_["_L1.contains(character)
                                   : character >= u'\x400' && character < u'\x460';
    });
    if (!plain)
        return;
    m_searched = text.toString().toLower().toStdString();
    const std::string capitals = text.toString().toUpper().toStdString();
    const size_t last = m_searched.size() - 1;
    // A byte that does not occur allows a move by the whole length. For "abc" the steps are 2 for
    // a, 1 for b, 0 for c and 3 for other bytes; a repeated byte keeps its last and smallest step.
    // The cap at 255 fits the type and only makes moves shorter.
    m_steps.fill(uchar(std::min<size_t>(last + 1, 255)));
    for (size_t i = 0; i <= last; ++i) {
        const auto step = uchar(std::min<size_t>(last - i, 255));
        m_steps[uchar(m_searched[i])] = m_steps[uchar(capitals[i])] = step;
    }
}

bool LikePattern::Contains(std::string_view utf8) const {
    for (size_t end = m_searched.size(); end <= utf8.size();) {
        const size_t step = m_steps[uchar(utf8[end - 1])];
        if (step == 0 &&
            compareText(utf8.substr(end - m_searched.size(), m_searched.size()), m_searched) == 0)
            return true;
        // In "xxabc" the search for "abc" meets a at the third byte, moves on by 2 and finds the
        // text. After a failed comparison the step is 0, and without the minimum of 1 the loop
        // would not end.
        end += std::max<size_t>(step, 1);
    }
    return false;
}

}  // namespace Values
