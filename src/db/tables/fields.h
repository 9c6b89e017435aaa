#pragma once

#include "data/recordset.h"
#include "db/cdb.h"
#include "sql/fieldtypes.h"

#include <QString>
#include <QStringList>

#include <vector>

// What fields a table, a view or an open recordset has. Tables are described, never opened. What
// isn't there has no fields, and that leaves no trace in `CurrentError`.

/// Returns the columns of a table or view with the stored fields behind them, and none when there
/// is no such table. Throws when the database can't be read.
std::vector<Jet::ResultColumn> ColumnsOf(const QString& table,
                                         Connection& connection = CDb::Instance().Con());

/// In their order.
std::vector<FieldShape> FieldsOf(Recordset* rows);
/// The name of the table or view may stand in brackets.
std::vector<FieldShape> FieldsOf(const QString& table,
                                 Connection& connection = CDb::Instance().Con());

// Of a recordset.

bool RecordsetHasField(Recordset* rows, const QString& field);
QStringList GetRecordsetFieldNames(Recordset* rows);
/// 0 when there is no such field.
int GetFieldTypeInRecordset(Recordset* rows, const QString& field);

struct SkippedFields {
    bool calculated = false;
    bool key = false;  ///< the one named "ID"
};
/// The first field of that type; empty when there is none.
QString GetFieldNamesByType(Recordset* rows, int type, SkippedFields skipped = {});
/// The first field of the first type that has one, keys and calculated fields left out.
QString GetRecordsetFieldNamesByType(Recordset* rows, const std::vector<int>& types);
/// The first field with any type of text.
QString GetTextFieldNames(Recordset* rows);
/// An empty pattern takes any name.
bool RecordsetHasFieldOfType(Recordset* rows, int type, const QString& pattern = {});
/// The first field that matches the first pattern that any field matches.
QString FindFieldByPatterns(Recordset* rows, bool matchCase, const QStringList& patterns);

// Of a table or view.

QStringList GetTableFieldNames(const QString& table);
/// Letter case of the field does not count, nor do blanks round it.
bool FieldExistsInTable(const QString& table, const QString& field,
                        Connection& connection = CDb::Instance().Con());
/// Type 0 when there is no such field.
FieldShape GetFieldType(const QString& table, const QString& field);
/// Where a table or view has it from, by their stored names; empty for calculated fields.
struct StoredField {
    QString table;
    QString field;
};
/// Throws when the database can't be read.
StoredField GetStoredField(const QString& table, const QString& field,
                           Connection& connection = CDb::Instance().Con());
QString GetTableFieldNamesByType(const QString& table, int type);
QString FindTableFieldLike(const QString& table, const QString& pattern);
/// What users call the field: its caption or, without one, its name.
QString CaptionOf(const QString& table, const QString& field);
/// The field that stands for a record in lists: the preferred one when it is a text, else the
/// first text. Its caption when asked.
QString GetFirstTextField(const QString& table, bool caption = false,
                          const QString& preferredField = {});
/// Names or captions. With `checked` each has "|1" behind it when it is among them, else "|0".
QStringList GetTableFieldList(const QString& table, bool captions,
                              const std::optional<QStringList>& checked = {});

/// The base with the next free number behind it. `numberFirst`: also the first one has a number.
QString GetNewFieldName(const QString& table, const QString& base, bool numberFirst);
QString GetNewFieldCaption(const QString& table, const QString& base);

// Passwords. They never get into the history, formulas, copies or messages. The functions that take
// a table throw when the database can't be read, so that no password is stored as it was typed.

/// Returns whether the field shows the users' passwords, under whatever name.
bool IsPasswordField(const QString& table, const QString& field);
bool IsPasswordField(const Field& field);
/// Returns what to write into the field: the hash of a password, any other value as it is.
QString ToStoredValue(const QString& value, const QString& table, const QString& field);

// Values as SQL text for a field. Its type decides; see `ToSqlLiteral`.

/// With dates as the open database's engine writes them.
QString ToDbLiteral(const QVariant& value, int type, QStringView emptyNumber = u"0");
QString FieldValueToSql(const QVariant& value, Recordset* rows, const QString& field);
/// An empty number or yes/no is 0.
QString ValueToSqlForField(const QString& value, const QString& table, const QString& field);
