/*
 * Checks how the name of a finished document is stored in a database field that a text spec points
 * to. A spec may name a field of the patient or one of a linked table, and then a visit is changed
 * or added. Visits() condenses the visits into one string, so that one comparison shows both
 * changed and added rows.
 */
#include "office/templates/filenamefield.h"

#include "office/excel/excelpractice.h"

using namespace Qt::StringLiterals;

namespace {

struct FileNameField : ExcelPractice {
    /// Returns the notes of all visits with their patients: "1:a 1: 2:".
    QString Visits() {
        Recordset rows;
        QStringList visits;
        for (rows.Open(u"SELECT MainID & ':' & Left(Notes, 3) FROM tblVisits ORDER BY ID"_s,
                       db.Con());
             !rows.Eof(); rows.MoveNext())
            visits += rows.Fields(0).Value().toString();
        return visits.join(u' ');
    }
    // Positions 0, 1 and 2 are the patients with IDs 1, 2 and 3. The records are taken before a
    // test changes the user or deletes a row.
    const SourceRecord vera = Rows().Record(0);
    const SourceRecord anna = Rows().Record(1);
    const SourceRecord boris = Rows().Record(2);
};

}  // namespace

TEST_F(FileNameField, TheNameGoesIntoTheRowThatTheSpecMeans) {
    // The spec uses the caption of City. The quote in the name must reach the field as it is, so
    // the query below doubles it.
    EXPECT_TRUE(SaveFileNameToField(u"/д'Арк.docx"_s, u"[Город #]"_s, anna));
    EXPECT_EQ(Value(u"SELECT ID FROM tblMain WHERE City = '/д''Арк.docx'"_s), 2);

    const QString dotted = u"[tblVisits].[Notes]"_s;
    // Anna's one visit has empty notes and takes "a". With no empty one left, "b" adds a visit,
    // and so does "c" for Boris, who had none.
    EXPECT_TRUE(SaveFileNameToField(u"a"_s, dotted, anna));
    EXPECT_TRUE(SaveFileNameToField(u"b"_s, dotted, anna));
    EXPECT_TRUE(SaveFileNameToField(u"c"_s, dotted, boris));
    EXPECT_EQ(Visits(), u"1:=1+ 1: 2:a 2:b 3:c"_s);
    // The packet variant overwrites "a" in the first visit and adds nothing. The bare field name
    // below likewise replaces the notes of Vera's first visit, though her second is empty.
    EXPECT_TRUE(SavePacketFileName(u"d"_s, dotted, anna));
    EXPECT_TRUE(SaveFileNameToField(u"e"_s, u"Notes"_s, vera));
    EXPECT_EQ(Visits(), u"1:e 1: 2:d 2:b 3:c"_s);
}

TEST_F(FileNameField, WhatWasNotStoredIsTold) {
    // Returns the second status line. value() yields an empty string if there is none, which is
    // what an empty spec is expected to give.
    const auto refusal = [&](const QString& file, const QString& spec, const SourceRecord& record) {
        log.statuses.clear();
        EXPECT_FALSE(SavePacketFileName(file, spec, record)) << qPrintable(spec);
        return log.statuses.value(1);
    };
    EXPECT_EQ(refusal(u"a"_s, {}, vera), QString());
    EXPECT_EQ(refusal(u"a"_s, u"[No]"_s, vera),
              u"ОШИБКА: Поле \"[No]\" не найдено ни в главной, ни в подчиненных таблицах"_s);
    EXPECT_EQ(refusal(u"a"_s, u"[tblNo].[Notes]"_s, vera),
              u"ОШИБКА: Подчиненная таблица \"tblNo\" не найдена"_s);
    // Boris has no visit, and a bare field name doesn't add one as the dotted spec does.
    EXPECT_TRUE(refusal(u"a"_s, u"Notes"_s, boris).startsWith(u"ОШИБКА"));
    EXPECT_TRUE(refusal(QString(51, u'x'), u"City"_s, vera).startsWith(u"ОШИБКА"));

    // The record was read earlier, but its row is gone, so no visit may be added for it.
    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 3"_s);
    EXPECT_TRUE(refusal(u"a"_s, u"[tblVisits].[Notes]"_s, boris).startsWith(u"ОШИБКА"));
    db.SetUser({.id = 1, .role = u"Гость"_s});
    EXPECT_TRUE(refusal(u"a"_s, u"City"_s, vera).startsWith(u"ОШИБКА"));
    // After all the refusals the city and the visits are as they were at the start.
    EXPECT_EQ(Value(u"SELECT City FROM tblMain WHERE ID = 1"_s), u"Ржев"_s);
    EXPECT_EQ(Visits(), u"1:=1+ 1: 2:"_s);
}
