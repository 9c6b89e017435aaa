#include "grid/editing/records.h"
#include "grid/table/rowsourceof.h"
#include "grid/table/tablegrid.h"
#include "grid/tree/treepane.h"
#include "ui/controls/treebox.h"

#include <QLabel>

#include <random>

using namespace Qt::StringLiterals;

namespace {

/// A filter as the bar stores it, and the same as a condition.
struct Filter {
    QString row;
    QString condition;
};
const Filter filters[] = {{{}, u"True"_s},
                          {u"|-1|И||City|=|Ржев|"_s, u"City = 'Ржев'"_s},
                          {u"|-1|И||City|<>|Тверь|"_s, u"City <> 'Тверь'"_s},
                          {u"|-1|И||Paid|=|Нет|"_s, u"Paid = False"_s}};
const QString cities[] = {u"Ржев"_s, u"Тверь"_s, u"Старица"_s};

/// Two people work in one table: the user in his grid, and a colleague on another connection.
struct MatchingRows : Records, testing::WithParamInterface<unsigned> {
    MatchingRows() : random(GetParam()) {
        Set(u"qdfMain.SubTables"_s, {});
        Set(u"qdfMain.Totals"_s, u"NameCalc|Сумма\rID|Общее количество"_s);
        Set(u"qdfMain.TreeLevels"_s, u"City|Ascending|FromTable"_s);
        Set(u"1.qdfMain.TreeVisible"_s, u"1"_s);
        colleague.Open(path);
        for (int i = 0; i < 9; ++i)
            AddByColleague();
        grid.resize(1000, 600);
        Open(u"qdfMain"_s);
    }

    int Below(int count) { return int(random() % unsigned(count)); }
    QString AnyName() { return QString(1 + Below(9), u'я'); }
    QString AnyKey(Connection& connection) {
        Recordset keys;
        keys.Open(u"SELECT ID FROM tblMain ORDER BY ID"_s, connection, Recordset::Static);
        return keys.ValueAt(1 + Below(int(keys.RecordCount())), 0).toString();
    }
    void AddByColleague() {
        colleague.Execute(u"INSERT INTO tblMain (Name, City, Paid) VALUES ('%1', '%2', %3)"_s.arg(
            AnyName(), cities[Below(3)], QString::number(-Below(2))));
    }

    // What happens.

    void Edit() {
        if (grid.RecordCount() == 0)
            return;
        grid.MainRecordset()->SetAbsolutePosition(1 + Below(grid.RecordCount()));
        const QString key = Current(u"ID"_s);
        if (!Keys(u"True"_s).contains(key))
            return;
        const int field = Below(3);
        GridControl& rows = grid.MainGrid();
        if (field == 0)
            rows.FindColumn(u"City"_s)->SetText(cities[Below(3)]);
        else if (field == 1)
            rows.FindColumn(u"Name"_s)->SetText(AnyName());
        else
            rows.FindColumn(u"Paid"_s)->SetValue(Below(2) == 1);
        EXPECT_TRUE(grid.CommitPending());
        EXPECT_EQ(Current(u"ID"_s), key) << "the next entry would be made for another record";
    }
    void WriteByColleague() {
        const QString key = AnyKey(colleague);
        const int change = Below(4);
        if (change == 0)
            AddByColleague();
        else if (change == 1 && Value(u"SELECT COUNT(*) FROM tblMain"_s).toInt() > 6)
            colleague.Execute(u"DELETE FROM tblMain WHERE ID = "_s + key);
        else if (change == 2)
            colleague.Execute(u"UPDATE tblMain SET Paid = NOT Paid WHERE ID = "_s + key);
        else
            colleague.Execute(
                u"UPDATE tblMain SET City = '%1' WHERE ID = %2"_s.arg(cities[Below(3)], key));
    }
    void ChooseFilter() {
        filter = Below(std::size(filters));
        grid.SetFiltersFullString(filters[filter].row);
        grid.Refresh({.refreshTree = true});
    }
    void ChooseBranch() {
        TreeBox& tree = grid.Tree().Tree();
        QCoreApplication::processEvents();
        QTreeWidgetItem* branch = tree.topLevelItem(0);
        if (const int place = Below(branch->childCount() + 1); place > 0)
            branch = branch->child(place - 1);
        user.Click({*tree.viewport(), tree.visualItemRect(branch).center()});
        if (Below(2) == 0)
            user.Press(Below(2) == 0 ? Qt::Key_End : Qt::Key_PageUp);
    }
    /// The user comes back to the tab.
    void Return() { grid.Refresh({.keepPoz = true, .keepSaved = true, .ifWritten = true}); }
    void DeleteAll() {
        const QStringList going = Keys(Condition() + u" AND ID IN ("_s +
                                       (OnScreen() + QStringList(u"0"_s)).join(u',') + u')');
        const QStringList all = Keys(u"True"_s);
        if (going.isEmpty() || all.size() - going.size() < 6)
            return;
        told.questions.clear();
        Press(u"DeleteAll"_s);
        EXPECT_TRUE(told.questions.value(0).contains(u"(всего %1)"_s.arg(going.size())))
            << qPrintable(told.questions.value(0));
        QStringList left = all;
        for (const QString& key : going)
            left.removeOne(key);
        EXPECT_EQ(Keys(u"True"_s), left);
    }

