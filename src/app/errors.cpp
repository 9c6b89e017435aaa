#include "app/errors.h"

#include "app/frmmain.h"
#include "app/statusline.h"
#include "db/cdb.h"
#include "db/currenterror.h"
#include "db/schema/indexes.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/fileerror.h"
#include "util/product.h"
#include "util/text/parts.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

/// What only says that something failed: a picture of it helps nobody.
constexpr int generalFailure = int(0x80004005);

/// What was told last, and since when its box is closed.
struct {
    QString text;
    QElapsedTimer closed;
} last;

/// A value that the user can change, and no fault to report.
void TellDuplicate(const CurrentError& error) {
    QString table = GetTextBetween(error.description, u"таблицы '", u"'");
    // SQL Server names it in English: in object 'dbo.tblMain'.
    if (table.isEmpty())
        table = GetTextBetween(error.description, u"object '", u"'").section(u'.', -1);
    QStringList captions;
    for (const QString& field : GetUniqueIndexFields(table, true))
        captions += CDb::Instance().GetFieldCaption(
            table, field, {.returnFieldIfNotFound = true, .tryPairTable = true});
    const QString fields = captions.join(u", "_s);
    Messages::Installed().ShowMessage(
        u"Внесено повторяющееся значение в уникальное поле!"_s +
            (fields.isEmpty() ? QString() : u" Уникальные поля: "_s + fields) +
            u"\nВведите новое УНИКАЛЬНОЕ значение или снимите галочку \"Уникальные "
            "значения\" в свойствах поля "_s +
            fields,
        Messages::Icon::Critical, u"Повторяющееся значение"_s);
}

QString TextOf(const QString& place, const CurrentError& error) {
    QString text = u"Ошибка"_s;
    if (error.number != -1)
        text += u" %1"_s.arg(error.number);
    if (!place.isEmpty())
        text += u" в "_s + place;
    return text + u": "_s + error.description;
}

/// Without the stored forms of passwords.
QString CommandOf(const CurrentError& error) {
    const bool isSecret = error.sql.contains(u"UserPassword", Qt::CaseInsensitive);
    return error.sql.isEmpty() || isSecret ? QString() : u"\n\nКоманда: "_s + error.sql;
}

/// The status line has room for one line.
void TellQuietly(const QString& text) {
    ShowStatus(u"Готово"_s);
    ShowNotice((text.size() > 100 ? GetTextAfter(text, u": ") : text).simplified(), 2);
}

void TellFailure(const QString& text, const CurrentError& error, const QString& suffix) {
    QGuiApplication::clipboard()->setText(ApplicationName + u": "_s + text);
    const QString request =
        error.number == generalFailure
            ? QString()
            : u"\n\nПожалуйста, сделайте экранный снимок с данным сообщением и пошлите его в "
              "службу поддержки."_s;
    const bool hasWindow = IsFormLoaded(u"frmMain"_s);
    Messages::Installed().ShowMessage(
        text + request + u"\n\nТекст ошибки скопирован в буфер обмена."_s +
            (suffix.isEmpty() ? QString() : u' ' + suffix),
        Messages::Icon::Critical, hasWindow ? MainWindow().windowTitle() : QString());
}

}  // namespace

void ShowErrorMessage(const QString& place, const std::exception& exception,
                      const ErrorReport& report) {
    CurrentError error;
    error.Set(exception);
    const QString text = TextOf(place, error);
    const bool justTold =
        last.text == text && last.closed.isValid() && !last.closed.hasExpired(1000);
    if (!justTold) {
        if (report.quiet)
            return TellQuietly(text + CommandOf(error));
        last.text = text;
        // The user stopped it by closing the window, and a message would keep that open.
        if (error.kind == DbError::Kind::Stopped && BusyInput::IsClosing())
            return;
        if (error.kind == DbError::Kind::Duplicate)
            TellDuplicate(error);
        else if (error.kind == DbError::Kind::Locked)
            // No fault either: a colleague's long save ends by itself.
            Messages::Installed().ShowMessage(
                error.description + u"\n\nПовторите действие через несколько секунд."_s,
                Messages::Icon::Warning);
        else if (error.kind == DbError::Kind::Stopped || error.kind == DbError::Kind::FileInUse ||
                 error.kind == DbError::Kind::Disconnected ||
                 dynamic_cast<const FileError*>(&exception))
            // Not a fault of the program, so the user is not asked to report it.
            Messages::Installed().ShowMessage(error.description, Messages::Icon::Warning);
        else
            TellFailure(text + CommandOf(error), error, report.suffix);
        last.closed.start();
    }
    ShowStatus(u"Готово"_s);
}
