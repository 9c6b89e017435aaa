#pragma once

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

class QJsonObject;

/// What can be told of a Jet database before it is converted.
struct JetSummary {
    QStringList tables;
    QString owner;  ///< the setting `AppTitle` in its table of settings
};

/// What was converted, and what was not.
struct JetConversion {
    struct Table {
        QString name;
        qint64 oldRows = 0;
        qint64 newRows = 0;
    };

    /// A default that Jet calculates for each new row, such as "Date()". Columns of the new file
    /// can't do that.
    struct CalculatedDefault {
        QString table;
        QString column;
        QString expression;
    };

    /// A column of a view whose formula the program doesn't understand. It is Null.
    struct LostColumn {
        QString view;
        QString column;
        QString formula;
    };

    std::vector<Table> tables;
    std::vector<CalculatedDefault> defaults;
    std::vector<LostColumn> lostColumns;
    QStringList views;
    /// One line for each kind of thing that the new file lacks or has in another form.
    QStringList losses;

    static JetConversion FromJson(const QJsonObject& json);
    QJsonObject ToJson() const;
};

// Both functions read the file in a process of its own, which a damaged file may crash. They throw
// when the file can't be read, and never write to it.

JetSummary ReadJetSummary(const QString& path);

/// Copies all tables and views into the empty database `target`. `progress` is called several times
/// a second, may run the event loop, and returns false to cancel. Returns no value then.
std::optional<JetConversion> ConvertJetFile(
    const QString& source, const QString& target,
    const std::function<bool(int percent, const QString& table)>& progress);