    // What must be.

    QString Condition() const {
        const QString branch = grid.Tree().Condition();
        return u'(' + filters[filter].condition +
               (branch.isEmpty() ? u")"_s : u") AND ("_s + branch + u')');
    }
    QStringList Keys(const QString& condition) {
        Recordset rows;
        rows.Open(u"SELECT ID FROM qdfMain WHERE "_s + condition + u" ORDER BY ID"_s, db.Con(),
                  Recordset::Static);
        QStringList keys;
        for (qint64 row = 1; row <= rows.RecordCount(); ++row)
            keys += rows.ValueAt(row, 0).toString();
        return keys;
    }
    QStringList OnScreen() const {
        const Recordset& rows = *grid.MainRecordset();
        QStringList keys;
        for (qint64 row = 1; row <= rows.RecordCount(); ++row)
            keys += rows.BookmarkAt(row).toString();
        keys.sort();
        return keys;
    }
    QString Totals() const {
        return grid.MainGrid().FindColumn(u"NameCalc"_s)->FooterText() + u'|' +
               grid.MainGrid().FindColumn(u"ID"_s)->FooterText();
    }
    void ExpectPlainSql(bool isFresh) {
        QStringList matching = Keys(Condition());
        const QString totals =
            Value(
                u"SELECT IIf(COUNT(*) = 0, 0, SUM(NameCalc)) & '|' & COUNT(*) FROM qdfMain WHERE "_s +
                Condition())
                .toString();
        const RowSource exported = *RowSourceOf(grid);
        QStringList keys;
        for (qint64 row = 0; row < exported.RowCount(); ++row)
            keys += exported.Record(row).Key().toString();
        EXPECT_EQ(keys, matching);
        EXPECT_EQ(exported.FooterText(*exported.FindColumn(u"NameCalc"_s)),
                  totals.section(u'|', 0, 0));
        matching.sort();
        const QString place = Current(u"ID"_s);
        TableGrid::Of(grid.MainGrid()).WithMatchingRows([&] {
            EXPECT_EQ(OnScreen(), matching) << "is printed";
            EXPECT_EQ(Totals(), totals) << "is printed";
        });
        EXPECT_EQ(Current(u"ID"_s), place);
        if (!isFresh)
            return;
        QStringList kept = OnScreen();
        for (const QString& key : std::as_const(matching))
            kept.removeOne(key);
        const QString count = grid.findChild<QLabel*>(u"txtTotalCount"_s)->text();
        EXPECT_EQ(count.contains(u"не подходит") || count.contains(u"не все"), !kept.isEmpty())
            << qPrintable(count);
        EXPECT_EQ(Totals(), totals);
    }

    std::mt19937 random;
    Connection colleague;
    int filter = 0;
    bool isFresh = true;
};

int SeedCount() {
    const int count = qEnvironmentVariableIntValue("SEEDS");
    return count > 0 ? count : 4;
}

}  // namespace

TEST_P(MatchingRows, AreCountedPrintedExportedAndDeletedAsPlainSqlHasThem) {
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        const int kind = Below(14);
        SCOPED_TRACE(testing::Message()
                     << "seed " << GetParam() << ", step " << step << ", kind " << kind);
        if (kind < 4)
            Edit();
        else if (kind < 7)
            WriteByColleague();
        else if (kind == 7)
            ChooseFilter();
        else if (kind == 8)
            ChooseBranch();
        else if (kind == 9)
            grid.Refresh({.keepPoz = true, .refreshTree = true});
        else if (kind == 10)
            DeleteAll();
        else
            Return();
        // What a colleague writes shows when the user comes back or reads the rows again.
        if (kind >= 4 && kind < 7)
            isFresh = false;
        else if (kind != 10)
            isFresh |= kind > 6;
        ExpectPlainSql(isFresh);
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, MatchingRows, testing::Range(1u, 1u + unsigned(SeedCount())));
