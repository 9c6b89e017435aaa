#include "grid/table/commands/deletefield.h"

#include "db/messagelog.h"
#include "db/practice.h"
#include "db/tables/fields.h"
#include "grid/table/mygrid.h"
#include "ui/user.h"

#include <QApplication>
#include <QMessageBox>
#include <QPushButton>

using namespace Qt::StringLiterals;

TEST_F(Practice, DeletingAFieldTellsWhatIsLost) {
    db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s);
    db.StoreSetting(u"tblMain.City.Caption"_s, u"Город"_s);
    db.Con().Execute(u"CREATE VIEW qdfTowns AS SELECT ID, City FROM tblMain"_s);
    const struct {
        QString table;
        QString field;
        QStringList parts;
    } cases[] = {
        {u"tblVisits"_s,
         u"Notes"_s,
         {u"Удалить поле Notes из физической таблицы tblVisits (\"Визиты\")?\n"_s,
          u"\nВсе данные в этом поле во всех записях будут уничтожены."_s}},
        {u"tblVisits"_s, u"ID"_s, {u"ВНИМАНИЕ! Удаление ключевого поля"_s}},
        {u"tblVisits"_s, u"MainID"_s, {u"ВНИМАНИЕ! Удаление ключевого поля"_s}},
        {u"qdfMain"_s, u"NameCalc"_s, {u"Удалить поле NameCalc из таблицы qdfMain"_s}},
        {u"qdfMain"_s,
         u"City"_s,
         {u"Удалить поле City (\"Город\") из физической таблицы tblMain"_s,
          u"из зависимого представления qdfMain"_s,
          u"из других зависимых представлений: qdfTowns."_s,
          u"на месте закладки City в них ничего не будет"_s, u"Продолжить?"_s}},
    };
    for (const auto& [table, field, parts] : cases) {
        const QString question = BuildFieldDeleteQuestion(table, field);
        for (const QString& part : parts)
            EXPECT_TRUE(question.contains(part)) << question.toStdString();
    }
    EXPECT_FALSE(BuildFieldDeleteQuestion(u"tblMain"_s, u"Paid"_s).contains(u"ВНИМАНИЕ"));
    db.Con().Execute(u"ALTER TABLE tblVisits ADD COLUMN DoctorID INTEGER"_s);
    EXPECT_TRUE(
        BuildFieldDeleteQuestion(u"tblVisits"_s, u"DoctorID"_s).contains(u"внешнего ключа"));
}

TEST_F(Practice, AFieldIsDeletedOnlyAfterYes) {
    MessageLog told;
    db.SetNoUser();
    MyGrid grid;
    grid.SetDbTable(u"tblMain"_s);
    grid.OpenGrid();
    const auto answer = [](QMessageBox::StandardButton button) {
        return [button] {
            User::Clicks(
                *qobject_cast<QMessageBox*>(QApplication::activeModalWidget())->button(button));
        };
    };
    const auto command = [&] { DeleteFieldCommand(grid, u"tblMain"_s, u"City"_s); };
    RunProgram({command, answer(QMessageBox::No)});
    EXPECT_TRUE(FieldExistsInTable(u"tblMain"_s, u"City"_s));

    RunProgram({command, answer(QMessageBox::Yes)});
    EXPECT_EQ(told.boxes, QStringList(u"Поле \"City\" успешно удалено."_s));
    EXPECT_FALSE(FieldExistsInTable(u"tblMain"_s, u"City"_s));
    EXPECT_FALSE(grid.IsClosed());
}
