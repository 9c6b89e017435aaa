/*
 * Exports records to HTML pages, with and without a template, and checks how placeholders are
 * filled. The helpers work on one shared options object: writing a template stores its path there,
 * and the next export uses it for the table's current record. The tests cover name lookup,
 * escaping, encoding, nested tables, permissions and failures. The last one feeds a generated
 * template back into the export.
 */
#include "export/writers/htmlexport.h"

#include "db/fulldisk.h"
#include "export/exportpractice.h"
#include "export/writers/defaulthtmltemplate.h"
#include "util/files/operations.h"
#include "util/files/paths.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

struct HtmlExports : ExportPractice {
    void WriteTemplate(const QString& text) {
        // Also makes this file the template of every later export in the test, until the path is
        // replaced.
        QFile file(options.templatePath = folder.filePath(u"шаблон.htm"_s));
        file.open(QIODevice::WriteOnly);
        file.write(text.toUtf8());
    }
    bool Export(const QString& table = u"qdfMain"_s) {
        const RowSource rows = RowSource::ForTable(table);
        return ExportToHtml(rows, rows.Current(), options);
    }
    QString Page(const QString& table = u"qdfMain"_s) {
        EXPECT_TRUE(Export(table)) << qPrintable(told.boxes.join(u'|'));
        return ReadTextFile(options.file.Path());
    }
    QString Filled(const QString& text, const QString& table = u"qdfMain"_s) {
        WriteTemplate(text);
        // Drops the line break that the export adds at the end, so the expected texts can do
        // without it.
        return Page(table).chopped(2);
    }

    HtmlExport options{.file = OutputFile::Own(folder.filePath(u"новая/страница.htm"_s))};
};

TEST_F(HtmlExports, EachKindOfNameIsFilledAndOthersStay) {
    Set(u"Constants"_s, u"КЛИНИКА|Липа & Ко"_s);
    // Names match regardless of case and surrounding spaces, and captions work as well as field
    // names. A dot joins two placeholders only when the first is a table: [ID].[Name] gives two
    // values with a dot between them. An empty field becomes a non-breaking space.
    const std::tuple<QString, QString, QString> cases[] = {
        {u"qdfMain"_s, u"[ID][ name ]"_s, u"1Вера"_s},
        {u"qdfMain"_s, u"[ID].[Name]"_s, u"1.Вера"_s},
        {u"qdfMain"_s, u"[tblMain].[Name], [tblVisits].[Price]"_s, u"Вера, 30,00"_s},
        {u"qdfMain"_s, u"[КЛИНИКА]"_s, u"Липа &amp; Ко"_s},
        {u"tblVisits"_s, u"[Цена] [Notes]"_s, u"30,00 &nbsp;"_s},
        {u"tblVisits"_s, u"[Price_Прописью] [ID]"_s, u"Тридцать рублей 00 копеек 1"_s}};
    for (const auto& [table, text, filled] : cases)
        EXPECT_EQ(Filled(text, table), filled);

    const QString unknown =
        u"a[i] [] [два слова] [tblNone] [Nope]\r\n[Nope] [tblVisits].[Gone] ["_s;
    EXPECT_EQ(Filled(unknown), unknown);
    // Each missing name is reported once, although Nope occurs twice, and brackets that hold no
    // single word or stand right after a letter bring no message.
    EXPECT_EQ(told.statuses.filter(u"Закладка"_s),
              (QStringList{u"Закладка \"tblNone\" не обработана (не найдена такая таблица)"_s,
                           u"Закладка \"Nope\" не обработана (не найдено такое поле)"_s,
                           u"Закладка \"Gone\" не обработана (не найдено такое поле)"_s}));
}

TEST_F(HtmlExports, ARecordsTextIsNeitherMarkupNorAPlaceholder) {
    // The value looks like a formula, markup and a placeholder at once. All of it must come out as
    // text, with [City] left unfilled and the control character dropped.
    db.Con().Execute(u"UPDATE tblMain SET Name = '=1+1 <b> & \"x\" ≥\x01 [City]' WHERE ID = 1"_s);
    const QString escaped = u"=1+1 &lt;b&gt; &amp; &quot;x&quot; %1 [City]"_s;
    // A page made without a template writes the character outside windows-1251 as a numeric
    // reference; pages from these templates hold the character itself and start with a UTF-8 byte
    // order mark.
    EXPECT_TRUE(Page().contains(escaped.arg(u"&#8805;")));
    for (const QString& text : {u"[Name]"_s, u"[qdfMain]"_s, u"<%TableContent%>"_s}) {
        EXPECT_TRUE(Filled(text).contains(escaped.arg(u"≥"))) << qPrintable(text);
        EXPECT_TRUE(Bytes(options.file.Path()).startsWith("\xEF\xBB\xBF"));
    }
    Filled(u"<meta charset=windows-1251>[City]"_s);
    // The template declares windows-1251, so the city takes one byte per letter and no mark is
    // needed.
    EXPECT_TRUE(Bytes(options.file.Path()).endsWith(">\xD0\xE6\xE5\xE2\r\n"));
}

