#pragma once

#include "formats/word/wordpart.h"

#include <set>

/// One place of a bookmark, from its start mark to its end mark. The marks themselves are moved
/// but never deleted, so the ranges of a document stay valid while others are filled.
class BookmarkRange {
public:
    /// The runs that were written at bookmarks. A bookmark that overlaps them leaves them alone.
    using WrittenRuns = std::set<pugi::xml_node>;

    BookmarkRange(const WordPart& part, pugi::xml_node start, pugi::xml_node end);

    void SetText(const QString& text, WrittenRuns& written);
    void SetPicture(const EmbeddedPicture& picture, WrittenRuns& written);
    void SetTable(const WordTable& table, WrittenRuns& written);

private:
    /// Deletes what the bookmark covers and leaves both marks side by side in a paragraph. Returns
    /// the format for new text, which lives in `store`.
    pugi::xml_node Clear(const WrittenRuns& written, pugi::xml_document& store);
    void WidenToWholeFields();
    void NarrowToColumns();
    void MoveStartIntoParagraph(const WrittenRuns& written);
    std::vector<pugi::xml_node> CoveredRuns(const WrittenRuns& written) const;
    pugi::xml_node FindLook(const std::vector<pugi::xml_node>& covered) const;
    void RemoveRun(pugi::xml_node run) const;
    void JoinParagraphs(pugi::xml_node first, pugi::xml_node last) const;
    /// Ends the paragraph before the end mark, which then begins a paragraph of the same look.
    void SplitParagraph();

    bool HoldsMark(pugi::xml_node node) const;
    pugi::xml_node Story(pugi::xml_node node) const;
    /// Returns the next node in document order, without looking into runs.
    pugi::xml_node Following(pugi::xml_node node, pugi::xml_node story) const;

    WordPart m_part;
    Xml::Namespace w;
    pugi::xml_node m_start;
    pugi::xml_node m_end;
};
