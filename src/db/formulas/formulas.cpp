#include "db/formulas/formulas.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/fieldreferences.h"
#include "db/host.h"
#include "db/queries/visiblerows.h"
#include "db/settings/formulalabel.h"
#include "db/tables/tables.h"
#include "sql/text/clauses.h"
#include "sql/text/likewildcards.h"
#include "sql/text/references.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "util/messages.h"
#include "util/text/match.h"
#include "util/text/parts.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString WithoutLabel(const QString& formula) {
    const QString text = FormulaBehindLabel(formula).value_or(formula.trimmed());
    const SqlText sql(text);
    return sql.IsSubselect(0) ? sql.Written(sql.All()) : text;
}

/// AfterSubstrRev('C:\\Docs\\a.doc', '\\') is "a.doc": a function that the engine lacks.
std::optional<QString> AfterSubstrRev(const QString& expression) {
    const SqlText text(expression);
    const bool isCall = text.Size() == 7 && text.IsWord(0, u"AfterSubstrRev") &&
                        text[2].kind == Jet::Token::Kind::Text &&
                        text[4].kind == Jet::Token::Kind::Text;
    if (!isCall)
        return {};
    return GetTextAfterLast(text.Value(2), text.Value(4), {.whole = true});
}

/// A formula, and the record that its names mean.
class Formula {
public:
    Formula(const FormulaText& text, const QString& table, const FormulaOptions& options)
        : m_text(text),
          m_table(QuoteName(table)),
          m_references(FindReferences(text)),
          m_view(options.view ? options.view : Host::Installed().GetGridByDbTable(table)),
          m_visibleOnly(!text.IsAdministrators()),
          m_where(options.rowCondition.isEmpty() ? QString()
                                                 : u" WHERE "_s + options.rowCondition) {}

    QString Value() const {
        const bool namesTables = std::ranges::any_of(
            m_references, [](const Reference& each) { return !each.table.isEmpty(); });
        if (namesTables && m_references.front().length == m_text.size())
            return GetSourceFieldValue(GetViewOfTable(m_references.front().table, m_view),
                                       m_references.front().field, {.visibleOnly = m_visibleOnly});
        if (namesTables)
            return Computed(SubstituteTableFieldValues(m_text, m_view, m_visibleOnly));
        if (StartsWith(m_text, u"SELECT"))
            return Values::ToText(Queried(m_text));
        // The names in a sub-select are its own.
        const bool ofRecord =
            !m_references.empty() && m_view && !m_text.contains(u"select ", Qt::CaseInsensitive);
        return Computed(ofRecord ? SubstituteRecordValues(m_text, m_view, m_visibleOnly) : m_text);
    }

private:
    QString Computed(const QString& expression) const {
        if (expression.isEmpty())
            return {};
        if (const auto text = AfterSubstrRev(expression))
            return *text;
        const QString select = u"SELECT TOP 1 ("_s + expression + u')';
        QVariant value = Queried(select + u" AS TEST FROM "_s + m_table + m_where);
        // An empty table has no row to compute it in.
        if (!value.isValid())
            value = Quietly(QVariant(), [&] { return Queried(select); });
        return Values::ToText(value);
    }

    /// Empty without a row.
    QVariant Queried(const QString& sql) const {
        if (!CDb::Instance().IsOpen())
            return {};
        const QString resolved =
            ResolveFieldReferences(sql, {.context = m_view, .visibleOnly = m_visibleOnly});
        const auto holdsNull = [](const QString& text) {
            return text.contains(u"NULL", Qt::CaseInsensitive);
        };
        try {
            const QString query = ConvertLikePatterns(resolved);
            return CDb::Instance().Con().QueryValue(m_visibleOnly ? WithUserRules(query) : query);
        } catch (const DbError&) {
            // Not the formula's fault: the table it asks isn't open.
            if (holdsNull(resolved) && !holdsNull(sql))
                return Values::Null();
            throw;
        }
    }

    QString m_text;
    QString m_table;
    std::vector<Reference> m_references;
    const RecordView* m_view;
    bool m_visibleOnly;
    QString m_where;
};

void Tell(const QString& text, bool inBox) {
    Messages& messages = Messages::Installed();
    if (inBox)
        return messages.ShowMessage(text, Messages::Icon::Critical);
    messages.ShowStatus(text, 4);
    messages.ShowStatus(u"Готово"_s);
}

}  // namespace

FormulaResult EvaluateFormula(const FormulaText& formula, const QString& table,
                              const FormulaOptions& options) {
    const QString text = WithoutLabel(formula);
    if (text.isEmpty())
        return {};
    FormulaResult result;
    if (!Step([&] { result.value = Formula(formula.As(text), table, options).Value(); })) {
        result.error = CurrentError::Last().description;
        if (!options.errorPrefix.isEmpty())
            Tell(options.errorPrefix + result.error, options.showMessage);
    }
    return result;
}

bool CheckFieldFormula(const QString& formula, const QString& table, bool evaluate) {
    if (formula.trimmed().isEmpty())
        return false;
    if (!evaluate)
        return true;
    const RecordView* grid = Host::Installed().GetGridByDbTable(table);
    const QString resolved = ResolveRecordFieldReferences(
        ResolveFieldReferences(WithoutLabel(formula), {.context = grid}));
    return EvaluateFormula(resolved, table,
                           {.errorPrefix = u"ОШИБКА В ФОРМУЛЕ: "_s, .showMessage = true})
        .error.isEmpty();
}

bool CheckCalcFieldFormula(const QString& formula, const QString& table) {
    if (formula.trimmed().isEmpty() || table.trimmed().isEmpty())
        return false;
    const auto isColumnOf = [&](const QString& source) {
        return Step([&] {
            CDb::Instance().Con().Describe(u"SELECT TOP 1 *, ("_s + formula.trimmed() +
                                           u") FROM "_s + QuoteName(source));
        });
    };
    if (isColumnOf(table))
        return true;
    const QString reason = CurrentError::Last().description;
    const QString pair = GetCounterpartTable(table);
    if (!pair.isEmpty() && isColumnOf(pair))
        return true;
    Messages::Installed().ShowMessage(u"ОШИБКА В ФОРМУЛЕ ВЫЧИСЛЯЕМОГО ПОЛЯ: "_s + reason,
                                      Messages::Icon::Critical,
                                      u"Проверка формулы вычисляемого поля"_s);
    CheckFormulaTablesExist(formula);
    return false;
}

void CheckFormulaTablesExist(const QString& text) {
    for (const QString& table : GetSqlTableNames(text))
        if (!TableExists(table))
            Messages::Installed().ShowMessage(
                u"Таблица '%1' в базе данных не найдена!"_s.arg(table), Messages::Icon::Critical);
}
