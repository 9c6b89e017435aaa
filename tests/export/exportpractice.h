/*
 * Gives the export tests shared records with captions, a price format and a price total, and a
 * reader for the files they write.
 */
#pragma once

#include "grid/editing/records.h"

#include <QFile>

/// Vera's visits cost 30 and 10,5, and Anna's 20.
struct ExportPractice : Records {
    ExportPractice() {
        using namespace Qt::StringLiterals;
        db.Con().Execute(u"UPDATE tblVisits SET Price = 10.5 WHERE ID = 2"_s);
        Set(u"tblVisits.Caption"_s, u"Визиты"_s);
        Set(u"tblVisits.Price.Caption"_s, u"Цена"_s);
        Set(u"tblVisits.Price.Format"_s, u"Standard"_s);
        Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
    }

    static QByteArray Bytes(const QString& path) {
        QFile file(path);
        // An unreadable file gives the same empty array as an empty one.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
};
