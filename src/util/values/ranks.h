#pragma once

#include <QStringView>

#include <array>
#include <string_view>

/// How texts are read to be compared: character by character, each as its place in the text order.
namespace Values {

/// U+0400 to U+045F. The capitals fold away and leave their places free, so а to е move down by
/// one and make room for ё before ж.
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
        return u'?';  // what a lone one becomes on its way into the database
    // The Kelvin sign is no k: so plain Latin text is found by its bytes.
    const auto folded = char16_t(QChar::toLower(char32_t(character)));
    return folded < 0x80 ? character : folded;
}

/// Takes the first character off a text that is not empty.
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
