#include "grid/rules/totals.h"

#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/formulas.h"
#include "db/querycache.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "grid/rules/rulecolumn.h"
#include "sql/builders.h"
#include "sql/clauses.h"
#include "sql/likewildcards.h"
#include "sql/sqlname.h"
#include "sql/sqltext.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/colours.h"
#include "ui/looks/tags.h"
#include "util/messages.h"
#include "util/text/trim.h"
#include "util/values/format.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

const QString count = u"Общее количество"_s;

struct Total {
    GridColumn* column = nullptr;
    int type = 0;  ///< ADO type of its field
    QString operation = {};
    /// Over the rows of the grid, beside others: "SUM([Price])".
    QString item = {};
    /// What must be evaluated by itself.
    QString formula = {};
    QVariant value = {};
    QString text = {};
};
using ColumnTotals = std::vector<Total>;

QString AggregateOf(const QString& operation) {
    static const QHash<QString, QString> aggregates = {{u"Сумма"_s, u"SUM"_s},
                                                       {u"Среднее арифметическое"_s, u"AVG"_s},
                                                       {u"Минимальное значение"_s, u"MIN"_s},
                                                       {u"Максимальное значение"_s, u"MAX"_s},
                                                       {count, u"COUNT"_s}};
    return aggregates.value(operation);
}

QString FormulaOf(const QString& operation) {
    const QString formula = CutAnyPrefix(operation, true, {u"Формула: "_s, u"FORMULA: "_s});
    return formula == operation
               ? QString()
               : StripPrefixes(formula.trimmed(), true, {u"."_s, u">"_s, u":"_s}).trimmed();
}

/// "SUM(Price) - SUM(Paid)" is about all rows, "[Price] * 2" about the current one. A query of its
/// own says itself what it is about.
bool AddsUp(const QString& formula) {
    const SqlText text(formula);
    bool adds = false;
    for (size_t i = 0; i < text.Size(); ++i) {
        if (text.IsWord(i, u"SELECT"))
            return false;
        for (const QStringView aggregate : {u"SUM", u"AVG", u"MIN", u"MAX", u"COUNT"})
            adds |= text.IsWord(i, aggregate) && text.IsSymbol(i + 1, u"(");
    }
    return adds;
}

ColumnTotals FindTotals(const GridControl& grid, const TotalsLines& lines, const RecordView& view) {
    ColumnTotals totals;
    for (const TotalsLine& line : lines) {
        GridColumn* column = FindRuleColumn(grid, line.column);
        if (!column || IsFieldHidden(view.DbTable(), column->DataField()))
            continue;
        Total total{.column = column,
                    .type = GetFieldTypeInRecordset(view.Rows(), column->DataField()),
                    .operation = line.operation,
                    .formula = FormulaOf(line.operation)};
        if (const QString aggregate = AggregateOf(line.operation); !aggregate.isEmpty()) {
            total.item = aggregate + u'(' + QuoteName(column->DataField()) + u')';
        } else if (AddsUp(total.formula)) {
            total.item =
                u'(' +
                ConvertLikePatterns(ResolveFieldReferences(total.formula, {.context = &view})) +
                u')';
            total.formula.clear();
        }
        totals.push_back(total);
    }
    return totals;
}

// Texts.

QString NumberText(double number) {
    return CutSuffix(Values::Format(number, u"Standard"_s), u",00");
}

/// Returns the total as a number, or null when it is a text or a date.
std::optional<double> NumberOf(const Total& total, const QVariant& value) {
    const bool isYesOrNo = value.typeId() == QMetaType::Bool;
    const std::optional<double> number =
        isYesOrNo ? value.toDouble() : Values::ReadNumber(Values::ToText(value));
    // Yes is stored as -1.
    return number && total.type == Ado::Boolean ? std::abs(*number) : number;
}

QString ShownText(const Total& total, const QVariant& value) {
    const std::optional<double> number = NumberOf(total, value);
    // A count does not take the format of its column: it is no amount of money.
    if (number && (total.operation == count || total.type == Ado::Boolean))
        return NumberText(*number);
    const QString format = total.column->NumberFormat();
    // A number as it is stored: an average would have a tail of digits.
    const bool hasFormat =
        !format.isEmpty() && format != u"FormatText Event" && format != u"General Number";
    if (hasFormat && !(number && Ado::IsDate(total.type)))
        return total.column->Formatted(value);
    return number && !Ado::IsText(total.type) ? NumberText(*number) : Values::ToText(value);
}

void SetResult(Total& total, const QVariant& value) {
    const std::optional<double> number = NumberOf(total, value);
    // The least postal code is a text, although it reads as a number.
    const bool isText = Ado::IsText(total.type) && value.typeId() == QMetaType::QString;
    total.value = number && !isText ? QVariant(*number) : value;
    total.text = ShownText(total, value);
}

void TellError(const QString& error) {
    if (!error.isEmpty())
        Messages::Installed().ShowNotice(u"ОШИБКА В ИТОГАХ: "_s + error, 3);
}

// Values.

