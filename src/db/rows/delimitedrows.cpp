/*
 * Converts between delimited texts and lists in memory. Reading picks the columns first, opens the
 * list and then adds the lines as rows; writing walks a clone and joins the cells again. Both
 * directions share `ListFormat`, and the writer blanks out separators inside values so that the
 * reader finds the same rows and cells. Column types are derived from names, with a sample value
 * as the second choice.
 */
#include "db/rows/delimitedrows.h"

#include "db/currenterror.h"
#include "db/rows/navigation.h"
#include "db/statements.h"
#include "db/tables/fields.h"
#include "sql/fieldtypes.h"
#include "util/text/patterns.h"
#include "util/text/replace.h"
#include "util/values/date.h"
#include "util/values/number.h"
#include "util/values/value.h"

#include <set>

using namespace Qt::StringLiterals;

namespace {

/// Every list of the program names its columns alike. The first line with a fitting name counts.
const std::vector<std::pair<int, QStringList>>& TypesByName() {
    // The order of the lines matters: "Field2" also fits "Field#" further down, and gets the long
    // text type only because its own line stands above.
    static const std::vector<std::pair<int, QStringList>> types = {
        {Ado::Integer, u"Width* *ID* Order OrderNumber Ordinal"_s.split(u' ')},
        {Ado::Date, u"*Time* *Date*"_s.split(u' ')},
        {Ado::LongVarChar, u"Field2 Sql Value"_s.split(u' ')},
        {Ado::VarChar,
         u"Parameter Command Field# *Field Conj Op LeftBracket RightBracket BackColor ForeColor "
         u"Template File FileFormula AddCondition *Table Do ShowFields Action Param#* *Caption "
         u"*Name RelationType Color GroupOperation Level Sort Permission Visibility Property "
         u"DataFrom SortDir When OperationType MyFieldType"_s.split(u' ')},
        {Ado::Boolean, u"Visible TurnOn Enabled Merge ReadOnly OpenAfter"_s.split(u' ')},
    };
    return types;
}

// The tests run from narrow to wide: "True" is Boolean, "12" is Integer, "1,5" is Double. A sample
// that reads both as a number and as a date counts as a number, and what fits nothing is text.
int TypeOfSample(const QString& sample) {
    static const QStringList booleans = {u"False"_s, u"True"_s, u"Да"_s,
                                         u"Нет"_s,   u"Yes"_s,  u"No"_s};
    if (booleans.contains(sample))
        return Ado::Boolean;
    if (Values::ReadNumber(sample))
        return sample.contains(u',') || sample.contains(u'.') ? Ado::Double : Ado::Integer;
    return Values::ReadDate(sample) ? Ado::Date : Ado::VarChar;
}

// Given names win over grid columns, and both win over the count. A count of 3 gives the text
// columns "Field0" to "Field2".
void AppendColumns(Recordset& rows, const ListColumns& columns, qsizetype countInText) {
    if (!columns.names.isEmpty()) {
        // Exactly one blank must stand between two names, since a second one would add a column
        // with an empty name.
        for (const QString& name : columns.names.split(u' '))
            rows.AppendField(name, GetFieldTypeByName(name));
    } else if (!columns.gridColumns.empty()) {
        for (const ViewField& column : columns.gridColumns)
            rows.AppendField(column.dataField, GetColumnFieldType(column));
    } else {
        for (qsizetype i = 0; i < countInText; ++i)
            rows.AppendField(u"Field"_s + QString::number(i), Ado::VarChar);
    }
}

// Values beyond the last column are dropped, and columns beyond the last value are not set. Each
// value is set in a step of its own, so one that doesn't fit leaves the others in place.
void AddRow(Recordset& rows, const QStringList& values) {
    rows.AddNew();
    for (int i = 0; i < std::min(int(values.size()), rows.FieldCount()); ++i) {
        // Splitting "a\r\nb" at "\r" leaves "\nb" as the second row; removing the line feed below
        // turns it into "b".
        QString value = values[i];
        if (!value.isEmpty())
            // What the column can't hold is left out.
            Step([&] { rows.Fields(i).SetValue(value.remove(u'\n')); });
    }
    rows.Update();
}

/// A separator inside a value would split its row: a blank stands in its place.
QString CellText(const QVariant& value, const ListFormat& format) {
    // Line breaks become "\r" first, so that a row separator of "\r" catches them too and turns
    // them into blanks. With "~" as the separator they stay in the value as "\r".
    return ReplaceLineBreaks(Values::ToText(value), u"\r"_s)
        .replace(format.fieldSeparator, u" "_s)
        .replace(format.rowSeparator, u" "_s);
}

// Goes by the text alone, whatever the type of the column.
QString WithDigitForYes(const QString& text) {
    if (text == u"True")
        return u"1"_s;
    return text == u"False" ? u"0"_s : text;
}

// A filter field that the rows don't have, or a missing filter value, switches the filter off and
// keeps the row.
bool IsTaken(Recordset& row, const RowsTextOptions& options) {
    const int field = row.FieldIndex(options.filterField);
    if (field < 0 || !Values::HasValue(options.filterValue))
        return true;
    // A true value may be stored as 1 and then doesn't equal -1, hence the second test.
    const QVariant value = row.Fields(field).Value();
    return Values::Compare(value, options.filterValue) == 0 ||
           (Values::ToText(options.filterValue) == u"-1" && value.toBool());
}

bool IsSelected(const QString& name, const QString& selection) {
    if (selection.isEmpty())
        return true;
    if (HasLikeWildcards(selection))
        return IsLike(name, selection, true);
    // ", " is tried before ",": splitting "ID, Name" at the bare comma would leave " Name", which
    // matches no field.
    const QString separator = selection.contains(u", ")  ? u", "_s
                              : selection.contains(u',') ? u","_s
                                                         : u" "_s;
    return selection.split(separator).contains(name);
}

QString LabelOf(const QString& field, const QString& table) {
    return table.isEmpty() ? field : CaptionOf(table, field) + u':';
}

}  // namespace

