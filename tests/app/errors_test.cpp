/*
 * Gives ShowErrorMessage different exceptions and checks what the user gets to read. Normally that
 * is a box whose text also goes to the clipboard; a quiet message goes to the first status panel
 * and leaves both alone. Database errors add their number and command, while file errors and
 * duplicates are put in words the user can act on.
 */
#include "app/errors.h"

#include "data/dberror.h"
#include "shell.h"
#include "util/files/fileerror.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

struct Errors : Shell {};

TEST_F(Errors, TellWhatWhereAndTheCommand) {
    const QString sql = u"SELECT X FROM tblMain"_s;
    DbError error = DbError::NoField(u"X"_s);
    error.SetSql(sql);
    ShowErrorMessage(u"cmdOK"_s, error);
    ASSERT_EQ(told.boxes.size(), 1);
    const QString text =
        u"Ошибка -2147217904 в cmdOK: "_s + error.Text() + u"\n\nКоманда: "_s + sql;
    EXPECT_TRUE(told.boxes[0].startsWith(text)) << told.boxes[0].toStdString();
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"Orlanda: "_s + text);
    // The same error told again right away opens no second box, so the next message is number 1 in
    // the list.
    ShowErrorMessage(u"cmdOK"_s, error);
    EXPECT_EQ(told.boxes.size(), 1);
    ShowErrorMessage({}, std::runtime_error("Диск полон"));
    EXPECT_TRUE(told.boxes.value(1).startsWith(u"Ошибка: Диск полон\n"));
}

TEST_F(Errors, AreToldQuietlyInTheStatusLine) {
    const StatusPanel& panel = *MainWindow().staMain->Panels().first();
    // A known text on the clipboard shows at the end whether a quiet message has overwritten it.
    QGuiApplication::clipboard()->setText(u"Анна"_s);
    const QString tooLong(100, u'я');
    ShowErrorMessage(u"Save"_s, std::runtime_error("Нет связи"), {.quiet = true});
    EXPECT_EQ(panel.Text(), u"Ошибка в Save: Нет связи");
    // A text of 100 letters is shown without "Ошибка в Save: ", which leaves the panel to the
    // message itself.
    ShowErrorMessage(u"Save"_s, std::runtime_error(tooLong.toStdString()), {.quiet = true});
    EXPECT_EQ(panel.Text(), tooLong);
    EXPECT_EQ(told.boxes, QStringList());
    EXPECT_EQ(QGuiApplication::clipboard()->text(), u"Анна");

    // This text was told quietly before, which doesn't count as a repetition: the box still opens.
    ShowErrorMessage(u"Save"_s, std::runtime_error("Нет связи"), {.suffix = u"Проверьте сеть!"_s});
    EXPECT_TRUE(told.boxes.value(0).endsWith(u". Проверьте сеть!"));
}

TEST_F(Errors, OfFilesAreToldAsWhatTheUserCanChange) {
    ShowErrorMessage(u"Save"_s, FileError(u"Файл защищён от записи."_s));
    EXPECT_EQ(told.boxes, QStringList(u"Файл защищён от записи."_s));
}

TEST_F(Errors, NeverShowPasswords) {
    DbError error(DbError::Kind::Other, u"Диск полон"_s);
    // The column is written in small letters, so the check must not depend on upper or lower case.
    error.SetSql(u"UPDATE tblUsers SET userpassword = 'x'"_s);
    ShowErrorMessage(u"Save"_s, error);
    EXPECT_FALSE(told.boxes.value(0).contains(u"'x'"));
}

TEST_F(Errors, TellDuplicatesAsWhatTheUserCanChange) {
    db.Con().Execute(u"CREATE UNIQUE INDEX City ON tblMain (City)"_s);
    db.StoreFieldCaption(u"tblMain"_s, u"City"_s, u"Город"_s);
    db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('Ржев')"_s);
    try {
        // The unique index takes "РЖЕВ" and "Ржев" for the same value, so this insert throws.
        db.Con().Execute(u"INSERT INTO tblMain (City) VALUES ('РЖЕВ')"_s);
    } catch (const std::exception& error) {
        ShowErrorMessage(u"Save"_s, error);
    }
    // The same mistake in the words of SQL Server. Both errors must lead from the index City to
    // the caption "Город", hence two boxes.
    ShowErrorMessage(u"Save"_s, DbError(DbError::Kind::Duplicate,
                                        u"Cannot insert duplicate key row in object 'dbo.tblMain' "
                                        u"with unique index 'City'."_s));
    EXPECT_EQ(told.boxes.filter(u"Уникальные поля: Город\n"_s).size(), 2);
}
