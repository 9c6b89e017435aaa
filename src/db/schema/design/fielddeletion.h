#pragma once

#include <QString>
#include <QStringList>

/// What goes with a field, and what stays behind and needs it.
struct FieldDependents {
    /// The views that lose a column, through any chain of views.
    QStringList views;
    /// The calculated and joined fields that go too: "qdfMain.AgeCalc".
    QStringList fields;
    /// Triggers, sub-tables, permission rules, lists and reports, in words for the user.
    QStringList settings;
};
FieldDependents FindFieldDependents(const QString& table, const QString& field);

/// Deletes a field as one `ChangeStructure`: from views, indexes and its table, with its settings
/// and its place in sorts, filters, totals, tree levels and colour rules. A field that only the
/// view has leaves the table alone. Throws when a view can't do without it, and on any other
/// failure; the database is then as it was.
void DeleteField(const QString& table, const QString& field);
