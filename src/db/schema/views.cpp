/*
 * Reads the texts of stored views and rewrites them, together with the settings that hang on their
 * columns. Readers start from `GetViewDefinition`; code that changes a view starts from
 * `GetEditableViewText`, which has the formulas as the program stores them, and ends in
 * `WriteView`, which drops the view and creates it again. Removing a field is planned in full by
 * FieldRemoval, which follows it through views built on views, before anything is written.
 */
#include "db/schema/views.h"

#include "data/odbc/servertexts.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/schema/design/structurechange.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "sql/server/viewformulas.h"
#include "sql/text/clauses.h"
#include "sql/text/fieldscope.h"
#include "sql/text/likewildcards.h"
#include "sql/text/selectlist.h"
#include "sql/text/sqlname.h"
#include "sql/text/sqltext.h"
#include "sql/text/viewtext.h"
#include "util/messages.h"
#include "util/text/quote.h"

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// Those of the view and those of each user.
void DeleteFieldSettings(const QString& view, const QString& field) {
    const QString pattern = EscapeLike(view + u'.' + field) + u".%"_s;
    CDb::Instance().Con().Execute(
        u"DELETE FROM tblSettings WHERE SettingName LIKE %1 OR SettingName LIKE %2"_s.arg(
            QuoteValue(pattern), QuoteValue(u"[0-9]%."_s + pattern)));
}

/// Rewrites the stored formulas of the columns that the view's new text calculates in another way.
void KeepFormulasInStep(const QString& view, const QString& newText) {
    CDb& db = CDb::Instance();
    const QString oldText = GetEditableViewText(view);
    for (const SelectItem& item : SplitSelectItems(SplitSelectClauses(newText).selectList)) {
        if (item.alias.isEmpty() || db.GetFieldFormula(view, item.alias).isEmpty() ||
            item.expression == GetViewFieldExpression(item.alias, oldText))
            continue;
        const SqlText formula(item.expression);
        db.StoreFieldFormula(
            view, item.alias,
            formula.IsSubselect(0) ? item.expression : formula.Written(formula.All()));
    }
}

/// What the views become when a field goes. All texts are settled before the first one is written.
class FieldRemoval {
public:
    /// One column of one view.
    FieldRemoval(const QString& view, const QString& column) { FromView(view, {}, column); }

    /// A field of a table that is going to be dropped.
    struct Stored {
        QString table;
        QString field;
    };
    explicit FieldRemoval(const Stored& dropped) : m_dropped(dropped) {
        FromAllViews(dropped.table, dropped.field);
    }

    // One transaction covers all views and settings. The texts go out in the order in which they
    // were settled, views that stand on others first, and the settings of lost columns follow. The
    // dictionary is refreshed after the commit, when the new state holds.
    void Write() const {
        CDb& db = CDb::Instance();
        Transaction transaction(db.Con());
        for (const auto& [view, text] : m_texts) {
            KeepFormulasInStep(view, text);
            ReplaceView(view, text);
        }
        for (const auto& [view, column] : m_columns)
            DeleteFieldSettings(view, column);
        transaction.Commit();
        db.RefreshDictionary();
    }

    std::vector<StoredField> LostColumns() const {
        std::vector<StoredField> columns;
        for (const auto& [view, column] : m_columns)
            columns.push_back({view, column});
        return columns;
    }

private:
    using Columns = std::vector<Jet::ResultColumn>;

    // A plain text search picks the candidates. It may also hit a longer name, as tblOrder in
    // tblOrders, which only costs another look.
    void FromAllViews(const QString& table, const QString& field) {
        for (const QString& view : m_views)
            if (TextOf(view).contains(table, Qt::CaseInsensitive))
                FromView(view, table, field);
    }

    /// Without a table the view's own column goes.
    void FromView(const QString& view, const QString& table, const QString& field) {
        // Starts from the text already planned for the view, if there is one, so that several
        // fields lost by the same view add up instead of undoing each other.
        const QString before = TextOf(view);
        const QString after = RemoveFieldFromSelect(before, table, field, GetTableFieldNames);
        // A view that can't do without the field keeps its text.
        if (after != before && !OpenSqlReadOnly(after))
            return;
        const Columns left = ColumnsOf(after);
        for (const Jet::ResultColumn& column : ColumnsOf(before)) {
            const std::pair lost(view, column.name);
            // A column counts as lost when the new text no longer has it or when it shows the
            // dropped field itself. For "SELECT * FROM tblOrders" the text doesn't change, yet the
            // column of the dropped field goes. Columns noted before are skipped.
            if ((Contains(left, column.name) && !ShowsDropped(column)) ||
                std::ranges::find(m_columns, lost) != m_columns.end())
                continue;
            // Noted before the search goes on to the views that use this column, so that the
            // search ends even if it comes back to the same column.
            m_columns.push_back(lost);
            FromAllViews(view, column.name);
        }
        // Behind those that stand on it: they are checked while it is as it was.
        if (after != before)
            m_texts.Set(view, after);
    }

