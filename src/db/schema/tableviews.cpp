/*
 * Makes a table's stored view anew after its fields or formulas have changed, and adds single
 * columns to a view. The new text is put together first, from the table's fields and the formulas
 * kept in tblSettings or from the view's present text, then opened as a trial, and only then put
 * in place of the old view. A text that fails the trial therefore leaves the existing view
 * untouched.
 */
#include "data/workingparts.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/dictionary.h"
#include "db/schema/views.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "sql/text/sqlname.h"
#include "sql/text/viewcolumns.h"
#include "util/messages.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"

using namespace Qt::StringLiterals;

namespace {

/// A column that a view calculates.
struct CalculatedItem {
    QString name;
    QString formula;

    // A formula that isn't understood still gives a column of that name, filled with Null, so
    // whatever asks for the column finds it.
    QString Text(bool isUnderstood = true) const {
        return (isUnderstood ? formula : u"Null"_s) + u" AS "_s + QuoteName(name);
    }
};
using CalculatedItems = std::vector<CalculatedItem>;

/// Returns the columns whose formulas are stored for the view: "(formula) AS [SumCalc]".
CalculatedItems StoredItems(const QString& view) {
    SettingsList formulas;
    TableToDictionary(
        formulas, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                      QuoteValue(EscapeLike(view) + u".%Calc%Formula"_s));
    CalculatedItems items;
    for (const auto& [name, formula] : formulas) {
        const bool isSelect = IsLike(formula.trimmed(), u"(select *)");
        items.push_back(
            {name.section(u'.', 1, 1), isSelect ? formula.trimmed() : u'(' + formula + u')'});
    }
    return items;
}

bool IsUnderstood(const QString& select) {
    return Quietly(false, [&] {
        CDb::Instance().Con().Describe(select);
        return true;
    });
}

/// Puts Null in the place of formulas that can't be understood, so that no other column is lost
/// with them, and names them.
void GiveUpBrokenFormulas(CalculatedItems& items, const QString& baseTable) {
    const auto kept = FindWorkingParts(items.size(), [&](const std::vector<bool>& some) {
        QStringList columns = {u"*"_s};
        for (size_t i = 0; i < items.size(); ++i)
            columns += items[i].Text(some[i]);
        return IsUnderstood(u"SELECT %1 FROM %2"_s.arg(columns.join(u", "), QuoteName(baseTable)));
    });
    QStringList lost;
    for (size_t i = 0; kept && i < items.size(); ++i) {
        if ((*kept)[i])
            continue;
        // The message needs the formula's text, so it is noted before Null takes its place.
        lost += items[i].name + u" = "_s + items[i].formula;
        items[i].formula = u"Null"_s;
    }
    if (!lost.isEmpty())
        Messages::Installed().ShowMessage(
            u"Программа не понимает формулы этих полей, поэтому они пусты:\n\n%1\n\nИсправьте "
            u"формулы в окне \"Свойства поля\"."_s.arg(lost.join(u'\n')),
            Messages::Icon::Warning);
}

/// Returns whether the view only shows all rows of one table, so that nothing is lost when it is
/// made anew.
bool IsPlain(const QString& select) {
    const SelectClauses clauses = SplitSelectClauses(select);
    return GetJoinedTables(select).size() <= 1 &&
           clauses.ToText() ==
               SelectClauses{.selectList = clauses.selectList, .from = clauses.from}.ToText();
}

// A view that isn't plain keeps its text and is only given the fields of the table. A plain one is
// written from nothing: the table's fields in their order, then the calculated columns from
// tblSettings, not from the old text.
QString TableViewSql(const QString& view, const QString& baseTable) {
    if (QString select = GetEditableViewText(view); !IsPlain(select)) {
        for (const QString& field : GetTableFieldNames(baseTable))
            select = WithTableField(select, baseTable, field, GetTableFieldNames);
        return select;
    }
    CalculatedItems calculated = StoredItems(view);
    // A view that exists rather stays as it is.
    if (!TableExists(view))
        GiveUpBrokenFormulas(calculated, baseTable);
    QStringList columns;
    for (const QString& field : GetTableFieldNames(baseTable))
        columns += QuoteName(field);
    for (const CalculatedItem& item : calculated)
        columns += item.Text();
    return u"SELECT %1 FROM %2"_s.arg(columns.join(u", "), QuoteName(baseTable));
}

// A lock is told to the user in plain words, in the status line and in a message. Other errors go
// to the error window along with the place where they came up.
void TellFailure(const DbError& error) {
    Messages& messages = Messages::Installed();
    if (error.kind() != DbError::Kind::Locked) {
        messages.ShowErrorMessage(u"ReCreateView line 13"_s, error);
        return;
    }
    const QString text = u"ОШИБКА: "_s + error.Text();
    messages.ShowStatus(text);
    messages.ShowMessage(text, Messages::Icon::Critical);
}

}  // namespace

bool CDb::ReCreateView(const QString& view, const QString& baseTable) {
    if (!IsOpen())
        return false;
    // Without a base table, the one that belongs to the view's own name is used.
    const QString sql = TableViewSql(view, GetBaseTable(baseTable.isEmpty() ? view : baseTable));
    // The trial comes before anything is dropped. A broken formula of an existing view ends here,
    // since `TableViewSql` puts Null in place of such formulas only for a view that doesn't exist
    // yet.
    if (!OpenSqlReadOnly(sql, true))
        return false;

    Messages& messages = Messages::Installed();
    const QString name = QuoteValue(view);
    const bool exists = TableExists(view);
    if (exists)
        messages.ShowStatus(u"Удаляем хранимое представление "_s + name, 2);
    messages.ShowStatus(
        (exists ? u"Пересоздание"_s : u"Создание"_s) + u" хранимого представления "_s + name, 2);
    return Guarded(false, [&] {
        try {
            ReplaceView(view, sql);
        } catch (const DbError& error) {
            TellFailure(error);
            // Thrown on after the user has been told, so that Guarded learns of the failure and
            // the method returns false.
            throw;
        }
        messages.ShowStatus(
            u"Хранимое представление "_s + name + (exists ? u" пересоздано"_s : u" создано"_s), 2);
        return true;
    });
}

// Without a formula the column is a field of the view's base table, otherwise a calculated one
// with `field` as its alias.
bool CDb::AddFieldToView(const QString& view, const QString& field, const QString& caption,
                         const QString& formula) {
    const QString before = GetEditableViewText(view);
    const QString select =
        formula.isEmpty() ? WithTableField(before, GetBaseTable(view), field, GetTableFieldNames)
                          : WithColumn(before, {formula, field});
    if (!OpenSqlReadOnly(select, true))
        return false;
    return Guarded(false, [&] {
        // The view, the caption and the formula belong together. Leaving early skips the commit,
        // so a view isn't kept without the settings of its new column.
        Transaction transaction(m_con);
        ReplaceView(view, select);
        if (!UpdateFieldCaption(view, field, caption, true) ||
            (!formula.isEmpty() && !UpdateFieldFormula(view, field, formula)))
            return false;
        transaction.Commit();
        return true;
    });
}
