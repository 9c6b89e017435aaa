#pragma once

#include <QString>
#include <QStringList>

/// Paths are divided by "/". Older databases hold paths with "\", drive letters and "\\server";
/// every function of this folder takes them too and reads "\" as "/", but a file or folder whose
/// very name holds a "\" is taken as it is when it exists. Results are written with "/".
QString FromStoredPath(const QString& path);

/// The folder named by the product title in the user's documents folder, or in the home folder
/// where there is none; made when missing. Worked out once and kept. Without a "/" at the end.
/// Raises FileError when it can't be made: the program can't go on then.
QString GetDataFolder();

/// Puts the data folder elsewhere while it lives; an empty one is worked out anew.
class DataFolderForTests {
public:
    explicit DataFolderForTests(const QString& folder);
    ~DataFolderForTests();
    Q_DISABLE_COPY_MOVE(DataFolderForTests)

private:
    QString m_previous;
};

/// The path of an existing file; a relative name is also looked for in the data folder. Empty
/// when there is none.
QString FindDataFile(const QString& fileName);
inline bool DataFileExists(const QString& fileName) {
    return !FindDataFile(fileName).isEmpty();
}

/// "C:\…" or "C:/…".
bool IsDrivePath(const QString& text);
bool IsAbsolutePath(const QString& path);
/// By the "/" at the end: the disk is not asked.
bool IsAbsoluteFilePath(const QString& path);
bool IsAbsoluteFolderPath(const QString& path);
bool HasFolderPart(const QString& path);

/// Joined by exactly one "/"; with one of them empty it is the other.
QString CombinePath(const QString& folder, const QString& name);
QString GetFileNameOfPath(const QString& path, bool keepExtension);
/// Three or four letters or digits behind the last dot, else nothing: "Карта Иванова И.И." has no
/// extension.
QString GetFileExtension(const QString& path);
/// The path itself when it is an existing folder, else up to its last "/" (empty without one).
QString GetFolderOfPath(const QString& path, bool cutTrailingSlash = false);
/// The folder that holds the given folder; a path with an extension is a file and stands for its
/// folder, unless a folder of that name exists.
QString GetParentFolder(const QString& path, bool trailingSlash = false);

struct FileNameCleaning {
    QString blankReplacement = {};  ///< Empty: blanks stay.
    QString colonReplacement = {};  ///< Empty: colons stay.
    qsizetype maxLength = 0;
    QStringList remove = {};
};

/// A text as a file name: one line, without the characters that some disk refuses, and short
/// enough for an extension behind it.
QString CleanFileName(const QString& text, const FileNameCleaning& how = {});
