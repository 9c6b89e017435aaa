/*
 * Drives the dialogs that make documents from templates, export tables and produce packets, by
 * clicks and typed text as a user would. The fixture opens a grid on the patients, and a test
 * stores settings, opens a dialog with Show(), changes its controls through Part() and presses OK.
 * The results are read from the files in the documents folder, from the database and from the
 * stored settings. Messages and questions collect in told, which also supplies the answers.
 */
#include "office/windows/officewindows.h"

#include "db/upkeep/folders.h"
#include "formats/docx.h"
#include "formats/workbook/openpyxl.h"
#include "grid/dialogs/exportquestions.h"
#include "grid/editing/records.h"
#include "ui/controls/listbox.h"
#include "ui/controls/lists.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/operations.h"
#include "util/files/paths.h"
#include "util/machine/regstore.h"

#include <QAbstractButton>
#include <QDir>
#include <QLineEdit>

using namespace Qt::StringLiterals;

namespace {

/// Vera, Anna and Boris on screen, and a letter that greets a patient by name.
struct OfficeDialogs : Records {
    OfficeDialogs() {
        InstallGridWindows(OfficeWindows());
        // Tests have the name of the finished file stored in this column. It is added before the
        // grid opens, so that the grid has it too.
        db.Con().Execute(u"ALTER TABLE tblMain ADD COLUMN Link TEXT(255)"_s);
        db.StoreTableCaption(u"qdfMain"_s, u"Пациенты"_s, true);
        QFile letter(folder.filePath(u"Письмо.docx"_s));
        letter.open(QIODevice::WriteOnly);
        letter.write(WordTemplate(u"<p>{Name '?'Name}</p>"_s));
        Open(u"qdfMain"_s);
    }
    ~OfficeDialogs() override {
        // Dialogs are closed before the windows are uninstalled and the grid goes.
        UnloadFormsExcept({});
        InstallGridWindows({});
    }

    void Show(const QString& key) { OpenGridWindow(key, {grid, grid.MainGrid()}); }
    template <class Control = QAbstractButton>
    static Control& Part(const char* name) {
        // The control is looked up in the window opened last. A window must be open and must hold
        // that name, since the pointer is dereferenced at once.
        return *LoadedWindows().last()->findChild<Control*>(QLatin1String(name));
    }
    /// A check box is as wide as the window, and only its left end takes clicks.
    static void Click(const char* name) { user.Click({Part(name), {8, Part(name).height() / 2}}); }
    static bool IsOpen() { return !LoadedWindows().isEmpty(); }

    static QString Files(const QString& path = GetDocumentsFolder()) {
        // The names are sorted and joined with blanks. Subfolders are left out, and a folder that
        // doesn't exist gives an empty string.
        return QDir(path).entryList(QDir::Files, QDir::Name).join(u' ');
    }
    static QString Document(const QString& name) {
        return QString::fromStdString(DescribeDocx(GetDocumentsFolder() + name));
    }
    void UseLetter(const QString& formula) {
        Set(u"1.qdfMain.ExportToWord.Template"_s, u"Письмо.docx"_s);
        Set(u"1.qdfMain.ExportToWord.FileFormula"_s, formula);
        // With this set to 1, the tests reach the check boxes for records and pages without
        // unfolding them first.
        Set(u"1.qdfMain.ExportToWord.More"_s, u"1"_s);
    }

    // As a member it is in place before the constructor's body runs.
    DataFolderForTests dataFolder{folder.path()};
    const QString packetKey = u"1.qdfMain.Documents"_s;
};

}  // namespace

TEST_F(OfficeDialogs, NameContentsAndLinkAreThoseOfTheRecordCurrentAtOk) {
    // The formula gives "Вера.doc" when the dialog opens and "Анна.doc" at OK. The file made is
    // "Анна.docx", so the ending is corrected as well.
    UseLetter(u"[Name] & '.doc'"_s);
    Show(u"NewWordDoc"_s);
    Part<QLineEdit>("txtSaveFileNameInField").setText(u"[Link]"_s);
    // The click takes the tick off, and "0" is what must be stored.
    Click("chkOpenAfter");
    // The grid moves on while the dialog stays open, so a name or record fixed at opening would be
    // Vera's.
    grid.MoveNext();
    Click("cmdOK");

    EXPECT_FALSE(IsOpen());
    EXPECT_EQ(Files(), u"Анна.docx"_s);
    EXPECT_TRUE(Document(u"Анна.docx"_s).contains(u"Анна"));
    // The query would find a patient whose link was filled by mistake. Its first row must be Anna.
    EXPECT_EQ(Value(u"SELECT Name FROM tblMain WHERE Link IS NOT NULL AND Link <> ''"_s),
              u"Анна"_s);
    EXPECT_EQ(Current(u"Link"_s), GetDocumentsFolder() + u"Анна.docx"_s);
    EXPECT_EQ(Stored(u"1.qdfMain.ExportToWord.OpenAfter"_s), u"0"_s);
}

