/*
 * Calculates the totals shown under the columns of a view. FindTotals matches each line with a
 * column and leaves out hidden fields; what SQL can add up becomes an item, the rest stays a
 * formula. AddUp fetches the items in one query over the rows, then Calculate evaluates the
 * formulas in turn, each seeing the earlier results through ViewWithFooters. FootersOf finally
 * groups the totals by field.
 */
#include "db/queries/footers.h"

#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/formulas/formulas.h"
#include "db/queries/visiblerows.h"
#include "db/querycache.h"
#include "db/settings/formulalabel.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/text/builders.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/messages.h"
#include "util/text/trim.h"
#include "util/values/format.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

struct Total {
    FooterQuery::Column column;
    FormulaText operation = {};
    /// An item of the common query: "SUM([Price])".
    QString item = {};
    /// A formula that must be evaluated by itself.
    FormulaText formula = {};
    bool isCount = false;
    QVariant value = {};
    QString text = {};
};
using ColumnTotals = std::vector<Total>;

// An operation without a formula behind it gives an empty text, which Calculate passes over and
// AddUp doesn't count as a user's formula.
FormulaText FormulaOf(const FormulaText& operation) {
    const std::optional<QString> formula = FormulaBehindLabel(operation);
    return formula ? operation.As(StripPrefixes(*formula, true, {u"."_s, u">"_s, u":"_s}).trimmed())
                   : FormulaText();
}

/// "SUM(Price) - SUM(Paid)" is about all rows, "[Price] * 2" about the current one. A query of its
/// own says itself what it is about.
bool AddsUp(const QString& formula) {
    const SqlText text(formula);
    // A SELECT at any place decides, so "SUM(Price) - (SELECT ...)" is evaluated by itself as
    // well.
    for (size_t i = 0; i < text.Size(); ++i) {
        if (text.IsWord(i, u"SELECT"))
            return false;
    }
    return text.HasTotal();
}

/// The names in a query are its own, so only those outside of it are looked up in the view.
bool NamesHiddenField(const QString& formula, const RecordView& view) {
    if (QueryNamesHiddenField(formula))
        return true;
    const QStringList hidden = formula.isEmpty() ? QStringList() : GetHiddenFields(view.DbTable());
    const SqlText text(formula);
    if (hidden.isEmpty() || text.IsWord(0, u"SELECT"))
        return false;
    const auto isHidden = [&](const QString& name) {
        // A name is tried as a caption first and otherwise taken as the field's own name, so a
        // hidden field is found under both.
        const std::optional<ViewField> field = view.FindFieldByCaption(name);
        return hidden.contains(field ? field->dataField : name, Qt::CaseInsensitive);
    };
    for (size_t i = 0; i < text.Size(); i = text.IsSubselect(i) ? text.Next(i) : i + 1) {
        // [Price_Footer] would show the total of Price, so it counts as naming Price.
        if (text[i].IsName() && isHidden(CutSuffix(text.Value(i), u"_Footer")))
            return true;
    }
    return false;
}

ColumnTotals FindTotals(const FooterQuery& query) {
    using Column = FooterQuery::Column;
    const RecordView& view = query.view;
    ColumnTotals totals;
    for (const TotalsLine& line : query.totals) {
        // An exact caption goes before a field name, which is compared without regard to case only
        // when no caption fits.
        auto column = std::ranges::find(query.columns, line.column, &Column::caption);
        if (column == query.columns.end())
            column = std::ranges::find_if(query.columns, [&](const Column& each) {
                return each.field.compare(line.column, Qt::CaseInsensitive) == 0;
            });
        if (column == query.columns.end() || IsFieldHidden(view.DbTable(), column->field))
            continue;
        Total total{
            .column = *column, .operation = line.operation, .formula = FormulaOf(line.operation)};
        if (NamesHiddenField(total.formula, view))
            continue;
        if (const TotalsOperation* operation = TotalsOperation::Find(line.operation)) {
            total.item = operation->function.toString() + u'(' + QuoteName(column->field) + u')';
            total.isCount = operation->function == u"COUNT";
        } else if (AddsUp(total.formula)) {
            // A user's formula may refer to visible fields only; an administrator's is resolved
            // without that limit.
            total.item = u'(' +
                         ConvertLikePatterns(ResolveFieldReferences(
                             total.formula, {.context = &view,
                                             .visibleOnly = !total.formula.IsAdministrators()})) +
                         u')';
            // Emptied so that Calculate doesn't evaluate the formula a second time.
            total.formula = {};
        }
        totals.push_back(total);
    }
    return totals;
}

