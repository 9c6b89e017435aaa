#include "data/jetfile/jetviews.h"

#include "data/connection.h"
#include "data/dbfile.h"
#include "data/jetfile/jetlosses.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

using Piece = JetQuery::Piece;

/// Two patients of one name, the first with three visits and the second with one.
struct JetViews : testing::Test {
    JetViews() {
        const QString path = folder.filePath(u"visits.mdb"_s);
        DbFile::Create(path);
        connection.Open(path);
        for (const QString& sql : {
                 u"CREATE TABLE Patients (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Name "
                 u"TEXT(50))"_s,
                 u"CREATE TABLE Visits (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"PatientID INTEGER, Price CURRENCY)"_s,
                 u"INSERT INTO Patients (Name) VALUES ('Анна')"_s,
                 u"INSERT INTO Patients (Name) VALUES ('Анна')"_s,
                 u"INSERT INTO Visits (PatientID, Price) VALUES (1, 10)"_s,
                 u"INSERT INTO Visits (PatientID, Price) VALUES (1, 10)"_s,
                 u"INSERT INTO Visits (PatientID, Price) VALUES (1, 20)"_s,
                 u"INSERT INTO Visits (PatientID, Price) VALUES (2, 30)"_s,
             })
            connection.Execute(sql);
    }

    /// Returns a query on the patients with their visits.
    static JetQuery Joined(const QStringList& columns, int options = JetQuery::DistinctRow) {
        JetQuery query{.name = u"Q"_s};
        query.pieces = {{.attribute = Piece::Options, .flag = options},
                        {.attribute = Piece::Source, .name1 = u"Patients"_s},
                        {.attribute = Piece::Source, .name1 = u"Visits"_s, .name2 = u"V"_s},
                        {.attribute = Piece::Join,
                         .flag = 1,
                         .expression = u"Patients.ID = V.PatientID"_s,
                         .name1 = u"Patients"_s,
                         .name2 = u"V"_s}};
        for (const QString& column : columns)
            query.pieces.push_back({.attribute = Piece::Column, .expression = column});
        return query;
    }

    void Create(std::vector<JetQuery> queries) {
        conversion = {};
        JetLosses losses;
        CreateJetViews(std::move(queries), connection, conversion, losses);
        conversion.losses = losses.Lines();
    }
    int Rows(const QString& view) {
        return connection.QueryValue(u"SELECT COUNT(*) FROM "_s + view).toInt();
    }

    QTemporaryDir folder;
    Connection connection;
    JetConversion conversion;
};

}  // namespace

TEST_F(JetViews, RepeatNoRowBecauseOfTablesThatAreNotShown) {
    const struct {
        QStringList columns;
        int rows;
        bool canBeEdited;
    } cases[] = {
        {{u"[Name]"_s}, 2, false},
        {{u"Patients.*"_s}, 2, false},
        {{u"Patients.ID"_s, u"UCase([Name])"_s}, 2, false},
        // The patient is only looked up, so no visit can repeat itself.
        {{u"V.Price"_s}, 4, true},
        {{u"[Name]"_s, u"V!Price"_s}, 4, true},
    };
    for (const auto& [columns, rows, canBeEdited] : cases) {
        SCOPED_TRACE(columns.join(u',').toStdString());
        Create({Joined(columns)});
        EXPECT_EQ(conversion.losses, QStringList());
        EXPECT_EQ(Rows(u"Q"_s), rows);
        EXPECT_EQ(connection.Describe(u"SELECT * FROM Q"_s).updatable, canBeEdited);
        connection.Execute(u"DROP VIEW Q"_s);
    }
    Create({Joined({u"Patients.*"_s, u"(SELECT Max(Price) FROM Visits)"_s})});
    EXPECT_EQ(Rows(u"Q"_s), 2);
}

TEST_F(JetViews, LoseOnlyTheColumnThatIsNotUnderstood) {
    JetQuery first = Joined({u"Patients.ID"_s, u"V.Price"_s, u"Sound([Name]) Like 'А*'"_s}, 0);
    first.pieces.back().name1 = u"Звук"_s;
    first.pieces.push_back({.attribute = Piece::OrderBy, .expression = u"Sound([Name])"_s});
    JetQuery second{.name = u"AboveQ"_s};
    second.pieces = {{.attribute = Piece::Source, .name1 = u"Q"_s},
                     {.attribute = Piece::Column, .expression = u"Q.Звук"_s},
                     {.attribute = Piece::Column, .expression = u"Q.Price"_s}};
    JetQuery hopeless{.name = u"Hopeless"_s};
    hopeless.pieces = {{.attribute = Piece::Source, .name1 = u"Patients"_s},
                       {.attribute = Piece::Column, .expression = u"Name"_s},
                       {.attribute = Piece::Where, .expression = u"[Forms]![Main]![Box] = 1"_s}};
    Create({second, hopeless, first});
    EXPECT_EQ(conversion.views, QStringList({u"Q"_s, u"AboveQ"_s}));
    ASSERT_EQ(conversion.lostColumns.size(), 1u);
    EXPECT_EQ(conversion.lostColumns[0].column, u"Звук");
    // It is corrected in the program, whose patterns have other signs.
    EXPECT_EQ(conversion.lostColumns[0].formula, u"Sound([Name]) Like 'А%'");
    EXPECT_EQ(connection.QueryValue(u"SELECT SUM(Price) FROM AboveQ"_s).toDouble(), 70);
    EXPECT_EQ(connection.QueryValue(u"SELECT COUNT(Звук) FROM AboveQ"_s), 0);
    EXPECT_TRUE(conversion.losses.join(u'\n').contains(u"Hopeless"));
}
