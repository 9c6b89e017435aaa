#pragma once

#include <QString>

#include <vector>

/// Writes Jet's constants Yes and No as True and False.
QString WithTrueAndFalse(QString expression);

/// A query as Jet stores it: in pieces, which are rows of its table MSysQueries.
struct JetQuery {
    /// The pieces of one kind are in their order.
    struct Piece {
        /// What it describes. Other numbers have no content.
        enum Attribute {
            Kind = 1,
            Parameter = 2,
            Options = 3,
            Source = 5,
            Column = 6,
            Join = 7,
            Where = 8,
            GroupBy = 9,
            Having = 10,
            OrderBy = 11,
        };

        int attribute = 0;
        int flag = 0;
        QString expression = {};
        QString name1 = {};
        QString name2 = {};
    };

    QString name;
    int objectFlags = 0;  ///< from the engine's list of objects
    std::vector<Piece> pieces;

    /// Returns the query as a SELECT, or an empty text when it changes data or needs what a SELECT
    /// can't express: parameters, row headings, another server.
    QString Sql() const;
};