TEST_F(OfficeDialogs, AFailedCheckLeavesTheDialogOpenAndTheOldFileAlone) {
    UseLetter(u"[ID]"_s);
    told.answer = false;
    Show(u"NewWordDoc"_s);
    // Puts one wrong value into a box, presses OK and restores the old text, so that each attempt
    // fails for its own reason.
    const auto tryWith = [](const char* box, const QString& text) {
        const QString before = Part<QLineEdit>(box).text();
        Part<QLineEdit>(box).setText(text);
        Click("cmdOK");
        ASSERT_TRUE(IsOpen());
        Part<QLineEdit>(box).setText(before);
    };
    tryWith("txtTemplate", u"/нет.docx"_s);
    tryWith("txtFileOrFolder", u"/нет/папки/1.docx"_s);
    // The ending .doc becomes .docx, which is the name of an existing file. The dialog asks about
    // that one and stays open after "no".
    tryWith("txtFileOrFolder", folder.filePath(u"Письмо.doc"_s));
    EXPECT_EQ(
        told.boxes,
        (QStringList{u"Файл \"/нет.docx\" не найден!"_s,
                     u"Папка, в которой нужно создать файл \"/нет/папки/\", не существует!"_s}));
    EXPECT_EQ(told.questions, QStringList(u"Файл \"%1\" уже существует! Заместить его?"_s.arg(
                                  folder.filePath(u"Письмо.docx"_s))));

    // The dialog outlives the data of its grid and must say so at OK instead of writing a file.
    grid.CloseGrid();
    Click("cmdOK");
    EXPECT_TRUE(told.boxes.last().startsWith(u"Таблица закрыта"));
    EXPECT_EQ(Files(), QString());
}

TEST_F(OfficeDialogs, EveryRecordGetsAFileOrAPageAndTheGridStays) {
    // Two of the three patients live in Ржев, so the second of them gets a number.
    UseLetter(u"[City]"_s);
    Show(u"NewWordDoc"_s);
    Click("chkEachRecord");
    EXPECT_FALSE(Part("chkNewPageBefore").isEnabled());
    // With a file for each record this box takes a folder, which is made if it is missing.
    Part<QLineEdit>("txtFileOrFolder").setText(folder.filePath(u"Письма"_s));
    Click("cmdOK");
    EXPECT_EQ(Files(folder.filePath(u"Письма"_s)), u"Ржев (2).docx Ржев.docx Старица.docx"_s);

    Show(u"NewWordDoc"_s);
    // The tick was remembered, so this click removes it and the box shows a file name again.
    Click("chkEachRecord");
    const QString own = Part<QLineEdit>("txtFileOrFolder").text();
    EXPECT_TRUE(own.endsWith(u"/Ржев.docx"));
    // One document for all records takes its name from the caption of the table, not from the
    // current patient.
    Click("chkNewPageBefore");
    Click("cmdOK");
    EXPECT_EQ(Files(), u"Пациенты.docx"_s) << "never one patient's own document";
    // With (?s) the dot also matches line breaks. The pattern demands the three names in the order
    // of the records.
    const QRegularExpression all(u"(?s)Вера.*Анна.*Борис"_s);
    EXPECT_TRUE(Document(u"Пациенты.docx"_s).contains(all));

    Show(u"NewWordDoc"_s);
    EXPECT_TRUE(Part<QLineEdit>("txtFileOrFolder").text().endsWith(u"/Пациенты.docx"));
    // A bare name goes into the documents folder and gets the ending .docx.
    Part<QLineEdit>("txtFileOrFolder").setText(u"Все письма"_s);
    Click("cmdOK");
    EXPECT_TRUE(Document(u"Все письма.docx"_s).contains(all));
    Show(u"NewWordDoc"_s);
    Click("chkNewPageBefore");
    // Without the page option the name of the patient's own document comes back.
    EXPECT_EQ(Part<QLineEdit>("txtFileOrFolder").text(), own);
    // Going through all the records has left the grid on the first one.
    EXPECT_EQ(Current(u"Name"_s), u"Вера"_s);
}

