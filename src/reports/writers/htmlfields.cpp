#include "reports/writers/htmlfields.h"

#include "db/cdb.h"
#include "reports/writers/htmltable.h"
#include "reports/writers/htmltext.h"
#include "util/messages.h"
#include "util/text/russian.h"
#include "util/values/value.h"

using namespace Qt::StringLiterals;

namespace {

constexpr double NoticeSeconds = 1.5;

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

/// Scripts, styles and prose have square brackets too, so only what looks like a name is told.
void TellUnresolved(const QString& name) {
    if (name.size() < 3 || name.size() > 15 || name.contains(u' ') || name.contains(u':'))
        return;
    const bool isTable = name.startsWith(u"tbl", Qt::CaseInsensitive) ||
                         name.startsWith(u"qdf", Qt::CaseInsensitive);
    Messages::Installed().ShowStatus(
        u"Закладка \"%1\" не обработана (%2)"_s.arg(
            name, isTable ? u"не найдена такая таблица"_s : u"не найдено такое поле"_s),
        NoticeSeconds);
}

}  // namespace

QString HtmlFieldFiller::Fill(QStringView text, std::optional<qint64> row) {
    QString filled;
    for (;;) {
        const qsizetype open = text.indexOf(u'[');
        const qsizetype close = open < 0 ? -1 : text.indexOf(u']', open);
        if (close < 0)
            return filled.append(text);
        filled += text.first(open);
        const QString placeholder = text.sliced(open, close + 1 - open).toString();
        filled +=
            Resolve(placeholder.sliced(1).chopped(1).trimmed(), filled, row).value_or(placeholder);
        text = text.sliced(close + 1);
    }
}

std::optional<QString> HtmlFieldFiller::Resolve(QString name, QStringView before,
                                                std::optional<qint64> row) {
    const bool inWords = CutWordsEnding(name);
    if (name.isEmpty())
        return {};
    if (name == m_table.rows.Table())
        return GetTableDataHtml(ReportTable::Plain(m_table.rows),
                                {.ownTable = !EndsInsideHtmlTable(before)});
    const SourceColumn* column = m_table.rows.FindColumn(name);
    if (!column)
        return Constant(name);

    const QVariant value = row ? m_table.rows.Value(*row, *column) : Values::Null();
    const QString text =
        inWords ? AmountInWords(Values::ToText(value), {.zeroKopecks = true, .roubleWord = true})
                : column->Text(value);
    // An empty cell would lose its borders.
    return text.isEmpty() ? u"&nbsp;"_s : EscapeHtml(text);
}

std::optional<QString> HtmlFieldFiller::Constant(const QString& name) {
    if (!m_constants.contains(name)) {
        m_constants[name] = EscapeHtml(CDb::Instance().GetGlobalConstant(name));
        if (m_constants[name].isEmpty())
            TellUnresolved(name);
    }
    const QString value = m_constants[name];
    return value.isEmpty() ? std::nullopt : std::optional(value);
}
