/*
 * Builds two Word templates in which bookmarks mark the places to fill in. A Letter gathers its
 * paragraphs and tables as WordprocessingML text, top to bottom, and keeps the footer apart;
 * SignedBy adds the signature and puts both into the package of an empty document. AddFooter has
 * to be called before SignedBy, or the footer part stays without a paragraph. Body and footer draw
 * the ids of their bookmarks from one counter.
 */
#include "demo/templates.h"
#include "formats/word/worddocument.h"

using namespace Qt::StringLiterals;

namespace {

// The page width less the side margins that SignedBy writes: 11906 - 2 * 1134 = 9638. Change them
// together.
constexpr int TextWidth = 9638;  // In twips, on A4 with margins of 2 cm.
constexpr int LabelWidth = 2500;
const QString GreenHex = u"1F6B52"_s;
const QString GreyHex = u"666666"_s;

// How one paragraph looks. The size is in points, and Run doubles it because Word counts in
// half-points; the colour is hex without a number sign, and align goes into w:jc as it stands.
struct Look {
    int size = 11;
    bool bold = false;
    QString colour = u"000000"_s;
    QString align = u"left"_s;
    /// The space above and below, in twips.
    int before = 0;
    int after = 60;
    bool ruled = false;
    bool keepsWithNext = false;
};

/// Writes a document from top to bottom. In its texts "{Name}" is a bookmark.
class Letter {
public:
    explicit Letter(const QString& title, const QString& subtitle) {
        Add(u"{НАША_ОРГАНИЗАЦИЯ}"_s, {.size = 17, .bold = true, .colour = GreenHex});
        Add(u"{НАШ_АДРЕС}  ·  телефон {НАШ_ТЕЛЕФОН}"_s,
            {.size = 9, .colour = GreyHex, .after = 360, .ruled = true});
        Add(title, {.size = 14, .bold = true, .align = u"center"_s});
        Add(subtitle, {.colour = GreyHex, .align = u"center"_s, .after = 280});
    }

    void Add(const QString& text, const Look& look = {}) { m_body += Paragraph(text, look); }

    void AddSection(const QString& heading, const QString& text, const Look& look = {}) {
        // keepsWithNext holds the heading on the page where its text begins.
        Add(heading,
            {.bold = true, .colour = GreenHex, .before = 280, .after = 100, .keepsWithNext = true});
        Add(text, look);
    }

    /// Adds labels with their values; the first value is bold.
    void AddFacts(const QList<std::pair<QString, QString>>& facts) {
        QString rows;
        for (const auto& [label, value] : facts) {
            // rows is still empty while the first value is made, which is what makes that value
            // alone bold. cantSplit keeps a row on one page.
            rows += u"<w:tr><w:trPr><w:cantSplit/></w:trPr>%1%2</w:tr>"_s.arg(
                Cell(LabelWidth, Paragraph(label, {.colour = GreyHex})),
                Cell(TextWidth - LabelWidth, Paragraph(value, {.bold = rows.isEmpty()})));
        }
        // The rows are filled in last, so a percent sign in their texts isn't taken for a place
        // marker by a later arg. The cells' left margin of 0 lines the labels up with the
        // paragraphs.
        m_body +=
            uR"(<w:tbl><w:tblPr><w:tblW w:w="%1" w:type="dxa"/><w:tblLayout w:type="fixed"/>)"
            uR"(<w:tblCellMar><w:left w:w="0" w:type="dxa"/></w:tblCellMar></w:tblPr>)"
            uR"(<w:tblGrid><w:gridCol w:w="%2"/><w:gridCol w:w="%3"/></w:tblGrid>%4</w:tbl>)"_s
                .arg(TextWidth)
                .arg(LabelWidth)
                .arg(TextWidth - LabelWidth)
                .arg(rows);
    }

    /// Repeats on every page whose document it is. The bookmarks end in "_2", since Word drops a
    /// second bookmark of the same name.
    void AddFooter(const QString& patient, const QString& card) {
        const Look look{.size = 9, .colour = GreyHex, .align = u"center"_s, .after = 0};
        const QString text = u"{%1_2}, карта № {%2_2}  ·  страница "_s.arg(patient, card);
        // The page number goes in as ready markup through the end parameter of Paragraph, because
        // Run would escape it as text. Word replaces the 1 with the number of the page.
        const QString number =
            uR"(<w:fldSimple w:instr="PAGE">%1</w:fldSimple>)"_s.arg(Run(u"1"_s, look));
        m_footer = Paragraph(text, look, number);
    }

    Package SignedBy(const QString& role) {
        Add(role + u"  ______________________  {DoctorNameCalc}"_s,
            {.align = u"right"_s, .before = 640, .keepsWithNext = true});
        Add(u"М. П."_s, {.size = 9, .colour = GreyHex, .align = u"right"_s, .before = 120});
        WordDocument empty({.font = {u"Arial"_s, 10}});
        Package package = empty.ToPackage();
        // The main part refers to the footer by the relationship id that Relate returns for r:id.
        const QString footer = u"word/footer1.xml"_s;
        package.Put(footer, Part(u"ftr"_s, m_footer), WordContentType(u"footer"_s));
        package.Put(
            package.MainPart(),
            Part(u"document"_s,
                 uR"(<w:body>%1<w:sectPr><w:footerReference w:type="default" r:id="%2"/>)"
                 uR"(<w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1020" w:right="1134")"
                 uR"( w:bottom="1134" w:left="1134" w:header="708" w:footer="567" w:gutter="0"/>)"
                 uR"(<w:pgNumType w:start="1"/></w:sectPr></w:body>)"_s.arg(
                     m_body, package.Relate(package.MainPart(), u"footer"_s, footer))));
        return package;
    }

private:
    // Declares the prefixes w and r, which the content uses. All four values go in with one arg
    // call, so percent signs in the content stay as they are.
    static QByteArray Part(const QString& root, const QString& content) {
        return uR"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)"
               uR"(<w:%1 xmlns:w="%2" xmlns:r="%3">%4</w:%1>)"_s
                   .arg(root, QLatin1String(WordUri), QLatin1String(Xml::RelationshipsUri), content)
                   .toUtf8();
    }

