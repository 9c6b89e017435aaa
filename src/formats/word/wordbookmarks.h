#pragma once

#include "formats/word/bookmarkrange.h"

#include <QHash>

/// The bookmarks of a document, or of one copy of its body, ready to be filled. It must not outlive
/// the document. What is written replaces what the bookmark covers, at all places of that name.
class WordBookmarks {
public:
    /// Adds the bookmarks under `scope`, and the text form fields that have a name but no bookmark.
    void Collect(const WordPart& part, pugi::xml_node scope);

    /// In the order of the document, each once. Word's own, which begin with "_", are left out.
    const QStringList& Names() const { return m_names; }

    /// Writes in the format of the text there. A line end starts a paragraph of the same look.
    void SetText(const QString& name, const QString& text);
    /// The paragraph ends behind the picture.
    void SetPicture(const QString& name, const EmbeddedPicture& picture);
    void SetTable(const QString& name, const WordTable& table);

private:
    QStringList m_names;
    QHash<QString, std::vector<BookmarkRange>> m_ranges;
    BookmarkRange::WrittenRuns m_written;
};

/// Returns whether Word takes the name: a letter, then letters, digits and "_", 40 in all.
bool IsWordBookmarkName(const QString& name);
