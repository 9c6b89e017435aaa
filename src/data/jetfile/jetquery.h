#pragma once

#include <QString>

#include <vector>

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

    /// The bits of `Options`.
    enum Option { AllColumns = 1, Distinct = 2, DistinctRow = 8, Top = 16, Percent = 32 };

    QString name;
    int objectFlags = 0;  ///< from the engine's list of objects
    std::vector<Piece> pieces;

    bool Has(Option option) const;
    bool Has(Piece::Attribute attribute) const;
    /// Returns the query as a SELECT of this program, or an empty text when it changes data or
    /// needs what a SELECT can't express: parameters, row headings, another server.
    QString Sql() const;
};

/// Returns an expression of Jet with the signs of this program in its patterns: % for *, _ for ?,
/// [0-9] for #. Those behind ALIKE have them already.
QString WithOurPatterns(QString expression);
