#pragma once

#include <QString>
#include <QStringView>

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace Values {

/// LIKE of the database: `%` any run, `_` one character, `[0-9]`, `[a-c]`, `[!a-c]`; `[%]`, `[_]`
/// and `[[]` stand for the character; `*`, `?` and `#` are plain characters. Letter case does not
/// count, and ranges follow the text order: [А-Я] holds Ё. A `[` that nothing closes stands for
/// itself, `[]` for nothing, `[!]` for an exclamation mark.
///
/// Compiled once, matched a million times: a pattern that is a plain text between two `%` is
/// searched without decoding.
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
    /// The text between two `%` and, for each byte, how far the search may move on when that byte
    /// lies under the last one of the text.
    std::string m_searched;
    std::array<uchar, 256> m_steps = {};
};

}  // namespace Values
