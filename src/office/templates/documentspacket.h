#pragma once

#include "db/queries/rowsource.h"
#include "util/text/textrows.h"

struct PacketDocument {
    bool turnOn = true;
    QString templateName = {};
    /// A relative path is taken in the documents folder.
    QString file = {};
    /// When there is one, it takes the place of `file`.
    QString fileFormula = {};
    bool openAfter = false;
    QString saveFileNameInField = {};
};

/// Documents that are made together for one record. Each user has a list for each table, stored on
/// this machine.
struct DocumentsPacket {
    std::vector<PacketDocument> documents;

    /// The stored text has a line for each document: "1|Счёт.xlsx|/srv/5.xlsx||0|[File]".
    static DocumentsPacket FromText(const QString& text);
    QString ToText() const;
    /// A row holds the members of a document in their order.
    static DocumentsPacket FromRows(const TextRows& rows);
    TextRows ToRows() const;

    static DocumentsPacket Load(const QString& table);
    void Store(const QString& table) const;

    struct NameProblem {
        int document;  ///< From 0.
        QString text;
    };
    /// Works the file names out for the record. A document whose formula gives no name keeps its
    /// file, which may be another patient's. Returns the first of those that is turned on.
    std::optional<NameProblem> NameFiles(const SourceRecord& record);

    /// Makes the documents that are turned on, and asks once whether they may replace older ones. A
    /// failure is told, and the next document follows.
    /// Returns whether a file's name was stored in the database.
    bool Make(const SourceRecord& record) const;
};