    QString TextOf(const QString& view) const {
        return m_texts.Contains(view) ? m_texts.Value(view) : GetEditableViewText(view);
    }
    /// Through a "*", which needs no new text.
    bool ShowsDropped(const Jet::ResultColumn& column) const {
        // When a single view column is removed, `m_dropped` is empty. The test for a field name
        // then keeps calculated columns, which have none, from matching it.
        return !column.field.isEmpty() && Values::SameText(column.table, m_dropped.table) &&
               Values::SameText(column.field, m_dropped.field);
    }
    static bool Contains(const Columns& columns, const QString& name) {
        return std::ranges::find(columns, name, &Jet::ResultColumn::name) != columns.end();
    }
    static Columns ColumnsOf(const QString& sql) {
        // A text that can't be described has no columns here, so such a view loses none.
        return Quietly(Columns(), [&] { return CDb::Instance().Con().Describe(sql).columns; });
    }

    const Stored m_dropped;
    const QStringList m_views = GetTablesList({.tables = false, .service = true});
    KeyedList<> m_texts;
    std::vector<std::pair<QString, QString>> m_columns;
};

// The planning runs inside Guarded as well, so an error there also gives false. True means that
// nothing failed, not that a text was changed: views that can't do without the field stay as they
// are.
bool Remove(const auto&... what) {
    return Guarded(false, [&] {
        FieldRemoval(what...).Write();
        return true;
    });
}

// Dropping and creating share a transaction, so that a text the database refuses doesn't cost the
// old view. `asWritten` sends the statement in the server's own dialect, with the name quoted to
// match.
void WriteView(const QString& view, const QString& sql, bool asWritten) {
    Connection& connection = CDb::Instance().Con();
    Transaction transaction(connection);
    if (Catalogue(connection).FindView(view))
        connection.Execute(u"DROP VIEW "_s + QuoteName(view));
    // Both values are filled in by one call of arg, which doesn't search the inserted text again.
    // A "%1" within the view's SQL, as in a LIKE pattern, therefore survives.
    const QString create = u"CREATE VIEW %1 AS %2"_s;
    if (asWritten)
        connection.ExecuteAsWritten(create.arg(StandardName(view), sql));
    else
        connection.Execute(create.arg(QuoteName(view), sql));
    transaction.Commit();
}

}  // namespace

// An empty text stands for a name without the qdf prefix as well as for a view that can't be read;
// callers can't tell which.
QString GetViewDefinition(const QString& view) {
    if (!view.startsWith(u"qdf"))
        return {};
    return Quietly(QString(),
                   [&] { return NormalizeViewSql(CDb::Instance().Cat().ViewText(view)); });
}

QString GetEditableViewText(const QString& view) {
    CDb& db = CDb::Instance();
    const QString text = GetViewDefinition(view);
    if (!db.Con().IsOnServer())
        return text;
    // On a server the view holds translated formulas. They are turned back with the help of the
    // stored formulas and the types of the fields.
    return RestoreFormulas(
        text, [&](const QString& column) { return db.GetFieldFormula(view, column); },
        [](const QString& table, const QString& field) { return GetFieldType(table, field).type; });
}

QString GetViewBaseTable(const QString& view) {
    return GetSqlSourceTable(GetViewDefinition(view));
}

QString GetViewCondition(const QString& view) {
    return GetSqlWhereCondition(GetViewDefinition(view));
}

