/*
 * Checks how the text that describes a table's toolbar is split, joined, applied to a real
 * QToolBar and written back. The fixture adds the built-in buttons once; each Build then saves a
 * text for one table and applies it to that same toolbar, so a test can see what one build leaves
 * behind for the next. What shows is compared as a line of keys, and what would be stored as the
 * full text, because a button can be wanted and still be hidden.
 */
#include "grid/toolbar/gridtoolbar.h"

#include "db/practice.h"
#include "grid/gridhost.h"
#include "grid/table/commands/gridcommands.h"
#include "ui/looks/tags.h"

#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

// Allows the single command OpenFile, so a user's button bound to it shows while one bound to
// ShowTooth stays hidden.
struct OneCommand : GridHost {
    OneCommand() { Install(this); }
    bool CanRunCommand(const QString& name) const override { return name == u"OpenFile"; }
    void RunCommand(const QString&, const QString&, MyGrid&) override {}
    QList<TabGrid> TabGrids() const override { return {}; }
    bool SelectTab(const MyGrid&) override { return false; }
};

struct StoredToolbar : Practice {
    StoredToolbar() {
        db.SetNoUser();
        AddGridButtons(toolbar, CanRunToolbarButton);
    }

    // Returns the text that was applied, or an empty string when the toolbar stays as designed.
    QString Build(const QString& text, int captions = 0) {
        EXPECT_TRUE(SaveToolbarString(1, u"tblMain"_s, text, captions));
        return BuildToolbar(toolbar, u"tblMain"_s, CanRunToolbarButton);
    }
    QAction* Button(const QString& key) const { return toolbar.findChild<QAction*>(key); }
    // The widget that the toolbar made for the action; the caption style belongs to it and not to
    // the QAction.
    QToolButton* Shown(const QString& key) const {
        return qobject_cast<QToolButton*>(toolbar.widgetForAction(Button(key)));
    }
    // Keys in toolbar order, with a separator written as "|" and hidden buttons left out.
    QString VisibleKeys() const {
        QStringList keys;
        for (const QAction* button : toolbar.actions())
            if (button->isVisible())
                keys += button->isSeparator() ? u"|"_s : button->objectName();
        return keys.join(u' ');
    }

    // Declared before the toolbar, so it is destroyed after it.
    OneCommand host;
    QToolBar toolbar;
};

const QString designedKeys =
    u"Add Edit Duplicate Delete DeleteAll | FilterAdd FilterDelete FiltersDelete | Refresh "
    u"ShowTree ShowFilters ShowSQL Print Preview | MoveFirst MovePrevious MoveNext MoveLast"_s;

}  // namespace

TEST(ToolbarText, IsTheSameHoweverItsButtonsAreDivided) {
    // Nine fields between bars: the key is the first, whether to show the button the fifth,
    // whether it is enabled the sixth.
    const QStringList buttons{
        u"Print|Печать|Напечатать|PRINT|0|1|||"_s, u"Separator6||||1|1|||"_s,
        u"UDB1||Весы, порт; скорость|scales.ico|1|0|OpenFile|scales.sh /a|F9"_s};
    for (const QString& divider : {u"~"_s, u"\r\n"_s, u"\r"_s, u"\n"_s})
        EXPECT_EQ(ToolbarToText(ToolbarFromText(buttons.join(divider))), buttons.join(u'~'));
    // The comma and the semicolon in its caption divide nothing.
    EXPECT_EQ(ToolbarFromText(buttons[2]).size(), 1U);

    // A caption that holds both dividers must not swallow or split the button after it.
    const ToolbarText spoilt{{.key = u"UDB1"_s, .caption = u"a|b~c"_s}, {.key = u"UDB2"_s}};
    EXPECT_EQ(ToolbarFromText(ToolbarToText(spoilt)).back().key, u"UDB2");

    const QString text = buttons.join(u'~');
    // The key is found in any case but only as a whole: "print" gives the 1 of Print, "Prin" gives
    // nothing.
    EXPECT_EQ(GetToolbarButtonEnabled(text, u"print"_s), u"1");
    EXPECT_EQ(GetToolbarButtonEnabled(text, u"UDB1"_s), u"0");
    EXPECT_EQ(GetToolbarButtonEnabled(text, u"Prin"_s), u"");
}

