/*
 * Builds a new recordset from XML that is laid out in lines, without a general XML parser. One of
 * two readers, for values in elements or in attributes, gathers the texts in a TextTable.
 * XmlToRecordset then makes a field of each column, opens the recordset and adds the records one
 * by one. Fields are appended before Open, so the whole text is read before the first row is
 * added.
 */
#include "db/currenterror.h"
#include "db/rows/delimitedrows.h"
#include "db/rows/formstate.h"
#include "db/rows/navigation.h"
#include "util/values/adotype.h"

#include <QRegularExpression>

#include <vector>

using namespace Qt::StringLiterals;

namespace {

// Columns stand in the order in which they are first met, and a record may have cells for just
// some of them.
struct TextTable {
    struct Cell {
        QString column;
        QString value;
    };
    using Record = std::vector<Cell>;

    QStringList columns;
    std::vector<Record> records;
};

/// The letters and what lies between "Z" and "a".
bool IsNameChar(QChar character) {
    return character >= u'A' && character <= u'z';
}

/// The name in the start tag with which the line begins.
QString StartTagName(const QString& line) {
    const qsizetype close = line.indexOf(u'>');
    // The name needs at least two characters, since `close > 2` leaves out "<a>". The test of its
    // last character rejects "<Row />" and tags that end in a quoted attribute, and the test of
    // its first rejects "</Row>".
    const QString name = line.startsWith(u'<') && close > 2 ? line.sliced(1, close - 1) : QString();
    const bool isName = !name.isEmpty() && IsNameChar(name.front()) && IsNameChar(name.back());
    return isName ? name : QString();
}

TextTable ReadElements(const QString& xml) {
    TextTable table;
    bool isInRecord = false;
    for (qsizetype from = 0, end = 0; from < xml.size(); from = end + 1) {
        end = xml.indexOf(u'\n', from);
        if (end < 0)
            end = xml.size();
        const QString line = xml.sliced(from, end - from).trimmed();
        const QString name = StartTagName(line);
        if (name.isEmpty()) {
            isInRecord &= !line.startsWith(u"</");
            continue;
        }
        // A tag alone on its line begins a record; in a record with fields, a value on lines below.
        const bool hasFields = isInRecord && !table.records.back().empty();
        // An outer tag begins a record too, and a row tag below it keeps that record while it is
        // empty: "<Data>", "<Row>", "<City>Rome</City>" give one record. After "</Row>" the next
        // "<Row>" begins another.
        if (line.size() == name.size() + 2 && !hasFields) {
            if (!isInRecord)
                table.records.emplace_back();
            isInRecord = true;
            continue;
        }
        const qsizetype start = xml.indexOf(u'>', from) + 1;
        const qsizetype endTag = xml.indexOf(u"</"_s + name + u'>', start);
        // A value may run over several lines, so reading then goes on behind the "<" of its end
        // tag. What is left, "/Note>", doesn't look like a closing tag, and the record stays open.
        end = std::max(end, endTag);
        if (!table.columns.contains(name, Qt::CaseInsensitive))
            table.columns += name;
        // A value outside a record still gives its column but is itself dropped. Without an end
        // tag the rest of the line is the value.
        if (isInRecord)
            table.records.back().push_back({name, endTag < 0 ? line.sliced(name.size() + 2)
                                                             : xml.sliced(start, endTag - start)});
    }
    return table;
}

TextTable ReadAttributes(const QString& xml) {
    // The element must stand on one line and end in " />". One without attributes still gives an
    // empty record.
    static const QRegularExpression record(u"^\\s*<[A-z][^\\n]* />\\s*$"_s,
                                           QRegularExpression::MultilineOption);
    static const QRegularExpression attribute(u" ([^\\s=\"]+)=\"([^\"]*)\""_s);
    TextTable table;
    for (const auto& line : record.globalMatch(xml)) {
        TextTable::Record& cells = table.records.emplace_back();
        for (const auto& cell : attribute.globalMatch(line.captured())) {
            cells.push_back({cell.captured(1), cell.captured(2)});
            if (!table.columns.contains(cell.captured(1), Qt::CaseInsensitive))
                table.columns += cell.captured(1);
        }
    }
    return table;
}

}  // namespace

std::unique_ptr<Recordset> XmlToRecordset(const QString& xml, bool attributeForm) {
    CurrentError::Last().Clear();
    const TextTable table = attributeForm ? ReadAttributes(xml) : ReadElements(xml);
    auto rows = std::make_unique<Recordset>();
    // Without columns the recordset is returned unopened.
    if (table.columns.isEmpty())
        return rows;
    for (const QString& column : table.columns)
        rows->AppendField(column, GetFieldTypeByName(column));
    rows->Open();
    for (const TextTable::Record& record : table.records) {
        rows->AddNew();
        // A text field for which the record has no cell is thus saved as an empty text.
        for (int i = 0; i < rows->FieldCount(); ++i)
            if (Ado::IsText(rows->Fields(i).Type()))
                rows->Fields(i).SetValue(u""_s);
        for (const TextTable::Cell& cell : record)
            // What the column can't hold is left out.
            Step([&] { rows->Fields(cell.column).SetValue(cell.value); });
        rows->Update();
    }
    RecordsetMoveFirst(rows.get());
    return rows;
}
