/*
 * Tests the filter bar over a grid of patients: how typed conditions become a filter text, an SQL
 * condition and stored settings. Tests set up filters by keys or by SetFullString, then compare
 * FullString for the form and Found for the patients that the condition lets through. The bar
 * reports through Changed, and the fixture answers with MarkApplied as a table would after
 * reloading. Do, Leave and ClickTick handle waiting events before they return, so that changes and
 * labels are up to date when they are checked.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/statements.h"
#include "grid/filters/filterbar.h"
#include "grid/filters/filterlists.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "util/text/dates.h"
#include "util/text/quote.h"

#include <QApplication>
#include <QFile>
#include <QLabel>
#include <QToolTip>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

/// The filter bar over three patients, whose city has a caption.
struct ShownFilters : Practice {
    ShownFilters() {
        db.SetNoUser();
        for (const QString& values :
             {u"'Вера', 'Ржев', #1960-03-05#"_s, u"'Анна', 'Старица', #1970-01-02#"_s,
              u"'Борис', 'Ржев', NULL"_s})
            db.Con().Execute(u"INSERT INTO tblMain (Name, City, Born) VALUES (%1)"_s.arg(values));
        // Has to be stored before the settings of the table are read below, as the bar shows and
        // accepts fields by this caption.
        db.StoreSetting(u"tblMain.City.Caption"_s, u"Город"_s);
        table.identity = {.name = u"tblMain"_s, .baseTable = u"tblMain"_s};
        table.settings = TableSettings(u"tblMain"_s);
        auto patients = std::make_shared<Recordset>();
        OpenRecordset(*patients, u"SELECT * FROM tblMain ORDER BY ID"_s);
        rows.SetDataSource(patients);
        rows.FindColumn(u"City"_s)->SetCaption(u"Город"_s);

        auto* layout = new QVBoxLayout(&window);
        layout->addWidget(bar = new FilterBar(table, rows));
        layout->addWidget(&rows);
        window.resize(700, 300);
        window.show();
        window.activateWindow();
        // Stands in for the table that reloads its rows. With reloads off the change is counted
        // but stays unapplied, which the count label marks with an asterisk.
        QObject::connect(bar, &FilterBar::Changed, bar, [this] {
            ++changes;
            if (reloads)
                bar->MarkApplied();
        });
        QObject::connect(bar, &FilterBar::CommandWanted, bar,
                         [this](const QString& key) { commands += key; });
        Open();
    }
    // The layout made rows a child of window, and a window deletes its children. This one is a
    // member, so it leaves the parent first; bar was created with new and goes with the window.
    ~ShownFilters() override { rows.setParent(nullptr); }

    void Open() {
        // Loads the filters from the settings. Marking them as applied gives each test a start
        // without pending differences.
        bar->Open();
        bar->MarkApplied();
        bar->Grid().setFocus();
        Settle();
    }
    static void Settle() {
        // What the window system told may post something.
        QApplication::processEvents();
        QApplication::processEvents();
    }
    /// Keys by name, texts in quotes, parted by blanks.
    void Do(const QString& steps) {
        // Keys reach only the active window, and a popup or another window may have taken that
        // place.
        window.activateWindow();
        user.Keys(steps);
        Settle();
    }
    void Leave() {
        window.activateWindow();
        // Moves the focus out of the bar, as a click into the patients would.
        rows.setFocus();
        Settle();
    }
    void ClickTick(int line) {
        user.Click(CellOf(bar->Grid(), line, u"TurnOn"_s));
        Settle();
    }
    QString Count() const { return bar->findChild<QLabel*>(u"lblFiltersCount"_s)->text(); }
    /// Who is left: "Вера, Борис".
    QString Found() {
        // Not a mere reading: on a contradiction this may ask the user and, after a yes, change a
        // link between the filters. An empty condition lets all patients through.
        const QString where = bar->Condition();
        const auto found = GetRecordset(u"SELECT Name FROM tblMain"_s +
                                        (where.isEmpty() ? where : u" WHERE "_s + where));
        QStringList names;
        for (; !found->Eof(); found->MoveNext())
            names += found->Fields(0).Value().toString();
        return names.join(u", "_s);
    }

    MessageLog messages;
    OpenTable table;
    QWidget window;
    GridControl rows;
    FilterBar* bar = nullptr;
    int changes = 0;
    bool reloads = true;
    QStringList commands;
};

}  // namespace

TEST_F(ShownFilters, AConditionIsTypedAndAppliedOnce) {
    EXPECT_EQ(Found(), u"Вера, Анна, Борис");
    // The first letters are enough for a field and an operator; Enter completes them and goes on
    // to the next cell.
    Do(u"'гор' Enter 'сод' Enter 'же' Enter"_s);
    // The parts are the tick with -1 for on, the link, an opening bracket, field, operator, value
    // and a closing bracket. Several filters are parted by a tilde.
    EXPECT_EQ(bar->FullString(), u"|-1|И||Город|Содержит|же|");
    EXPECT_EQ(Found(), u"Вера, Борис");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(Count(), u"всего 1 (включено 1)");
}

TEST_F(ShownFilters, WhatPeopleKnowInPartIsSoughtAsAPart) {
    // A field with several ticks or a telephone mask is searched by part, while a letter pattern
    // or a plain row of digits keeps the equals sign.
    const std::tuple<QString, QString, QString> cases[] = {
        {u"MultipleCheck"_s, u"1"_s, u"Содержит"_s},
        {u"EditMask"_s, u"+7 (###) ###-##-##"_s, u"Содержит"_s},
        {u"EditMask"_s, u"[A-Z]##*"_s, u"="_s},
        {u"EditMask"_s, u"################"_s, u"="_s},
    };
    for (const auto& [setting, value, op] : cases) {
        db.StoreSetting(u"tblMain.City."_s + setting, value);
        table.settings = TableSettings(u"tblMain"_s);
        bar->SetFullString({});
        // The number goes past the proposed operator.
        Do(u"Insert 'гор' Enter '25' Enter"_s);
        EXPECT_EQ(bar->FullString(), u"|-1|И||Город|%1|25|"_s.arg(op));
        // The next pass sets another setting or value, and a leftover MultipleCheck would propose
        // Содержит there too.
        db.StoreSetting(u"tblMain.City."_s + setting, {});
    }
}

TEST_F(ShownFilters, AClickEntersTheLinkThatOnlyTheFirstFilterLacks) {
    bar->SetFullString(u"|-1|И||Город|=|Ржев|"_s);
    bar->Grid().FindColumn(u"Conj"_s)->SetVisible(true);
    // Position 1 is the empty line below the only filter; clicking it begins a new one.
    user.Click(CellOf(bar->Grid(), 1, u"Conj"_s));
    Do(u"'И НЕ' Tab 'Name' Tab Tab 'Вера' Enter"_s);
    // Ржев alone finds Вера and Борис; the link И НЕ then takes Вера out.
    EXPECT_EQ(Found(), u"Борис");
}

TEST_F(ShownFilters, ASecondSearchReplacesTheFirst) {
    bar->SetFullString(u"|-1|И||Name|Содержит|гур|"_s);
    user.Click(CellOf(bar->Grid(), 0, u"Value"_s));
    // Even after a second click into the same cell, typing has to replace the old value and not
    // add to it.
    user.Click(CellOf(bar->Grid(), 0, u"Value"_s));
    // Either key clears the whole value, not just one letter, and the filter itself stays.
    for (const QString& emptied : {u"Delete Enter"_s, u"Backspace Enter"_s}) {
        Do(u"'бело' Enter"_s);
        EXPECT_EQ(bar->FullString(), u"|-1|И||Name|Содержит|бело|");
        Do(emptied);
        EXPECT_EQ(bar->FullString(), u"|-1|И||Name|Содержит||");
    }
}

TEST_F(ShownFilters, EnterGoesOnUnlessTheCellIsRefused) {
    bar->SetFullString(u"|-1|И||Born|=|05.03.1960|"_s);
    bar->Grid().SetCol(bar->Grid().FindColumn(u"Field"_s)->ColIndex());
    // The cases build on each other. Enter walks from Field to Op to Value; a value that is no
    // readable date and an unknown operator hold the cursor in their cell, and the filter keeps
    // its last good state until Esc and a valid entry.
    const struct {
        QString keys, cell, filter;
    } cases[] = {
        {u"Enter"_s, u"Op"_s, u"Born|=|05.03.1960"_s},
        {u"F2 Enter"_s, u"Value"_s, u"Born|=|05.03.1960"_s},
        {u"'октябрь 2026' Enter"_s, u"Value"_s, u"Born|=|05.03.1960"_s},
        {u"Esc Shift+Tab 'похоже' Enter"_s, u"Op"_s, u"Born|=|05.03.1960"_s},
        // The first Esc closes the list.
        {u"Esc Esc '<>' Enter 'вчера' Enter"_s, u"Value"_s, u"Born|<>|Вчера"_s},
    };
    for (const auto& each : cases) {
        Do(each.keys);
        EXPECT_EQ(bar->Grid().Columns(bar->Grid().Col()).DataField(), each.cell);
        EXPECT_EQ(bar->FullString(), u"|-1|И||%1|"_s.arg(each.filter)) << each.keys.toStdString();
    }
}

TEST_F(ShownFilters, WhatIsTypedIsAppliedWhenTheUserGoesElsewhere) {
    bar->SetFullString(u"|-1|И||Name|Содержит|А|"_s);
    bar->MarkApplied();
    bar->Grid().SetCol(bar->Grid().FindColumn(u"Value"_s)->ColIndex());
    Do(u"'Вер'"_s);
    // Without Enter the text is only in the editor; leaving the bar has to take it over and apply
    // it once.
    EXPECT_TRUE(bar->HasPendingEdit());
    Leave();
    EXPECT_FALSE(bar->HasPendingEdit());
    EXPECT_EQ(Found(), u"Вера");
    EXPECT_EQ(changes, 1);
}

TEST_F(ShownFilters, WhatIsTakenBackLeavesNothing) {
    // The second Insert adds no further line while the first is empty. The two Esc take back the
    // text and then the line.
    Do(u"Insert Insert 'Гор' Esc Esc"_s);
    EXPECT_EQ(bar->Count(), 0);
    Do(u"Insert"_s);
    Leave();
    EXPECT_EQ(bar->Count(), 0);
    // An empty line that vanishes changes no result, so the table must not be reloaded for it.
    EXPECT_EQ(changes, 0);
}

TEST_F(ShownFilters, ATickAppliesAtOnce) {
    bar->SetFullString(u"|-1|И||Город|=|Ржев|~|-1|И||Name|=|Вера|"_s);
    bar->MarkApplied();
    // Switches off the filter on the name; Ржев remains and finds two.
    ClickTick(1);
    EXPECT_EQ(Found(), u"Вера, Борис");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(Count(), u"всего 2 (включено 1)");

    // Who applies his filters himself sees that they differ.
    reloads = false;
    // Differs from what was last applied, so it is reported and the label gets its asterisk.
    ClickTick(1);
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(Count(), u"всего 2 (включено 2) *");
    // Back to the filters that were last applied: there is nothing to reload, hence no further
    // change and no asterisk.
    ClickTick(1);
    EXPECT_EQ(changes, 2);
    EXPECT_EQ(Count(), u"всего 2 (включено 1)");
}

TEST_F(ShownFilters, AnUnreadableValueFindsNothing) {
    // A wrong date, a wrong number, an unknown field and an unclosed bracket. Dropping such a
    // condition would show all patients as if they had been found.
    for (const QString& condition : {u"|-1|И||Born|=|вчерась|"_s, u"|-1|И||ID|>|много|"_s,
                                     u"|-1|И||Нет такого|=|1|"_s, u"|-1|И|(|ID|=|1|"_s}) {
        bar->SetFullString(condition);
        EXPECT_EQ(Found(), u"") << condition.toStdString();
    }
}

TEST_F(ShownFilters, AskOnceAboutAContradiction) {
    // Nobody lives in two cities, so И between them can find no one.
    bar->SetFullString(u"|-1|И||Город|=|Ржев|~|-1|И||Город|=|Старица|"_s);
    EXPECT_EQ(Found(), u"");
    EXPECT_EQ(Found(), u"");
    // Answered with no, the question is not repeated for the same filters, although the condition
    // was built twice.
    EXPECT_EQ(messages.questions.size(), 1);
    EXPECT_TRUE(bar->Grid().FindColumn(u"Conj"_s)->Visible());
    // The other order makes it a new set of filters, so the bar may ask again.
    bar->SetFullString(u"|-1|И||Город|=|Старица|~|-1|И||Город|=|Ржев|"_s);
    messages.answer = true;
    EXPECT_EQ(Found(), u"Вера, Анна, Борис");
    // The yes turns the link of the second filter into ИЛИ, and now each city brings its patients.
    EXPECT_EQ(bar->FullString(), u"|-1|И||Город|=|Старица|~|-1|ИЛИ||Город|=|Ржев|");
}

TEST_F(ShownFilters, ComeBackAsTheyWereLeft) {
    const QString text = u"|-1|И||Город|=|Ржев;Старица|~|0|ИЛИ|(|Born|<|01.01.1965|)"_s;
    bar->SetFullString(text);
    EXPECT_TRUE(bar->Save());
    EXPECT_EQ(Stored(u"1.tblMain.Filters"_s), text);
    bar->Close();
    Open();
    EXPECT_EQ(bar->FullString(), text);
    EXPECT_EQ(Count(), u"всего 2 (включено 1)");

    // What others wanted to see is not his, however he changes it.
    messages.answer = true;
    // Filters handed over by others are shown in place of his own. Deleting some or all of them
    // must leave the stored text alone.
    bar->ShowGiven(u"|-1|И||ID|=|2|~|-1|И||ID|=|3|"_s);
    bar->DeleteFilters();
    EXPECT_TRUE(bar->DeleteAllFilters());
    EXPECT_EQ(Stored(u"1.tblMain.Filters"_s), text);

    // A pick list has its own. An older text stays as it is until something is changed.
    const QString older = u"7|True|И||Город|=|Ржев|"_s;
    db.StoreSetting(u"1.tblMain.ChooseMode.Filters"_s, older);
    bar->Close();
    table.chooseMode = true;
    Open();
    // Nothing was changed, so saving must not rewrite the older form with its leading number and
    // True, though it is read and applied.
    EXPECT_TRUE(bar->Save());
    EXPECT_EQ(Stored(u"1.tblMain.ChooseMode.Filters"_s), older);
    EXPECT_EQ(Found(), u"Вера, Борис");
}

TEST_F(ShownFilters, ASearchIsEmptyAgainNextMorning) {
    const QString search = u"|-1|И||Город|Содержит||~|0|И||ID|=||"_s;
    db.StoreSetting(u"1.tblMain.Filters"_s, search);
    const auto reopen = [&] {
        // On the first call the bar is still empty, because it was opened before the search was
        // stored. Saving must not overwrite the setting then.
        EXPECT_TRUE(bar->Save());
        bar->Close();
        table.settings = TableSettings(u"tblMain"_s);
        Open();
    };
    reopen();
    bar->SetFullString(u"|0|И||Город|Содержит|Рж|~|0|И||ID|=|2|"_s);
    reopen();
    // The city was stored switched on and without a value and comes back so, without Рж. The
    // number was stored switched off and keeps its 2.
    EXPECT_EQ(bar->FullString(), u"|-1|И||Город|Содержит||~|0|И||ID|=|2|");

    // What the user adds himself, he wants to keep.
    bar->SetFullString(u"|0|И||Город|Содержит||~|-1|И||Name|Содержит|а|"_s);
    reopen();
    EXPECT_EQ(bar->FullString(), u"|0|И||Город|Содержит||~|-1|И||Name|Содержит|а|");
}

TEST_F(ShownFilters, TravelInFiles) {
    // The file dialog is answered with this path, for saving as well as for loading.
    host.chosenFile = folder.filePath(u"Мои.ini"_s);
    const QString text = u"|-1|И||Город|LIKE|[РС]*|~|0|ИЛИ|(|Name|=|Вера|)"_s;
    bar->SetFullString(text);
    EXPECT_TRUE(bar->SaveToFile());
    bar->SetFullString({});
    EXPECT_TRUE(bar->LoadFromFile());
    EXPECT_EQ(bar->FullString(), text);
    EXPECT_EQ(bar->findChild<QLabel*>(u"lblFilters"_s)->text(), u"Фильтры: \"Мои.ini\"");

    const auto load = [&](const QByteArray& content) {
        QFile file(host.chosenFile);
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        file.close();
        return bar->LoadFromFile();
    };
    // Other lists, and none at all, leave the filters as they are.
    for (const char* content : {"[TreeLevels]\r\nCity|1\r\n", ""}) {
        EXPECT_FALSE(load(content));
        EXPECT_EQ(bar->FullString(), text);
    }
    // A line without a section heading is read too, with True for a tick and without a link.
    EXPECT_TRUE(load("|True|||ID|=|1|\r\n"));
    EXPECT_EQ(bar->FullString(), u"|-1|||ID|=|1|");
}

TEST_F(ShownFilters, DeletesWhatIsMarkedAfterAQuestion) {
    bar->SetFullString(u"|-1|И||ID|>|0|~|-1|И||ID|>|1|~|-1|И||ID|>|2|"_s);
    bar->MarkApplied();
    Do(u"Shift+Down Delete"_s);
    // The key only asks for the command; the line is deleted when DeleteFilters is called.
    EXPECT_EQ(commands, QStringList{u"FilterDelete"_s});
    bar->DeleteFilters();
    // The question was answered with no, so all three are still there.
    EXPECT_EQ(bar->Count(), 3);
    messages.answer = true;
    bar->DeleteFilters();
    Settle();
    EXPECT_EQ(messages.questions.last(), u"Удалить выделенные фильтры (всего 2)?");
    EXPECT_EQ(bar->FullString(), u"|-1|И||ID|>|2|");
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(bar->DeleteAllFilters());
    EXPECT_EQ(bar->Count(), 0);
    EXPECT_EQ(changes, 2);
    // Deleting all filters also empties the setting, without a call of Save.
    EXPECT_EQ(Stored(u"1.tblMain.Filters"_s), u"");
}

TEST_F(ShownFilters, NarrowAPickListWhileTheUserTypes) {
    struct Search {
        QString typed;
        QString field;
        QString row;
    };
    // Text is sought by its beginning, a full date as a lower bound, a month or digits by pattern.
    // Letters in a number field go to the name instead, and empty text removes the filter.
    for (const auto& [typed, field, row] :
         std::vector<Search>{{u"Рж"_s, u"City"_s, u"|-1|И||Город|Начинается с|Рж|"_s},
                             {u"05.03.1960"_s, u"Born"_s, u"|-1|И||Born|>=|05.03.1960|"_s},
                             {u"март"_s, u"Born"_s, u"|-1|И||Born|LIKE|март*|"_s},
                             {u"12"_s, u"ID"_s, u"|-1|И||ID|LIKE|12*|"_s},
                             {u"Ве"_s, u"ID"_s, u"|-1|И||Name|Начинается с|Ве|"_s},
                             {{}, u"Name"_s, {}}}) {
        bar->SearchFor(typed, field);
        EXPECT_EQ(bar->FullString(), row);
    }
    // Each of the six searches reports once, the emptying one included.
    EXPECT_EQ(changes, 6);

    // The list never gets empty while a number is typed, whatever stands between its digits.
    db.StoreSetting(u"tblMain.City.EditMask"_s, u"+7 (###) ###-##-##"_s);
    db.Con().Execute(u"UPDATE tblMain SET City = '+7 (948) 383-75-35' WHERE ID = 2"_s);
    for (const QString& number : {u"89483837535"_s, u"948 383-75-35"_s, u"3837535"_s, u"7535"_s})
        for (qsizetype length = 1; length <= number.size(); ++length) {
            // Tries every beginning: 8, 89, 894 and so on. The leading 8 has to match the stored
            // +7, and blanks and hyphens may be typed or left out.
            bar->SearchFor(number.left(length), u"City"_s);
            EXPECT_TRUE(Found().contains(u"Анна")) << qPrintable(bar->FullString());
        }
    EXPECT_EQ(Found(), u"Анна");
}

TEST_F(ShownFilters, TakeTheValueOfACell) {
    bar->SetFullString(u"|0|И||ID|>|2|"_s);
    for (const QString& field : {u"City"_s, u"Paid"_s}) {
        rows.SetCol(rows.FindColumn(field)->ColIndex());
        bar->FilterByCellValue();
    }
    // The new filters use the caption and the shown text, so the unticked Paid becomes Нет. The
    // switched off filter before them stays.
    EXPECT_EQ(bar->FullString(), u"|0|И||ID|>|2|~|-1|И||Город|=|Ржев|~|-1|И||Paid|=|Нет|");
    EXPECT_EQ(commands, QStringList({u"Refresh"_s, u"Refresh"_s}));
    EXPECT_EQ(bar->Grid().Bookmark(), bar->Grid().DataSource()->BookmarkAt(3)) << "is out of sight";
}

TEST_F(ShownFilters, FindTheRowOfACellWhateverItsText) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Notes LONGTEXT"_s);
    // The texts hold what has a meaning elsewhere: the semicolon parts values, the bar and the
    // tilde part filters, and asterisk, question mark and brackets are wildcards. The last two are
    // 9000 characters long, one of them with doubled blanks.
    for (const QString& text : {u"йод; 50%*[x]_?"_s, u"a|b~c"_s, u"боль\r\nкашель #1"_s,
                                u"Королёва; "_s.repeated(900), u"два  слова"_s.repeated(900)}) {
        db.Con().Execute(u"UPDATE tblMain SET Notes = %1 WHERE ID = 2"_s.arg(QuoteValue(text)));
        auto noted = std::make_shared<Recordset>();
        OpenRecordset(*noted, u"SELECT * FROM tblMain WHERE ID = 2"_s);
        // The columns were made before Notes existed, so they are built anew from the new records.
        rows.ClearFields();
        rows.SetDataSource(noted);
        rows.SetCol(rows.FindColumn(u"Notes"_s)->ColIndex());
        bar->SetFullString({});
        bar->FilterByCellValue();
        EXPECT_EQ(Found(), u"Анна") << qPrintable(bar->FullString());
        // Writes the filter out and reads it in again; a bar or tilde in the value must not split
        // it on the way.
        bar->SetFullString(bar->FullString());
        EXPECT_EQ(Found(), u"Анна") << "stored and read again";
    }
}

TEST_F(ShownFilters, FindTheRowOfACellHoweverItIsFormatted) {
    db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Debt CURRENCY"_s);
    db.Con().Execute(u"UPDATE tblMain SET Debt = 1000.5 * ID"_s);
    db.Con().Execute(
        u"CREATE VIEW qdfDebts AS SELECT Name, Born, Debt, (ID / 3) AS ShareCalc FROM tblMain"_s);
    table.identity.name = u"qdfDebts"_s;
    auto debts = std::make_shared<Recordset>();
    OpenRecordset(*debts, u"SELECT * FROM qdfDebts"_s);
    rows.ClearFields();
    rows.SetDataSource(debts);
    // What is shown is less than what is stored: a third appears rounded to two decimals and the
    // birthday only as its month. Comparing with the shown text as it stands would miss Вера.
    const std::pair<QString, QString> formats[] = {
        {u"Debt"_s, u"Currency"_s}, {u"ShareCalc"_s, u"Standard"_s}, {u"Born"_s, u"MMMM"_s}};
    for (const auto& [field, format] : formats) {
        rows.FindColumn(field)->SetNumberFormat(format);
        rows.SetCol(rows.FindColumn(field)->ColIndex());
        bar->SetFullString({});
        bar->FilterByCellValue();
        EXPECT_EQ(db.Con().QueryValue(u"SELECT Name FROM qdfDebts WHERE "_s + bar->Condition()),
                  u"Вера"_s)
            << qPrintable(bar->FullString());
    }
}

TEST_F(ShownFilters, CompleteADatePhraseButNoDate) {
    // The beginning of a phrase is completed, by the list or by Enter alone. A date is left as
    // typed, so 5.3.60 is not rewritten.
    const std::pair<QString, QString> cases[] = {
        {u"'прошлый' Enter Down Enter"_s, u"Прошлый месяц"_s},
        {u"F2 'вч' Enter"_s, u"Вчера"_s},
        {u"'прошлый м' Enter"_s, u"Прошлый месяц"_s},
        {u"'5.3.60' Enter"_s, u"5.3.60"_s}};
    for (const auto& [keys, value] : cases) {
        bar->SetFullString(u"|-1|И||Born|=||"_s);
        // Home and End bring the cursor to the value, wherever the case before left it.
        user.Keys(u"Home End "_s + keys);
        EXPECT_EQ(bar->FullString(), u"|-1|И||Born|=|%1|"_s.arg(value));
    }
}

TEST_F(ShownFilters, ExplainTheirHeadings) {
    // Without a delay the tip is up as soon as the waiting events are handled.
    bar->Grid().SetTipDelay(0);
    user.Hover(HeadingOf(bar->Grid(), u"Value"_s));
    Settle();
    EXPECT_TRUE(QToolTip::text().contains(u"точка с запятой"));
}

TEST_F(ShownFilters, OfferWhatSuitsTheField) {
    // Two patients share Ржев, which is offered once, behind the empty value.
    EXPECT_EQ(FilterValues(u"tblMain"_s, u"City"_s), QStringList({u""_s, u"Ржев"_s, u"Старица"_s}));
    EXPECT_EQ(FilterValues(u"tblMain"_s, u"Paid"_s), QStringList({u"Да"_s, u"Нет"_s}));
    // The dates follow the phrases in order of time; sorted as text, 02.01.1970 would come first.
    EXPECT_EQ(
        FilterValues(u"tblMain"_s, u"Born"_s),
        QStringList{u""_s} + DatePhraseTexts() + QStringList({u"05.03.1960"_s, u"02.01.1970"_s}));
    EXPECT_EQ(FilterValues(u"tblVisits"_s, u"Notes"_s), QStringList());

    // Another field keeps a word that it has too.
    bar->SetFullString(u"|-1|И||Город|Содержит|5|"_s);
    bar->Grid().SetCol(bar->Grid().FindColumn(u"Field"_s)->ColIndex());
    Do(u"'ID' Enter"_s);
    // The value 5 also suits a number and is kept, while Содержит gives way to the equals sign.
    EXPECT_EQ(bar->FullString(), u"|-1|И||ID|=|5|");
    EXPECT_EQ(bar->Grid().FindColumn(u"Op"_s)->Items().Count(), 6);

    // The table is asked when the list is wanted, not when the cursor comes by.
    const GridColumn& value = *bar->Grid().FindColumn(u"Value"_s);
    bar->Grid().SetCol(value.ColIndex());
    EXPECT_EQ(value.Items().Count(), 0);
    Do(u"F4"_s);
    // The empty value and the IDs 1, 2 and 3, read only when F4 opened the list.
    EXPECT_EQ(value.Items().Count(), 4);
}

TEST_F(ShownFilters, OfferNothingThatIsHiddenFromTheUser) {
    db.SetUser({.id = 7, .name = u"Ольга"_s, .role = CDb::userRole.toString()});
    // A hidden field offers nothing at all. A hidden row takes its values out of the lists, so
    // Старица, which only Анна has, is missing.
    db.SetPermissions(
        {.fields = {{u"tblMain"_s, u"Name"_s, Permission::Hidden}},
         .records = {{u"tblMain"_s, u"City"_s, u"="_s, u"Старица"_s, Permission::Hidden}}});
    EXPECT_EQ(FilterValues(u"tblMain"_s, u"Name"_s), QStringList());
    EXPECT_EQ(FilterValues(u"tblMain"_s, u"City"_s), QStringList({u""_s, u"Ржев"_s}));
    db.SetPermissions({});
}
