/*
 * Turns the rows of a filter table into SQL: a WHERE condition, or an UPDATE or INSERT statement
 * that fills fields from such rows. GetFilterRows copies the rows into memory, FindField maps
 * names or captions to fields, and GetFilterField gathers a field's type, format and mask. For a
 * WHERE condition, contradictions are settled first, then FilterProblem checks the rows, and then
 * BuildFilterCondition writes them one by one. Filters that can't be read lead to a condition that
 * matches nothing, not to one that is left out.
 */
#include "db/formulas/filters.h"

#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/host.h"
#include "db/rows/fieldtexts.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "sql/filters/filtercondition.h"
#include "sql/filters/filteroperator.h"
#include "sql/text/builders.h"
#include "sql/text/sqlname.h"
#include "util/messages.h"
#include "util/text/editmask.h"
#include "util/text/numbers.h"
#include "util/text/quote.h"
#include "util/text/words.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

// Both members empty is a third state: the grid is open but not filled, so nothing can be said
// about the caption yet.
struct FoundField {
    QString name;
    /// Without a name: what the row becomes.
    QString condition;
};

/// A caption that the table doesn't know may be one that only its grid shows.
FoundField FindInGrid(const QString& table, const QString& caption) {
    const RecordView* grid = Host::Installed().GetGridByDbTable(table);
    if (grid && !grid->HasFields())
        return {};
    const auto field = grid ? grid->FindFieldByCaption(caption) : std::nullopt;
    if (field)
        return {.name = field->dataField};
    if (grid)
        Messages::Installed().ShowStatus(
            u"Поле %1 в таблице %2 не найдено!"_s.arg(QuoteValue(caption), QuoteValue(table)), 2);
    return {.condition = matchesNothing.toString()};
}

FoundField FindField(const QString& table, const QString& fieldOrCaption) {
    const QString name = CDb::Instance().GetFieldByCaption(table, fieldOrCaption, true);
    // Captions are told from names by a Cyrillic first letter. An unknown name in other letters
    // goes on as a field name, and RowProblem refuses it if the table has no such column.
    const bool isUnknownCaption = name == fieldOrCaption && !name.isEmpty() &&
                                  IsCyrillicChar(name.front()) && !FieldExistsInTable(table, name);
    return isUnknownCaption ? FindInGrid(table, name) : FoundField{name, {}};
}

void AskAboutContradictions(Recordset& rows, std::vector<FilterRow>& filters,
                            RecordView& filterGrid) {
    const QString question =
        u"Вы задали два фильтра для одного и того же поля через логическую связь 'И', из-за чего "
        u"записей найдено не будет, так как одно значение не может одновременно равняться двум "
        u"разным значениям. Изменить логическую связь с 'И' на 'ИЛИ'?"_s;
    for (const size_t contradicting : FindContradictions(filters)) {
        filterGrid.ShowField(u"Conj"_s);
        if (!Messages::Installed().AskYesNo(question, u"Противоречие в фильтрах"_s))
            continue;
        // Changed in memory first, so the condition uses ИЛИ even when storing it in the rows
        // fails.
        filters[contradicting].conjunction = u"ИЛИ"_s;
        Step([&] {
            // A clone has its own position, so the grid's current row doesn't move. Filters count
            // from 0 and rows from 1: the filter at index 2 is row 3.
            const auto changed = rows.Clone();
            changed->SetAbsolutePosition(qint64(contradicting) + 1);
            changed->Fields(u"Conj"_s).SetValue(u"ИЛИ"_s);
            changed->Update();
        });
    }
}

/// Reads the setting of a field from memory.
QString SettingOfField(const QString& table, const QString& field, const QString& key) {
    const SettingsList& settings = CDb::Instance().Settings();
    const QString name = table + u'.' + field + u'.' + key;
    // A setting of spaces counts as empty, and then the pair's setting for the same field applies.
    const QString own = settings.Value(name).trimmed();
    return own.isEmpty() ? settings.Value(PairName(name)).trimmed() : own;
}

/// A joined column shows texts that were typed into another table's field.
QString SettingOfShownField(const QString& table, const QString& field, const QString& key) {
    const QString own = SettingOfField(table, field, key);
    if (!own.isEmpty() || table.isEmpty())
        return own;
    const StoredField stored = GetStoredField(table, field);
    return SettingOfField(stored.table, stored.field, key);
}

}  // namespace

