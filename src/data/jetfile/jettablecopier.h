#pragma once

#include "data/declaration.h"
#include "data/jetfile/jetconversion.h"
#include "data/jetfile/jetlosses.h"
#include "data/jetfile/jettable.h"
#include "data/sqlite/statement.h"

class Connection;

/// Returns the name in a form that the new file accepts and that nothing else has yet.
QString FreeJetName(QString name, const std::function<bool(const QString&)>& isTaken);

/// Copies one table with its rows, counter and indexes.
class JetTableCopier {
public:
    JetTableCopier(JetTable& from, Connection& to, JetLosses& losses);

    /// Calls `rowDone` for each row.
    JetConversion::Table Copy(const std::function<void()>& rowDone);
    /// Returns the defaults that the new table lacks.
    const std::vector<JetConversion::CalculatedDefault>& Defaults() const { return m_defaults; }

private:
    struct Column {
        int from;
        QString name;
        bool hasNull = false;
    };

    QString Place(const QString& column) const { return m_from.Name() + u'.' + column; }
    /// Returns an empty text for a column that was left out.
    QString NameOf(int from) const;
    bool IsTaken(const QString& column) const;
    bool IsInKey(int from) const;
    void AddColumn(int number);
    QString DefaultOf(const JetColumn& column, const ColumnDeclaration& declared);

    /// Creates the table and copies the rows. When that fails, the table is gone again.
    qint64 FillTable(const std::function<void()>& rowDone);
    Statement Insert();
    void RequireValues();
    void ContinueCounter();
    void CreateIndexes();
    void CreateIndex(const JetIndex& index, const QString& columns);

    JetTable& m_from;
    Connection& m_to;
    JetLosses& m_losses;
    TableDeclaration m_declaration;
    std::vector<Column> m_columns;
    std::vector<JetConversion::CalculatedDefault> m_defaults;
};