// Texts.

QString NumberText(double number) {
    // Whole numbers lose their decimals: "12,00" becomes "12", while "12,50" stays.
    return CutSuffix(Values::Format(number, u"Standard"_s), u",00");
}

/// Returns the total as a number, or null when it is a text or a date.
std::optional<double> NumberOf(const Total& total, const QVariant& value) {
    // A Boolean is converted directly, true to 1; any other value has to read as a number. In a
    // Yes/No column the sum of three Yes is -3 and is returned as 3.
    const bool isYesOrNo = value.typeId() == QMetaType::Bool;
    const std::optional<double> number =
        isYesOrNo ? value.toDouble() : Values::ReadNumber(Values::ToText(value));
    // Yes is stored as -1.
    return number && total.column.type == Ado::Boolean ? std::abs(*number) : number;
}

QString ShownText(const Total& total, const QVariant& value) {
    const std::optional<double> number = NumberOf(total, value);
    // A count does not take the format of its column: it is no amount of money.
    if (number && (total.isCount || total.column.type == Ado::Boolean))
        return NumberText(*number);
    const QString& format = total.column.format;
    // A number as it is stored: an average would have a tail of digits.
    const bool hasFormat = !format.isEmpty() && format != u"General Number";
    // A plain number under a date column skips the date format, which would show it as a day.
    if (hasFormat && !(number && Ado::IsDate(total.column.type)))
        return Values::Format(value, format);
    // Under a text column "01234" stays as it is, since NumberText would format it as a number.
    return number && !Ado::IsText(total.column.type) ? NumberText(*number) : Values::ToText(value);
}

void SetResult(Total& total, const QVariant& value) {
    const std::optional<double> number = NumberOf(total, value);
    // The least postal code is a text, although it reads as a number.
    const bool isText = Ado::IsText(total.column.type) && value.typeId() == QMetaType::QString;
    // The value is what later formulas read, so three Yes count as 3 there. The text is made from
    // the raw value because ShownText does its own conversion.
    total.value = number && !isText ? QVariant(*number) : value;
    total.text = ShownText(total, value);
}

void ShowError(const QString& error) {
    if (!error.isEmpty() && CurrentError::Last().kind != DbError::Kind::Stopped)
        Messages::Installed().ShowNotice(u"ОШИБКА В ИТОГАХ: "_s + error, 3);
}

// Values.

/// All in one query. One that fails takes no other along.
void AddUp(const std::vector<Total*>& totals, const QString& rowsSql, QueryCache& cache) {
    if (totals.empty())
        return;
    QStringList items;
    bool hasUsersFormula = false;
    for (const Total* total : totals) {
        items += total->item;
        const FormulaText formula = FormulaOf(total->operation);
        // The items share one statement, so a single user's formula puts the whole query under the
        // user's rules.
        hasUsersFormula |= !formula.IsEmpty() && !formula.IsAdministrators();
    }
    const SqlText rows(rowsSql);
    // The rows' query becomes the inner table, so its conditions hold for the totals too: SELECT
    // SUM([Price]), COUNT([ID]) FROM (...) AS ShownRows.
    const QString sql = u"SELECT "_s + items.join(u", ") + u" FROM ("_s + rows.Written(rows.All()) +
                        u") AS ShownRows"_s;
    if (const auto sums = cache.Open(hasUsersFormula ? WithUserRules(sql) : sql)) {
        for (size_t i = 0; i < totals.size(); ++i) {
            // Fields come back in the order of the items, so field i belongs to totals[i].
            const QVariant value = sums->Fields(int(i)).Value();
            // A sum over no rows is Null and is shown as 0 under a number column. Under a text or
            // date column it stays empty, and FootersOf leaves it out.
            const bool isNothing =
                !Values::HasValue(value) && Ado::IsNumber(totals[i]->column.type);
            SetResult(*totals[i], isNothing ? QVariant(0) : value);
        }
    } else if (CurrentError::Last().kind == DbError::Kind::Stopped) {
        // Those that took too long together would do so by themselves, too.
    } else if (totals.size() > 1) {
        // If one item of five is faulty, the other four still get their values when each runs
        // alone. The recursion ends there, as a single total that fails only shows its error.
        for (Total* total : totals)
            AddUp({total}, rowsSql, cache);
    } else {
        ShowError(CurrentError::Last().description);
    }
}