TEST_F(OfficeDialogs, DefaultTemplatesAreMadeOnceAndThenFound) {
    // After "no" not even the folder is created.
    told.answer = false;
    OpenTemplatesFolder();
    EXPECT_FALSE(QDir(GetTemplatesFolder()).exists());

    told.answer = true;
    // One "yes" makes templates for Word, HTML and Excel together.
    Show(u"NewExcelDoc"_s);
    EXPECT_EQ(Files(GetTemplatesFolder()),
              u"Пациенты_шаблон.docx Пациенты_шаблон.htm Пациенты_шаблон.xlsx"_s);
    Click("cmdOK");
    Openpyxl::Expect(GetDocumentsFolder() + u"1.xlsx"_s, {{"'Вера' in everything", "True"}});

    // The questions are cleared to show that the Word dialog finds its template without asking
    // again.
    told.questions.clear();
    Show(u"NewWordDoc"_s);
    EXPECT_EQ(Part<QLineEdit>("txtTemplate").text(),
              GetTemplatesFolder() + u"Пациенты_шаблон.docx"_s);
    EXPECT_TRUE(told.questions.isEmpty());

    Set(u"TemplatesFolder"_s, u"/нет/папки"_s);
    told.statuses.clear();
    OpenTemplatesFolder();
    // The first status line is skipped. A folder that can't be made is reported, and the command
    // still ends with its closing line.
    EXPECT_EQ(told.statuses.mid(1),
              (QStringList{u"Не удалось создать папку \"/нет/папки/\""_s, u"Готово"_s}));
}

TEST_F(OfficeDialogs, OneClickNeedsATemplateAndARecord) {
    DocumentByTemplate(u" "_s, &grid);
    DocumentByTemplate(u"Письмо.pdf"_s, &grid);
    // The new line holds no record that could fill a document.
    grid.MainGrid().GoToNewLine();
    DocumentByTemplate(u"Письмо.docx"_s, &grid);
    // The three calls above make no file and show two boxes between them.
    EXPECT_EQ(told.boxes.size(), 2);
    EXPECT_EQ(Files(), QString());

    // Row 2 is Boris with ID 3. No formula is set, so the ID names the file. Of the two templates
    // listed the first is used, and the other needn't exist.
    user.Click(CellOf(grid.MainGrid(), 2, u"Name"_s));
    DocumentByTemplate(u"Письмо.docx, Другое.docx"_s, &grid);
    EXPECT_TRUE(Document(u"3.docx"_s).contains(u"Борис"));
}

TEST_F(OfficeDialogs, AnExportOffersNoHiddenFieldAndRemembersItsChoices) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"qdfMain|City|NO"_s, u"qdfMain|Name|=|Анна|NO"_s));
    // Opening the table again after the rules have been set gives a grid that follows them.
    Open(u"qdfMain"_s);
    Show(u"ExportToExcel"_s);
    EXPECT_EQ(FindListItem(Part<ListBox>("lstFields"), u"City"_s), -1);
    // With no field ticked, OK shows a message and leaves the dialog open for the next attempt.
    Click("cmdUncheckAllItems");
    Click("cmdOK");
    EXPECT_EQ(told.boxes.size(), 1);

    SelectListItemsFromText(Part<ListBox>("lstFields"), u"Name"_s);
    // Position 1 is the table of drugs, as "Йод" in the sheet shows. Anna's row is hidden and City
    // can't be chosen, so neither name nor town appears.
    Part<ListBox>("lstSubTables").SetTicked(1, true);
    EXPECT_TRUE(Part("optOrientLandscape").isChecked());
    Click("cmdOK");
    Openpyxl::Expect(
        GetDocumentsFolder() + u"Вера.xlsx"_s,
        {{"row(2)", "['Вера']"},
         {"[t in everything for t in ('Йод', 'Анна', 'Ржев')]", "[True, False, False]"},
         {"ws.page_setup.orientation", "'landscape'"}});
    // A newly opened dialog starts with the one field ticked before.
    Show(u"ExportToExcel"_s);
    EXPECT_EQ(Part<ListBox>("lstFields").Text(), u"Name"_s);
}

