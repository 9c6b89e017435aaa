#pragma once

#include "reports/model/reporttable.h"

#include <QHash>
#include <QString>

#include <optional>

/// Fills the names in square brackets of an HTML template: the table's name, a field by name or
/// caption, or a global constant. The ending "_прописью" or "_spell" asks for an amount in words.
/// One object serves a whole run, and tells of each unknown name once.
class HtmlFieldFiller {
public:
    explicit HtmlFieldFiller(const ReportTable& table) : m_table(table) {}

    /// Without a row, fields are blank. What was put in is not searched again, and a name that
    /// stands for nothing stays as written.
    QString Fill(QStringView text, std::optional<qint64> row);

private:
    std::optional<QString> Resolve(QString name, QStringView before, std::optional<qint64> row);
    std::optional<QString> Constant(const QString& name);

    const ReportTable& m_table;
    /// The names that are no fields. An empty value marks one that is no constant either.
    QHash<QString, QString> m_constants;
};