TEST_F(StoredToolbar, ShowsWhatTheUserWantsAndTheProgramCanDo) {
    EXPECT_EQ(VisibleKeys(), designedKeys);
    const QString text =
        u"Find||Найти|FIND|1|1|||~Print||Печать|PRINT|0|1|||~Preview||Просмотр|PREVIEW|0|1|||~"
        u"Refresh||Обновить|REFRESH|1|0|||~FiltersCheck||Все|FILTERSCHECK|1|1|||~"
        u"Separator6||||1|1|||~UDB1||Весы||1|1|OpenFile|scales.sh|F9~"
        u"Separator7||||1|1|||~UDB2||Зубы|TOOTH|1|1|ShowTooth||~GenerateWordDoc||||1|1|||"_s;
    EXPECT_EQ(Build(text), text);
    // FiltersCheck appears at its designed place, while UDB1 goes to the end behind its separator.
    // Separator7 is hidden together with UDB2, the button it would set apart.
    EXPECT_EQ(VisibleKeys(),
              u"Add Edit Duplicate Delete DeleteAll | FilterAdd FilterDelete FiltersDelete "
              u"FiltersCheck | Refresh ShowTree ShowFilters ShowSQL | MoveFirst MovePrevious "
              u"MoveNext MoveLast | UDB1");
    EXPECT_FALSE(Button(u"Refresh"_s)->isEnabled());

    // What is hidden only because it can't run yet is stored as the user wants it.
    const QString stored = BuildToolbarFullString(toolbar);
    EXPECT_TRUE(stored.contains(u"~Find||Найти|FIND|1|1|||~Print||Печать|PRINT|0|1|||~"));
    EXPECT_TRUE(
        stored.endsWith(u"~Separator6||||1|1|||~UDB1||Весы||1|1|OpenFile|scales.sh|F9~"
                        u"Separator7||||1|1|||~UDB2||Зубы|TOOTH|1|1|ShowTooth||"));
    // Building from the stored text must store the same text again, or each save would change it a
    // little.
    Build(stored);
    EXPECT_EQ(BuildToolbarFullString(toolbar), stored);

    // The next table has none of it.
    EXPECT_EQ(BuildToolbar(toolbar, u"tblVisits"_s, CanRunToolbarButton), u"");
    EXPECT_EQ(VisibleKeys(), designedKeys);
    EXPECT_FALSE(BuildToolbarFullString(toolbar).contains(u"UDB"));
    EXPECT_TRUE(Button(u"Refresh"_s)->isEnabled());
}

TEST_F(StoredToolbar, LeavesADamagedTextUnused) {
    // The text is dropped as a whole: Refresh still shows, although its fifth field is 0.
    EXPECT_EQ(Build(u"Refresh||Обновить; всё, сразу|REFRESH|0|0|||"_s), u"");
    EXPECT_EQ(VisibleKeys(), designedKeys);
}

// A record that can't be changed, or captions switched off, must not be stored for good.
TEST_F(StoredToolbar, KeepsCaptionsAndRightsApartFromWhatShowsNow) {
    const QString text =
        u"Print|Печать|Напечатать|PRINT|1|1|||~UDB1|Весы|Взвесить||1|1|OpenFile||"_s;
    // Captions 0, 1 and 2 mean icon only, text under the icon and text beside it.
    for (const auto& [captions, style] :
         {std::pair(0, Qt::ToolButtonIconOnly), std::pair(1, Qt::ToolButtonTextUnderIcon),
          std::pair(2, Qt::ToolButtonTextBesideIcon)}) {
        Build(text, captions);
        EXPECT_EQ(Shown(u"Print"_s)->toolButtonStyle(), style);
        EXPECT_EQ(Shown(u"Refresh"_s)->toolButtonStyle(), Qt::ToolButtonIconOnly);
        EXPECT_EQ(Shown(u"UDB1"_s)->toolButtonStyle(), Qt::ToolButtonTextOnly) << "no picture";
        // Disables the button on screen only; its stored part must still end in 1|1|||.
        Button(u"Print"_s)->setEnabled(false);
        EXPECT_TRUE(BuildToolbarFullString(toolbar).contains(text.section(u'~', 0, 0)));
    }
}
