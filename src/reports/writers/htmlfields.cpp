/*
 * Replaces names in square brackets in an HTML template with data. Fill scans the text from left
 * to right and hands a single name to Resolve, or a table and field pair to FieldOfTable. Resolve
 * tries the report's own table, a field, a sub-table and a global constant, in that order. An
 * optional without a value means that nothing matched, and Fill then copies the brackets as
 * written; a blank or empty text counts as an answer. The object remembers constants and reported
 * names between calls.
 */
#include "reports/writers/htmlfields.h"

#include "db/cdb.h"
#include "db/dictionary.h"
#include "db/tables/tables.h"
#include "reports/writers/htmltext.h"
#include "util/messages.h"
#include "util/text/russian.h"
#include "util/values/clock.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

constexpr double NoticeSeconds = 1.5;
const QString Blank = u"&nbsp;"_s;

/// Returns whether the name had an ending that asks for words.
bool CutWordsEnding(QString& name) {
    for (const QStringView ending : {u"_прописью", u"_spell"}) {
        if (name.endsWith(ending, Qt::CaseInsensitive)) {
            name.chop(ending.size());
            return true;
        }
    }
    return false;
}

/// Returns nothing when the rows have no such field.
std::optional<QString> FieldHtml(const RowSource& rows, const std::optional<SourceRecord>& record,
                                 QString name) {
    // The ending is cut from a copy, so the caller's name keeps it for later lookups. A name that
    // was nothing but the ending becomes empty and matches no column.
    const bool inWords = CutWordsEnding(name);
    const SourceColumn* column = name.isEmpty() ? nullptr : rows.FindColumn(name);
    if (!column)
        return {};
    // A missing record or a binary column gives null, so the field is still found but no binary
    // data reaches the page.
    const QVariant value = record && !column->IsBinary() ? record->Value(*column) : Values::Null();
    const QString text =
        inWords ? AmountInWords(Values::ToText(value), {.zeroKopecks = true, .roubleWord = true})
                : column->Text(value).trimmed();
    // An empty cell would lose its borders.
    return text.isEmpty() ? Blank : EscapeHtml(text);
}

}  // namespace

QString HtmlFieldFiller::Fill(QStringView text, const Record& record) {
    constexpr QStringView divider = u"].[";
    QString filled;
    for (;;) {
        const qsizetype open = text.indexOf(u'[');
        qsizetype close = open < 0 ? -1 : text.indexOf(u']', open);
        // An opening bracket that is never closed ends the search, and the rest is copied
        // unchanged.
        if (close < 0)
            return filled.append(text);
        filled += text.first(open);
        const auto between = [&](qsizetype left, qsizetype right) {
            return text.sliced(left + 1, right - left - 1).trimmed().toString();
        };
        const QString name = between(open, close);
        // In "[tblA].[B]" the first bracket closes at 5 and the second at 9. The name before the
        // divider is "tblA", and the field starts after the bracket at 5 + 3 - 1 = 7, which gives
        // "B".
        const qsizetype fieldEnd =
            text.sliced(close).startsWith(divider) ? text.indexOf(u']', close + 1) : -1;
        std::optional<QString> html;
        // "[Day].[Month]" is two fields with a dot between them.
        if (fieldEnd >= 0 && !m_rows.FindColumn(name) && TableExists(name)) {
            html = FieldOfTable(name, between(close + divider.size() - 1, fieldEnd), record);
            // Moves the end to the second closing bracket, so the pair is replaced, or left as
            // written, as a whole.
            close = fieldEnd;
        } else {
            html = Resolve(name, filled, record);
        }
        filled += html ? QStringView(*html) : text.sliced(open, close + 1 - open);
        text = text.sliced(close + 1);
    }
}

QString HtmlFieldFiller::Table(const RowSource& rows, QStringView before) const {
    HtmlTableOptions options = m_tables;
    options.ownTable = !EndsInsideHtmlTable(before);
    return GetTableDataHtml(ReportTable::Plain(rows), options);
}

std::optional<QString> HtmlFieldFiller::Resolve(const QString& name, QStringView before,
                                                const Record& record) {
    if (name.isEmpty())
        return {};
    if (name == m_rows.Table())
        return Table(m_rows, before);
    if (const std::optional<QString> field = FieldHtml(m_rows, record, name))
        return field;
    // Without a record the sub-table's name is replaced by an empty text, not by nothing, so its
    // brackets don't stay on the page.
    if (const SourceSubTable* subTable = m_rows.FindSubTable(name))
        return record ? Table(record->SubRows(*subTable), before) : u""_s;
    QString bare = name;
    CutWordsEnding(bare);
    return Constant(bare);
}

std::optional<QString> HtmlFieldFiller::FieldOfTable(const QString& table, const QString& field,
                                                     const Record& record) {
    // This comes before the lookups, so a pair is blank without a record even if its field doesn't
    // exist, and no notice is shown.
    if (!record)
        return Blank;
    std::optional<QString> html;
    if (table == m_rows.Table() || table == PairName(m_rows.Table())) {
        html = FieldHtml(m_rows, record, field);
    } else {
        // A sub-table gives the field from its rows' current one. Other names are tried as a
        // joined record.
        const SourceSubTable* subTable = m_rows.FindSubTable(table);
        if (const std::optional<RowSource> rows =
                subTable ? record->SubRows(*subTable) : record->Joined(table))
            html = FieldHtml(*rows, rows->Current(), field);
    }
    if (!html)
        TellUnresolved(field);
    return html;
}

// Each name is looked up once and its result kept, even an empty one. A constant with a value wins
// over the built-in "Time", which is not stored, so each use reads the clock again.
std::optional<QString> HtmlFieldFiller::Constant(const QString& name) {
    if (!m_constants.contains(name))
        m_constants[name] = EscapeHtml(CDb::Instance().GetGlobalConstant(name));
    if (const QString value = m_constants[name]; !value.isEmpty())
        return value;
    if (name == u"Time")
        return u" &nbsp;"_s + Values::ToText(Values::Now());
    if (GetConstantsDictionary().Contains(name)) {
        // Storing the blank makes the next call return at the check above, so the notice is shown
        // once.
        m_constants[name] = Blank;
        Messages::Installed().ShowStatus(
            u"Не заполнена глобальная константа \"%1\" (меню \"Сервис\", \"Глобальные "
            u"константы...\")"_s.arg(name),
            NoticeSeconds);
        return Blank;
    }
    TellUnresolved(name);
    return {};
}

/// Scripts, styles and prose have square brackets too, so only what looks like a name is told.
void HtmlFieldFiller::TellUnresolved(const QString& name) {
    if (name.size() < 3 || name.size() > 15 || name.contains(u' ') || name.contains(u':') ||
        m_told.contains(name))
        return;
    m_told += name;
    const bool isTable = name.startsWith(u"tbl", Qt::CaseInsensitive) ||
                         name.startsWith(u"qdf", Qt::CaseInsensitive);
    Messages::Installed().ShowStatus(
        u"Закладка \"%1\" не обработана (%2)"_s.arg(
            name, isTable ? u"не найдена такая таблица"_s : u"не найдено такое поле"_s),
        NoticeSeconds);
}
