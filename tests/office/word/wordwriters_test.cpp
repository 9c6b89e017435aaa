/*
 * Fills Word templates and exports tables, then compares a plain text description of each document
 * with what is expected. The fixture builds a database with three patients, whose view is linked
 * to their visits by settings. Template() makes a document of bookmarks, ExpectFilled() fills it
 * for the current record, and DescribeDocx() turns the result into text. Restrict() switches to a
 * user with limited rights, and the collected messages show what was missing or refused.
 */
#include "commands/commandtable.h"
#include "db/fulldisk.h"
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/users/rights.h"
#include "formats/docx.h"
#include "formats/package/package.h"
#include "office/word/defaultwordtemplate.h"
#include "office/word/tabletoword.h"
#include "office/word/wordbytemplate.h"

using namespace Qt::StringLiterals;

namespace {

struct WordWriters : Practice {
    WordWriters() {
        for (const QString& sql : {
                 // Name2 is a real field that ends in a digit. The tests need it next to City2,
                 // where the digit is no part of a field's name.
                 u"ALTER TABLE tblMain ADD COLUMN Name2 TEXT(50)"_s,
                 u"ALTER TABLE tblMain ADD COLUMN PhotoPic LONGBINARY"_s,
                 u"CREATE VIEW qdfVisits AS SELECT tblVisits.* FROM tblVisits LEFT JOIN tblMain "
                 u"AS p ON p.ID = tblVisits.MainID"_s,
                 u"INSERT INTO tblMain (Name, Name2, City, Born, Paid) "
                 u"VALUES ('Анна', 'Аня', 'Ржев', #1990-03-05#, 1)"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Борис', 'Тверь')"_s,
                 u"INSERT INTO tblMain (Name, City) VALUES ('Анна', 'Клин')"_s,
                 u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (1, 100, 'a')"_s,
                 u"INSERT INTO tblVisits (MainID, Price, Notes) VALUES (1, 21.5, 'b')"_s,
             })
            db.Con().Execute(sql);
        // The recordset stands on its first row after opening, so the picture goes to the first
        // patient.
        Recordset first;
        first.Open(u"SELECT * FROM tblMain"_s, db.Con(), Recordset::Keyset, Recordset::Optimistic);
        first.Fields(u"PhotoPic"_s).SetValue(TestPicture(100));
        first.Update();
        db.StoreFieldCaption(u"tblMain"_s, u"Born"_s, u"Дата рождения"_s);
        db.StoreTableCaption(u"tblVisits"_s, u"Визиты"_s, true);
        db.StoreSubTables(
            db.UserID(), u"qdfMain"_s,
            SubTableDefinition::ToText(
                {{.table = u"tblVisits"_s, .boundField = u"MainID"_s, .mainTableField = u"ID"_s}}));
        Set(u"tblVisits.Price.Format"_s, u"0.00"_s);
        Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
        // The expected sums match the lengths of the names: Анна, Борис and Анна give 4 + 5 + 4 =
        // 13.
        Set(u"qdfMain.Totals"_s, u"NameCalc|Сумма"_s);
        Set(u"Constants"_s, u"Клиника|Надежда"_s);
    }
    // Takes back the rules that Restrict() may have loaded.
    ~WordWriters() override { db.SetPermissions({}); }

    static RowSource Patients() { return RowSource::ForTable(u"qdfMain"_s); }
    QString File(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }
    OutputFile Output(const char* name) const { return OutputFile::Own(File(name)); }

    /// Makes a template with a paragraph for each bookmark, which covers a question mark.
    QString Template(const QStringList& bookmarks, const QString& header = {}) {
        // For "Name" the paragraph is <p>{Name '?'Name}</p>. A question mark left in the result
        // therefore means that the bookmark wasn't filled.
        QString body;
        for (const QString& name : bookmarks)
            body += u"<p>{%1 '?'%1}</p>"_s.arg(name);
        // The same file is written at each call, so a later template replaces an earlier one.
        WriteDocumentFile(OutputFile::Own(File("template.docx")), WordTemplate(body, header));
        return File("template.docx");
    }
    // Each case becomes one bookmark and one expected line: Name and Name2 give "Анна", "Аня" and
    // the closing "--". Table cases bring a line break of their own.
    void ExpectFilled(const RowSource& source,
                      const std::vector<std::pair<const char*, std::string>>& cases) {
        QStringList names;
        std::string expected;
        for (const auto& [name, text] : cases) {
            names << QString::fromUtf8(name);
            expected += text + '\n';
        }
        const QString file = ExportToWordByTemplate(*source.Current(), Template(names),
                                                    Output("new/a.docx"), {{true, true}});
        // An empty path would mean a refusal. The folder "new" is made by the export.
        ASSERT_EQ(file, File("new/a.docx"));
        EXPECT_EQ(DescribeDocx(file), expected + "--");
    }
    // The keys begin with the user's number. The rules are loaded last, when both the texts and
    // the user are in place.
    void Restrict(const QString& fields, const QString& records = {}) {
        Set(u"2.FieldsPermissions"_s, fields);
        Set(u"2.RecordsPermissions"_s, records);
        db.SetUser({.id = 2, .role = u"Пользователь"_s});
        LoadPermissions();
    }

