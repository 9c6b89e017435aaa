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

/// The columns that a view calculates by the formulas stored for it: "(formula) AS [SumCalc]".
QStringList CalculatedItems(const QString& view) {
    SettingsList formulas;
    TableToDictionary(
        formulas, u"SELECT SettingName, SettingValue FROM tblSettings WHERE SettingName LIKE "_s +
                      QuoteValue(EscapeLike(view) + u".%Calc%Formula"_s));
    QStringList items;
    for (const auto& [name, formula] : formulas) {
        const bool isSelect = IsLike(formula.trimmed(), u"(select *)");
        items += (isSelect ? formula.trimmed() : u'(' + formula + u')') + u" AS "_s +
                 QuoteName(name.section(u'.', 1, 1));
    }
    return items;
}

/// Returns whether the view only shows all rows of one table, so that nothing is lost when it is
/// made anew.
bool IsPlain(const QString& select) {
    const SelectClauses clauses = SplitSelectClauses(select);
    return GetJoinedTables(select).size() <= 1 &&
           clauses.ToText() ==
               SelectClauses{.selectList = clauses.selectList, .from = clauses.from}.ToText();
}

QString TableViewSql(const QString& view, const QString& baseTable) {
    if (QString select = GetEditableViewText(view); !IsPlain(select)) {
        for (const QString& field : GetTableFieldNames(baseTable))
            select = WithTableField(select, baseTable, field, GetTableFieldNames);
        return select;
    }
    QStringList items;
    for (const QString& field : GetTableFieldNames(baseTable))
        items += QuoteName(field);
    return u"SELECT %1 FROM %2"_s.arg((items + CalculatedItems(view)).join(u", "_s),
                                      QuoteName(baseTable));
}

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
    const QString sql = TableViewSql(view, GetBaseTable(baseTable.isEmpty() ? view : baseTable));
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
            throw;
        }
        messages.ShowStatus(
            u"Хранимое представление "_s + name + (exists ? u" пересоздано"_s : u" создано"_s), 2);
        return true;
    });
}

bool CDb::AddFieldToView(const QString& view, const QString& field, const QString& caption,
                         const QString& formula) {
    const QString before = GetEditableViewText(view);
    const QString select =
        formula.isEmpty() ? WithTableField(before, GetBaseTable(view), field, GetTableFieldNames)
                          : WithColumn(before, {formula, field});
    if (!OpenSqlReadOnly(select, true))
        return false;
    return Guarded(false, [&] {
        Transaction transaction(m_con);
        ReplaceView(view, select);
        if (!UpdateFieldCaption(view, field, caption, true) ||
            (!formula.isEmpty() && !UpdateFieldFormula(view, field, formula)))
            return false;
        transaction.Commit();
        return true;
    });
}
