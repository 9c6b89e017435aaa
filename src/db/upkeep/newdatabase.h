#pragma once

#include <QString>
#include <QStringList>

#include <vector>

/// A table whose rows the user can have deleted, or left out of a new database.
struct ClearableTable {
    QString name;
    /// "Пациенты (tblMain)", or the name alone when the table has no caption.
    QString text;
    /// It is emptied unless the user says otherwise.
    bool proposed = true;
};
/// Throws when the database can't be read.
std::vector<ClearableTable> GetClearableTables();

/// Returns whether the user may make a new database now, and shows a box when not.
[[nodiscard]] bool MayCreateDb();
/// Returns the full path for a name that the user typed. A relative name lies in the data folder.
QString NewDbPath(const QString& typedName);
/// Returns whether a new database can be stored at the path, and shows a box when not.
[[nodiscard]] bool CanStoreDbAt(const QString& path, const QString& boxTitle = {});

struct NewDatabase {
    QString path;
    /// These keep their structure and get no rows.
    QStringList clearTables = {};
    /// Creates all tables and views anew, where otherwise the file is copied. A copy from a
    /// server is always made so.
    bool recreateStructure = false;
    /// The global constants, such as the organisation and its bank account, lose their values.
    bool clearConstants = false;
};
/// Makes a database with the structure and settings of the open one, and offers to open it. The
/// copy of a file has no saved filters. A file at the path is replaced when the new one is whole.
/// Returns false when nothing was made; the user has been told why.
[[nodiscard]] bool CreateAccessDb(const NewDatabase& database);
