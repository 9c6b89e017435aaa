#include "formats/word/worddocument.h"

#include "formats/docx.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

Package Template(const QString& body, const QString& header = {}) {
    return Package::FromBytes(WordTemplate(body, header), PackageKind::Word);
}

std::string Describe(WordDocument& document) {
    const QTemporaryDir folder;
    document.ToPackage().Save(OutputFile::Own(folder.filePath(u"a.docx"_s)));
    return DescribeDocx(folder.filePath(u"a.docx"_s));
}

EmbeddedPicture Picture(int width) {
    return *EmbeddedPicture::FromBytes(TestPicture(width));
}

TEST(WordDocument, FillsBookmarksWhereverWordPutsTheirMarks) {
    const QString formField =
        uR"(<r><fldChar w:fldCharType="begin"><ffData><name w:val="%1"/><textInput/></ffData>)"
        uR"(</fldChar></r>%2<r><instrText>FORMTEXT</instrText></r><separate>*'old'<end>)"_s;
    const QString box = u"<txbxContent><p>{Box 'old'Box}</p></txbxContent>"_s;
    // Each bookmark is filled with its own name.
    const std::pair<QString, std::string> cases[] = {
        {u"<p>'a'' '{A *'x''y'A}' ''b'</p>"_s, "a *A* b"},
        {u"<p>*'a'{B B}'b'</p>"_s, "*a**B*b"},
        {u"<p><pPr><rPr><b/></rPr></pPr>{C C}</p>"_s, "*C*"},
        {u"<p>'a'{D 'x'</p><p>'y'</p><p>'z'D}'b'</p>"_s, "aDb"},
        {u"<p>{E 'x'</p><p>E}'next'</p>"_s, "E\nnext"},
        {u"{F {G <p>'x'</p>F} G}"_s, "FG"},
        {u"<p>{H {I H} I}{_GoBack _GoBack}{OLE_LINK1 OLE_LINK1}</p>"_s, "HI"},
        {u"<p>{J 'x'{K 'y'K}'z'J}</p>"_s, "JK"},
        {u"<p>{L 'x'</p><p><pPr><sectPr/></pPr>'y'</p><p>'z'L}'b'</p>"_s, "L\n\n--\nb"},
        {u"<tbl><tblGrid/><tr><tc><p>{M 'x'</p></tc><tc><p>'y'</p></tc>M}</tr></tbl>"_s, "[M|]"},
        {uR"(<tbl><tblGrid/><tr><tc><p><bookmarkStart w:id="99" w:name="N" w:colFirst="1")"
         uR"( w:colLast="1"/>'a'</p></tc><tc><p>*'x'</p></tc><tc><p>'b'</p></tc></tr>)"
         uR"(<bookmarkEnd w:id="99"/></tbl>)"_s,
         "[a|*N*|b]"},
        {u"<p>'a'"_s + formField.arg(u"O"_s, u"{O "_s) + u"O}'b'</p>"_s, "a*O*b"},
        {u"<p>'a'"_s + formField.arg(u"P"_s, QString()) + u"'b'</p>"_s, "a*P*b"},
        {u"<p>'a'{S S}'x'</p><p>'y'{S S}'b'</p>"_s, "aSb"},
        {u"<p>{Q {Q Q}</p>"_s, "Q"},
        {u"<p><begin><separate>{R 'x'R}<end></p>"_s, "<begin><separate>R<end>"},
        {u"<p><r><mc:AlternateContent><mc:Choice>%1</mc:Choice><mc:Fallback>%1</mc:Fallback>"
         u"</mc:AlternateContent></r></p>"_s.arg(box),
         "(box: Box)(box: Box)"}};
    QString body;
    std::string expected;
    for (const auto& [xml, text] : cases) {
        body += xml;
        expected += text + '\n';
    }
    const Package source = Template(body, u"{Head Head}"_s);
    WordDocument document(source);
    WordBookmarks bookmarks = document.Bookmarks();
    EXPECT_EQ(bookmarks.Names().count(u"Box"_s), 1);
    for (const QString& name : bookmarks.Names())
        bookmarks.SetText(name, name);
    EXPECT_EQ(Describe(document), expected + "-- Head");
    EXPECT_EQ(document.ToPackage().Bytes(u"word/numbering.xml"_s),
              source.Bytes(u"word/numbering.xml"_s));
}

TEST(WordDocument, WritesAnyTextAsThatText) {
    WordDocument document(Template(u"<p><pPr><sectPr/></pPr>'a'{A *'x'A}'b'</p><p/>"_s));
    document.Bookmarks().SetText(u"A"_s, u"=1+1 <b> & \"x\" ≥\x01\r\n\tnext "_s);
    EXPECT_EQ(Describe(document), "a*=1+1 <b> & \"x\" ≥*\n*\tnext *b\n--\n\n--");
}