TEST_F(HtmlExports, TablesGetTheirOwnTagsOnlyOutsideATable) {
    // After an open table or tbody tag only the content is added, while a cell or plain text gets
    // a complete new table. A bare table tag receives default attributes, but one with an id keeps
    // its own. The tag's case does not matter; the placeholder's does.
    const std::pair<QString, QString> cases[] = {
        {u"  <table> <%TableContent%>"_s,
         u"<table border=1 cellspacing=0 cellpadding=1>\r\n<colg"_s},
        {u"<TBODY><%TableContent%>"_s, u"<TBODY>\r\n<colgroup>"_s},
        {u"<td><%TableContent%>"_s, u"<td>\r\n\r\n<table"_s},
        {u"<table id=a>[tblVisits]"_s, u"<table id=a>\r\n<colgroup>"_s},
        {u"[tblVisits]"_s, u"\r\n\r\n<table"_s},
        {u"<%tablecontent%>"_s, u"<%tablecontent%>"_s}};
    for (const auto& [text, start] : cases)
        EXPECT_EQ(Filled(text).left(start.size()), start);
}

TEST_F(HtmlExports, ASubTableHasTheRecordsRowsAndTheirTotal) {
    // The full page totals all visits, 30 + 10.5 + 20 = 60.50. Inside a record's page the
    // sub-table holds only that record's visits, so its total is 40.50.
    EXPECT_TRUE(
        Page(u"tblVisits"_s).contains(QRegularExpression(u"(?s)<h1>Визиты.*Footer>.*60,50"_s)));
    const auto has = [&](const QString& text) { return Filled(u"[tblVisits]"_s).contains(text); };
    EXPECT_TRUE(has(u"<th>Цена"_s) && has(u"10,50"_s));
    EXPECT_FALSE(has(u"20,00"_s) || has(u"Footer"_s));
    options.captions = false;
    options.totals = true;
    EXPECT_TRUE(has(u"40,50"_s));
    EXPECT_FALSE(has(u"<th>"_s));

    WriteTemplate(u"[Name]|[tblVisits]|[tblVisits].[Price]"_s);
    // Without a current record, single fields become non-breaking spaces and the sub-table
    // vanishes.
    ASSERT_TRUE(ExportToHtml(RowSource::ForTable(u"qdfMain"_s), {}, options));
    EXPECT_EQ(ReadTextFile(options.file.Path()), u"&nbsp;||&nbsp;\r\n"_s);
}

TEST_F(HtmlExports, HiddenFieldsAndRecordsAppearNowhere) {
    db.SetUser({.id = 7, .role = u"Врач"_s});
    db.SetPermissions(PermissionRules::FromText(u"qdfMain|City|NO\rtblVisits|Price|NO"_s,
                                                u"qdfMain|Name|=|Анна|NO"_s));
    options.totals = true;
    QString pages = Page();
    pages += Filled(
        u"[City] [tblMain].[City] [tblVisits].[Price] [qdfMain] [tblVisits]\n"
        u"<%TableContent%>"_s);
    // Makes sure that the pages do contain records, since the checks for absent text would also
    // pass on empty ones.
    EXPECT_TRUE(pages.contains(u"Борис"));
    for (const QString& secret : {u"Ржев"_s, u"Анна"_s, u"30,00"_s, u"40,50"_s})
        EXPECT_FALSE(pages.contains(secret)) << qPrintable(secret);
}

TEST_F(HtmlExports, AFailureLeavesTemplateAndOldPageAlone) {
    const DataFolderForTests dataFolder(folder.path());
    WriteTemplate(u"[Name]"_s);
    // A bare file name is looked up in the data folder.
    options.templatePath = u"шаблон.htm"_s;
    EXPECT_EQ(Page(), u"Вера\r\n"_s);
    const QString page = options.file.Path();
    {
        const FullDisk full(3);
        EXPECT_FALSE(Export());
    }
    options.file = OutputFile::Own(folder.filePath(u"ссылка.htm"_s));
    // The output is now a link to the template, so writing through it would destroy the template;
    // the export must refuse.
    QFile::link(folder.filePath(u"шаблон.htm"_s), options.file.Path());
    EXPECT_FALSE(Export());
    options = {.file = OutputFile::Own(page), .templatePath = u"нет.htm"_s};
    EXPECT_FALSE(Export());

    EXPECT_EQ(told.boxes.size(), 3);
    EXPECT_EQ(told.boxes.value(2), u"Файл-шаблон \"нет.htm\" не найден!"_s);
    EXPECT_EQ(ReadTextFile(page), u"Вера\r\n"_s);
    EXPECT_EQ(Bytes(folder.filePath(u"шаблон.htm"_s)), "[Name]");
}

TEST_F(HtmlExports, TheDefaultTemplateFillsWithoutALeftover) {
    Set(u"tblMain.Name.Caption"_s, u"Имя <[ID]>"_s);
    // The caption contains what looks like a placeholder. The generated template must encode its
    // opening bracket, or the export would put the record's ID there.
    options.templatePath =
        CreateHtmlTemplate(RowSource::ForTable(u"qdfMain"_s), folder.filePath(u"а/б.htm"_s));
    const QString page = Page();
    EXPECT_TRUE(page.contains(u"<td>Имя &lt;&#91;ID]&gt;:</td><td>Вера</td>")) << qPrintable(page);
    EXPECT_TRUE(page.contains(u"<h4>Визиты</h4>") && page.contains(u"10,50"));
    EXPECT_FALSE(page.contains(u'['));
    EXPECT_EQ(CreateHtmlTemplate(RowSource::ForTable(u"qdfMain"_s), u"/нет/папки/б.htm"_s),
              QString());
}

}  // namespace
