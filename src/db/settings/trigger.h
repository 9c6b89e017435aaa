#pragma once

#include <QString>

#include <vector>

/// An action that an administrator has attached to a table. The triggers of a table are its setting
/// "Triggers".
struct Trigger {
    /// `Unknown` stands for a stored word that is none of the others; such a trigger never fires.
    enum class When { Unknown, Insert, Update, FieldUpdate };
    enum class Operation { Sql, OpenFile };

    bool turnOn = true;
    When when = When::Insert;
    /// The field whose change fires a `FieldUpdate` trigger.
    QString field = {};
    Operation operation = Operation::Sql;
    /// The statement or the path of the file. Both may name fields of the record: "<LastName>".
    QString sql = {};

    bool operator==(const Trigger&) const = default;
};
using Triggers = std::vector<Trigger>;

Triggers TriggersFromText(const QString& text);
/// Returns an empty text when there are no triggers, so that their setting is deleted.
QString TriggersToText(const Triggers& triggers);