TEST(WordDocument, PutsTablesAndPicturesWhereTheyFit) {
    WordDocument document(Template(
        uR"(<p>'a'{Split Split}'b'</p><tbl><tblGrid/><tr><tc><tcPr><tcW w:w="2484" w:type="dxa"/>)"
        uR"(</tcPr><p>{Narrow Narrow}</p><p>{Nested Nested}</p></tc></tr></tbl>)"
        uR"(<p>{Behind Behind}</p><p>{Wide Wide}</p>)"_s,
        u"{Logo Logo}"_s));
    WordBookmarks bookmarks = document.Bookmarks();
    for (const QString& name : {u"Split"_s, u"Nested"_s, u"Behind"_s})
        bookmarks.SetTable(name, {.captions = {u"c"_s}, .rows = {{u"1"_s}}});
    bookmarks.SetPicture(u"Narrow"_s, Picture(2000));
    bookmarks.SetPicture(u"Wide"_s, Picture(2000));
    bookmarks.SetPicture(u"Logo"_s, Picture(100));
    EXPECT_EQ(Describe(document),
              "a\n[*c*;1]\nb\n[<picture 40>¶¶[*c*;1]¶]\n\n[*c*;1]\n\n<picture 170>\n\n"
              "-- <picture 25>¶");
}

TEST(WordDocument, AWideTableGetsSmallerLettersRatherThanBrokenWords) {
    for (const int columns : {3, 12}) {
        WordDocument document(Template(u"<p>{Table Table}</p>"_s, {}));
        document.Bookmarks().SetTable(u"Table"_s, {.rows = {QStringList(columns, u"Терапевт"_s)}});
        const QByteArray xml = document.ToPackage().Bytes(u"word/document.xml"_s);
        EXPECT_EQ(xml.contains("sz w:val=\"13\""), columns == 12) << xml.toStdString();
    }
}

TEST(WordDocument, GivesEachRepeatedPageItsOwnHeaderListsAndReferences) {
    WordDocument document(
        Template(uR"(<p><pPr><numPr><numId w:val="1"/></numPr></pPr>{Name 'x'Name})"
                 uR"(<r><instrText>REF Name</instrText></r></p><p>{Photo Photo}</p>)"_s,
                 u"{Head Head}"_s));
    document.Repeat(3, [](WordBookmarks& bookmarks, qsizetype page) {
        bookmarks.SetText(u"Name"_s, u"name%1"_s.arg(page));
        bookmarks.SetText(u"Head"_s, u"head%1"_s.arg(page));
        bookmarks.SetPicture(u"Photo"_s, Picture(100 * int(page + 1)));
    });
    const QStringList names = document.Bookmarks().Names().filter(u"Name"_s);
    ASSERT_EQ(names.size(), 3);
    EXPECT_EQ(Describe(document),
              u"#1 name0<REF %1>\n<picture 25>\n\n-- head0\n"
              u"#2 name1<REF %2>\n<picture 51>\n\n-- head1\n"
              u"#3 name2<REF %3>\n<picture 76>\n\n-- head2"_s.arg(names[0], names[1], names[2])
                  .toStdString());
}

TEST(WordDocument, ARepeatedTitlePageDoesNotInheritThePreviousRecordsHeader) {
    WordDocument document(Template(u"<p><pPr><sectPr/></pPr>'title'</p><p/>"_s, u"{A A}"_s));
    document.Repeat(2, [](WordBookmarks& bookmarks, qsizetype page) {
        bookmarks.SetText(u"A"_s, QString::number(page));
    });
    EXPECT_EQ(Describe(document), "title\n-- \n\n-- 0\ntitle\n-- \n\n-- 1");
}

TEST(WordDocument, WritesANewDocument) {
    WordDocument document({.font = {u"Verdana"_s, 8}, .landscape = true});
    document.AddParagraph(u"a\r\nb"_s, {.italic = true, .color = 0x0000FF});
    for (const QString& name : {u"Имя_1"_s, u"1st"_s, u"a b"_s, QString(41, u'a')})
        document.AddBookmark(name);
    document.AddTable({.rows = {{u"1"_s, u"2\r\n3"_s}}, .totals = {QString(), u"5"_s}});
    EXPECT_EQ(document.Bookmarks().Names(), QStringList(u"Имя_1"_s));
    EXPECT_EQ(Describe(document),
              "/{0000FF}a/\n/{0000FF}b/\n\n\n\n\n[1|2<br>3;|*5*]\n\n-- landscape");
}

}  // namespace
