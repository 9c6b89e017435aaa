#pragma once

#include "db/practice.h"
#include "db/statements.h"
#include "grid/columns/gridrecordview.h"
#include "grid/opentable.h"
#include "ui/grid/gridcontrol.h"

/// The practice with its main view in a bare grid, without the panes and settings of `MyGrid`.
struct ShownRows : Practice {
    ShownRows() { db.SetNoUser(); }

    void Add(const QString& fields, const QStringList& rows) {
        for (const QString& values : rows)
            db.Con().Execute(
                QStringLiteral("INSERT INTO tblMain (%1) VALUES (%2)").arg(fields, values));
    }
    void Show(const QString& sql) {
        auto rows = std::make_shared<Recordset>();
        ASSERT_TRUE(OpenRecordset(*rows, sql));
        grid.SetDataSource(rows);
    }

    OpenTable table{
        .identity = {.name = QStringLiteral("qdfMain"), .baseTable = QStringLiteral("tblMain")}};
    GridControl grid;
    GridRecordView view{table.identity, grid};
};
