#pragma once

#include <QString>
#include <QStringView>

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace Values {

/// A pattern of the database's LIKE: `%` matches any text, `_` one character, `[0-9]` and `[a-c]`
/// one character of the class, `[!a-c]` one outside it. `[%]`, `[_]` and `[[]` match the character
/// itself, and `*`, `?` and `#` are plain characters. Letter case does not count, and ranges follow
/// the text order, so [А-Я] includes Ё. A `[` without a `]` matches itself, `[]` an empty text, and
/// `[!]` an exclamation mark.
///
/// The pattern is parsed once for any number of rows. A plain text between two `%` is searched for
/// without decoding the rows' texts.
class LikePattern {
public:
    LikePattern() = default;
    explicit LikePattern(QStringView pattern);

    bool Matches(QStringView text) const;
    bool Matches(std::string_view utf8) const;

private:
    struct Range {
        char32_t first;
        char32_t last;
    };
    struct Item {
        enum Kind { AnyRun, AnyCharacter, Character, OneOf, NoneOf } kind;
        char32_t rank = 0;
        std::vector<Range> ranges = {};

        bool Accepts(char32_t rank) const;
    };

    qsizetype AddClass(QStringView pattern);
    void PrepareSearch(QStringView pattern);
    bool Contains(std::string_view utf8) const;
    template <class Text>
    bool MatchesItems(Text text) const;

    std::vector<Item> m_items;
    /// The text between two `%`. `m_steps` holds, for each byte, how far the search can move on
    /// when that byte stands where the last byte of the text should be.
    std::string m_searched;
    std::array<uchar, 256> m_steps = {};
};

}  // namespace Values
