/*
 * Checks a tree that groups a table's records by field values and turns the chosen branch into an
 * SQL condition. Read sets the levels, divided by \r, each with a field and optionally an order
 * and a source, and refreshes the tree. Children opens a node and lists the texts below it, Choose
 * walks down to a node, and Chosen runs the condition and lists the IDs it finds. Branches are
 * read when they are opened, so the order of adding records, opening and refreshing decides what a
 * test sees.
 */
#include "grid/tree/treepane.h"

#include "db/messagelog.h"
#include "grid/shownrows.h"
#include "ui/controls/treebox.h"

#include <QLabel>

using namespace Qt::StringLiterals;

namespace {

struct ShownTree : ShownRows {
    // The settings are made anew for the current table name, so a test stores its settings before
    // it calls this.
    void Read(const QString& levels) {
        table.settings = TableSettings(table.identity.name);
        Show(u"SELECT * FROM qdfMain"_s);
        tree.SetLevels(levels);
        tree.Refresh();
    }
    TreeNode& All() { return *tree.Tree().Find(u"All"_s); }
    // Opening comes first because an unopened node has no children yet. A node that is already
    // open isn't read again by this.
    QString Children(TreeNode& node) {
        node.setExpanded(true);
        QStringList texts;
        for (int i = 0; i < node.childCount(); ++i)
            texts += node.child(i)->text(0);
        return texts.join(u'|');
    }
    // Walks down from All by exact text. A failed ASSERT leaves only this method, so the test goes
    // on with the earlier choice.
    void Choose(const QStringList& path) {
        QTreeWidgetItem* node = &All();
        for (const QString& text : path) {
            node->setExpanded(true);
            int i = 0;
            while (i < node->childCount() && node->child(i)->text(0) != text)
                ++i;
            ASSERT_LT(i, node->childCount()) << qUtf8Printable(text);
            node = node->child(i);
        }
        tree.Tree().setCurrentItem(node);
    }
    /// The records of the chosen branch.
    QString Chosen() {
        // Needs a branch below All: the condition of All is empty and would leave a bare WHERE.
        const auto rows = GetRecordset(u"SELECT ID FROM qdfMain WHERE "_s + tree.Condition());
        QStringList ids;
        for (; !rows->Eof(); rows->MoveNext())
            ids += rows->Fields(0).Value().toString();
        return ids.join(u' ');
    }

    TreePane tree{table, grid};
};

}  // namespace

// Whatever stands in a field is a value: each record lies in exactly one branch.
TEST_F(ShownTree, EachRecordIsInOneBranch) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Price CURRENCY"_s);
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Weight DOUBLE"_s);
    // Values that are easily taken for something else: a comparison, the word NULL beside a real
    // NULL and an empty string, wildcards, a quote, a backslash, two spellings of one city. The
    // numbers include some without an exact binary form, the dates some with a time and one from
    // 1812.
    Add(u"City, Born, Price, Weight, Paid"_s,
        {u"'Ржев', #2024-03-05#, 12.3456, 0.1, 1"_s, u"'А;Б', #2024-03-05 10:15:07#, 0, 61.55, 0"_s,
         u"'> 5', NULL, NULL, NULL, 0"_s, u"'', #1899-12-30 08:00:00#, -5, 1E+20, 0"_s,
         u"NULL, #2024-04-01#, 12, 0.3, 1"_s, u"'NULL', #1812-09-07#, 1000000, -0.1, 1"_s,
         u"'О''Нил] *%_', #2023-03-05#, 0.01, 0.333333333333333, 0"_s,
         u"'Сегодня', NULL, NULL, 7, 0"_s, u"'ржев', NULL, NULL, 7, 0"_s,
         u"'<City>', NULL, NULL, 7, 0"_s, u"'А\\Б', NULL, NULL, 7, 0"_s});
    for (const QString& field :
         {u"City"_s, u"Born"_s, u"Price"_s, u"Weight"_s, u"Paid"_s, u"ID"_s, u"NameCalc"_s}) {
        // Both columns were added to tblMain, so their conditions run against that table; the name
        // is put back at the end of each pass.
        if (field == u"Price" || field == u"Weight")
            table.identity.name = u"tblMain"_s;
        Read(field + u"|Ascending|FromTable"_s);
        QStringList ids;
        for (int i = 0; i < All().childCount(); ++i) {
            tree.Tree().setCurrentItem(All().child(i));
            const auto rows = GetRecordset(
                u"SELECT ID FROM %1 WHERE %2"_s.arg(table.identity.name, tree.Condition()));
            ASSERT_TRUE(RecordsetIsOpen(rows.get())) << qUtf8Printable(tree.Condition());
            // A branch whose condition finds nothing would not show in the list of IDs, so it is
            // checked here.
            EXPECT_GT(rows->RecordCount(), 0) << qUtf8Printable(tree.Condition());
            for (; !rows->Eof(); rows->MoveNext())
                ids += rows->Fields(0).Value().toString();
        }
        // Sorted as text, so 10 and 11 stand before 2. A missing ID lies in no branch, a repeated
        // one in two.
        ids.sort();
        EXPECT_EQ(ids.join(u' '), u"1 10 11 2 3 4 5 6 7 8 9") << qUtf8Printable(field);
        table.identity.name = u"qdfMain"_s;
    }
}

