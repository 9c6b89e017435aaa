/*
 * Works out what a field of a new record starts with. GetDefaultValue reads the stored
 * DefaultValue setting and tries it as a keyword, then as a formula, and otherwise returns it as
 * plain text. The two keywords for running numbers query the table for its last or largest number,
 * so their answer holds only until another record is written.
 */
#include "db/formulas/fielddefaults.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/formulas/formulas.h"
#include "db/settings/formulalabel.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/text/sqlname.h"
#include "util/values/clock.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

FormulaText StoredDefault(const QString& table, const QString& field) {
    return CDb::Instance().GetFormulaSetting(table + u'.' + field + u".DefaultValue"_s);
}

/// One more than the number in the row that the order puts last; 1 in an empty table.
QString NextNumber(const QString& table, const QString& field, const QString& order) {
    return Quietly(QString(), [&] {
        // Null, from an empty table or field, converts to 0 and gives 1. The order goes into the
        // statement as it stands, so callers quote names that need it.
        const QVariant last =
            CDb::Instance().Con().QueryValue(u"SELECT TOP 1 %1 FROM %2 ORDER BY %3 DESC"_s.arg(
                QuoteName(field), QuoteName(GetBaseTable(table)), order));
        return QString::number(last.toLongLong() + 1);
    });
}

/// In a text field the numbers are compared as numbers, or "9" would come after "10".
QString LargestPlusOne(const QString& table, const QString& field) {
    if (!Ado::IsText(GetFieldType(table, field).type))
        return NextNumber(table, field, QuoteName(field));
    return Quietly(QString(), [&] {
        // Joining '' turns Null into an empty text, which Val reads as 0 instead of failing. Rows
        // with "9", "10" and Null give 10, hence 11.
        const QVariant largest =
            CDb::Instance().Con().QueryValue(u"SELECT MAX(Val(%1 & '')) FROM %2"_s.arg(
                QuoteName(field), QuoteName(GetBaseTable(table))));
        return QString::number(largest.toLongLong() + 1);
    });
}

/// Random keys don't tell which row came last.
QString PreviousPlusOne(const QString& table, const QString& field) {
    // For rows entered with 7, 20 and 9 the previous number gives 10, the largest 21.
    return CDb::Instance().IsReplicated() ? LargestPlusOne(table, field)
                                          : NextNumber(table, field, u"ID"_s);
}

struct Keyword {
    QString word;
    QString (*value)(const QString& table, const QString& field);
};

const std::vector<Keyword>& Keywords() {
    using Text = const QString&;
    // The list is built once, but its functions run at each request, so time and user are current.
    static const std::vector<Keyword> keywords = {
        {u"Текущая дата"_s, [](Text, Text) { return Values::Now().toString(u"dd.MM.yyyy"_s); }},
        {u"Текущее время"_s, [](Text, Text) { return Values::Now().toString(u"HH:mm:ss"_s); }},
        {u"Текущая дата и время"_s,
         [](Text, Text) { return Values::Now().toString(u"dd.MM.yyyy HH:mm:ss"_s); }},
        {u"Текущий пользователь"_s, [](Text, Text) { return CDb::Instance().UserName(); }},
        {u"Предыдущее плюс один"_s, PreviousPlusOne},
        {u"Максимальное плюс один"_s, LargestPlusOne},
    };
    return keywords;
}

}  // namespace

bool HasRunningNumber(const QString& table, const QString& field) {
    const QString value = StoredDefault(table, field);
    // These words must match those in Keywords, or a number would be proposed but not recognized
    // as running.
    return value == u"Предыдущее плюс один" || value == u"Максимальное плюс один";
}

QString GetDefaultValue(const QString& table, const QString& field, const RecordView* view) {
    const FormulaText value = StoredDefault(table, field);
    for (const Keyword& keyword : Keywords()) {
        if (value.Text() == keyword.word)
            return keyword.value(table, field);
    }
    if (FormulaBehindLabel(value))
        return EvaluateFormula(value, table, {.view = view}).value;
    return value;
}