    MessageLog messages;
};

TEST_F(WordWriters, FillEveryKindOfBookmark) {
    // A final number that belongs to no field is ignored, so City_1 and City2 both give City.
    // Price comes from the first visit, and its footer is 100 + 21.5 = 121,50. In tblVisits_4_1
    // the numbers pick columns, the fourth and then the first. A bookmark that matches nothing
    // keeps its question mark.
    ExpectFilled(Patients(),
                 {{"Name", "Анна"},
                  {"Name2", "Аня"},
                  {"City_1", "Ржев"},
                  {"City2", "Ржев"},
                  {"Дата_рождения", "05.03.1990"},
                  {"Paid", "Да"},
                  {"PhotoPic", "<picture 25>\n"},
                  {"NameCalc_Footer", "13"},
                  {"Price", "100,00"},
                  {"Price_прописью", "Сто рублей 00 копеек"},
                  {"tblVisits_Price_Footer", "121,50"},
                  {"tblVisits_Price_Footer_spell", "Сто двадцать один рубль 50 копеек"},
                  {"tblVisits_Notes_Price", "[*Notes*|*Price*;a|100,00;b|21,50;|*121,50*]\n"},
                  {"tblVisits_4_1", "[*Notes*|*ID*;a|1;b|2]\n"},
                  {"tblVisits2", "[1|1|100,00|a;2|1|21,50|b]\n"},
                  {"Клиника", "Надежда"},
                  {"tblNone", "?"}});
    // One box lists what the template asks for in vain.
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(messages.boxes[0].contains(u"чего в базе нет: tblNone.\n"));
    // The view has no City itself. The field is found in the patient table that the view joins.
    ExpectFilled(RowSource::ForTable(u"qdfVisits"_s),
                 {{"tblMain_City", "Ржев"},
                  {"tblMain_None", "?"},
                  {"qdfVisits", "[1|1|100,00|a;2|1|21,50|b]\n"}});
}

TEST_F(WordWriters, AskForTheConstantsThatAPracticeHasNotEnteredYet) {
    // Both constants have names without values. Only the one that the template uses may appear in
    // the message.
    Set(u"Constants"_s, u"НАШ_БАНК|~НАШ_БИК|"_s);
    ExpectFilled(Patients(), {{"НАШ_БАНК", ""}});
    EXPECT_TRUE(messages.boxes.value(0).contains(u"не заполнены: НАШ_БАНК."));
    EXPECT_TRUE(messages.boxes.value(0).contains(u"Глобальные константы"));

    // Stands in for the window where the user enters the constants. Without such a command the
    // message is just a box, with it a question.
    InstallCommands({{u"ShowGlobalConstants"_s, [this](const CommandCall&) {
                          Set(u"Constants"_s, u"НАШ_БАНК|Свой банк"_s);
                      }}});
    messages.answer = true;
    // After "yes" the command runs and the constant is read again, so the same document already
    // shows the new value.
    ExpectFilled(Patients(), {{"НАШ_БАНК", "Свой банк"}});
    EXPECT_EQ(messages.questions.size(), 1);
    EXPECT_EQ(messages.boxes.size(), 1);
    // The command holds a pointer to this fixture and must not outlive it.
    InstallCommands({});
}

TEST_F(WordWriters, KeepThePlaceOfAMissingColumnAndNameIt) {
    // Cost doesn't exist, but its column stays empty between the others, so the layout of the
    // table holds. A final _2 after column names isn't a column, whereas two numbers in a row are.
    // A single column has no heading.
    ExpectFilled(Patients(), {{"tblVisits_Notes_Cost_Price",
                               "[*Notes*||*Price*;a||100,00;b||21,50;||*121,50*]\n"},
                              {"tblVisits_Notes_Cost_2", "[*Notes*|;a|;b|]\n"},
                              {"tblVisits_Notes_2", "[a;b]\n"},
                              {"tblVisits_Cost", "?"},
                              {"tblVisits_Cost_Footer", "?"}});
    // Two tables lack Cost, yet tblVisits.Cost is named once.
    ASSERT_EQ(messages.boxes.size(), 1);
    EXPECT_TRUE(messages.boxes[0].contains(
        u"нет: tblVisits_Cost, tblVisits_Cost_Footer, tblVisits.Cost.\n"))
        << messages.boxes[0].toStdString();
}

TEST_F(WordWriters, ResolveTheTokensOfAWorkbookByTheSameRules) {
    // Workbook tokens may contain blanks and dots, which the bookmarks above replace with
    // underscores. A token must name a field or a linked table: SQL text after a field name and a
    // table without a link find nothing.
    PlaceholderResolver resolver(*Patients().Current());
    const std::pair<QString, QString> cases[] = {{u"Дата рождения"_s, u"05.03.1990"_s},
                                                 {u"Дата_рождения_2"_s, u"05.03.1990"_s},
                                                 {u"tblMain.City"_s, u"Ржев"_s},
                                                 {u"tblVisits.Count_прописью"_s, u"Два"_s},
                                                 {u"tblVisits.Price_Footer"_s, u"121,50"_s},
                                                 {u"Price_2_прописью"_s, u"Сто рублей 00 копеек"_s},
                                                 {u"tblMain.ID, (SELECT 1)"_s, u"?"_s},
                                                 {u"tblUsers.UserName"_s, u"?"_s}};
    for (const auto& [token, text] : cases) {
        const auto found = resolver.ResolveToken(token);
        // std::get throws if a token turns out to be something other than a plain value.
        EXPECT_EQ(found ? std::get<PlaceholderValue>(*found).text : u"?"_s, text);
    }
}

TEST_F(WordWriters, ShowNothingThatIsHiddenFromTheUser) {
    // Two fields of the patient and one of the visits are hidden, and so is the visit with the
    // note "b".
    Restrict(u"tblMain|Name2|NO\rtblMain|PhotoPic|NO\rtblVisits|Price|NO"_s,
             u"tblVisits|Notes|=|b|NO"_s);
    // Hidden fields look as if they didn't exist, so a table leaves their column empty, heading
    // included. Hidden columns still count: in tblVisits_3_4 the third is Price, blank here, and
    // the fourth remains Notes.
    ExpectFilled(Patients(), {{"Name2", "?"},
                              {"tblMain_Name2", "?"},
                              {"PhotoPic", "?"},
                              {"Price", "?"},
                              {"tblVisits_Price_Footer", "?"},
                              {"tblVisits_Notes_Price", "[*Notes*|;a|]\n"},
                              {"tblVisits_3_4", "[|*Notes*;|a]\n"}});
    // With nothing visible to show, the export still succeeds and gives an empty document.
    ASSERT_TRUE(ExportTableToWord(Patients(), {.file = Output("b.docx"), .fields = {u"Name2"_s}}));
    EXPECT_EQ(DescribeDocx(File("b.docx")), "\n--");
}

TEST_F(WordWriters, GiveEachRecordItsOwnPageOrFile) {
    const QString source = Template({u"City"_s}, u"{Name Name}"_s);
    // The description puts the header after "--", which proves that every page has the header of
    // its own record.
    EXPECT_EQ(DescribeDocx(ExportPagesToWordByTemplate(Patients(), source, Output("all.docx"))),
              "Ржев\n-- Анна\nТверь\n-- Борис\nКлин\n-- Анна");

    // The names are Анна, Борис and Анна, so the third file gets a number. The ending .doc is
    // turned into .docx.
    ASSERT_TRUE(ExportEachToWordByTemplate(Patients(), source, [&](const SourceRecord& record) {
        return File("each/") + record.FindField(u"Name"_s)->value.toString() + u".doc"_s;
    }));
    EXPECT_EQ(QDir(File("each")).entryList(QDir::Files).size(), 3);
    EXPECT_EQ(DescribeDocx(File("each/Анна (2).docx")), "Клин\n-- Анна");

    EXPECT_TRUE(messages.boxes.isEmpty());
    // No field is called Town, and three documents are made, yet the message comes once.
    ASSERT_TRUE(ExportEachToWordByTemplate(Patients(), Template({u"Town"_s}),
                                           [&](const SourceRecord&) { return File("town.docx"); }));
    EXPECT_EQ(messages.boxes.size(), 1) << "a run names once what its documents lack";
}

TEST_F(WordWriters, TellOfBadInputAndKeepTheOldFile) {
    const QString good = Template({u"Name"_s});
    // Kept to prove at the end that the template itself wasn't written over.
    const QByteArray goodBytes = ReadDocumentFile(good);
    WriteDocumentFile(OutputFile::Own(File("bad.docx")), "garbage");
    WriteDocumentFile(OutputFile::Own(File("old.docx")), "old");
    const auto expectRefusal = [&](const QString& source, const QString& file, QStringView reason) {
        // Clearing first makes the count cover this attempt alone.
        messages.boxes.clear();
        EXPECT_EQ(ExportToWordByTemplate(*Patients().Current(), source, OutputFile::Own(file)),
                  QString());
        EXPECT_EQ(messages.boxes.filter(reason).size(), 1) << reason.toString().toStdString();
    };
    expectRefusal(File("none.docx"), File("old.docx"), u"не найден!");
    expectRefusal(File("bad.docx"), File("old.docx"), u"поврежден");
    // The target is the template itself.
    expectRefusal(good, good, u"его шаблона");
    expectRefusal(good, File("no/such/a.docx"), u"не существует!");
    {
        // Filling a template and exporting a table both run out of space here, and the old file
        // must survive the two.
        const FullDisk full(100);
        expectRefusal(good, File("old.docx"), u"Не удалось записать");
        EXPECT_FALSE(ExportTableToWord(Patients(), {.file = Output("old.docx")}));
    }
    EXPECT_EQ(ReadDocumentFile(File("old.docx")), "old");
    EXPECT_EQ(ReadDocumentFile(good), goodBytes);
}

TEST_F(WordWriters, MakeADefaultTemplateThatFillsAndNeverReplaceOneUnasked) {
    // The name asked for ends in .doc, the file made in .docx, and the folder is created on the
    // way.
    const QString made = CreateWordTemplate(Patients(), File("templates/a.doc"));
    ASSERT_EQ(made, File("templates/a.docx"));
    const std::string filled =
        DescribeDocx(ExportToWordByTemplate(*Patients().Current(), made, Output("b.docx")));
    for (const char* part : {"{A0A0A0}Дата рождения:\n05.03.1990\n", "PhotoPic:\n<picture 25>",
                             "Визиты\n[1|1|100,00|a;"})
        EXPECT_NE(filled.find(part), std::string::npos) << part << filled;

    // A template the user has edited must survive a second call, which just returns its path.
    WriteDocumentFile(OutputFile::Own(made), "edited");
    EXPECT_EQ(CreateWordTemplate(Patients(), File("templates/a.doc")), made);
    EXPECT_EQ(ReadDocumentFile(made), "edited");
}

TEST_F(WordWriters, ExportATableWithItsRulesSubTablesAndTotals) {
    const QString stored =
        u"City|Paid|=|Да|AddPrefix|x|\rCity|Paid|=|Да|AddPrefix|г. |\r"
        u"Name|ID|=|1|FieldInBold||\rName|ID|=|2|FindAndReplace|бор|Ден\r"
        u"Name|ID|=|2|FieldByColor|255|\rCity|Name|=|Борис|DoNotShowField||"_s;
    ExportFieldRules rules = ExportFieldRules::FromText(stored);
    // The bar is also the separator of the stored text, so a rule with "a|b" can't be written.
    // ToText() leaves it out and gives the former text.
    rules.rules.push_back({.roolField = u"City"_s, .param1 = u"a|b"_s});
    EXPECT_EQ(rules.ToText(), stored);

    // Two of the three patients pass the condition, so NameCalc sums to 4 + 5 = 9.
    ASSERT_TRUE(ExportTableToWord(RowSource::ForTable(u"qdfMain"_s, u"ID < 3"_s),
                                  {.file = Output("a.docx"),
                                   .landscape = true,
                                   .caption = u"Список"_s,
                                   .fields = {u"Name"_s, u"City"_s, u"PhotoPic"_s},
                                   .fieldTotals = true,
                                   .subTables = {u"Визиты"_s},
                                   .subTableRows = {.totals = true},
                                   .subTableCaptions = true,
                                   .rules = rules}));
    // Both prefix rules match Анна, and the later one wins: "г. Ржев" without an "x". In Борис
    // "бор" is found regardless of case and becomes "Ден", which gives "Денис". The number 255 has
    // red in its lowest byte, hence FF0000. His City is dropped along with its label, and a
    // patient without visits gets "Нет" in place of a table.
    EXPECT_EQ(DescribeDocx(File("a.docx")),
              "*Список*\n\n*Name: Анна*\nCity: г. Ржев\nPhotoPic: \n<picture 25>\n\n*Визиты*\n"
              "[1|1|100,00|a;2|1|21,50|b;||*121,50*|]\n\n{FF0000}Name: Денис\nPhotoPic: \n\n"
              "*Визиты*\n/Нет/\n\n*ИТОГИ*\nNameCalc: 9\n-- landscape");
}

}  // namespace
