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

/// A column as the file declares it.
struct SchemaColumn {
    QString name;
    int type = 0;  ///< ADO type
    int size = 0;
    bool counter = false;
    bool nullable = true;
    bool indexed = false;  ///< an index begins with it, so it gives an order
    bool unique = false;   ///< an index of its own keeps out values that the dialect calls equal
    QString defaultValue;  ///< as Jet text: `""`, `0`, or empty
};

struct SchemaTable {
    QString name;
    /// The column that tells rows apart and never gives a key twice: the counter, else the hidden
    /// one (`hiddenKey`), else "rowid" for tables that another program made. Empty: none.
    QString key;
    std::vector<SchemaColumn> columns;  ///< without the hidden key

    const SchemaColumn* Find(QStringView column) const;
};

struct SchemaIndex {
    QString name;  ///< as the file has it
    bool unique = false;
    bool primary = false;
    QStringList columns;
};

struct SchemaView {
    QString name;
    QString text;  ///< the Jet SELECT word for word; of another program's view what SQLite holds
    /// Nothing when the text no longer parses.
    std::shared_ptr<const Jet::Query> query;
};

/// Tables and views as the translator needs them: read from the file when first asked for, and
/// thrown away whole when the file's schema version changes.
class Schema {
public:
    explicit Schema(Database& database) : m_database(database) {}

    /// Letter case does not count. Nothing when there is no such table or view. What is handed out
    /// stays where it is until `Clear`.
    const SchemaTable* FindTable(QStringView name) const;
    const SchemaView* FindView(QStringView name) const;

    /// The newest first; none of a table that is not there.
    const std::vector<SchemaIndex>& FindIndexes(QStringView table) const;

    /// Returns whether a new row of the table needs a key from `jet_new_key`, as in a replica set.
    bool DrawsKeys(const SchemaTable& table) const;

    void Clear() { m_entries.clear(); }

    /// The key of tables that were created without a counter. No list shows it.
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
