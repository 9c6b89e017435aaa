#pragma once

#include "formats/word/wordbookmarks.h"

#include <functional>

/// A Word document in memory: a template whose bookmarks are filled, or a new one that is written
/// from top to bottom. Failures are thrown as FileError.
class WordDocument {
public:
    struct Setup {
        WordFont font = {};
        bool landscape = false;
    };

    /// Starts an empty A4 document in Russian.
    explicit WordDocument(const Setup& setup);
    /// Works on its own copy of the package, so one opened template serves many documents.
    explicit WordDocument(const Package& package);
    Q_DISABLE_COPY_MOVE(WordDocument)

    /// Finds the bookmarks of body, tables, text boxes, headers and footers.
    WordBookmarks Bookmarks();
    /// Replaces the body by `count` copies of it, each a section on a new page, with headers,
    /// footers, notes and list numbers of its own. `fill` gets each copy's bookmarks and number.
    void Repeat(qsizetype count, const std::function<void(WordBookmarks&, qsizetype)>& fill);

    /// Adds one paragraph for each line of the text.
    void AddParagraph(const QString& text = {}, const WordFont& font = {});
    /// Adds an empty paragraph, with a bookmark unless Word would refuse the name.
    void AddBookmark(const QString& name);
    void AddPicture(const EmbeddedPicture& picture);
    void AddTable(const WordTable& table);

    /// Returns the finished document, to be saved.
    const Package& ToPackage();

private:
    pugi::xml_node AddBlock(std::string_view local);
    /// Word wants a paragraph behind every table, and at least one in the document.
    void EndWithParagraph();

    Package m_package;
    int m_lastId = 0;
    WordPart m_main;
    pugi::xml_node m_body;
    /// The properties of the last section, before which new blocks go.
    pugi::xml_node m_section;
};
