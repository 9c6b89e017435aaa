#pragma once

#include "sql/filters/filterrows.h"

#include <QString>
#include <QStringList>

#include <vector>

/// A list of field captions, each with its tick.
struct ReportChoices {
    struct Item {
        QString caption;
        bool checked = false;

        bool operator==(const Item&) const = default;
    };

    /// The stored form: "Врач|1;Сумма|0". Older versions stored only the captions with a tick, as
    /// in "Врач", and `RefillFieldLists` adds the others.
    static ReportChoices FromText(const QString& text);
    QString ToText() const;

    QStringList Captions() const;
    QStringList Checked() const;
    /// Ticks the items with these captions and leaves the others as they are.
    void Check(const QStringList& captions);

    bool operator==(const ReportChoices&) const = default;

    std::vector<Item> items;
};

/// All that the user chooses for a report. Fields are named by their captions.
struct ReportDefinition {
    enum class Output { Html, Excel };

    static ReportDefinition FromText(const QString& text);
    QString ToText() const;

    /// Returns the name of the table or view, or the first table of the SQL text.
    QString SourceName() const;

    QString title = {};
    Output output = Output::Html;
    QString templateFile = {};

    /// Says which of `view` and `sql` is the source. The other one is kept, but not used.
    bool sourceIsSql = false;
    /// As the list of tables shows it, "Пациенты (qdfMain)", or only the name.
    QString view = {};
    QString sql = {};

    /// All columns of the source in the order of the report. The ticked ones are shown.
    ReportChoices fields = {};
    QString group = {};
    bool groupCount = false;
    QString sort = {};
    bool descending = false;

    ReportChoices subtotals = {};
    ReportChoices grandTotals = {};
    ReportChoices chartFields = {};
    bool chartAtFirst = false;
    bool chartAtEnd = false;
    bool chartBySubtotals = false;

    bool printFilters = false;
    std::vector<FilterRow> filters = {};

    /// The report's own style block and HTML template. Empty texts stand for the defaults.
    QString styles = {};
    QString html = {};
};
