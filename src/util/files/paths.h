#pragma once

#include <QString>
#include <QStringList>

/// Replaces the "\" of a stored path by "/". Older databases contain paths with "\", drive letters
/// and "\\server", and every function of this folder accepts them. When a file or folder exists
/// whose own name contains a "\", that part of the path stays unchanged.
QString FromStoredPath(const QString& path);

/// Returns the folder named by the product title in the user's documents folder, or in the home
/// folder when there is no documents folder, without a "/" at the end. It is created when missing
/// and looked for only once. Throws `FileError` when it can't be created; the program can't run
/// without it.
QString GetDataFolder();

/// Replaces the data folder while the object exists. With an empty path it is looked for anew.
class DataFolderForTests {
public:
    explicit DataFolderForTests(const QString& folder);
    ~DataFolderForTests();
    Q_DISABLE_COPY_MOVE(DataFolderForTests)

private:
    QString m_previous;
};

/// Returns the path of an existing file, or an empty text. A relative name is also looked for in
/// the data folder.
QString FindDataFile(const QString& fileName);
inline bool DataFileExists(const QString& fileName) {
    return !FindDataFile(fileName).isEmpty();
}

/// Returns whether the text begins like "C:\…" or "C:/…".
bool IsDrivePath(const QString& text);
bool IsAbsolutePath(const QString& path);
/// Goes by the "/" at the end, which only folder paths have, and does not look at the disk.
bool IsAbsoluteFilePath(const QString& path);
bool IsAbsoluteFolderPath(const QString& path);
bool HasFolderPart(const QString& path);

/// Joins them with exactly one "/". When one of them is empty, returns the other.
QString CombinePath(const QString& folder, const QString& name);
QString GetFileNameOfPath(const QString& path, bool keepExtension);
/// Returns the three or four letters or digits behind the last dot, otherwise an empty text: "Карта
/// Иванова И.И." has no extension.
QString GetFileExtension(const QString& path);
/// Returns the path itself when it is an existing folder, otherwise the part up to its last "/".
/// Without a "/" the result is empty.
QString GetFolderOfPath(const QString& path, bool cutTrailingSlash = false);
/// Returns the folder that contains the given one. A path with an extension is taken for a file in
/// that folder, unless a folder of that name exists.
QString GetParentFolder(const QString& path, bool trailingSlash = false);

struct FileNameCleaning {
    QString blankReplacement = {};  ///< Blanks stay when it is empty.
    QString colonReplacement = {};  ///< Colons stay when it is empty.
    /// Longer names are shortened; 0 sets no limit.
    qsizetype maxLength = 0;
    QStringList remove = {};
};

/// Turns a text into a file name: one line, without the characters that some file systems refuse,
/// and short enough to append an extension.
QString CleanFileName(const QString& text, const FileNameCleaning& how = {});
