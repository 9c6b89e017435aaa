/*
 * Puts patients, visits and drugs behind a live table widget, for tests that click, press keys and
 * then look at the outcome. The constructor stores the links to the subtables and shows the grid;
 * Open then loads a table into it. Left reads through the database and not through the grid, so an
 * edit that is still pending in a row does not show there.
 */
#pragma once

#include "db/messagelog.h"
#include "grid/patients.h"
#include "grid/table/commands/gridcommands.h"
#include "grid/table/mygrid.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"

#include <QCoreApplication>

/// Patients in their table; the user says yes to everything.
struct Records : Patients {
    // The pairs are the rows of tblMain_tblDrugs, hence the "11 12 22" that Left gives before
    // anything is deleted.
    Records() : Patients({{1, 1}, {1, 2}, {2, 2}}) {
        using namespace Qt::StringLiterals;
        db.StoreSetting(u"qdfMain.SubTables"_s,
                        u"tblVisits|Один-ко-многим|MainID|=|ID||0\r"
                        "tblDrugs|Многие-ко-многим|ID|=|ID||0"_s);
        told.answer = true;
        host.checked = Checked{.items = {0}};
        grid.resize(700, 500);
        grid.show();
    }

    void Open(const QString& table) {
        grid.SetDbTable(table);
        grid.OpenGrid();
    }
    /// Presses a key with the focus in these rows.
    static void Type(GridControl& rows, Qt::Key key) {
        rows.setFocus();
        user.Press(key);
    }
    void Press(const QString& key) { RunToolbarButton(grid, key); }
    void Mark(std::initializer_list<int> positions) {
        QList<QVariant> bookmarks;
        for (const int position : positions)
            bookmarks += grid.MainRecordset()->BookmarkAt(position);
        grid.MainGrid().SetSelBookmarks(bookmarks);
    }
    /// Keys of patients, visits and pairs that are left: "1 2 3|1 2 3|11 12 22".
    QString Left() {
        using namespace Qt::StringLiterals;
        QStringList tables;
        for (const QString& sql :
             {u"SELECT ID FROM tblMain ORDER BY ID"_s, u"SELECT ID FROM tblVisits ORDER BY ID"_s,
              u"SELECT MainTableID & '' & BoundID FROM tblMain_tblDrugs"_s}) {
            Recordset rows;
            QStringList keys;
            for (rows.Open(sql, db.Con()); !rows.Eof(); rows.MoveNext())
                keys += rows.Fields(0).Value().toString();
            // An emptied table still adds its part, so the bars stay: without visits the result is
            // "1 2 3||11 12 22".
            tables += keys.join(u' ');
        }
        return tables.join(u'|');
    }
    QString Current(const QString& field) const {
        return grid.MainGrid().FindColumn(field)->Text();
    }

    MessageLog told;
    MyGrid grid;
};