void AddUp(ColumnTotals& totals, const QString& rowsSql, QueryCache* cache) {
    std::vector<Total*> together;
    // The pointers lead into the caller's vector, which must not grow or shrink until AddUp has
    // written the results.
    for (Total& total : totals) {
        if (!total.item.isEmpty())
            together.push_back(&total);
    }
    QueryCache empty;
    AddUp(together, rowsSql, cache ? *cache : empty);
}

/// Under a sub-table a query counts the rows of the current record only.
FormulaText WithinSubTable(const FormulaText& formula, const QString& rowsSql) {
    // If neither text named a table, the two empty names would be equal, hence the check for an
    // empty source. With rows from tblPay WHERE OrderID = 5, "SELECT COUNT(*) FROM tblPay" gets
    // that condition too; a query on another table stays unchanged.
    const QString source = GetSqlSourceTable(formula);
    const bool asksTheSame =
        !source.isEmpty() && GetBaseTable(source) == GetBaseTable(GetSqlSourceTable(rowsSql));
    return asksTheSame ? formula.As(AppendWhereCondition(formula, GetSqlWhereCondition(rowsSql)))
                       : formula;
}

Footers FootersOf(const ColumnTotals& totals) {
    Footers footers;
    for (const Total& total : totals) {
        // Totals that aren't calculated yet have no text, so a formula can't see them as footers.
        if (total.text.isEmpty())
            continue;
        auto footer = std::ranges::find(footers, total.column.field, &Footer::field);
        // Several totals of one field share a footer. It keeps the value of the first, so
        // [Price_Footer] means the first calculated line for Price, while texts and operations
        // grow in step.
        if (footer == footers.end())
            footer = footers.insert(footer, {.field = total.column.field, .value = total.value});
        footer->texts += total.text;
        footer->operations += total.operation;
    }
    return footers;
}

/// Lets a formula name the totals that were calculated before it, as [Price_Footer].
class ViewWithFooters : public RecordView {
public:
    ViewWithFooters(const RecordView& view, Footers footers)
        : m_view(view), m_footers(std::move(footers)) {}

    QString DbTable() const override { return m_view.DbTable(); }
    QString BaseDbTable() const override { return m_view.BaseDbTable(); }
    Recordset* Rows() const override { return m_view.Rows(); }
    bool IsAddingRow() const override { return m_view.IsAddingRow(); }
    bool HasFields() const override { return m_view.HasFields(); }
    std::optional<ViewField> FindField(const QString& dataField) const override {
        return WithFooter(m_view.FindField(dataField));
    }
    std::optional<ViewField> FindFieldByCaption(const QString& caption) const override {
        return WithFooter(m_view.FindFieldByCaption(caption));
    }

private:
    std::optional<ViewField> WithFooter(std::optional<ViewField> field) const {
        if (field) {
            const Footer* footer = FindFooter(m_footers, field->dataField);
            // Also clears a footer that the wrapped view brings along, so that a total not
            // calculated yet reads as null and not as an older result.
            field->footer = footer ? footer->value : QVariant();
        }
        return field;
    }

    // Only a reference is held, so this object must not outlive the view. The footers are its own
    // and stay as they were when it was made.
    const RecordView& m_view;
    const Footers m_footers;
};

}  // namespace

// The pointer leads into `footers` and is valid only as long as that list lives unchanged.
const Footer* FindFooter(const Footers& footers, const QString& field) {
    const auto found = std::ranges::find(footers, field, &Footer::field);
    return found == footers.end() ? nullptr : &*found;
}

Footers FooterQuery::Calculate(QueryCache* cache) const {
    if (sql.isEmpty())
        return {};
    ColumnTotals found = FindTotals(*this);
    // The sums come first, so a formula may name them even when their lines stand below its own.
    AddUp(found, sql, cache);
    for (Total& total : found) {
        if (total.formula.IsEmpty() || place == Place::ManyToMany)
            continue;
        // Made anew for each formula to include the one before: if SUM gives 300 for Price,
        // "[Price_Footer] / 3" gives 100, and the next formula can use that as well.
        const ViewWithFooters soFar(view, FootersOf(found));
        const FormulaResult result = EvaluateFormula(
            place == Place::OneToMany ? WithinSubTable(total.formula, sql) : total.formula,
            GetSqlSourceTable(sql), {.view = &soFar});
        SetResult(total, result.value);
        ShowError(result.error);
    }
    return FootersOf(found);
}

Footers FooterQuery::Blank() const {
    ColumnTotals found = FindTotals(*this);
    // A space passes FootersOf, which drops empty texts, so each total found keeps its place while
    // its value stays null.
    for (Total& total : found)
        total.text = u" "_s;
    return FootersOf(found);
}
