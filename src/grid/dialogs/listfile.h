#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// A text file in which users keep and exchange lists, such as filters. Each list follows its name
/// in square brackets; a file without names holds a single list.
struct ListFile {
    struct Section {
        QString name;
        /// The fields of a row are separated by "|".
        QStringList rows;
    };
    std::vector<Section> sections;

    static ListFile FromText(const QString& text);
    QString ToText() const;

    /// Returns the rows of the list with that name, ignoring case, or none when there is no such
    /// list.
    QStringList Rows(const QString& name) const;
};

struct NamedListFile {
    QString name;  ///< The file's name without its folder.
    ListFile lists;
};

/// Asks for a file, proposing `fileName`, and writes it. Returns false when the user cancels or
/// when it fails; a failure is shown.
bool SaveListFile(const ListFile& lists, const QString& fileName);
/// Asks for a file and reads it. Returns nothing when the user cancels or when it fails.
std::optional<NamedListFile> LoadListFile();