FilterField GetFilterField(const QString& table, const QString& name) {
    // Type and format belong to the field as named, while the mask may come from the field of
    // another table behind it.
    return {.name = name,
            .type = GetFieldType(table, name).type,
            .format = TranslateFormatName(
                CDb::Instance().GetDbSetting(table + u'.' + name + u".Format"_s)),
            .mask = SettingOfShownField(table, name, u"EditMask"_s),
            .columns = GetTableFieldNames(table)};
}

QString GetEditMask(const QString& table, const QString& field) {
    return SettingOfField(table, field, u"EditMask"_s);
}

QString UsualOperator(const QString& table, const QString& field, int type) {
    // Fields that are not text get "=" without a look at their settings; text fields get the
    // search by part when MultipleCheck is 1 or the mask is punctuated.
    const bool isKnownInPart =
        Ado::IsText(type) && (SettingOfShownField(table, field, u"MultipleCheck"_s) == u"1" ||
                              IsPunctuatedMask(SettingOfShownField(table, field, u"EditMask"_s)));
    return isKnownInPart ? u"Содержит"_s : u"="_s;
}

FilterOptions GetFilterOptions(bool splitAlternatives) {
    return {.splitAlternatives = splitAlternatives,
            .constant = [](const QString& name, const QString& defaultValue) {
                return CDb::Instance().GetGlobalConstant(name, defaultValue);
            }};
}

namespace {

QString RowProblem(const FilterRow& row, const QString& table, const QStringList& hiddenFields) {
    // A row without a field is checked as if it named ID, so its operator and value are still
    // tested.
    const FoundField field = FindField(table, row.field.isEmpty() ? u"ID"_s : row.field);
    if (field.name.isEmpty() && field.condition.isEmpty())
        return {};  // its grid is not filled yet
    const FilterField tested = GetFilterField(table, field.name);
    // A caption found nowhere has an empty name here, which is no column, so it gets this message
    // too. Hidden fields get the same text as missing ones, which doesn't reveal that they exist.
    if (!tested.columns.contains(field.name, Qt::CaseInsensitive) ||
        hiddenFields.contains(field.name))
        return u"Поле \"%1\" не найдено! Проверьте фильтры."_s.arg(row.field);
    if (!FilterOperator::Find(row.op))
        return u"Условия \"%1\" не бывает! Проверьте фильтры."_s.arg(row.op);
    const bool isReadable =
        ReadFilter(tested, row.op, row.value, GetFilterOptions(true)).IsReadable();
    return isReadable ? QString() : UnfitValueText(row.value, row.field);
}

}  // namespace

QString FilterProblem(const std::vector<FilterRow>& rows, const QString& table,
                      const QStringList& hiddenFields) {
    // If the check itself fails, that is reported as a problem, so unchecked filters aren't used.
    return Guarded(u"Фильтры не удалось прочитать!"_s, [&] {
        for (const FilterRow& row : rows) {
            const QString problem = row.turnOn ? RowProblem(row, table, hiddenFields) : QString();
            if (!problem.isEmpty())
                return problem;
        }
        return QString();
    });
}

QString BuildFilterCondition(const FilterRow& row, const QString& table,
                             const QStringList& hiddenFields, bool splitAlternatives) {
    return Guarded(matchesNothing.toString(), [&] {
        if (row.field.isEmpty())
            return matchesNothing.toString();
        const FoundField field = FindField(table, row.field);
        // A grid that is not filled yet gives an empty condition here, not one that matches
        // nothing.
        if (field.name.isEmpty())
            return field.condition;
        FilterField tested = GetFilterField(table, field.name);
        // Takes hidden columns out of what the condition builder knows of the table. The row's own
        // field is not checked here; BuildWhereFromFilters has FilterProblem refuse it beforehand.
        tested.columns.removeIf(
            [&](const QString& column) { return hiddenFields.contains(column); });
        FilterOptions options = GetFilterOptions(splitAlternatives);
        options.isNegated = row.isNegated;
        const QString condition = FilterCondition(tested, row.op, row.value, options);
        return BracketedCondition(row.leftBracket, condition, row.rightBracket);
    });
}

