/*
 * Builds the demo database and makes its documents for record 1 of each planned table, first one
 * by one and then as a packet. The test passes when nothing was reported and when the file names
 * and the footers of the conclusions carry the patient's name.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "demo/demodatabase.h"
#include "demo/templates.h"
#include "formats/package/package.h"
#include "office/templates/documentspacket.h"
#include "office/templates/templatechoices.h"
#include "util/files/paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

using DemoDocuments = Practice;

TEST_F(DemoDocuments, EveryPlaceholderAndFileNameFindsItsField) {
    const DataFolderForTests dataFolder(folder.path());
    db.Con().Close();
    MakeDemoDatabase(folder.filePath(u"Demo.mdb"_s));
    SetUpMachineForDemo();
    db.Con().Open(folder.filePath(u"Demo.mdb"_s));
    db.SetNoUser();

    MessageLog told;
    for (const Demo::TablePlan& plan : Demo::TablePlans()) {
        // The result is dereferenced at once, so each planned table must hold a record with ID 1.
        const SourceRecord record = *RowSource::ForTable(plan.Shown(), u"ID = 1"_s).Current();
        for (const Demo::DocumentPlan& document : Demo::DocumentsOf(plan))
            MakeDocumentAtOnce(record, document.file.toString());
        DocumentsPacket packet = DocumentsPacket::Load(plan.Shown());
        EXPECT_FALSE(packet.NameFiles(record));
        packet.Make(record);
    }
    // Joining the lists and comparing them with an empty one makes a failure print the messages
    // themselves.
    EXPECT_EQ(told.boxes + told.errors + told.statuses.filter(u"не обработана"_s), QStringList());
    // A packet makes the same files as the buttons; the names hold the patient's and a comma.
    const QDir documents(folder.filePath(u"Документы"_s));
    EXPECT_EQ(documents.entryList({u"*?, *"_s}).size(), 5);

    // The last sheet of a conclusion is signed, so it must say whose it is.
    for (const QFileInfo& file : documents.entryInfoList({u"*?, заключение*.docx"_s})) {
        const Package conclusion = Package::Open(file.filePath(), PackageKind::Word);
        const QString footer = QString::fromUtf8(conclusion.Bytes(u"word/footer1.xml"_s));
        // The part of the file name before the first comma is the patient's name, and the footer
        // has to repeat it.
        EXPECT_TRUE(footer.contains(file.fileName().section(u',', 0, 0))) << qPrintable(footer);
        EXPECT_FALSE(footer.contains(u'—')) << qPrintable(footer);
    }
}
