#include "formats/package/package.h"

#include "util/files/fileerror.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QByteArray Archive(const QByteArray& type = "wordprocessingml.document",
                   const QByteArray& site = "schemas.openxmlformats.org") {
    return WriteZip(
        {{u"[Content_Types].xml"_s,
          "<Types xmlns='http://schemas.openxmlformats.org/package/2006/content-types'>"
          "<Override PartName='/a/Main.xml' ContentType='" +
              type + ".main+xml'/></Types>"},
         {u"_rels/.rels"_s,
          "<Relationships xmlns='http://schemas.openxmlformats.org/package/2006/relationships'>"
          "<Relationship Id='rId1' Target='/a/main.xml' Type='http://" +
              site + "/officeDocument'/></Relationships>"},
         {u"a/Main.xml"_s, "<x:a xmlns:x='urn:x'><x:t> </x:t><x:z/></x:a>"},
         {u"a/other.xml"_s, "<b  c='1' />"}});
}

QString Refusal(const std::function<void()>& work) {
    try {
        work();
    } catch (const FileError& error) {
        return error.Text();
    }
    return {};
}

TEST(Package, EditsOnePartOfACopyAndLeavesTheRest) {
    const Package original = Package::FromBytes(Archive(), PackageKind::Word);
    Package copy = original;
    copy.Read(u"a/other.xml"_s);
    const pugi::xml_node root = copy.Edit(copy.MainPart());
    constexpr std::string_view order[] = {"t", "u", "z"};
    Xml::SetText(Xml::Namespace(root, "urn:x").Ensure(root, "u", order), u"\x01 <≥😀");

    const Package saved = Package::FromBytes(copy.ToBytes(), PackageKind::Word);
    EXPECT_EQ(saved.Bytes(saved.MainPart()).toStdString(),
              R"(<x:a xmlns:x="urn:x"><x:t> </x:t><x:u xml:space="preserve"> &lt;≥😀</x:u>)"
              R"(<x:z/></x:a>)");
    EXPECT_EQ(saved.Bytes(u"a/other.xml"_s), "<b  c='1' />");
    EXPECT_FALSE(original.Bytes(original.MainPart()).contains("x:u"));
}

TEST(Package, RefusesInWordsWhatItCannotRead) {
    QByteArray flipped = Archive();
    flipped[60] = char(~flipped[60]);
    const std::pair<QByteArray, QString> cases[] = {
        {"", u"поврежден"_s},
        {Archive().chopped(30), u"поврежден"_s},
        {flipped, u"поврежден"_s},
        {Archive("spreadsheetml.sheet"), u"не является документом Word"_s},
        {Archive("wordprocessingml.document", "purl.oclc.org/ooxml"), u"строгом"_s},
        {"\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"_ba +
             QByteArray(reinterpret_cast<const char*>(u"EncryptedPackage"), 34),
         u"паролем"_s}};
    for (const auto& each : cases)
        EXPECT_TRUE(Refusal([&] {
                        Package::FromBytes(each.first, PackageKind::Word);
                    }).contains(each.second))
            << each.second.toStdString();
}

TEST(Package, RefusesWhatWasMadeToFillTheMemoryOrTheStack) {
    const QByteArray bomb = WriteZip({{u"word/document.xml"_s, QByteArray(100'000'000, ' ')}});
    EXPECT_LT(bomb.size(), 1'000'000);
    EXPECT_TRUE(Refusal([&] { Package::FromBytes(bomb, PackageKind::Word); }).contains(u"памяти"));

    Package deep = Package::FromBytes(Archive(), PackageKind::Word);
    const auto nested = [](int levels) {
        return QByteArray("<a>").repeated(levels) + QByteArray("</a>").repeated(levels);
    };
    deep.Put(u"a/other.xml"_s, nested(400'000));
    EXPECT_TRUE(Refusal([&] { deep.Read(u"a/other.xml"_s); }).contains(u"поврежден"));
    deep.Put(u"a/other.xml"_s, nested(500));
    EXPECT_EQ(Refusal([&] { deep.Read(u"a/other.xml"_s); }), QString());
}

TEST(Package, NeverOverwritesItsTemplateAndKeepsTemporaryFilesPrivate) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"a.docx"_s);
    WriteDocumentFile(OutputFile::Own(path), Archive());
    QFile::link(path, folder.filePath(u"link.docx"_s));
    const Package package = Package::Open(path, PackageKind::Word);
    EXPECT_THROW(package.Save(OutputFile::Own(folder.filePath(u"link.docx"_s))), FileError);
    EXPECT_THROW(package.Save(OutputFile::Own(folder.filePath(u"missing/a.docx"_s))), FileError);
    package.Save(OutputFile::Own(folder.filePath(u"temp_a.docx"_s)));
    EXPECT_FALSE(QFile::permissions(folder.filePath(u"temp_a.docx"_s)) & QFile::ReadOther);
}

TEST(EmbeddedPicture, TakesItsSizeFromPixelsAndResolution) {
    QImage image(300, 150, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.setDotsPerMeterX(11811);
    image.setDotsPerMeterY(11811);
    for (const auto& [format, dpi] :
         {std::pair{"png", 300}, {"jpeg", 300}, {"bmp", 300}, {"ppm", 96}}) {
        QBuffer file;
        image.save(&file, format);
        const auto picture = EmbeddedPicture::FromBytes(file.data());
        ASSERT_TRUE(picture) << format;
        EXPECT_EQ(picture->width, 300 * EmbeddedPicture::EmuPerInch / dpi) << format;
        EXPECT_EQ(picture->extension, format == "jpeg"_ba ? u"jpeg"_s : u"png"_s);
    }
    EXPECT_FALSE(EmbeddedPicture::FromBytes("no picture"));
}

}  // namespace
