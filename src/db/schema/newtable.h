#pragma once

#include <QString>

#include <vector>

struct NewColumn {
    QString name;
    QString caption;
    QString type = QStringLiteral("TEXT(255) WITH COMP NOT NULL DEFAULT \"\"");
};
/// Makes a table of the program's own, with a counter as key, and the captions for people. Raises.
void CreateCaptionedTable(const QString& table, const QString& caption,
                          const std::vector<NewColumn>& columns);
