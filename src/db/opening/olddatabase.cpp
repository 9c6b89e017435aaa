/*
 * Turns a Jet file into a new database beside it, if the user agrees, and returns the path to
 * open. OpenOldDatabase first offers a database made earlier from the same file, while
 * ConvertBackup goes straight to the conversion. Both use AskAndConvert, which checks the file,
 * chooses a name, asks, converts and shows a summary. Failures travel as DbError up to these two
 * functions, which show them. An empty path stands for every end without a database to open, be it
 * a refusal, a cancelled conversion or an error.
 */
#include "db/opening/olddatabase.h"

#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/jetfile/jetconversion.h"
#include "data/sqlite/database.h"
#include "data/sqlite/statement.h"
#include "db/opening/earlierconversion.h"
#include "db/openingscreen.h"
#include "db/upkeep/versions.h"
#include "util/files/outputfile.h"
#include "util/messages.h"
#include "util/values/format.h"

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
        // The error is thrown anew to put the path before its reason, as the callers show the text
        // unchanged. Its kind becomes Other.
        throw Failure(path, error.Text());
    }
    // An empty text means that the file is accepted. The refusal is shown here, so AskAndConvert
    // has only to stop.
    const QString refusal =
        RefuseOwner(path, summary.tables, summary.owner, {u"tblMain"_s, u"tblSettings"_s});
    if (!refusal.isEmpty())
        Messages::Installed().ShowMessage(refusal, Messages::Icon::Critical);
    return refusal.isEmpty();
}

// Runs before the user is asked, so that he doesn't agree to a conversion that the folder wouldn't
// allow.
QString NewPath(const QString& path) {
    const QFileInfo old(path);
    if (!QFileInfo(old.absolutePath()).isWritable())
        throw Failure(path,
                      u"Её нужно преобразовать в новый файл рядом со старым, но в папку \"%1\" "
                      u"нельзя записывать. Скопируйте базу в другую папку и откройте её там."_s.arg(
                          old.absolutePath()));
    // Only the last extension is replaced: "base.2003.mde" suggests "base.2003.mdb". For an old
    // file that ends in ".mdb" the suggestion is its own name, so keeping the two files apart
    // rests on FreePath.
    return FreePath(old.dir().absoluteFilePath(old.completeBaseName() + u".mdb"_s));
}

/// Returns the setting that has the effect of a default which Jet calculated, or an empty text.
QString SettingFor(const QString& expression) {
    // Case and spaces don't matter, so "Date ( )" matches as "date()". The whole expression must
    // match, though: "Date()+1" gives an empty text, and KeepDefaults then reports it as lost.
    const QString formula = expression.toLower().remove(u' ');
    return formula == u"date()"   ? u"Текущая дата"_s
           : formula == u"now()"  ? u"Текущая дата и время"_s
           : formula == u"time()" ? u"Текущее время"_s
                                  : QString();
}

bool HasSetting(Database& file, const QString& name) {
    Statement find(file, "SELECT 1 FROM tblSettings WHERE SettingName = ?");
    find.BindText(1, name);
    return find.Step();
}

void AddSetting(Database& file, const QString& name, const QString& value) {
    Statement insert(file, "INSERT INTO tblSettings (SettingName, SettingValue) VALUES (?, ?)");
    insert.BindText(1, name);
    insert.BindText(2, value);
    insert.Step();
}

/// Stores the formulas of lost columns where "Свойства поля" finds them.
void KeepLostFormulas(const JetConversion& conversion, Database& file) {
    // A formula that is already stored under the name is left alone. Column "Age" of view
    // "qdfMain" is stored as "qdfMain.Age.Formula".
    for (const auto& [view, column, formula] : conversion.lostColumns)
        if (const QString name = u"%1.%2.Formula"_s.arg(view, column); !HasSetting(file, name))
            AddSetting(file, name, formula);
}

/// Stores such defaults as settings, unless the field has one already.
void KeepDefaults(JetConversion& conversion, Database& file) {
    QStringList lost;
    for (const auto& [table, column, expression] : conversion.defaults) {
        const QString name = u'.' + column + u".DefaultValue"_s;
        const QString setting = SettingFor(expression);
        // A setting may belong to the table or to its view, whose name has "qdf" in place of the
        // first three letters: for "tblMain" both "tblMain.Age.DefaultValue" and
        // "qdfMain.Age.DefaultValue" are looked up. The limit by qMin is needed because sliced
        // must not start beyond the end of a shorter name.
        if (HasSetting(file, table + name) ||
            HasSetting(file, u"qdf"_s + table.sliced(qMin(3, table.size())) + name))
            continue;
        if (setting.isEmpty()) {
            lost += u"%1.%2 (%3)"_s.arg(table, column, expression);
            continue;
        }
        AddSetting(file, table + name, setting);
    }
    // The list joins the other losses of the conversion, which Summary shows to the user at the
    // end.
    if (!lost.isEmpty())
        conversion.losses += u"Не перенесены значения по умолчанию: "_s + lost.join(u", ");
}