TEST_F(OfficeDialogs, RulesOfAllFieldsAreStoredAndApplied) {
    const QString key = u"qdfMain.ExportTableToWord.FieldsRools"_s;
    // The last part has no meaning for the rule and must still be there after saving.
    SaveRegSetting(key, u"City|Name|Содержит|Вер|AddPrefix|г. |лишнее"_s);
    Show(u"ExportToWord"_s);
    // The list of rules follows the field chosen here.
    SelectListItemByText(Part<ListBox>("lstFields"), u"Name"_s);
    Click("cmdFieldsRoolsAdd");
    user.Keys(u"'City' Tab Tab 'Старица' Tab 'Добавить ок' Tab '|!' Tab"_s);
    // The bar separates the parts of a stored rule, so "|!" is refused with a box. The next keys
    // replace it with "!".
    EXPECT_EQ(told.boxes.size(), 1);
    user.Keys(u"Ctrl+A '!' Tab"_s);

    // A number can't contain a text.
    SelectListItemByText(Part<ListBox>("lstFields"), u"City"_s);
    GridControl& rules = Part<GridControl>("grdFieldsRools");
    EXPECT_FALSE(rules.FindColumn(u"Param2"_s)->Visible());
    // Row 0 is the City rule now. Its field changes from Name to ID, for which the test "contains"
    // gives way to "=", as the stored text shows.
    user.Click(CellOf(rules, 0, u"Field"_s));
    user.Keys(u"Ctrl+A 'ID' Tab Tab '1' Tab"_s);
    Click("cmdOK");

    ASSERT_FALSE(IsOpen()) << qPrintable(told.boxes.join(u'|'));
    // Both rules are stored, though they were edited under different fields.
    EXPECT_EQ(GetRegSetting(key),
              u"City|ID|=|1|AddPrefix|г. |лишнее\rName|City|=|Старица|AddSuffix|!|"_s);
    const QString text = Document(u"Вера.docx"_s);
    // The prefix applies where ID = 1, hence once. Anna lives in Старица and gets the suffix.
    EXPECT_EQ(text.count(u"г. "_s), 1);
    EXPECT_TRUE(text.contains(u"Анна!")) << qPrintable(text);
}

TEST_F(OfficeDialogs, APacketIsMadeForTheRecordCurrentAtOk) {
    // The ending is in capitals and must still be recognized as a workbook.
    Openpyxl::Make(folder.filePath(u"Счёт.XLSX"_s), "ws['A1'] = '[Name]'");
    // Four entries are separated by "~". The one starting with 0 is skipped, and the unknown .mdb
    // format costs a status line without stopping the workbook after it. That one names a
    // subfolder, which is created: 'Счета/' & [ID] gives "Счета/3.xlsx".
    SaveRegSetting(packetKey,
                   u"1|Письмо.docx||[Name]|0|Link~0|нет.docx|x.docx||0|~1|База.mdb|b.txt||0|~"
                   u"1|Счёт.XLSX||'Счета/' & [ID]|0|"_s);
    Show(u"DocumentsPacket"_s);
    // The packet window opened on Vera, but Boris is current at OK.
    grid.MoveLast();
    Click("cmdOK");
    EXPECT_EQ(Files(), u"Борис.docx"_s);
    EXPECT_EQ(Current(u"Link"_s), GetDocumentsFolder() + u"Борис.docx"_s);
    Openpyxl::Expect(GetDocumentsFolder() + u"Счета/3.xlsx"_s, {{"row(1)", "['Борис']"}});
    EXPECT_TRUE(told.statuses.contains(u"ОШИБКА: Неизвестный формат файла-шаблона \"База.mdb\""));
}

TEST_F(OfficeDialogs, APacketNeverUsesTheNameLeftFromAnotherPatient) {
    // The entry carries a finished name from before and a formula that can't be computed. OK must
    // fail here, as falling back on that name would put one patient's data into another's file.
    SaveRegSetting(packetKey, u"1|Письмо.docx|Иванов.docx|[Name] & & (|0|Link"_s);
    Show(u"DocumentsPacket"_s);
    Click("cmdOK");
    ASSERT_TRUE(IsOpen());
    EXPECT_TRUE(told.boxes.value(0).startsWith(u"ОШИБКА ГЕНЕРАЦИИ ИМЕНИ ФАЙЛА: "));

    // The new row takes the typed text as its template, and a missing template stops the packet
    // too.
    Click("cmdButtonAdd");
    user.Type(u"нет.docx"_s);
    Click("cmdOK");
    EXPECT_EQ(told.boxes.value(1), u"Файл-шаблон \"нет.docx\" не найден!"_s);
    EXPECT_EQ(Files(), QString());

    // Pressing the button again keeps what was edited.
    Show(u"DocumentsPacket"_s);
    EXPECT_EQ(LoadedWindows().size(), 1);
    // Both rows are in the settings afterwards, although the window is left by Cancel.
    Click("cmdCancel");
    EXPECT_EQ(GetRegSetting(packetKey),
              u"1|Письмо.docx|Иванов.docx|[Name] & & (|0|Link\r1|нет.docx|||0|"_s);
}

