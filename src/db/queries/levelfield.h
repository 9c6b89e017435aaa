#pragma once

#include <QString>
#include <QVariant>

/// The field of a tree level as its table has it: what a node shows, and which records it holds.
/// Nodes are made of what stands in the table, so a city named "> 5" or "А;Б" is a value like any
/// other and never a filter.
struct LevelField {
    QString name;
    int type = 0;  ///< ADO type
    /// Dates that look alike in this format are one node; without it each is a node of its own.
    QString groupFormat = {};

    /// A query for the values under a condition, each once.
    QString ValuesSql(const QString& table, const QString& condition, bool descending) const;
    QString Condition(const QVariant& value) const;
    QString NodeText(const QVariant& value) const;

private:
    QString Grouped() const;
};

/// Whether a date format names more or less than the moment itself: a month, a year, a weekday.
bool GroupsDates(const QString& format);
