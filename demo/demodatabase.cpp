/*
 * Makes a practice database in a temporary folder beside its target and renames it into place when
 * it is complete; a second function stores the settings and templates for this machine. The tables
 * come first, then their rows, the settings and the link indexes, all in one transaction.
 */
#include "demo/demodatabase.h"

#include "data/dbfile.h"
#include "data/duecopy.h"
#include "db/cdb.h"
#include "db/settings/linkindexes.h"
#include "demo/rows.h"
#include "demo/structure.h"
#include "demo/tableplan.h"
#include "demo/templates.h"
#include "util/files/fileerror.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include <cerrno>

using namespace Qt::StringLiterals;

void MakeDemoDatabase(const QString& path) {
    if (QFileInfo::exists(path))
        return;
    // Reads errno when it is called, so it has to follow the failed step directly.
    const auto fail = [&] {
        throw FileError(u"Не удаётся создать демонстрационную базу данных \"%1\""_s.arg(path),
                        errno);
    };
    // In a folder of its own, which takes everything along when this fails.
    const QTemporaryDir workshop(QFileInfo(path).absolutePath() + u"/.demo-XXXXXX"_s);
    if (!workshop.isValid())
        fail();
    QFile file(workshop.filePath(u"demo.mdb"_s));
    DbFile::Create(file.fileName());
    {
        // The block destroys the database object before the file is renamed.
        CDb db;
        db.Con().Open(file.fileName());
        // Invented records need no backup.
        const ProgramNotes notes(db.Con());
        Transaction transaction(db.Con());
        Demo::CreateTables(db.Con());
        Demo::FillTables(db.Con());
        Demo::WriteSettings(db);
        IndexAllLinkFields(db);
        transaction.Commit();
    }
    // QFile::rename doesn't overwrite, so it fails when another program has made the file
    // meanwhile; that file is then kept and counts as success.
    if (!file.rename(path) && !QFileInfo::exists(path))
        fail();
}

void SetUpMachineForDemo() {
    for (const Demo::TablePlan& plan : Demo::TablePlans()) {
        if (plan.treeWidth > 0)
            SaveRegSetting(u"1.%1.TreeWidth"_s.arg(plan.Shown()), QString::number(plan.treeWidth));
        if (const QString packet = Demo::PacketText(plan); !packet.isEmpty())
            SaveRegSetting(u"1.%1.Documents"_s.arg(plan.Shown()), packet);
    }
    Demo::WriteTemplates(CombinePath(GetDataFolder(), u"Шаблоны"_s));
}
