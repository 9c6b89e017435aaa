#pragma once

#include "formats/word/listrestarter.h"
#include "formats/word/wordbookmarks.h"

#include <functional>

/// Builds a new body from filled copies of an unfilled one, inside the same package.
class BodyCopier {
public:
    BodyCopier(Package& package, pugi::xml_node model, int& lastId);

    void AddCopy(const std::function<void(WordBookmarks&)>& fill);
    /// Removes the model and returns the new body.
    pugi::xml_node Finish();

private:
    struct Story {
        WordPart part;
        pugi::xml_node root;
    };

    /// Gives the first section an empty header or footer where only later ones have one. Otherwise
    /// it would inherit that of the copy before it, with another patient's name.
    void StopInheritance();
    /// Gives the copy its own headers and footers where they differ from record to record.
    std::vector<Story> CopyMargins(pugi::xml_node copy);
    void CopyNotes(pugi::xml_node copy, const std::string& kind);
    void RenewIds(const Story& story) const;
    /// Renames the bookmarks, and the references to them, which would show the first record's text.
    void RenameBookmarks(const std::vector<Story>& stories) const;
    void Append(pugi::xml_node copy);

    Package& m_package;
    int& m_lastId;
    WordPart m_main;
    Xml::Namespace w;
    Xml::Namespace r;
    pugi::xml_node m_model;
    pugi::xml_node m_body;
    ListRestarter m_lists;
    /// The headers and footers that each copy needs for itself, by the id of their relationship.
    QHash<QString, PartRelationship> m_ownMargins;
    bool m_first = true;
};
