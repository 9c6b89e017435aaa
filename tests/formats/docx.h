/*
 * Builds small Word files for tests and reads results back. A body in shorthand is expanded to
 * WordprocessingML, wrapped into the parts a docx needs and zipped; a separate script describes a
 * finished file as text, so the code under test is not checked by its own reader. A helper for
 * pictures with a known resolution completes the set.
 */
#pragma once

#include "formats/package/zip.h"

#include <QBuffer>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>

#include <gtest/gtest.h>

/// Expands the shorthand of test templates: 'text' is a run, "{Name" and "Name}" are the marks of a
/// bookmark, and elements without a prefix get "w:".
inline QByteArray WordXml(QString text) {
    using namespace Qt::StringLiterals;
    // The order matters. Bold text comes before plain text, which would otherwise match the quotes
    // and leave the star behind. The prefix rule comes last so that it also covers the elements
    // the earlier rules insert; names that already have a prefix do not match, because a colon
    // follows them.
    const std::pair<QString, QString> rules[] = {
        {uR"(\*'([^']*)')"_s, uR"(<r><rPr><b/></rPr><t xml:space="preserve">\1</t></r>)"_s},
        {uR"('([^']*)')"_s, uR"(<r><t xml:space="preserve">\1</t></r>)"_s},
        {uR"(<(begin|separate|end)>)"_s, uR"(<r><fldChar w:fldCharType="\1"/></r>)"_s},
        {uR"(<(/?)(\w+)([ />]))"_s, uR"(<\1w:\2\3)"_s}};
    for (const auto& [pattern, replacement] : rules)
        text.replace(QRegularExpression(pattern), replacement);
    // An opening mark swallows one space after it, so "{Name Name}" encloses nothing. The Unicode
    // option lets names be Cyrillic.
    const QRegularExpression mark(uR"(\{(\w+) ?|(\w+)\})"_s,
                                  QRegularExpression::UseUnicodePropertiesOption);
    QStringList names;
    // Searches again from the start after each replacement, because the positions have shifted.
    for (auto found = mark.match(text); found.hasMatch(); found = mark.match(text)) {
        const QString name = found.captured(found.lastCapturedIndex());
        names << name;
        // The first position of the name serves as id, so an end mark finds the id of its start:
        // "{A {B B} A}" collects A, B, B, A and gives 0, 1, 1, 0.
        const QString id = QString::number(names.indexOf(name));
        text.replace(found.capturedStart(), found.capturedLength(),
                     found.lastCapturedIndex() == 1
                         ? uR"(<w:bookmarkStart w:id="%1" w:name="%2"/>)"_s.arg(id, name)
                         : uR"(<w:bookmarkEnd w:id="%1"/>)"_s.arg(id));
    }
    return text.toUtf8();
}

/// Returns a template with this body, this header and a numbered list 1.
inline QByteArray WordTemplate(const QString& body, const QString& header = {}) {
    using namespace Qt::StringLiterals;
    const QByteArray site = "http://schemas.openxmlformats.org/";
    // The root declares the w, r and mc prefixes, so content may use them without declarations of
    // its own.
    const auto part = [&](const QByteArray& root, const QString& content) -> QByteArray {
        return "<w:" + root + " xmlns:w='" + site + "wordprocessingml/2006/main' xmlns:r='" + site +
               "officeDocument/2006/relationships' xmlns:mc='" + site +
               "markup-compatibility/2006'>" + WordXml(content) + "</w:" + root + ">";
    };
    const auto type = [](const QByteArray& name, const QByteArray& kind) -> QByteArray {
        return "<Override PartName='/word/" + name +
               ".xml' ContentType='application/vnd.openxmlformats-officedocument."
               "wordprocessingml." +
               kind + "+xml'/>";
    };
    // The kind doubles as the relationship id, which is why the section refers to its header as
    // "header". Renaming a kind would break that reference.
    const auto link = [&](const QByteArray& kind, const QByteArray& target) -> QByteArray {
        return "<Relationship Id='" + kind + "' Type='" + site +
               "officeDocument/2006/relationships/" + kind + "' Target='" + target + ".xml'/>";
    };
    const QByteArray links = "<Relationships xmlns='" + site + "package/2006/relationships'>";
    // The header part is written in any case, but the section refers to it only when there is
    // header text.
    const QString reference =
        header.isEmpty() ? QString() : uR"(<headerReference w:type="default" r:id="header"/>)"_s;
    return WriteZip(
        {{u"[Content_Types].xml"_s,
          "<Types xmlns='" + site +
              "package/2006/content-types'><Default Extension='rels' ContentType='application/"
              "vnd.openxmlformats-package.relationships+xml'/>" +
              type("document", "document.main") + type("header", "header") +
              type("numbering", "numbering") + "</Types>"},
         {u"_rels/.rels"_s, links + link("officeDocument", "word/document") + "</Relationships>"},
         {u"word/_rels/document.xml.rels"_s,
          links + link("header", "header") + link("numbering", "numbering") + "</Relationships>"},
         {u"word/document.xml"_s,
          part("document", u"<body>%1<sectPr>%2</sectPr></body>"_s.arg(body, reference))},
         {u"word/header.xml"_s, part("hdr", u"<p>%1</p>"_s.arg(header))},
         {u"word/numbering.xml"_s,
          part("numbering",
               uR"(<abstractNum w:abstractNumId="0"><lvl w:ilvl="0"><start w:val="1"/></lvl>)"
               uR"(</abstractNum><num w:numId="1"><abstractNumId w:val="0"/></num>)"_s)}});
}

/// Returns what an independent reader finds in the file; the script tells in which form.
inline std::string DescribeDocx(const QString& path) {
    QProcess script;
    script.start(QStringLiteral(TESTS_FOLDER "/formats/describe_docx.py"), {path});
    script.waitForFinished(100'000);
    // Anything the script writes to its error output fails the calling test and shows up in the
    // message.
    EXPECT_EQ(script.readAllStandardError().toStdString(), "");
    return script.readAllStandardOutput().toStdString();
}

/// Returns a picture of 100 dots an inch.
inline QByteArray TestPicture(int width) {
    QImage image(width, 40, QImage::Format_RGB32);
    image.fill(Qt::darkCyan);
    // Qt counts dots per metre: 100 / 0.0254 is about 3937. A picture 200 pixels wide is therefore
    // 2 inches wide and, at 40 pixels, 0.4 inches high.
    image.setDotsPerMeterX(3937);
    image.setDotsPerMeterY(3937);
    QBuffer file;
    image.save(&file, "png");
    return file.data();
}
