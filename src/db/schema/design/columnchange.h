#pragma once

#include "sql/text/renaming.h"

#include <QString>

/// A column that gets another name or caption, or goes. It changes the places where a stored text
/// names that column, and remembers whether there were any.
class ColumnChange {
public:
    static ColumnChange Renamed(const FieldRenaming& renaming);
    static ColumnChange Recaptioned(const FieldRenaming& field, const QString& oldCaption,
                                    const QString& newCaption);
    static ColumnChange Removed(const QString& table, const QString& field);

    bool IsRemoval() const { return m_isRemoval; }
    bool Concerns(const QString& table) const { return m_renaming.Concerns(table); }
    const QStringList& Tables() const { return m_renaming.tables; }
    const QString& OldName() const { return m_renaming.from; }
    const QString& NewName() const { return m_renaming.to; }

    // Each of these returns true when the text needs a column that goes, and leaves it as it is
    // then. Otherwise it puts the new name or caption into the text.

    /// For the internal name of a field of the table.
    bool Field(const QString& table, QString& name);
    /// For a name or a caption.
    bool Column(const QString& table, QString& nameOrCaption);
    /// For a statement or an expression.
    bool Sql(QString& sql, const TextContext& context);
    /// For a value that is SQL over the table's record only when "Формула: " stands before it.
    bool Formula(const QString& table, QString& value);
    /// For a path that names fields of the table's record: "<Folder>/<ID>.docx".
    bool Path(const QString& table, QString& path);

    /// Returns whether any text named the column since the last call.
    bool TakeMentioned() { return std::exchange(m_isMentioned, false); }

private:
    explicit ColumnChange(FieldRenaming renaming);
    bool Settle(QString& text, const QString& changed);
    QString WithReferencesRenamed(QString text, const QString& table, bool isPath) const;

    FieldRenaming m_renaming;
    QString m_caption;
    QString m_newCaption;
    bool m_isRemoval = false;
    bool m_isMentioned = false;
};