TEST_F(ShownTree, ReadsABranchWhenItIsOpened) {
    Add(u"City, Name"_s, {u"'Ржев', 'Вера'"_s, u"'Тверь', 'Анна'"_s, u"'Ржев', 'Анна'"_s});
    Read(u"City|Descending|FromTable\rName|Ascending|FromTable"_s);
    EXPECT_EQ(Children(All()), u"Тверь|Ржев");
    auto& rzhev = static_cast<TreeNode&>(*All().child(1));
    // Nothing is read below a branch until it is opened, which is why Борис, added next, still
    // appears in it. His city is spelt "ржев", yet he lands in the same branch.
    EXPECT_EQ(rzhev.childCount(), 0);
    Add(u"City, Name"_s, {u"'ржев', 'Борис'"_s});
    EXPECT_EQ(Children(rzhev), u"Анна|Борис|Вера");
    Choose({u"Ржев"_s, u"Анна"_s});
    EXPECT_EQ(Chosen(), u"3");
    EXPECT_EQ(tree.findChild<QLabel*>(u"lblTree"_s)->text(), u"Дерево: City / Name");

    // Opened once more, it shows what is new beside what the user has open.
    All().setExpanded(false);
    Add(u"City"_s, {u"'Бежецк'"_s});
    EXPECT_EQ(Children(All()), u"Тверь|Ржев|Бежецк");
    EXPECT_EQ(Chosen(), u"3");
}

TEST_F(ShownTree, KeepsTheBranchWhileThereIsOne) {
    // Records 2 and 3 would have the same path, А\Б\Анна, if the texts were simply joined by a
    // backslash. Only record 2 may be found below.
    Add(u"City, Name"_s, {u"'Ржев', 'Анна'"_s, u"'А\\Б', 'Анна'"_s, u"'А', 'Б\\Анна'"_s});
    Read(u"City|Ascending|FromTable\rName|Ascending|FromTable"_s);
    Choose({u"А\\Б"_s, u"Анна"_s});
    Add(u"City"_s, {u"'Азов'"_s});
    EXPECT_TRUE(tree.Refresh());
    EXPECT_EQ(Chosen(), u"2");

    db.Con().Execute(u"DELETE FROM tblMain WHERE ID = 2"_s);
    // False tells that the chosen branch is gone and the choice fell back to All. The next call
    // returns true, since All is still there.
    EXPECT_FALSE(tree.Refresh());
    EXPECT_TRUE(tree.IsAllChosen());
    EXPECT_EQ(tree.Condition(), u"");
    EXPECT_TRUE(tree.Refresh());
}

TEST_F(ShownTree, GroupsDatesAsTheyAreShown) {
    // The IDs follow this order, so the one without a date is 4.
    Add(u"Born"_s, {u"#2024-04-01#"_s, u"#2023-12-31 10:00:00#"_s, u"#2024-04-30#"_s, u"NULL"_s,
                    u"#2024-01-15#"_s});
    const QString level = u"Born|Ascending|FromTable"_s;
    // The nodes are sorted by date and not by text: Декабрь 2023 comes before Апрель 2024. The
    // leading bar stands for the empty text of the node without a date. The last node of "yyyy" is
    // 2024 and holds 1, 3 and 5.
    for (const auto& [format, nodes, last] :
         {std::tuple{u"yyyy"_s, u"|2023|2024"_s, u"1 3 5"_s},
          std::tuple{u"MMMM yyyy"_s, u"|Декабрь 2023|Январь 2024|Апрель 2024"_s, u"1 3"_s},
          std::tuple{u"dd.mm.yyyy"_s, u"|31.12.2023 10:00:00|15.01.2024|01.04.2024|30.04.2024"_s,
                     u"3"_s}}) {
        // Must come before Read, which is what brings the new format into the tree.
        db.StoreSetting(u"qdfMain.Born.Format"_s, format);
        Read(level);
        EXPECT_EQ(Children(All()), nodes);
        tree.Tree().setCurrentItem(All().child(All().childCount() - 1));
        EXPECT_EQ(Chosen(), last);
        tree.Tree().setCurrentItem(All().child(0));
        EXPECT_EQ(Chosen(), u"4") << "those without a date";
    }
}

