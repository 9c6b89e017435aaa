/*
 * Decodes one UTF-8 character that the inline `TakeRank` doesn't handle itself, and returns the
 * same rank that the UTF-16 overload gives. The text must not be empty.
 */
#include "util/values/ranks.h"

namespace Values {

// Each byte that belongs to no valid character counts as U+FFFD, as when Qt decodes the text.
char32_t TakeRareRank(std::string_view& text) {
    const auto first = uchar(text[0]);
    // Length 0 marks bytes that can't begin a character.
    const size_t length = first < 0xC2   ? 0
                          : first < 0xE0 ? 2
                          : first < 0xF0 ? 3
                          : first < 0xF5 ? 4
                                         : 0;
    // Keeps the payload bits of the first byte: five for length 2, three for length 4.
    char32_t character = first & (0x7F >> length);
    bool whole = length > 0 && text.size() >= length;
    for (size_t i = 1; whole && i < length; ++i) {
        whole = (text[i] & 0xC0) == 0x80;
        character = character << 6 | (text[i] & 0x3F);
    }
    // Refuses overlong spellings: E0 80 80 would give 0, below 0x800.
    constexpr char32_t Smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (!whole || character < Smallest[length] || character > QChar::LastValidCodePoint ||
        QChar::isSurrogate(character)) {
        text.remove_prefix(1);
        return QChar::ReplacementCharacter;
    }
    text.remove_prefix(length);
    return character < 0x10000 ? RankOf(char16_t(character)) : character;
}

}  // namespace Values
