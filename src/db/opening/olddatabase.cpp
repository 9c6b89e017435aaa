#include "db/opening/olddatabase.h"

#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/jetfile/jetconversion.h"
#include "db/openingscreen.h"
#include "db/upkeep/versions.h"
#include "util/files/outputfile.h"
#include "util/messages.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

const QString title = u"База данных прежней версии"_s;

DbError Failure(const QString& path, const QString& reason) {
    return {DbError::Kind::Other, u"База данных \"%1\" не открыта. "_s.arg(path) + reason};
}

/// Returns whether the database is one of this program. If not, shows why.
bool IsOurs(const QString& path) {
    JetSummary summary;
    try {
        summary = ReadJetSummary(path);
    } catch (const DbError& error) {
        throw Failure(path, error.Text());
    }
    const QString refusal =
        RefuseOwner(path, summary.tables, summary.owner, {u"tblMain"_s, u"tblSettings"_s});
    if (!refusal.isEmpty())
        Messages::Installed().ShowMessage(refusal, Messages::Icon::Critical);
    return refusal.isEmpty();
}

QString NewPath(const QString& path) {
    const QFileInfo old(path);
    if (!QFileInfo(old.absolutePath()).isWritable())
        throw Failure(path,
                      u"Её нужно преобразовать в новый файл рядом со старым, но в папку \"%1\" "
                      u"нельзя записывать. Скопируйте базу в другую папку и откройте её там."_s.arg(
                          old.absolutePath()));
    return FreePath(old.dir().absoluteFilePath(old.completeBaseName() + u".mdb"_s));
}

/// Returns no value when the user cancels the work.
std::optional<JetConversion> Convert(const QString& path, const QString& target) {
    OpeningScreen& screen = OpeningScreen::Installed();
    screen.ShowProgressStep(u"Преобразование базы данных..."_s);
    const auto close = qScopeGuard([&] { screen.ShowConversion(100, {}); });
    std::optional<JetConversion> conversion;
    bool isCancelled = false;
    try {
        DbFile::Import(path, target, [&](const QString& draft) {
            conversion = ConvertJetFile(path, draft, [&](int percent, const QString& table) {
                return screen.ShowConversion(percent, table);
            });
            isCancelled = !conversion;
            if (isCancelled)
                throw Failure(path, u"Преобразование прервано."_s);
            ForgetHigherVersion(draft);
        });
    } catch (const DbError&) {
        if (!isCancelled)
            throw;
    }
    return conversion;
}

QString Summary(const JetConversion& conversion, const QString& target) {
    QString text =
        u"База данных преобразована в файл \"%1\". Старый файл остался без "
        u"изменений.\n\nЗаписей было и стало:\n"_s.arg(target);
    // A long list would not fit on the screen.
    constexpr size_t mostLines = 25;
    const QString end = conversion.tables.size() > mostLines ? u"; "_s : u"\n"_s;
    QStringList tables;
    for (const auto& [name, oldRows, newRows] : conversion.tables)
        tables += u"%1: %2 и %3"_s.arg(name, QString::number(oldRows), QString::number(newRows));
    text += tables.join(end) + u"\n\nПредставлений: %1."_s.arg(conversion.views.size());
    for (const QString& loss : conversion.losses)
        text += u"\n\n"_s + loss + u'.';
    return text;
}

}  // namespace

QString ConvertOldDatabase(const QString& path) {
    if (!IsOurs(path))
        return {};
    const QString target = NewPath(path);
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(
            u"База данных \"%1\" создана прежней версией программы. Чтобы работать с ней, её нужно "
            u"преобразовать в новый файл \"%2\". Старый файл останется без изменений.\n\n"
            u"Преобразовать?"_s.arg(path, QFileInfo(target).fileName()),
            title))
        return {};
    const std::optional<JetConversion> conversion = Convert(path, target);
    if (!conversion) {
        messages.ShowStatus(u"Готово"_s);
        return {};
    }
    messages.ShowMessage(Summary(*conversion, target), Messages::Icon::Information, title);
    return target;
}