TEST_F(ShownTree, ShowsNobodyWhatHeMayNotSee) {
    Add(u"City, Name"_s, {u"'Ржев', 'Анна'"_s, u"'Тверь', 'Вера'"_s});
    const QString levels =
        u"City|Ascending|FromTable\rName|Ascending|FromTable\rPaid|Ascending|FromTable"_s;
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    // One rule hides the field Name, the other the records where it is Анна. Ржев has no other
    // record, so the whole branch goes, and below Тверь no name shows.
    db.SetPermissions(
        {.fields = {{u"tblMain"_s, u"Name"_s, Permission::Hidden}},
         .records = {{u"qdfMain"_s, u"Name"_s, u"="_s, u"Анна"_s, Permission::Hidden}}});
    Read(levels);
    EXPECT_EQ(Children(All()), u"Тверь");
    EXPECT_EQ(Children(static_cast<TreeNode&>(*All().child(0))), u"");
    // The levels stay as they were set, with the hidden field among them.
    EXPECT_EQ(tree.Levels(), levels) << "others may see it";
    db.SetPermissions({});
}

TEST_F(ShownTree, FollowsTheFiltersForWhomWantsIt) {
    Add(u"City, Name"_s, {u"'Ржев', 'Анна'"_s, u"'Тверь', 'Вера'"_s, u"'Бежецк', 'Вера'"_s});
    // Only Бежецк fails this filter. It still has a branch at first, because filters count only
    // once the setting is stored and the tree is read again.
    table.query.filters = u"Name = 'Анна' OR City = 'Тверь'"_s;
    const QString levels = u"City|Ascending|FromTable"_s;
    Read(levels);
    EXPECT_EQ(Children(All()), u"Бежецк|Ржев|Тверь");
    db.StoreSetting(u"1.BuildTreeAfterFilters"_s, u"1"_s);
    Read(levels);
    EXPECT_EQ(Children(All()), u"Ржев|Тверь");
}

TEST_F(ShownTree, OffersTheValuesOfAList) {
    Add(u"City"_s, {u"'Ржев'"_s});
    // The list gives both the branches and their order, so Тверь comes first although no record
    // has it.
    db.StoreSetting(u"qdfMain.City.Lookups"_s, u"Тверь\rРжев"_s);
    db.StoreSetting(u"qdfMain.Name.LookupsTable"_s, u"tblUsers"_s);
    db.StoreSetting(u"qdfMain.Name.LookupsTableField"_s, u"UserName"_s);
    db.StoreSetting(u"qdfMain.Name.SortLookups"_s, u"1"_s);
    Read(u"City\rName|Ascending|FromReferenceBook"_s);
    EXPECT_EQ(Children(All()), u"Тверь|Ржев");
    // The names come sorted from tblUsers, although the one record in Ржев has no name.
    EXPECT_EQ(Children(static_cast<TreeNode&>(*All().child(1))), u"Анна|Гость|Пётр");
    Choose({u"Ржев"_s});
    EXPECT_EQ(Chosen(), u"1");
}

TEST_F(ShownTree, FindsLevelsForATableWithout) {
    Add(u"Name, City"_s, {u"'Анна', 'Ржев'"_s, u"'Вера', 'Ржев'"_s});
    // Counted before and after, to show that levels the tree finds by itself are not stored.
    const QVariant settings = Value(u"SELECT COUNT(*) FROM tblSettings"_s);
    Read({});
    EXPECT_EQ(tree.Levels(), u"City|Ascending|FromTable");
    EXPECT_EQ(Children(All()), u"Ржев");
    // Other first rows are no reason for another tree.
    Show(u"SELECT * FROM qdfMain WHERE ID = 1"_s);
    EXPECT_EQ(tree.Levels(), u"City|Ascending|FromTable");
    EXPECT_EQ(Value(u"SELECT COUNT(*) FROM tblSettings"_s), settings);
}

TEST_F(ShownTree, MayBeClosedByWhoeverHearsThatItGrows) {
    // Clears the tree from within the status message, that is, in the middle of Refresh, which
    // must not use its nodes afterwards.
    struct Closing : MessageLog {
        explicit Closing(TreePane& pane) : tree(pane) {}
        void ShowStatus(const QString&, double) override { tree.Clear(); }
        TreePane& tree;
    };
    Add(u"City"_s, {u"'Ржев'"_s});
    Read(u"City|Ascending|FromTable"_s);
    // Created after Read, so that only the Refresh below is interrupted.
    const Closing closing(tree);
    EXPECT_TRUE(tree.Refresh()) << "nothing to read anew";
    // Shows that the message did arrive: even All is gone.
    EXPECT_EQ(tree.Tree().topLevelItemCount(), 0);
}
