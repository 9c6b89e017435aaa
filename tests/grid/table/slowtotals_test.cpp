#include "grid/editing/records.h"
#include "ui/windows/wait.h"

using namespace Qt::StringLiterals;

namespace {

/// Adding up these rows takes about a second.
struct SlowTotals : Records {
    SlowTotals() {
        for (int rows = 3; rows < 3000; rows *= 2)
            db.Con().Execute(u"INSERT INTO tblMain (Name) SELECT Name FROM tblMain"_s);
        Set(u"qdfMain.Totals"_s, u"ID|Формула: SUM(LEN(STRING(40000, [Name])) / 40000)"_s);
    }

    QString Total() const { return grid.MainGrid().FindColumn(u"ID"_s)->FooterText().trimmed(); }
};

}  // namespace

TEST_F(SlowTotals, FollowTheRowsWhenTheUserPauses) {
    Open(u"qdfMain"_s);
    EXPECT_EQ(grid.RecordCount(), 3072);
    EXPECT_EQ(Total(), u"");

    // They keep no key waiting.
    grid.MainGrid().setFocus();
    RunProgram({[] { Pause(1.1); }, [] { user.Press(Qt::Key_Down); }});
    EXPECT_EQ(grid.AbsolutePozition(), 2);
    for (int i = 0; i < 100 && Total().isEmpty(); ++i)
        Pause(0.1);
    const QString total = Total();
    EXPECT_EQ(total.right(3), u"072");
    // They are kept until something else is to be added up.
    grid.Refresh({.keepPoz = true, .afterSave = true});
    EXPECT_EQ(Total(), total);
}
