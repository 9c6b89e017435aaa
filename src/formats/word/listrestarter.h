#pragma once

#include "formats/word/wordpart.h"

#include <map>

/// Makes the numbered lists of a copied body count from their beginning again.
class ListRestarter {
public:
    ListRestarter(Package& package, int& lastId);

    void Restart(const WordPart& main, pugi::xml_node copy);

private:
    /// Returns the `w:numPr` that a paragraph style has or inherits.
    pugi::xml_node NumberingOfStyle(std::string_view style) const;
    /// Returns the id of a new list that looks like the given one, or 0 when there is no such list.
    int AddListLike(int list);

    std::optional<WordPart> m_numbering;
    std::optional<WordPart> m_styles;
    std::map<std::string_view, pugi::xml_node> m_stylesById;
    std::map<int, pugi::xml_node> m_lists;
};
