/*
 * Builds the patient data that the Excel and file-name tests share. The constructor changes the
 * tables by SQL, then AddPhoto() fills the new picture column, and the settings for captions,
 * totals and linked tables come last. Tests derive their fixtures from it, take rows through
 * Rows() and write to the path in file.
 */
#pragma once

#include "data/recordset.h"
#include "db/messagelog.h"
#include "db/queries/rowsource.h"
#include "formats/workbook/openpyxl.h"
#include "grid/patients.h"

#include <QBuffer>
#include <QImage>

/// Vera has a photo, two visits and a drug, Anna has one visit, and Boris has nothing.
struct ExcelPractice : Patients {
    ExcelPractice() : Patients({{1, 2}}) {
        using namespace Qt::StringLiterals;
        for (const QString& sql : {
                 // AddPhoto() writes into this column, so it has to be created first.
                 u"ALTER TABLE tblMain ADD COLUMN FacePic LONGBINARY"_s,
                 u"UPDATE tblMain SET Born = #1992-02-29#, Paid = True WHERE ID = 1"_s,
                 u"UPDATE tblVisits SET Notes = '=1+1 [Name] и еще немного текста' WHERE ID = 1"_s,
             })
            db.Con().Execute(sql);
        AddPhoto();
        Set(u"tblMain.Name.Caption"_s, u"Полное имя"_s);
        Set(u"tblMain.City.Caption"_s, u"Город #"_s);
        Set(u"tblMain.Totals"_s, u"ID|Сумма"_s);
        Set(u"tblVisits.Caption"_s, u"Визиты"_s);
        Set(u"tblVisits.Price.Format"_s, u"Standard"_s);
        Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
        // A carriage return separates the two links. The first ties visits to a patient by MainID
        // = ID.
        Set(u"tblMain.SubTables"_s,
            u"tblVisits|Один-ко-многим|MainID|=|ID||0\rtblDrugs|Многие-ко-многим|ID|=|ID||0"_s);
    }

    void AddPhoto() {
        QImage image(40, 400, QImage::Format_RGB32);
        image.fill(Qt::red);
        QBuffer png;
        image.save(&png, "PNG");
        Recordset vera;
        // Keyset with optimistic locking makes the row editable. The new value stays pending until
        // Update().
        vera.Open(QStringLiteral("SELECT * FROM tblMain WHERE ID = 1"), db.Con(), Recordset::Keyset,
                  Recordset::Optimistic);
        vera.Fields(QStringLiteral("FacePic")).SetValue(png.data());
        vera.Update();
    }

    void HideCityAndAnna() {
        using namespace Qt::StringLiterals;
        db.SetUser({.id = 7, .role = u"Врач"_s});
        // The first text hides a column, the second the rows whose Name is Анна.
        db.SetPermissions(
            PermissionRules::FromText(u"tblMain|City|NO"_s, u"tblMain|Name|=|Анна|NO"_s));
    }

    static RowSource Rows(const QString& condition = {}) {
        return RowSource::ForTable(QStringLiteral("tblMain"), condition);
    }

    MessageLog log;
    const QString file = folder.filePath(QStringLiteral("Документ.xlsx"));
};
