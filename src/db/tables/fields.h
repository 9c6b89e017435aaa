#pragma once

#include "data/recordset.h"
#include "db/cdb.h"
#include "sql/fieldtypes.h"

#include <QString>
#include <QStringList>

#include <vector>

// Describes the fields of a table, a view or an open recordset, without reading any rows. A table
// that does not exist or can't be read has no fields, unless a function says that it throws. None
// of them sets `CurrentError`.

/// Returns the columns of a table or view with the stored fields behind them, and none when there
/// is no such table. Throws when the database can't be read.
std::vector<Jet::ResultColumn> ColumnsOf(const QString& table,
                                         Connection& connection = CDb::Instance().Con());

/// Returns the fields in their order.
std::vector<FieldShape> FieldsOf(Recordset* rows);
/// The name of the table or view may stand in brackets.
std::vector<FieldShape> FieldsOf(const QString& table,
                                 Connection& connection = CDb::Instance().Con());

// Fields of a recordset.

bool RecordsetHasField(Recordset* rows, const QString& field);
QStringList GetRecordsetFieldNames(Recordset* rows);
/// Returns 0 when there is no such field.
int GetFieldTypeInRecordset(Recordset* rows, const QString& field);

struct SkippedFields {
    bool calculated = false;
    bool key = false;  ///< The field named "ID"
};
/// Returns the first field of that type, or an empty text when there is none.
QString GetFieldNamesByType(Recordset* rows, int type, SkippedFields skipped = {});
/// Tries the types in turn and returns the first field found that is neither "ID" nor calculated.
QString GetRecordsetFieldNamesByType(Recordset* rows, const std::vector<int>& types);
/// Returns the first field of any text type.
QString GetTextFieldNames(Recordset* rows);
/// An empty pattern matches any name.
bool RecordsetHasFieldOfType(Recordset* rows, int type, const QString& pattern = {});
/// Tries the patterns in turn and returns the first field that matches.
QString FindFieldByPatterns(Recordset* rows, bool matchCase, const QStringList& patterns);

// Fields of a table or view.

QStringList GetTableFieldNames(const QString& table);
/// Ignores the letter case of the field's name and blanks round it.
bool FieldExistsInTable(const QString& table, const QString& field,
                        Connection& connection = CDb::Instance().Con());
/// The type is 0 when there is no such field.
FieldShape GetFieldType(const QString& table, const QString& field);
/// A field and its table, spelt as the database spells them.
struct StoredField {
    QString table;
    QString field;
};
/// Returns the table's field that a column shows, and empty names for a formula. Throws when the
/// database can't be read.
StoredField GetStoredField(const QString& table, const QString& field,
                           Connection& connection = CDb::Instance().Con());
QString GetTableFieldNamesByType(const QString& table, int type);
QString FindTableFieldLike(const QString& table, const QString& pattern);
/// Returns the field's caption, or its name when it has none.
QString CaptionOf(const QString& table, const QString& field);
/// Returns the name or caption of the field that stands for a record in lists: the preferred one
/// when it holds text, else the first that does.
QString GetFirstTextField(const QString& table, bool caption = false,
                          const QString& preferredField = {});
/// Returns the names or captions. When `checked` is given, those in it end in "|1", others in "|0".
QStringList GetTableFieldList(const QString& table, bool captions,
                              const std::optional<QStringList>& checked = {});

/// Returns `base` with the next free number behind it. The first such field gets a number only when
/// `numberFirst` is set.
QString GetNewFieldName(const QString& table, const QString& base, bool numberFirst);
QString GetNewFieldCaption(const QString& table, const QString& base);

// Passwords. They never get into the history, formulas, copies or messages. The functions that take
// a table throw when the database can't be read, so that no password is stored as it was typed.

/// Returns whether the field shows the users' passwords, under whatever name.
bool IsPasswordField(const QString& table, const QString& field);
bool IsPasswordField(const Field& field);
/// Returns what to write into the field: the hash of a password, any other value as it is. Throws
/// when the database can't be read.
QString ToStoredValue(const QString& value, const QString& table, const QString& field);

// Values as SQL text for a field. Its type decides; see `ToSqlLiteral`.

QString FieldValueToSql(const QVariant& value, Recordset* rows, const QString& field);
/// An empty number or yes/no becomes 0, and a password its hash.
QString ValueToSqlForField(const QString& value, const QString& table, const QString& field);