std::unique_ptr<Recordset> TextToRecordset(const QString& text, const ListFormat& format,
                                           const ListColumns& columns) {
    CurrentError::Last().Clear();
    auto rows = std::make_unique<Recordset>();
    if (text.isEmpty())
        return rows;
    // For example, with "\r" as the row separator "a|1~b|2" still gives two rows. With "~" as the
    // separator the first test already rules this case out.
    const bool isOlder = !text.contains(format.rowSeparator) && text.contains(u'~');
    const QStringList lines = text.split(isOlder ? u"~"_s : format.rowSeparator);
    Step([&] {
        // Without names the first line decides the width: "a|b" has one separator and so two
        // columns, and longer lines after it lose the rest.
        AppendColumns(*rows, columns, lines[0].count(format.fieldSeparator) + 1);
        rows->Open();
        for (const QString& line : lines)
            AddRow(*rows, line.split(format.fieldSeparator));
        rows->MoveFirst();
    });
    return rows;
}

void AddTextRowsToRecordset(const QString& text, Recordset& rows, const ListFormat& format) {
    // Brings line ends to "\r", so the format's row separator must not be "\r\n" itself.
    for (const QString& line : QString(text).replace(u"\r\n"_s, u"\r"_s).split(format.rowSeparator))
        AddRow(rows, line.split(format.fieldSeparator));
}

QString RecordsetRowsToText(Recordset* rows, const ListFormat& format,
                            const RowsTextOptions& options) {
    CurrentError::Last().Clear();
    QStringList lines;
    Step([&] {
        if (!RecordsetIsOpen(rows))
            return;
        // The clone starts at its first row and leaves the caller's current row alone.
        for (const auto all = rows->Clone(); !all->Eof(); all->MoveNext()) {
            if (!IsTaken(*all, options))
                continue;
            QStringList cells;
            for (int i = 0; i < all->FieldCount(); ++i)
                if (IsLike(all->Fields(i).Name(), options.fieldPattern, true))
                    cells += WithDigitForYes(CellText(all->Fields(i).Value(), format));
            // A row whose chosen cells are all empty is left out. A "0" from a yes/no column
            // counts as content and keeps its row.
            if (!cells.join(QString()).isEmpty())
                lines += cells.join(format.fieldSeparator);
        }
    });
    // In a text without the row separator the reader takes "~" for it.
    if (lines.size() == 1)
        lines[0].replace(u'~', u' ');
    return lines.isEmpty() ? options.defaultText : lines.join(format.rowSeparator);
}

// The sample is looked at only when no pattern fits the name; with neither the column is text.
int GetFieldTypeByName(const QString& name, const QString& sample) {
    for (const auto& [type, patterns] : TypesByName())
        if (IsLikeAny(name, true, patterns))
            return type;
    return sample.isEmpty() ? int(Ado::VarChar) : TypeOfSample(sample);
}

int GetColumnFieldType(const ViewField& column) {
    return GetFieldTypeByName(column.dataField, Values::ToText(column.value));
}

std::unique_ptr<Recordset> CreateRecordsetFromColumns(const std::vector<ViewField>& columns,
                                                      bool withTypes) {
    auto rows = std::make_unique<Recordset>();
    for (const ViewField& column : columns) {
        const int type = withTypes ? GetColumnFieldType(column) : int(Ado::VarChar);
        // Date columns are kept as text even with types, so they take a date in whatever form it
        // is written.
        rows->AppendField(column.dataField, IsDateFieldType(type) ? int(Ado::VarChar) : type);
    }
    rows->Open();
    return rows;
}

QString GetRecordFieldsText(Recordset* rows, const QString& selection,
                            const RecordTextOptions& options) {
    // Passing the item separator as the row separator makes `CellText` blank it out of the values,
    // along with "|".
    const ListFormat format{.rowSeparator = options.separator};
    QStringList items;
    for (int i = 0; rows && i < rows->FieldCount(); ++i) {
        const Field& field = rows->Fields(i);
        const QString name = field.Name();
        if (IsReplicationField(name) || field.Type() == Ado::LongVarBinary ||
            IsPasswordField(field) || !IsSelected(name, selection))
            continue;
        const QString text = CellText(field.Value(), format);
        if (options.skipEmpty && text.isEmpty())
            continue;
        // A yes/no field without a value reads "Нет", unless `skipEmpty` has dropped it before.
        const QString shown = field.Type() != Ado::Boolean ? text
                              : text == u"True"            ? u"Да"_s
                                                           : u"Нет"_s;
        items += LabelOf(name, options.captionsOf) + u'|' + shown;
    }
    return items.join(options.separator);
}

QString SortNumberList(const QString& list) {
    // The set orders by number and holds a number once. As texts, "10" would come before "3".
    std::set<int> numbers;
    for (const QString& number : list.split(u", "_s, Qt::SkipEmptyParts))
        if (const auto whole = Values::Convert(Values::Val(number), Ado::Integer))
            numbers.insert(whole->toInt());
    QStringList sorted;
    for (const int number : numbers)
        sorted += QString::number(number);
    return sorted.join(u", "_s);
}
