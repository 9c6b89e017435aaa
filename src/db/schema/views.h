#pragma once

#include "db/tables/fields.h"

#include <QString>
#include <QStringList>

#include <optional>

// Views ("qdf..") are SELECTs that the file keeps word for word. A new text takes the place of the
// old one in one transaction: refused, it leaves the old view and its settings as they were. A view
// that names a missing field stays too, and works again when the field returns.

/// The text on one line (`NormalizeViewSql`). Empty when there is no such view.
QString GetViewDefinition(const QString& view);
/// Returns the text from which a changed one is made. A server keeps views in its own dialect, so
/// there the calculated fields get their stored formulas back.
QString GetEditableViewText(const QString& view);
/// The table or view that it names first.
QString GetViewBaseTable(const QString& view);
QString GetViewCondition(const QString& view);

struct ViewDefault {
    QString field;
    QString value;
};
/// What a new record needs to show in a view that asks for one value of one field: of "Status =
/// 'Open'" the field and the value. Nothing for all other views.
std::optional<ViewDefault> GetQueryDefaultValue(const QString& view);

/// Makes a view or gives it another text. Never takes the place of a table.
void ReplaceView(const QString& view, const QString& sql);
/// The same for a text that an administrator typed: a server gets it untranslated.
void ReplaceViewAsTyped(const QString& view, const QString& sql);
/// `ReplaceView` for callers that want no exception.
bool CreateView(const QString& view, const QString& sql);
/// Takes the text that an administrator typed, unless it breaks another view. Tells him why not.
bool ChangeViewSQL(const QString& view, const QString& sql);

/// The views whose first table it is. With a field only those that show one of that name.
QStringList GetViewsUsingTable(const QString& table, const QString& field = {},
                               const QString& exceptView = {});

/// Takes a field that is going to be dropped out of all views, also of those that join its table or
/// stand on another view, with the settings of each column that goes. A view that can't do without
/// the field keeps its text. False when it could not be done; nothing has changed then.
bool DeleteFieldFromViews(const QString& table, const QString& field);
/// The same for one column of one view.
bool RemoveFieldFromViewSql(const QString& view, const QString& field);
/// Return the columns of views that these two would remove, and change nothing.
std::vector<StoredField> GetColumnsLostWithField(const QString& table, const QString& field);
std::vector<StoredField> GetColumnsLostWithColumn(const QString& view, const QString& field);

/// Gives a calculated column another formula. Tells why not.
bool ReplaceFormulaInViewSql(const QString& view, const QString& field,
                             const QString& oldExpression, const QString& newExpression);
