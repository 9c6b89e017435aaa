#pragma once

#include "db/schema/design/finding.h"

#include <QString>

#include <vector>

// A new table or view as an administrator designs it. A dialog goes this way:
//
//     TableDesign table = ProposeTable();
//     ... the user edits it and presses OK ...
//     if (const auto stop = PresentFindings(ReviewTable(table)))  // go to stop->input, stop->row
//     try { CreateTable(table); } catch (...) { ReportDesignError(...) }
//     ... open it in a window, and show TableCreatedText(table) ...

struct TableDesign {
    struct Field {
        /// The field "ID" becomes the counter, whatever its type.
        QString name;
        QString caption;
        QString type;
    };

    QString name = {};
    QString caption = {};
    bool isView = false;
    /// Of a table.
    std::vector<Field> fields = {};
    /// Of a view: one SELECT.
    QString sql = {};
};

/// Returns a table with a free name and caption, "tblNewTable2" and "Новая таблица 2", the fields
/// "ID" and "SomeName", and a SELECT to begin a view with.
TableDesign ProposeTable();

/// Returns the fields of an existing table, to begin a new one with.
std::vector<TableDesign::Field> CopyFieldsOf(const QString& table);

/// Returns the refusals and questions for the user. Changes nothing and runs no typed text.
DesignFindings ReviewTable(const TableDesign& table);

/// Makes the table or view with its captions as one `ChangeStructure`, and refreshes the menu of
/// tables. Blanks round names and captions don't count. Throws, for the refusals of `ReviewTable`
/// too; the database is then as it was.
void CreateTable(const TableDesign& table);

/// Returns the text of the box "Создание таблицы" that tells the success.
QString TableCreatedText(const TableDesign& table);
