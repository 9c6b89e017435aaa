#pragma once

#include <QString>
#include <QVariant>

/// The field of one tree level. It decides what a node shows and which records it holds.
/// Nodes are made of stored values, so a city named "> 5" or "А;Б" is a value like any
/// other and never a filter.
struct LevelField {
    QString name;
    int type = 0;  ///< ADO type
    /// Dates that look alike in this format are one node; without it each is a node of its own.
    QString groupFormat = {};

    /// Returns a query for the different values in the records that meet the condition and that the
    /// user may see.
    QString ValuesSql(const QString& table, const QString& condition, bool descending) const;
    /// Returns the condition for the records under the node with this value.
    QString Condition(const QVariant& value) const;
    QString NodeText(const QVariant& value) const;

private:
    QString Grouped() const;
};

/// Returns whether a date format shows different dates alike, as that of a month or a weekday does.
bool GroupsDates(const QString& format);