TEST_F(OfficeDialogs, AnHtmlPageFollowsTheRecordAndItsChoicesAreKept) {
    // The folder is there already, so opening the dialog leads to the question about the template
    // itself.
    QDir().mkpath(GetTemplatesFolder());
    Show(u"ExportToHtml"_s);
    EXPECT_EQ(told.questions,
              QStringList(u"Файл-шаблон не указан. Создать файл-шаблон по умолчанию?"_s));
    Part<QLineEdit>("txtSaveFileNameInField").setText(u"[Link]"_s);
    // Anna has ID 2, which names the page, and her record rather than Vera's must fill it.
    grid.MoveNext();
    Click("cmdOK");
    const QString page = ReadTextFile(GetDocumentsFolder() + u"2.htm"_s);
    EXPECT_TRUE(page.contains(u"Анна") && !page.contains(u"Вера"));
    EXPECT_EQ(Current(u"Link"_s), GetDocumentsFolder() + u"2.htm"_s);
    EXPECT_EQ(Stored(u"1.qdfMain.ExportToHtml.UseTemplate"_s), u"1"_s);

    Show(u"ExportToHtml"_s);
    // Without a template the whole table is exported.
    Click("chkUseTemplate");
    const QString pageTemplate = Part<QLineEdit>("txtTemplate").text();
    for (const QString& refused :
         {u" "_s, u"/нет/папки/1.htm"_s, pageTemplate, pageTemplate.chopped(4)}) {
        Part<QLineEdit>("txtFile").setText(refused);
        Click("cmdOK");
        ASSERT_TRUE(IsOpen()) << qPrintable(refused);
    }
    EXPECT_EQ(told.boxes.size(), 4);
    Part<QLineEdit>("txtFile").setText(u"Все"_s);
    Click("cmdOK");
    EXPECT_TRUE(ReadTextFile(GetDocumentsFolder() + u"Все.htm"_s).contains(u"Всего записей: 3"));
}

TEST_F(OfficeDialogs, ButtonsAndPacketsTakeHtmlTemplates) {
    QFile card(folder.filePath(u"Карта.html"_s));
    card.open(QIODevice::WriteOnly);
    card.write("[Name] [tblVisits]");
    // Closing writes the text to disk before the template is first read.
    card.close();
    Set(u"tblVisits.Totals"_s, u"Price|Сумма"_s);
    // The button names its file by this formula, "Ржев.html", while the packet has [Name] of its
    // own and makes "Вера.html".
    Set(u"1.qdfMain.ExportToHTML.FileFormula"_s, u"[City]"_s);
    Open(u"qdfMain"_s);
    DocumentByTemplate(u"Карта.html"_s, &grid);
    SaveRegSetting(packetKey, u"1|Карта.html||[Name]|0|Link"_s);
    Show(u"DocumentsPacket"_s);
    Click("cmdOK");

    ASSERT_EQ(Files(), u"Вера.html Ржев.html"_s);
    EXPECT_EQ(Current(u"Link"_s), GetDocumentsFolder() + u"Вера.html"_s);
    for (const QString& name : Files().split(u' '))
        EXPECT_TRUE(ReadTextFile(GetDocumentsFolder() + name)
                        .contains(QRegularExpression(u"(?s)^Вера.*Header.*Footer"_s)));
}

TEST_F(OfficeDialogs, OnlyALargeExportIsAskedAbout) {
    told.answer = false;
    // The limit is 1000: that many records pass without a question, and 1001 bring one, which the
    // answer here declines.
    EXPECT_TRUE(AgreesToExport(u"Пациенты"_s, u"Microsoft Word"_s, 1000));
    EXPECT_FALSE(AgreesToExport(u"Пациенты"_s, u"Microsoft Word"_s, 1001));
    EXPECT_TRUE(told.questions.value(0).startsWith(
        u"Экспортировать таблицу \"Пациенты\" в Microsoft Word? Всего записей: 1001. Это"));
    // An empty caption and a count of -1 are both left out of the sentence.
    EXPECT_EQ(ConfirmExportLargeTable({}, u"CSV"_s, -1, 1000), u"Экспортировать таблицу в CSV?"_s);
}
