/*
 * Saves the name of a produced file in a field of the record or of one of its sub-tables. The two
 * public functions differ in their messages and in what happens to a filled cell. Both run Write
 * inside Report, which shows the last error when the step fails. Write reads the field's
 * description, picks the table, and ends in WriteInto for an existing row or AddSubRow for a new
 * one; on the way Refuse stops the work by throwing.
 */
#include "office/templates/filenamefield.h"

#include "db/currenterror.h"
#include "db/records/saverecord.h"
#include "db/tables/keyfield.h"
#include "util/messages.h"
#include "util/text/quote.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

// It does not return, so callers use a pointer right after the check that refuses a null one.
[[noreturn]] void Refuse(const QString& reason) {
    throw DbError(DbError::Kind::Other, reason);
}

// " [File] " and "File" both give "File".
QString Bare(const QString& name) {
    return RemoveEnclosing(name.trimmed(), u"[", u"]");
}

void WriteInto(const SourceRecord& record, const SourceColumn& column, const QString& file) {
    // Without a key the save would add a record.
    if (!Values::HasValue(record.Key()))
        Refuse(u"У записи нет ключевого поля"_s);
    SaveRecord(record.DbTable(), record.Key(), {{column.field, file}});
}

// The new row is tied to the record by the value of the main table's link field. When that field
// is the key, the record's key is used, so it need not be among the columns. Otherwise the value
// comes from the column, and a missing column gives an empty value, which is refused below.
void AddSubRow(const SourceRecord& record, const SourceSubTable& subTable,
               const SourceColumn& column, const QString& file) {
    const QString& mainField = subTable.definition.mainTableField;
    const SourceColumn* mainColumn = record.Source().FindColumn(mainField);
    const QVariant link = mainField == KeyFieldOf(record.DbTable()) ? record.Key()
                          : mainColumn                              ? record.Value(*mainColumn)
                                                                    : QVariant();
    // A row without a link value would belong to no record, and a many-to-many sub-table is
    // refused whatever the value.
    if (subTable.definition.isManyToMany || !Values::HasValue(link))
        Refuse(u"В подчиненную таблицу \"%1\" нельзя добавить запись"_s.arg(subTable.Caption()));
    const QString& linkField = subTable.query.boundField;
    // The empty key makes this save add a row, whereas WriteInto passes a key to change one.
    SaveRecord(subTable.Table(), {}, {{column.field, file}},
               {.automatic = {{linkField, link}},
                .parent = ParentLink{record.DbTable(), mainField, linkField}});
}

// Decides what happens when the sub-table's current row already has text in the field: the text is
// replaced, or a new row takes the file name.
enum class FilledCell { Overwrite, AddRow };

void WriteIntoSubTable(const SourceRecord& record, const SourceSubTable& subTable,
                       const QString& field, const QString& file, FilledCell filled) {
    const RowSource rows = record.SubRows(subTable);
    const SourceColumn* column = rows.FindColumn(field);
    if (!column)
        Refuse(u"Поле \"%1\" не найдено!"_s.arg(field));
    if (subTable.definition.readOnly)
        Refuse(u"Подчиненная таблица \"%1\" только для чтения"_s.arg(subTable.Caption()));
    const std::optional<SourceRecord> row = rows.Current();
    // With no current row a row is added in both modes. With an empty cell the current row is
    // filled in both modes. Only a filled cell depends on `filled`.
    if (row && (filled == FilledCell::Overwrite || row->Text(*column).isEmpty()))
        WriteInto(*row, *column, file);
    else
        AddSubRow(record, subTable, *column, file);
}

/// The selected tab is asked first.
const SourceSubTable* SubTableWithField(const SourceRecord& record, const QString& field) {
    const SourceSubTable* found = nullptr;
    for (const SourceSubTable& subTable : record.Source().SubTables()) {
        // The first sub-table with the field is kept until a selected one with the field turns up.
        // If A and B both have it and B is selected, B is returned.
        if ((!found || subTable.selected) && record.SubRows(subTable).FindColumn(field))
            found = &subTable;
    }
    return found;
}

void Write(const QString& file, const QString& spec, const SourceRecord& record,
           FilledCell filled) {
    // The first dot parts the table from the field: "Files.[Name]" means the field "Name" of
    // "Files", and in "A.B.C" the field is "B.C". A field of the main table whose name holds a dot
    // therefore cannot be reached.
    if (spec.contains(u'.')) {
        const QString table = Bare(spec.section(u'.', 0, 0));
        const SourceSubTable* subTable = record.Source().FindSubTable(table);
        if (!subTable)
            Refuse(u"Подчиненная таблица \"%1\" не найдена"_s.arg(table));
        return WriteIntoSubTable(record, *subTable, Bare(spec.section(u'.', 1)), file, filled);
    }
    const QString field = Bare(spec);
    // The main table goes before the sub-tables, so a field of the same name in a sub-table needs
    // the form with a dot.
    if (const SourceColumn* column = record.Source().FindColumn(field))
        return WriteInto(record, *column, file);
    const SourceSubTable* subTable = SubTableWithField(record, field);
    if (!subTable)
        Refuse(u"Поле \"%1\" не найдено ни в главной, ни в подчиненных таблицах"_s.arg(spec));
    // Without a dot in the description an empty sub-table is refused instead of getting its first
    // row, and a filled cell is overwritten below whatever `filled` says.
    if (record.SubRows(*subTable).RowCount() == 0)
        Refuse(u"В подчиненной таблице \"%1\" нет записей"_s.arg(subTable->Caption()));
    WriteIntoSubTable(record, *subTable, field, file, FilledCell::Overwrite);
}

bool Report(const QString& status, const QString& errorPrefix, const std::function<void()>& write) {
    Messages& messages = Messages::Installed();
    messages.ShowStatus(status);
    const bool saved = Step(write);
    if (!saved)
        messages.ShowStatus(errorPrefix + CurrentError::Last().description, 3);
    messages.ShowStatus(u"Готово"_s);
    return saved;
}

}  // namespace

// A blank description returns false at once, without a message, so false does not by itself mean
// an error. A filled cell of a sub-table named with a dot is kept, and the name goes into a new
// row.
bool SaveFileNameToField(const QString& file, const QString& spec, const SourceRecord& record) {
    return !spec.trimmed().isEmpty() &&
           Report(u"Сохраняем имя файла в поле "_s + spec, u"ОШИБКА СОХРАНЕНИЯ ИМЕНИ ФАЙЛА: "_s,
                  [&] { Write(file, spec, record, FilledCell::AddRow); });
}

// Differs from SaveFileNameToField in that a filled cell of the sub-table's current row is
// replaced, so making a packet again does not add a row each time.
bool SavePacketFileName(const QString& file, const QString& spec, const SourceRecord& record) {
    return !spec.trimmed().isEmpty() &&
           Report(u"Сохраняем имя файла в поле..."_s, u"ОШИБКА: "_s,
                  [&] { Write(file, spec, record, FilledCell::Overwrite); });
}
