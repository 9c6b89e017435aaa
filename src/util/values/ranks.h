#pragma once

#include <QStringView>

#include <array>
#include <string_view>

/// Texts are compared by ranks: the rank of a character is its position in the text order.
namespace Values {

/// The ranks of U+0400 to U+045F. Capitals have the ranks of their small letters. а to е are one
/// lower than their codes, which makes room for ё before ж.
inline constexpr auto CyrillicRanks = [] {
    std::array<char16_t, 0x60> ranks{};
    for (char16_t i = 0; i < ranks.size(); ++i) {
        const char16_t letter = i < 0x10 ? i + 0x450 : i < 0x30 ? i + 0x420 : i + 0x400;
        const bool movesDown = letter >= u'а' && letter <= u'е';
        ranks[i] = letter == u'ё' ? u'е' : movesDown ? letter - 1 : letter;
    }
    return ranks;
}();

inline char16_t RankOf(char16_t character) {
    if (character < 0x80)
        return character >= u'A' && character <= u'Z' ? character + 0x20 : character;
    if (const unsigned i = character - 0x400u; i < CyrillicRanks.size())
        return CyrillicRanks[i];
    if (QChar::isSurrogate(character))
        return u'?';  // the database stores a lone surrogate as "?"
    // The Kelvin sign must not equal k. So plain Latin text can be searched for byte by byte.
    const auto folded = char16_t(QChar::toLower(char32_t(character)));
    return folded < 0x80 ? character : folded;
}

/// Removes the first character from a text, which must not be empty, and returns its rank.
inline char32_t TakeRank(QStringView& text) {
    const char16_t first = text[0].unicode();
    if (QChar::isHighSurrogate(first) && text.size() > 1 && text[1].isLowSurrogate()) {
        const char32_t character = QChar::surrogateToUcs4(first, text[1].unicode());
        text = text.sliced(2);
        return character;
    }
    text = text.sliced(1);
    return RankOf(first);
}

char32_t TakeRareRank(std::string_view& text);

inline char32_t TakeRank(std::string_view& text) {
    const auto first = uchar(text[0]);
    if (first < 0x80) {
        text.remove_prefix(1);
        return RankOf(first);
    }
    if ((first == 0xD0 || first == 0xD1) && text.size() > 1 && (text[1] & 0xC0) == 0x80) {
        const char16_t character = (first & 0x1F) << 6 | (text[1] & 0x3F);
        text.remove_prefix(2);
        return RankOf(character);
    }
    return TakeRareRank(text);
}

}  // namespace Values
