/*
 * Checks how the state of a form and the rows of a recordset are turned into XML-like text and
 * back. Values are written as they are, without escaping, so the readers have to find the end of
 * an element by its own closing tag and leave markup inside a value alone. The tests therefore use
 * values full of tags, quotes and line breaks, and fix the exact text including its \r\n.
 */
#include "db/rows/formstate.h"

#include "data/recordset_rows.h"
#include "util/values/adotype.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QString declaration = u"<?xml version=\"1.0\" encoding=\"cp1251\"?>\r\n"_s;

// Turns the list into one text, so that a comparison covers names, values and their order at once.
QString Joined(const KeyedList<>& list) {
    return DictionaryToText(list, u"="_s, u"|"_s);
}

}  // namespace

TEST(FormStateXml, KeepsWhatControlsHold) {
    FormState state(Qt::CaseSensitive);
    state.Set(u"txtReportTitle"_s, u"R & D <b>\r\n\"x\"</b>"_s);
    // A control that holds a lone dash is left out of the XML, so this one and txtTip are missing
    // below.
    state.Set(u"txtCapName"_s, u"-"_s);
    state.Set(u"txtTip"_s, u"-"_s);
    state.Set(u"txtCaption"_s, u"1"_s);
    // The value contains an element named like the real control set next. Reading must give
    // chkDesc=1 from the outer element, not the 0 from inside this text.
    state.Set(u"txtHtml"_s, u"<chkDesc>0</chkDesc><Report>"_s);
    state.Set(u"chkDesc"_s, u"1"_s);
    const QString xml = FormToXml(state, u"Report"_s);
    EXPECT_EQ(xml, declaration +
                       u"<Report>\r\n<txtReportTitle>R & D <b>\r\n\"x\"</b></txtReportTitle>\r\n"
                       u"<txtCaption>1</txtCaption>\r\n"
                       u"<txtHtml><chkDesc>0</chkDesc><Report></txtHtml>\r\n"
                       u"<chkDesc>1</chkDesc>\r\n</Report>"_s);
    EXPECT_EQ(Joined(XmlToForm(xml)),
              u"txtReportTitle=R & D <b>\r\n\"x\"</b>|txtCaption=1|"
              u"txtHtml=<chkDesc>0</chkDesc><Report>|chkDesc=1");
    // The tag may be given with its brackets and in any case.
    EXPECT_EQ(GetXmlTagValue(xml, u"<TXTreportTITLE>"_s), u"R & D <b>\r\n\"x\"</b>");
}

TEST(FormStateXml, IsTakenApartByElements) {
    // The content of a is kept whole, so its inner b is no entry of its own. The element c is
    // passed over because of its attribute, and e because it is never closed, which is why the b
    // inside e is read.
    EXPECT_EQ(Joined(XmlToDictionary(u"<?x?><a>1<b>2</b></a><c d=\"1\">3</c><e>4<b>5</b>"_s)),
              u"a=1<b>2</b>|b=5");
    // The first match counts and its value is trimmed; without a closing tag the value runs to the
    // end of the text.
    EXPECT_EQ(GetXmlTagValue(u"<ID> 17 </ID><ID>2</ID>"_s, u"id"_s), u"17");
    EXPECT_EQ(GetXmlTagValue(u"<ID> 17 "_s, u"ID"_s), u"17");
    EXPECT_EQ(GetXmlTagValue(u"<ID>17</ID>"_s, u"Name"_s), QString());
    EXPECT_EQ(GetFirstXmlTagName(u"</a>\r\n<b>1</b>"_s), u"b");
    EXPECT_EQ(GetFirstXmlTagName(u"<Row />"_s), u"Row");
    EXPECT_EQ(GetFirstXmlTagName(u"text"_s), QString());
}

TEST(RecordsetXml, KeepsLongValuesOverManyLines) {
    const QString sql = u"\r\nUPDATE tblMain SET Name = <Name>,\r\n"_s + QString(300, u' ') +
                        u"\r\nCity = '<b>'\r\nWHERE ID = <ID>"_s;
    Recordset rows;
    rows.AppendField(u"TurnOn"_s, Ado::Boolean);
    rows.AppendField(u"Sql"_s, Ado::LongVarChar);
    // This column never gets a value and must not appear in the XML.
    rows.AppendField(u"Photo"_s, Ado::LongVarBinary);
    rows.Open();
    for (const QString& text : {sql, u""_s}) {
        rows.AddNew();
        rows.Fields(0).SetValue(true);
        rows.Fields(1).SetValue(text);
        rows.Update();
    }
    const QString xml = RecordsetToXml(&rows, {.recordTag = u"Trigger"_s, .withDeclaration = true});
    EXPECT_EQ(xml, declaration + u"<Trigger>\r\n<TurnOn>True</TurnOn>\r\n<Sql>"_s + sql +
                       u"</Sql>\r\n</Trigger>\r\n<Trigger>\r\n<TurnOn>True</TurnOn>\r\n"
                       u"<Sql></Sql>\r\n</Trigger>"_s);
    const auto read = XmlToRecordset(xml);
    EXPECT_EQ(Rows(*read), u"True "_s + sql + u"; True "_s);
    EXPECT_EQ(read->Fields(1).Type(), Ado::LongVarChar);

    // Just the current row is written, which is the second one, added last.
    EXPECT_EQ(GetRecordsetXml(&rows), u"<TurnOn>True</TurnOn>\r\n<Sql></Sql>");
    // An outer Root element must make no difference to the rows that are read.
    EXPECT_EQ(Rows(*XmlToRecordset(RecordsetToXml(&rows, {u"Root"_s, u"Trigger"_s}))),
              u"True "_s + sql + u"; True "_s);
}

TEST(RecordsetXml, IsReadInBothForms) {
    const auto menu = XmlToRecordset(
        u"<Items>\r\n<Item Name=\"a\" Caption=\"Список & всё\" />\r\n<Item Name=\"b\" />\r\n</Items>"_s,
        true);
    EXPECT_EQ(Rows(*menu), u"a Список & всё; b ");
    const auto list = XmlToRecordset(
        u"<Row>\r\n<TurnOn></TurnOn>\r\n<Field1>x</Field1>\r\n<City>Ржев</City>\r\n</Row>\r\n"
        u"<City>none</City>\r\n<Row>\r\n<TurnOn>1</TurnOn>\r\n</Row>"_s);
    // Field1 makes no column, and the City between the two Row elements belongs to no row, so both
    // are ignored.
    EXPECT_EQ(Rows(*list), u" Ржев; True ");
    EXPECT_EQ(XmlToRecordset(u"plain text"_s)->GetState(), Recordset::Closed);
}