// Gives the value that a new record needs to show up in the view, when the condition is nothing
// but a field, an equals sign and a literal. "ClientID = 5" gives ClientID and 5. A condition with
// anything more, or with the literal in front, gives nothing.
std::optional<ViewDefault> GetQueryDefaultValue(const QString& view) {
    const SqlText condition(GetViewCondition(view));
    const auto [begin, end] = condition.All();
    const FieldScope scope(GetJoinedTables(GetViewDefinition(view)), GetTableFieldNames);
    const std::vector<FieldUse> uses = scope.FindUses(condition);
    if (uses.empty() || uses[0].range.begin != begin)
        return {};
    const FieldUse& field = uses[0];
    // In "ClientID = 5" the field ends before token 1, which is the equals sign, so the value is
    // token 2 and `end` is 3.
    const size_t value = field.range.end + 1;
    if (value >= end || !condition.IsSymbol(value - 1, u"="))
        return {};
    // A new record can't change what another table holds.
    if (field.owner && !IsSameBaseTable(field.owner->table, view))
        return {};
    using Kind = Jet::Token::Kind;
    // A minus is a token of its own, so in "ClientID = -5" the literal is one further on. A sign
    // is accepted before a number only, and the literal must be the last token.
    const size_t literal = value + condition.IsSymbol(value, u"-");
    const Kind kind = condition[literal].kind;
    const bool isNumber = kind == Kind::Whole || kind == Kind::Fraction;
    if (literal + 1 != end || !(isNumber || (kind == Kind::Text && literal == value)))
        return {};
    return ViewDefault{field.field,
                       isNumber ? condition.Written({value, end}) : condition.Value(value)};
}

void ReplaceView(const QString& view, const QString& sql) {
    WriteView(view, sql, false);
}

// Only a server gets the text exactly as typed. Elsewhere this does the same as `ReplaceView`.
void ReplaceViewAsTyped(const QString& view, const QString& sql) {
    WriteView(view, sql, CDb::Instance().Con().IsOnServer());
}

// Also replaces a view that is already there.
bool CreateView(const QString& view, const QString& sql) {
    return Guarded(false, [&] {
        ReplaceView(view, sql);
        return true;
    });
}

bool ChangeViewSQL(const QString& view, const QString& sql) {
    // Open edits are saved first; if that fails, the view isn't touched and the result is false.
    return Host::Installed().CommitAllGrids() && Guarded(false, [&] {
               try {
                   if (!IsAdministrator())
                       throw DbError::ChangeDenied();
                   Connection& connection = CDb::Instance().Con();
                   Transaction transaction(connection);
                   // Set up before the view is replaced and asked again before the commit, so that
                   // an error raised by `RequireAll` leaves the change uncommitted.
                   const WorkingViews views;
                   // On one line, a comment of the server's dialect would take in all the rest.
                   ReplaceViewAsTyped(view, connection.IsOnServer() ? sql : NormalizeViewSql(sql));
                   views.RequireAll();
                   transaction.Commit();
               } catch (const DbError& error) {
                   Messages::Installed().ShowErrorMessage(u"ChangeViewSQL"_s, error);
                   throw;
               }
               // What shows the view has its old columns.
               Host::Installed().CloseCurrentGrid();
               Host::Installed().OpenCurrentGrid();
               Messages::Installed().ShowNotice(u"SQL-выражение успешно изменено"_s, 1);
               return true;
           });
}

// Compares only the source table of each view, with upper and lower case told apart. With a field
// given, the view must also have a column of that name.
QStringList GetViewsUsingTable(const QString& table, const QString& field,
                               const QString& exceptView) {
    QStringList views = GetTablesList({.tables = false});
    views.removeIf([&](const QString& view) {
        return view == exceptView || GetViewBaseTable(view) != table ||
               (!field.isEmpty() && !FieldExistsInTable(view, field));
    });
    return views;
}

bool DeleteFieldFromViews(const QString& table, const QString& field) {
    return Remove(FieldRemoval::Stored{table, field});
}

bool RemoveFieldFromViewSql(const QString& view, const QString& field) {
    return Remove(view, field);
}

// Plans the removal without writing it, so the answer comes from the same steps that
// `DeleteFieldFromViews` takes. It has to be asked while the views still show the field.
std::vector<StoredField> GetColumnsLostWithField(const QString& table, const QString& field) {
    return FieldRemoval(FieldRemoval::Stored{table, field}).LostColumns();
}

std::vector<StoredField> GetColumnsLostWithColumn(const QString& view, const QString& field) {
    return FieldRemoval(view, field).LostColumns();
}

bool ReplaceFormulaInViewSql(const QString& view, const QString& field,
                             const QString& oldExpression, const QString& newExpression) {
    const QString before = GetEditableViewText(view);
    const QString after = ReplaceFormulaInSelect(before, field, oldExpression, newExpression);
    // False also means that the old expression wasn't found and nothing changed. The new text is
    // opened as a trial before the view is replaced.
    return after != before && OpenSqlReadOnly(after, true) && CreateView(view, after);
}
