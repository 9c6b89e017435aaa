#pragma once

#include "reports/model/reporttable.h"

#include <QString>

/// The start tag of the tables that the program writes.
inline constexpr QStringView HtmlTableTag = u"<table border=1 cellspacing=0 cellpadding=1>";

/// Stands for the table of all rows in a template.
inline constexpr QStringView HtmlTableMarker = u"<%TableContent%>";

struct HtmlTableOptions {
    /// Wraps the rows in a table element.
    bool ownTable = true;
    bool headers = true;
    /// Shows the number of records in each group's heading.
    bool groupCount = false;
    /// Makes each group a table of its own, so that its heading repeats on every printed page.
    bool groupTables = false;
    /// Adds the totals that a grid shows under these rows. The rows of a report have none.
    bool gridTotals = true;
};

/// Returns the column group, the headings, the records with their groups, and the totals. The
/// headings repeat on every printed page.
QString GetTableDataHtml(const ReportTable& table, const HtmlTableOptions& options = {});

/// Returns how many letters each column needs to be read with ease.
std::vector<int> GetColumnLetters(const ReportTable& table,
                                  const std::vector<SourceColumn>& columns);

/// Returns whether the last tag of the text opens a table or its body, so that bare rows can
/// follow.
bool EndsInsideHtmlTable(QStringView html);
