#include "data/jetfile/jetconversion.h"

#include "data/catalogue.h"
#include "data/connection.h"
#include "data/dberror.h"
#include "data/dbfile.h"
#include "data/filelocks.h"
#include "data/sqlite/storedvalue.h"
#include "util/values/adotype.h"
#include "util/values/date.h"
#include "util/values/value.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <cmath>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <random>

using namespace Qt::StringLiterals;

namespace {

// Both files were written with the Java library Jackcess. The first is a small practice, the second
// collects what people did to such files over the years.
const QString samples = QStringLiteral(TESTS_FOLDER "/data/jetfile/");
const QString practice = samples + u"practice.mdb"_s;
const QString grown = samples + u"grown.mdb"_s;

QByteArray BytesOf(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

struct JetConversionTest : testing::Test {
    QTemporaryDir folder;
    QString target = folder.filePath(u"Новая.mdb"_s);
    Connection connection;

    JetConversion Convert(const QString& source) {
        JetConversion conversion;
        DbFile::Import(source, target, [&](const QString& draft) {
            conversion = ConvertJetFile(source, draft, [](int, auto&) { return true; }).value();
        });
        connection.Open(target);
        return conversion;
    }

    QString Rows(const char* sql) {
        QStringList rows;
        for (Statement list(connection.File(), sql); list.Step();) {
            QStringList row;
            for (int column = 0; column < sqlite3_column_count(list.Handle()); ++column)
                row += list.IsNull(column) ? u"Null"_s : QString(list.Text(column));
            rows += row.join(u',');
        }
        return rows.join(u"; ");
    }
};

/// Returns the table as the library's own program prints it, each value as text.
std::vector<QStringList> Printed(const QString& file, const QString& table) {
    QProcess program;
    program.start(u"mdb-export"_s,
                  {u"-H"_s, u"-Q"_s, u"-b"_s, u"hex"_s, u"-d"_s, u"\x1f"_s, u"-R"_s, u"\x1e"_s,
                   u"-D"_s, u"%Y-%m-%d %H:%M:%S"_s, u"-T"_s, u"%Y-%m-%d %H:%M:%S"_s, file, table});
    program.waitForFinished();
    std::vector<QStringList> rows;
    for (const QString& row :
         QString::fromUtf8(program.readAllStandardOutput()).split(u'\x1e', Qt::SkipEmptyParts))
        rows.push_back(row.split(u'\x1f'));
    return rows;
}

bool IsPrintedAs(sqlite3_value* value, int type, const QString& printed) {
    const QVariant stored = FromStored(value, type);
    switch (type) {
        case Ado::Boolean:
            return stored.toBool() == (printed == u"1");
        case Ado::LongVarBinary:
            return QString::fromLatin1(stored.toByteArray().toHex()) == printed.toLower();
        case Ado::Date: {
            // The program prints only these years.
            const int year = stored.toDateTime().date().year();
            return year < 1900 || year > 2700 ||
                   stored.toDateTime().toString(u"yyyy-MM-dd HH:mm:ss"_s) == printed;
        }
        case Ado::VarWChar:
        case Ado::LongVarWChar:
            return stored.toString() == printed;
        default:
            return !Values::HasValue(stored) ? printed.isEmpty()
                                             : std::abs(stored.toDouble() - printed.toDouble()) <=
                                                   1e-7 * std::abs(stored.toDouble());
    }
}

}  // namespace

TEST_F(JetConversionTest, BringsEveryValueThatTheLibraryPrints) {
    const QByteArray before = BytesOf(practice);
    const JetConversion conversion = Convert(practice);
    EXPECT_EQ(BytesOf(practice), before);
    EXPECT_EQ(conversion.tables.size(), 10u);
    for (const auto& [name, oldRows, newRows] : conversion.tables) {
        SCOPED_TRACE(name.toStdString());
        std::vector<QStringList> printed = Printed(practice, name);
        ASSERT_EQ(printed.size(), size_t(newRows));
        EXPECT_EQ(oldRows, newRows);
        const std::vector<SchemaColumn> columns = Catalogue(connection).Columns(name);
        if (columns[0].counter)
            std::ranges::sort(printed, {}, [](const QStringList& row) { return row[0].toInt(); });
        QStringList names;
        for (const SchemaColumn& column : columns)
            names += u'[' + column.name + u']';
        Statement rows(
            connection.File(),
            u"SELECT %1 FROM [%2] ORDER BY rowid"_s.arg(names.join(u','), name).toUtf8());
        int differences = 0;
        for (const QStringList& row : printed) {
            ASSERT_TRUE(rows.Step());
            for (int column = 0; column < int(columns.size()); ++column)
                // The library forgets a dash in this one.
                if (columns[column].name != u"Метка" &&
                    !IsPrintedAs(sqlite3_column_value(rows.Handle(), column), columns[column].type,
                                 row.value(column)) &&
                    ++differences < 5)
                    ADD_FAILURE() << columns[column].name.toStdString() << ": "
                                  << row.value(column).toStdString();
        }
    }
}

TEST_F(JetConversionTest, BringsWhatTheLibraryDoesNotPrint) {
    const JetConversion conversion = Convert(practice);
    const struct {
        const char* sql;
        QString rows;
    } cases[] = {
        // Null beside the empty text.
        {"SELECT count(*), count(Address), sum(Address = '') FROM tblMain", u"60,56,1"_s},
        // Dates before 1899-12-30, whose time counts forwards, and far ahead.
        {"SELECT Заведена FROM [Архив старых карт] WHERE [Код карты] IN (5, 8, 29, 32)",
         u"-1.25; -0.75; 2958465; -657434"_s},
        {"SELECT Метка FROM [Архив старых карт] WHERE [Код карты] = 2",
         u"{12345678-9ABC-4DEF-8012-3456789ABC00}"_s},
        // Counters go on behind deleted rows.
        {"SELECT seq, (SELECT max(ID) FROM tblMain) FROM sqlite_sequence WHERE name = 'tblMain'",
         u"292,275"_s},
        {"SELECT group_concat(name) FROM pragma_index_list('tblMain')",
         u"tblMain.City,tblMain.DoctorID,tblMain.LastName_FirstName_MiddleName,tblMain.CardNumber"_s},
        {"SELECT type, \"notnull\", dflt_value FROM pragma_table_info('Архив старых карт') "
         "WHERE name IN ('Номер дела', 'Страна')",
         u"TEXT(10),1,Null; TEXT(20),0,'Россия'"_s},
    };
    for (const auto& each : cases)
        EXPECT_EQ(Rows(each.sql).toStdString(), each.rows.toStdString()) << each.sql;

    EXPECT_EQ(conversion.views.size(), 6);
    EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(*) FROM qdfConclusions"_s), 347);
    EXPECT_EQ(connection.QueryValue(u"SELECT DoctorName FROM [Выручка по врачам]"_s),
              u"Соколова Н. А."_s);
    EXPECT_EQ(conversion.losses.join(u'\n').toStdString(),
              "Могут не показать последние строки с равными значениями (в запросе есть слово TOP): "
              "Выручка по врачам\n"
              "Не перенесены связи, которые проверяла сама база данных: tblMain → tblExams");
}

TEST_F(JetConversionTest, KeepsRowsThatAreOlderThanTheirColumns) {
    const JetConversion conversion = Convert(grown);
    EXPECT_EQ(Rows("SELECT ID, Weight, LastName, Observed, Remarks, Since FROM tblMain"),
              u"1,Null,Null,0,Null,Null; 2,1.5,Null,0,Null,Null; 3,2.5,Иванов,0,Null,Null; "
              u"4,3.5,😀,-1,,43831.25");
    // A counter that repeats itself, a required field without a value, and names that are taken.
    EXPECT_EQ(Rows("SELECT No, MSysKey_ FROM [select]"), u"5,x; 5,Null; 6,y");
    EXPECT_EQ(Rows("SELECT Price FROM _sqlite_stat"), u"12.3456");
    EXPECT_EQ(conversion.losses.join(u'\n').toStdString(),
              "Не перенесены связанные таблицы, записи которых лежат в других файлах: tblFar\n"
              "Переименованы: select.MSysKey → MSysKey_, sqlite_stat → _sqlite_stat\n"
              "Счётчики с повторами стали обычными полями: select.No");
}

TEST_F(JetConversionTest, WaitsForTheProgramThatHasTheFileOpen) {
    const QString old = folder.filePath(u"old.mdb"_s);
    ASSERT_TRUE(QFile::copy(practice, old));
    // The lock file of a program that has crashed is no hindrance.
    FileLocks other({0, 1});
    ASSERT_TRUE(other.Open(QFile::encodeName(folder.filePath(u"old.ldb"_s)), O_RDWR | O_CREAT));
    EXPECT_EQ(ReadJetSummary(old).owner, u"Orlanda");
    ASSERT_EQ(other.LockOwn(), FileLocks::Result::Locked);
    EXPECT_THROW(ReadJetSummary(old), DbError);
}

TEST_F(JetConversionTest, RefusesADamagedFileAndLeavesNothing) {
    const QByteArray whole = BytesOf(practice);
    const QString damaged = folder.filePath(u"old.mdb"_s);
    std::mt19937 random(7);
    const auto at = [&](qsizetype end) { return qsizetype(random() % size_t(end)); };
    for (int attempt = 0; attempt < 24; ++attempt) {
        QByteArray bytes = whole;
        const bool isCut = attempt % 2 == 0;
        if (isCut)
            bytes.truncate(4096 + at(whole.size() - 8192));
        else
            for (int i = 0; i < 40; ++i)  // in the heads of pages
                bytes[4096 * (1 + at(whole.size() / 4096 - 1)) + at(64)] = char(random());
        QFile file(damaged);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
        file.close();
        try {
            Convert(damaged);
            connection.Close();
            QFile::remove(target);
            EXPECT_FALSE(isCut) << attempt;
        } catch (const DbError& error) {
            EXPECT_TRUE(error.Text().contains(u"повреждён")) << error.what();
        }
        QFile::remove(folder.filePath(u"Новая.ldb"_s));
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{u"old.mdb"_s});
        EXPECT_EQ(BytesOf(damaged), bytes);
    }
}
