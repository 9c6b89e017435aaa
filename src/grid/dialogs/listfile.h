#pragma once

#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// Rows of lists as users keep and exchange them in a text file: each list under its name in
/// brackets. A file without names is one list.
struct ListFile {
    struct Section {
        QString name;
        /// Fields are divided by "|".
        QStringList rows;
    };
    std::vector<Section> sections;

    static ListFile FromText(const QString& text);
    QString ToText() const;

    /// Empty when the file has no such list. Letter case of the name does not count.
    QStringList Rows(const QString& name) const;
};

struct NamedListFile {
    QString name;  ///< of the file, without its folder
    ListFile lists;
};

/// Asks for a file, proposing `fileName`, and writes it. Returns false when the user cancels or
/// when it fails; a failure is shown.
bool SaveListFile(const ListFile& lists, const QString& fileName);
/// Asks for a file and reads it. Returns nothing when the user cancels or when it fails.
std::optional<NamedListFile> LoadListFile();
