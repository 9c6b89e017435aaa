/*
 * Writes the values of a form and the records of a recordset as tagged lines, and reads such lines
 * back. The reading into lists rests on `FindElement`, which returns the position of one element
 * at a time; the caller decides whether to go on behind the element or inside it. That choice is
 * what makes `XmlToForm` flat and `XmlToDictionary` nested. Writing and reading a form share one
 * test of control names, so both agree on what belongs to it.
 */
#include "db/rows/formstate.h"

#include "db/statements.h"
#include "util/text/parts.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/text/trim.h"
#include "util/values/value.h"

#include <optional>

using namespace Qt::StringLiterals;

namespace {

/// Part of the stored form; the encoding in it means nothing.
constexpr QStringView declaration = u"<?xml version=\"1.0\" encoding=\"cp1251\"?>\r\n";

QString ElementLine(const QString& name, const QString& value) {
    return u'<' + name + u'>' + value + u"</"_s + name + u">\r\n"_s;
}

struct Element {
    QString name;
    qsizetype start = 0;  ///< of what it holds
    // Points at the "<" of the end tag. `Next()` adds the name and the three characters of "</"
    // and ">".
    qsizetype end = 0;

    /// Behind its end tag.
    qsizetype Next() const { return end + name.size() + 3; }
};

/// Passes over what has no end tag.
std::optional<Element> FindElement(const QString& xml, qsizetype from) {
    while ((from = xml.indexOf(u'<', from)) >= 0) {
        // Stepping past the "<" keeps the next round from finding the same tag again.
        const qsizetype close = xml.indexOf(u'>', ++from);
        if (close < 0)
            break;
        // The name runs up to ">" and includes attributes. As the end tag must repeat it in full,
        // an ordinary element with attributes is passed over while those inside it are still
        // found.
        const QString name = xml.sliced(from, close - from);
        if (name.startsWith(u'/') || name.startsWith(u'?'))
            continue;
        // The first end tag of that name counts, so an element must not hold another of its own
        // name.
        const qsizetype end = xml.indexOf(u"</"_s + name + u'>', close + 1);
        if (end >= 0)
            return Element{name, close + 1, end};
    }
    return {};
}

QString ContentOf(const QString& xml, const Element& element) {
    return xml.sliced(element.start, element.end - element.start);
}

// Takes names made of a three-letter prefix and a capital, such as "txtName"; "txtCapName" is a
// caption box and falls out.
bool IsStoredControl(const QString& name) {
    return IsLike(name, u"[a-z][a-z][a-z][A-Z]*", true) && name != u"txtTip" &&
           !IsLike(name, u"txtCap[A-Z]*", true);
}

QString RecordText(Recordset& rows, const RecordsetXmlOptions& options) {
    const QString& tag = options.recordTag;
    QString text = tag.isEmpty() ? QString() : u'<' + tag + u">\r\n"_s;
    // Without a current row no fields are read, but a given record tag is still written as an
    // empty pair.
    const bool hasRow = !rows.Bof() && !rows.Eof();
    for (int i = 0; hasRow && i < rows.FieldCount(); ++i) {
        const Field& field = rows.Fields(i);
        if (field.Type() != Ado::LongVarBinary && !options.without.contains(field.Name()))
            text += ElementLine(field.Name(), Values::ToText(field.Value()));
    }
    return tag.isEmpty() ? text : text + u"</"_s + tag + u">\r\n"_s;
}

}  // namespace

QString FormToXml(const FormState& state, const QString& rootTag) {
    QString xml = declaration.toString() + u'<' + rootTag + u">\r\n"_s;
    for (const auto& [control, value] : state)
        if (IsStoredControl(control))
            xml += ElementLine(control, value);
    return xml + u"</"_s + rootTag + u'>';
}

FormState XmlToForm(const QString& xml) {
    FormState state(Qt::CaseSensitive);
    qsizetype from = 0;
    while (const auto element = FindElement(xml, from)) {
        // The root element is no control, so the search goes on inside it. A root tag named like a
        // control would be taken as one value with everything in it.
        const bool isControl = IsStoredControl(element->name);
        if (isControl)
            state.Set(element->name, ContentOf(xml, *element));
        // What a control holds is text, whatever it looks like.
        from = isControl ? element->Next() : element->start;
    }
    return state;
}

KeyedList<> XmlToDictionary(const QString& xml) {
    KeyedList<> elements(Qt::CaseSensitive);
    qsizetype from = 0;
    while (const auto element = FindElement(xml, from)) {
        elements.Set(element->name, ContentOf(xml, *element));
        // Going on inside the element finds the nested ones: "<a><b>1</b></a>" gives `a` with
        // "<b>1</b>" and `b` with "1".
        from = element->start;
    }
    return elements;
}

QString GetXmlTagValue(const QString& xml, const QString& tag) {
    // The tag may be given as "ID" or as "<ID>".
    const QString name = IsEnclosedOnce(tag, u"<", u">") ? tag.sliced(1).chopped(1) : tag;
    return TrimAll(
        GetTextBetween(xml, QString(u'<' + name + u'>'), QString(u"</"_s + name + u'>')));
}

QString GetFirstXmlTagName(const QString& xml) {
    // An end tag at the start is passed over once, and the "/" of an empty element such as "<ID/>"
    // is cut off.
    QString name = GetTextAfter(xml, u"<");
    if (name.startsWith(u'/'))
        name = GetTextAfter(name, u"<");
    name = GetTextBefore(name, u">", {.whole = true});
    return name.endsWith(u'/') ? name.chopped(1).trimmed() : name;
}

QString RecordsetToXml(Recordset* rows, const RecordsetXmlOptions& options) {
    QString xml;
    if (RecordsetIsOpen(rows) && options.onlyCurrentRecord) {
        // Reads the caller's rows directly because their position says which record is meant; the
        // other branch walks a clone and leaves that position alone.
        xml = RecordText(*rows, options);
    } else if (RecordsetIsOpen(rows)) {
        for (const auto all = rows->Clone(); !all->Eof(); all->MoveNext())
            xml += RecordText(*all, options);
    }
    // With a root tag its pair is written even when there are no records. Without one the result
    // can be empty, and then it gets no declaration either.
    if (!options.rootTag.isEmpty())
        xml = u'<' + options.rootTag + u">\r\n"_s + xml + u"</"_s + options.rootTag + u'>';
    else
        xml = CutSuffix(xml, u"\r\n").trimmed();
    return xml.isEmpty() || !options.withDeclaration ? xml : declaration.toString() + xml;
}

QString GetRecordsetXml(Recordset* rows, const QString& rootTag, const QString& recordTag) {
    return RecordsetToXml(rows,
                          {.rootTag = rootTag, .recordTag = recordTag, .onlyCurrentRecord = true});
}
