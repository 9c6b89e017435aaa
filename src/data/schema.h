#pragma once

#include <QString>
#include <QStringList>

#include <map>
#include <memory>
#include <optional>
#include <vector>

class Database;
namespace Jet {
struct Query;
}

/// A column as the database declares it.
struct SchemaColumn {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    bool counter = false;
    bool nullable = true;
    bool indexed = false;  ///< an index begins with it and can be used for sorting
    bool unique = false;   ///< a unique index on it alone refuses equal values, also texts that
                           ///< differ only in letter case
    QString defaultValue;  ///< in Jet's SQL: `""`, `0`, or empty
};

struct SchemaTable {
    QString name;
    /// The column that identifies rows and never uses a value again: the counter, otherwise the
    /// hidden column (`hiddenKey`), or "rowid" in tables that another program created. Empty when
    /// there is none.
    QString key;
    std::vector<SchemaColumn> columns;  ///< without the hidden key

    const SchemaColumn* Find(QStringView column) const;
};

struct SchemaIndex {
    QString name;  ///< the name in the database
    bool unique = false;
    bool primary = false;
    QStringList columns;
};

struct SchemaView {
    QString name;
    QString text;  ///< the SELECT as it was written, or SQLite's SQL for a view of another program
    /// Null when the SQL can't be parsed.
    std::shared_ptr<const Jet::Query> query;
};

/// The tables and views of a file, which the translator needs. Each is read when it is first asked
/// for, and all are discarded when the file's schema version changes.
class Schema {
public:
    explicit Schema(Database& database) : m_database(database) {}

    /// Return null when there is no such table or view. Letter case is ignored. The pointers are
    /// valid until `Clear` is called.
    const SchemaTable* FindTable(QStringView name) const;
    const SchemaView* FindView(QStringView name) const;

    /// Returns the indexes, the newest first. An unknown table has none.
    const std::vector<SchemaIndex>& FindIndexes(QStringView table) const;

    /// Returns whether a new row of the table needs a key from `jet_new_key`, as in a replica set.
    bool DrawsKeys(const SchemaTable& table) const;

    void Clear() { m_entries.clear(); }

    /// The key of tables that were created without a counter. It is never listed.
    static constexpr char16_t hiddenKey[] = u"MSysKey";

private:
    struct Entry {
        QString name;
        QString viewSql;  ///< empty for a table
        std::optional<SchemaTable> table;
        std::optional<std::vector<SchemaIndex>> indexes;
        std::optional<SchemaView> view;
    };
    Entry* Find(QStringView name) const;
    SchemaTable ReadTable(const QString& name) const;
    std::vector<SchemaIndex> ReadIndexes(const QString& table) const;

    Database& m_database;
    mutable std::map<QString, Entry> m_entries;  ///< by their names in one letter case
};
