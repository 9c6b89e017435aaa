#pragma once

#include "reports/writers/htmltable.h"

#include <QHash>
#include <QString>

#include <optional>

/// Fills the names in square brackets of an HTML template: the table's name, a field by name or
/// caption, a sub-table, a global constant, or "[tblTable].[Field]" for a field of a sub-table's
/// current row or of a joined record. The ending "_прописью" or "_spell" asks for an amount in
/// words. One object serves a whole run, and tells of each unknown name and each constant without a
/// value once.
class HtmlFieldFiller {
public:
    /// `tables` says whether the tables that are put in get headings and totals.
    explicit HtmlFieldFiller(const RowSource& rows, const HtmlTableOptions& tables = {})
        : m_rows(rows), m_tables(tables) {}

    /// Without a record, fields and sub-tables are blank. What was put in is not searched again,
    /// and a name that stands for nothing stays as written.
    QString Fill(QStringView text, const std::optional<SourceRecord>& record);
    /// Returns a table of the rows, or only its contents when `before` has just opened a table.
    QString Table(const RowSource& rows, QStringView before) const;

private:
    using Record = std::optional<SourceRecord>;

    std::optional<QString> Resolve(const QString& name, QStringView before, const Record& record);
    std::optional<QString> FieldOfTable(const QString& table, const QString& field,
                                        const Record& record);
    std::optional<QString> Constant(const QString& name);
    void TellUnresolved(const QString& name);

    const RowSource m_rows;
    const HtmlTableOptions m_tables;
    /// The names that are no fields. An empty value marks one that is no constant either.
    QHash<QString, QString> m_constants;
    QStringList m_told;
};