/// Returns no value when the user cancels the work.
std::optional<JetConversion> Convert(const QString& path, const QString& target,
                                     const QString& finalPath) {
    OpeningScreen& screen = OpeningScreen::Installed();
    screen.ShowProgressStep(u"Преобразование базы данных..."_s);
    // Runs on every way out, also when an exception passes through, so that the progress display
    // isn't left at some middle value.
    const auto close = qScopeGuard([&] { screen.ShowConversion(100, {}); });
    std::optional<JetConversion> conversion;
    bool isCancelled = false;
    try {
        DbFile::Import(path, target, [&](const QString& draft) {
            conversion = ConvertJetFile(path, draft, [&](int percent, const QString& table) {
                return screen.ShowConversion(percent, table);
            });
            isCancelled = !conversion;
            // Returning normally would let the import go on with an unfinished draft, so a
            // cancelled conversion leaves by an exception too. The flag lets the handler below
            // tell it from a real failure, which is passed on.
            if (isCancelled)
                throw Failure(path, u"Преобразование прервано."_s);
            ForgetHigherVersion(draft);
            Database file(draft);
            // From here on the conversion has a value, since a cancelled one has left above. These
            // steps write to the draft, so a failure in any of them ends the import as well.
            KeepDefaults(*conversion, file);
            KeepLostFormulas(*conversion, file);
            // The note gets the path where the database will lie in the end. For a backup that is
            // the database it replaces, not the target of this import.
            NoteConversion(file, path, finalPath);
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
    // Up to 25 tables get a line each; from 26 on they follow one another, separated by
    // semicolons.
    const QString end = conversion.tables.size() > mostLines ? u"; "_s : u"\n"_s;
    QStringList tables;
    const auto count = [](qint64 rows) { return Values::Format(rows, u"#,##0"_s); };
    for (const auto& [name, oldRows, newRows] : conversion.tables)
        tables += u"%1: %2 и %3"_s.arg(name, count(oldRows), count(newRows));
    text += tables.join(end) + u"\n\nПредставлений: %1."_s.arg(conversion.views.size());
    for (const QString& loss : conversion.losses)
        text += u"\n\n"_s + loss + u'.';
    return text;
}

// AskAboutEarlier casts the answer of AskWhich to this type, so the values must follow the order
// of its buttons: 0 is the first, 1 the second, and -1 means neither.
enum class Choice { Cancel = -1, OpenEarlier, ConvertAgain };

/// Asks whether to go on in the database that was made from the old file before.
Choice AskAboutEarlier(const QString& path, const EarlierConversion& earlier) {
    const QString outdated =
        u"\n\nСтарый файл с тех пор изменился. Если работа шла в нём, а новый файл был только "
        u"пробой, преобразуйте его ещё раз: этих изменений в новом файле нет."_s;
    const QString file = QFileInfo(earlier.path).fileName();
    // All three values go in with one call of arg. With a chain of calls, a "%2" inside a path
    // would be taken for the next place to fill.
    return Choice(Messages::Installed().AskWhich(
        u"База данных \"%1\" уже преобразована: %2 из неё сделан файл \"%3\".\n\nОткрыть этот "
        u"файл? Если преобразовать старую базу ещё раз, получится отдельный файл без записей, "
        u"сделанных в этом."_s.arg(path, earlier.day.toString(u"dd.MM.yyyy"_s), file) +
            (earlier.isOutdated ? outdated : QString()),
        {u"Открыть"_s, u"Преобразовать ещё раз"_s}));
}

/// Returns the path of the new file, or an empty text when the user declines or the file is none of
/// this program's. `replaced` is the database whose place the new one will take, if any.
QString AskAndConvert(const QString& path, const QString& replaced = {}) {
    if (!IsOurs(path))
        return {};
    // Chosen before the question, which names the new file, and then used for the conversion
    // itself.
    const QString target = NewPath(path);
    Messages& messages = Messages::Installed();
    if (!messages.AskYesNo(
            u"База данных \"%1\" создана прежней версией программы. Чтобы работать с ней, её нужно "
            u"преобразовать в новый файл \"%2\". Старый файл останется без изменений.\n\n"
            u"Преобразовать?"_s.arg(path, QFileInfo(target).fileName()),
            title))
        return {};
    const std::optional<JetConversion> conversion =
        Convert(path, target, replaced.isEmpty() ? target : replaced);
    // Clears the progress text after a cancelled conversion as well. An exception skips this line,
    // so the callers' handlers do the same.
    messages.ShowStatus(u"Готово"_s);
    if (!conversion)
        return {};
    messages.ShowMessage(Summary(*conversion, target), Messages::Icon::Information, title);
    return target;
}

void TellFailure(const DbError& error) {
    Messages::Installed().ShowMessage(error.Text(), Messages::Icon::Critical, title);
}

}  // namespace

QString ConvertBackup(const QString& path, const QString& replaced) try {
    return AskAndConvert(path, replaced);
} catch (const DbError& error) {
    Messages::Installed().ShowStatus(u"Готово"_s);
    TellFailure(error);
    return {};
}

QString OpenOldDatabase(const QString& path) {
    // Serves twice: it decides whether there is something to offer, and after a failed conversion
    // it is compared with a second search. If the path, the day or the outdated mark differs, the
    // user is asked again about what is found then, instead of being shown the error.
    const std::optional<EarlierConversion> earlier = FindEarlierConversion(path);
    const Choice choice = earlier ? AskAboutEarlier(path, *earlier) : Choice::ConvertAgain;
    // OpenEarlier can only come from the question, which is asked only when an earlier database
    // was found, so the pointer access is valid here.
    if (choice != Choice::ConvertAgain)
        return choice == Choice::OpenEarlier ? earlier->path : QString();
    try {
        return AskAndConvert(path);
    } catch (const DbError& error) {
        Messages::Installed().ShowStatus(u"Готово"_s);
        // A colleague who converted it at the same moment was faster.
        if (FindEarlierConversion(path) != earlier)
            return OpenOldDatabase(path);
        TellFailure(error);
        return {};
    }
}