std::vector<FilterRow> GetFilterRows(Recordset* rows) {
    std::vector<FilterRow> filters;
    if (!RecordsetIsOpen(rows))
        return filters;
    // Reads through a clone, so the caller's current row stays where it is. The order of the rows
    // is kept, which AskAboutContradictions needs to find a row by its position.
    for (const auto all = rows->Clone(); !all->Eof(); all->MoveNext()) {
        const auto text = [&](const QString& field) {
            return Values::ToText(GetFieldText(all.get(), field));
        };
        filters.push_back({.id = text(u"ID"_s),
                           .turnOn = TextToBoolean(text(u"TurnOn"_s)),
                           .conjunction = text(u"Conj"_s),
                           .leftBracket = text(u"LeftBracket"_s),
                           .field = text(u"Field"_s),
                           .op = text(u"Op"_s),
                           .value = text(u"Value"_s),
                           .rightBracket = text(u"RightBracket"_s)});
    }
    return filters;
}

QString BuildWhereFromFilters(Recordset* rows, const QString& table,
                              const QStringList& hiddenFields, RecordView* filterGrid) {
    if (!CDb::Instance().IsOpen() || !RecordsetIsOpen(rows))
        return {};
    std::vector<FilterRow> filters = GetFilterRows(rows);
    // Must come before the check and the joining, since an answer to the questions changes the
    // conjunctions in this list.
    if (filterGrid)
        AskAboutContradictions(*rows, filters, *filterGrid);
    // Behind "И НЕ", a row that matches nothing would find everything.
    if (!FilterProblem(filters, table, hiddenFields).isEmpty())
        return matchesNothing.toString();
    const std::optional<QString> where = JoinFilterRows(filters, [&](const FilterRow& row) {
        return BuildFilterCondition(row, table, hiddenFields, true);
    });
    // No value means that the brackets don't balance. That shows when the rows are joined, since
    // FilterProblem looks at them singly.
    if (where)
        return *where;
    Messages::Installed().ShowMessage(
        u"Количество открывающих и закрывающих скобок должно быть одинаково! Проверьте фильтры."_s,
        Messages::Icon::Critical);
    return matchesNothing.toString();
}

QString BuildBulkUpdateSql(Recordset* rows, const QString& table) {
    // An empty text means that the database or the rows are not open; the current error is then
    // left untouched.
    if (!CDb::Instance().IsOpen() || !RecordsetIsOpen(rows))
        return {};
    const QString baseTable = GetBaseTable(table);
    bool fits = true;
    const QString assignments = JoinAssignments(GetFilterRows(rows), [&](const FilterRow& row) {
        const QString field = CDb::Instance().GetFieldByCaption(baseTable, row.field, true);
        // A password can't be added to.
        const QString op = IsPasswordField(baseTable, field) ? QString() : row.op;
        const QString assignment =
            FilterAssignment(GetFilterField(baseTable, field), op,
                             ToStoredValue(row.value, baseTable, field), GetFilterOptions(false));
        fits &= assignment != matchesNothing;
        return assignment;
    });
    // Set in both cases, so an older error can't be taken for one of this call. One misfit marks
    // the whole statement, which is returned all the same, so callers must test the current error
    // before they run it. The number is -1 because 0 would read as success.
    CurrentError::Last() = fits ? CurrentError()
                                : CurrentError{.number = -1,
                                               .description = u"Несоответствие типов полей!"_s,
                                               .kind = DbError::Kind::Mismatch};
    return u"UPDATE "_s + QuoteName(baseTable) + u" SET "_s + assignments;
}

QString BuildInsertFromFieldValues(Recordset* rows, const QString& table) {
    if (!CDb::Instance().IsOpen() || !RecordsetIsOpen(rows))
        return {};
    const QString baseTable = GetBaseTable(table);
    FieldLiterals values;
    // Takes field and value from every row; turnOn, operator and brackets play no part here.
    for (const FilterRow& row : GetFilterRows(rows)) {
        const QString field = CDb::Instance().GetFieldByCaption(baseTable, row.field, true);
        values.emplace_back(field, ValueToSqlForField(row.value, baseTable, field));
    }
    return BuildInsertSql(values, table);
}