/// All in one query. One that fails takes no other along.
void AddUp(const std::vector<Total*>& totals, const QString& gridSql, QueryCache& cache) {
    if (totals.empty())
        return;
    QStringList items;
    for (const Total* total : totals)
        items += total->item;
    const SqlText sql(gridSql);
    if (const auto sums = cache.Open(u"SELECT "_s + items.join(u", ") + u" FROM ("_s +
                                     sql.Written(sql.All()) + u") AS ShownRows"_s)) {
        for (size_t i = 0; i < totals.size(); ++i) {
            const QVariant value = sums->Fields(int(i)).Value();
            const bool isNothing = !Values::HasValue(value) && Ado::IsNumber(totals[i]->type);
            SetResult(*totals[i], isNothing ? QVariant(0) : value);
        }
    } else if (totals.size() > 1) {
        for (Total* total : totals)
            AddUp({total}, gridSql, cache);
    } else if (!FormulaOf(totals.front()->operation).isEmpty()) {
        TellError(CurrentError::Last().description);
    }
}

void AddUp(ColumnTotals& totals, const QString& gridSql, QueryCache* cache = nullptr) {
    std::vector<Total*> together;
    for (Total& total : totals) {
        if (!total.item.isEmpty())
            together.push_back(&total);
    }
    QueryCache empty;
    AddUp(together, gridSql, cache ? *cache : empty);
}

/// Under a sub-table a query counts the rows of the current record only.
QString WithinSubTable(const QString& formula, const QString& gridSql) {
    const QString source = GetSqlSourceTable(formula);
    const bool asksTheSame =
        !source.isEmpty() && GetBaseTable(source) == GetBaseTable(GetSqlSourceTable(gridSql));
    return asksTheSame ? AppendWhereCondition(formula, GetSqlWhereCondition(gridSql)) : formula;
}

void Evaluate(Total& total, const GridControl& grid, const RecordView& view,
              const QString& gridSql) {
    // Only sub-tables have one.
    const QString relation = GetTagValue(&grid, u"RelationType"_s);
    if (!relation.isEmpty() && relation != u"Один-ко-многим")
        return;
    const FormulaResult result =
        EvaluateFormula(relation.isEmpty() ? total.formula : WithinSubTable(total.formula, gridSql),
                        GetSqlSourceTable(gridSql), {.view = &view});
    SetResult(total, result.value);
    TellError(result.error);
}

void ShowFooters(GridControl& grid, const ColumnTotals& totals) {
    constexpr int lightYellow = 13303807;
    constexpr int darkRed = 128;
    bool hasTotals = false;
    for (GridColumn* column : grid.ColumnsInOrder()) {
        QStringList texts;
        QStringList operations;
        QVariant firstValue;
        for (const Total& total : totals) {
            if (total.column != column || total.text.isEmpty())
                continue;
            if (texts.isEmpty())
                firstValue = total.value;
            texts += total.text;
            operations += total.operation;
        }
        hasTotals |= !texts.isEmpty();
        column->SetFooterText(texts.join(u'\r'), firstValue);
        column->SetFooterColor(ToColor(darkRed));
        SetTagValue(column, u"GroupOperation"_s, operations.join(u", "_s));
    }
    const bool isDark = grid.palette().color(QPalette::Base).lightnessF() < 0.5;
    grid.SetFooterBackColor(isDark ? QColor() : ToColor(lightYellow));
    grid.SetColumnFooters(hasTotals);
}

}  // namespace

TotalsLines TotalsFromText(const QString& text) {
    TotalsLines lines;
    for (const QString& line : text.split(u'\r')) {
        if (!line.trimmed().isEmpty())
            lines.push_back({line.section(u'|', 0, 0).trimmed(), line.section(u'|', 1)});
    }
    return lines;
}

void RefreshTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view,
                   QueryCache* cache) {
    const QString gridSql = GetRecordsetSource(grid.DataSource().get());
    ColumnTotals found;
    if (!gridSql.isEmpty())
        found = FindTotals(grid, totals, view);
    AddUp(found, gridSql, cache);
    ShowFooters(grid, found);
    for (Total& total : found) {
        if (total.formula.isEmpty())
            continue;
        Evaluate(total, grid, view, gridSql);
        // The next formula may name this total as [Price_Footer].
        ShowFooters(grid, found);
    }
}

void ReserveTotals(GridControl& grid, const TotalsLines& totals, const RecordView& view) {
    ColumnTotals found = FindTotals(grid, totals, view);
    for (Total& total : found)
        total.text = u" "_s;
    ShowFooters(grid, found);
}

QString GetTotalsLine(GridControl& grid, const TotalsLines& totals, const RecordView& view,
                      const QString& gridSql) {
    const QString sql = gridSql.isEmpty() ? GetRecordsetSource(grid.DataSource().get()) : gridSql;
    ColumnTotals found = FindTotals(grid, totals, view);
    AddUp(found, sql);
    QStringList fields;
    QHash<QString, QStringList> texts;
    for (Total& total : found) {
        if (!total.formula.isEmpty())
            Evaluate(total, grid, view, sql);
        if (total.text.isEmpty())
            continue;
        const QString field = total.column->DataField();
        if (!texts.contains(field))
            fields += field;
        texts[field] += total.text;
    }
    QStringList pairs;
    for (const QString& field : fields)
        pairs += field + u'=' + texts[field].join(u'\r');
    return pairs.join(u'~');
}
