#include "util/values/compare.h"

#include "util/values/ranks.h"

#include <algorithm>

namespace Values {

namespace {

template <class Text>
int CompareRanks(Text left, Text right) {
    while (!left.empty() && !right.empty()) {
        const char32_t leftRank = TakeRank(left);
        const char32_t rightRank = TakeRank(right);
        if (leftRank != rightRank)
            return leftRank < rightRank ? -1 : 1;
    }
    return int(!left.empty()) - int(!right.empty());
}

/// Returns where the character begins that contains the byte at `position`.
size_t CharacterStart(std::string_view text, size_t position) {
    for (size_t i = position; i > 0 && i + 3 > position && uchar(text[i - 1]) >= 0x80;) {
        if (uchar(text[--i]) >= 0xC0)
            return i;
    }
    return position;
}

// ASCII and Russian letters get sort keys of one byte, so that names sort faster. Characters that
// sort between them get two bytes, and those that sort after them three or four.
constexpr char32_t FirstLetter = 0x42F;  // the rank of "а"
constexpr char32_t LastLetter = 0x44F;   // the rank of "я"
constexpr uchar BetweenKeys = 0x80;
constexpr uchar LetterKeys = BetweenKeys + ((FirstLetter - 0x80) >> 8) + 1;
constexpr uchar BehindKeys = LetterKeys + (LastLetter - FirstLetter) + 1;

char* WriteKey(char32_t rank, char* to) {
    if (rank < 0x80) {
        *to++ = char(rank);
    } else if (rank < FirstLetter) {
        *to++ = char(BetweenKeys + ((rank - 0x80) >> 8));
        *to++ = char(rank - 0x80);
    } else if (rank <= LastLetter) {
        *to++ = char(LetterKeys + (rank - FirstLetter));
    } else {
        *to++ = char(BehindKeys + (rank >> 16));
        *to++ = char(rank >> 8);
        *to++ = char(rank);
    }
    return to;
}

}  // namespace

int compareText(QStringView left, QStringView right) {
    return CompareRanks(left, right);
}

int compareText(std::string_view left, std::string_view right) {
    // Neighbours in a sort mostly begin alike, and equal bytes need not be decoded.
    const auto [differs, _] = std::ranges::mismatch(left, right);
    const size_t common = CharacterStart(left, differs - left.begin());
    return CompareRanks(left.substr(common), right.substr(common));
}

void AppendSortKey(std::string_view text, std::string& key) {
    const size_t start = key.size();
    key.resize(start + 3 * text.size());  // an invalid byte grows to three
    char* to = key.data() + start;
    while (!text.empty())
        to = WriteKey(TakeRank(text), to);
    key.resize(to - key.data());
}

}  // namespace Values