    static QString Cell(int width, const QString& paragraph) {
        return uR"(<w:tc><w:tcPr><w:tcW w:w="%1" w:type="dxa"/></w:tcPr>%2</w:tc>)"_s.arg(width)
            .arg(paragraph);
    }

    // Escapes the text for XML; xml:space keeps the blanks at its ends, which separate it from the
    // bookmarks beside it.
    static QString Run(const QString& text, const Look& look) {
        return uR"(<w:r><w:rPr>%1<w:color w:val="%2"/><w:sz w:val="%3"/></w:rPr>)"
               uR"(<w:t xml:space="preserve">%4</w:t></w:r>)"_s.arg(
                   look.bold ? u"<w:b/>"_s : QString(), look.colour, QString::number(2 * look.size),
                   text.toHtmlEscaped());
    }

    /// The dash stays where there is nothing to fill in, such as a table without rows.
    QString Bookmark(const QString& name, const Look& look) {
        // The same id ties the end to its start, and each call takes a new one, beginning with 1.
        return uR"(<w:bookmarkStart w:id="%1" w:name="%2"/>%3<w:bookmarkEnd w:id="%1"/>)"_s.arg(
            QString::number(++m_lastId), name, Run(u"—"_s, look));
    }

    QString Paragraph(const QString& text, const Look& look, const QString& end = {}) {
        QString runs;
        // Each part is plain text, then perhaps a bookmark name after the brace. "{City},
        // {Address}" splits into "{City" and ", {Address", which gives the bookmark City, a run
        // with a comma and a blank, and the bookmark Address.
        for (const QString& part : text.split(u'}', Qt::SkipEmptyParts)) {
            if (const QString plain = part.section(u'{', 0, 0); !plain.isEmpty())
                runs += Run(plain, look);
            if (part.contains(u'{'))
                runs += Bookmark(part.section(u'{', 1), look);
        }
        const QString rule =
            uR"(<w:pBdr><w:bottom w:val="single" w:sz="12" w:space="8" w:color="%1"/></w:pBdr>)"_s
                .arg(GreenHex);
        // The properties stand in the order that the schema of Word demands. A line of 264 is 1.1
        // times the single 240.
        return uR"(<w:p><w:pPr>%1%2<w:spacing w:before="%3" w:after="%4" w:line="264")"
               uR"( w:lineRule="auto"/><w:jc w:val="%5"/></w:pPr>%6</w:p>)"_s.arg(
                   look.keepsWithNext ? u"<w:keepNext/>"_s : QString(),
                   look.ruled ? rule : QString(), QString::number(look.before),
                   QString::number(look.after), look.align, runs + end);
    }

    QString m_body;
    QString m_footer;
    int m_lastId = 0;
};

}  // namespace

Package Demo::VisitConclusion() {
    Letter letter(u"ЗАКЛЮЧЕНИЕ ВРАЧА"_s, u"от {ConclusionDate}"_s);
    letter.AddFacts({{u"Пациент"_s, u"{PatientNameCalc}"_s},
                     {u"Дата рождения"_s, u"{qdfMain_BirthDate}"_s},
                     {u"Номер карты"_s, u"{qdfMain_CardNumber}"_s},
                     {u"Полис ОМС"_s, u"{qdfMain_PolicyNumber}"_s}});
    letter.AddSection(u"Диагноз"_s, u"{DiagnosisNameCalc}"_s);
    letter.AddSection(u"Заключение"_s, u"{ConclusionText}"_s);
    letter.AddSection(u"Рекомендации"_s, u"{Advice}"_s);
    letter.AddSection(u"Повторный приём"_s, u"{NextVisit}"_s);
    // The names come without braces, since AddFooter adds them along with the "_2".
    letter.AddFooter(u"PatientNameCalc"_s, u"qdfMain_CardNumber"_s);
    return letter.SignedBy(u"Врач"_s);
}

Package Demo::CardConclusion() {
    Letter letter(u"МЕДИЦИНСКОЕ ЗАКЛЮЧЕНИЕ"_s, u"по амбулаторной карте № {CardNumber}"_s);
    letter.AddFacts({{u"Пациент"_s, u"{FullNameCalc}"_s},
                     {u"Дата рождения"_s, u"{BirthDate}"_s},
                     {u"Адрес"_s, u"{City}, {Address}"_s},
                     {u"Полис ОМС"_s, u"{PolicyNumber}"_s},
                     {u"Группа крови"_s, u"{BloodGroup}"_s},
                     {u"Аллергия"_s, u"{Allergies}"_s},
                     {u"Последний осмотр"_s, u"{LastVisitCalc}"_s}});
    letter.AddSection(u"Диагнозы"_s, u"{tblDiagnoses_IcdCode_DiagnosisName}"_s, {.size = 9});
    letter.AddSection(u"Заключения врачей"_s, u"{qdfConclusions_Дата_Врач_Заключение}"_s,
                      {.size = 9});
    letter.AddFooter(u"FullNameCalc"_s, u"CardNumber"_s);
    return letter.SignedBy(u"Лечащий врач"_s);
}
