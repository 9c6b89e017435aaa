#pragma once

#include <QStringList>

#include <optional>
#include <vector>

/// What is left empty is taken from the text around.
struct WordFont {
    QString name = {};
    double size = 0;  ///< In points.
    bool bold = false;
    bool italic = false;
    bool underline = false;
    std::optional<quint32> color = {};  ///< 0xRRGGBB.
};

/// A ruled table as wide as the text. All rows have the same number of cells, and each stays whole
/// where a page ends.
struct WordTable {
    /// A row of captions is bold and repeats on every page; a row of totals is bold and does not
    /// wrap. Either may be empty.
    QStringList captions = {};
    std::vector<QStringList> rows = {};
    QStringList totals = {};
    /// Of each column; left where none is given.
    std::vector<Qt::Alignment> alignments = {};
};
