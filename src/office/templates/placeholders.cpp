/*
 * Finds what a name in a template stands for by trying one lookup after another and taking the
 * first that answers. The words ending is cut and hidden names are refused first; then come
 * sub-tables, joined tables, the record's own fields and global constants. Looser spellings follow
 * the exact one, and a sub-table's list with blank columns comes last. The order matters, since an
 * early match shadows the later ones. The rows of a sub-table are read once and shared by the
 * lookups of one resolver.
 */
#include "office/templates/placeholders.h"

#include "db/dictionary.h"
#include "db/settings/visibletabs.h"
#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "db/users/rights.h"
#include "util/text/russian.h"
#include "util/text/trim.h"
#include "util/values/value.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Result = std::optional<Placeholder>;

const QString FooterEnding = u"_Footer"_s;

QString WithoutWordsEnding(const QString& name) {
    return CutAnySuffix(name, false, {u"_прописью"_s, u"_spell"_s});
}

bool HasNumberedPart(const QString& name) {
    static const QRegularExpression numbered(uR"(_\d)"_s);
    return name.contains(numbered);
}

QString WithBlanks(QString name) {
    return name.replace(u'_', u' ');
}

PlaceholderValue Plain(const QString& text) {
    return {text, text};
}

PlaceholderValue Money(const QVariant& amount) {
    return Plain(AmountInWords(Values::ToText(amount), {.zeroKopecks = true, .roubleWord = true}));
}

// The words ending is ignored for an empty value, a picture and a yes/no column. Any other type,
// text included, goes to `Money` and loses its column.
PlaceholderValue FieldValue(const SourceColumn& column, const QVariant& value, bool inWords) {
    if (inWords && Values::HasValue(value) && !column.IsBinary() && column.type != Ado::Boolean)
        return Money(value);
    return {column.Text(value), value, column};
}

/// The field of the current row; empty when there are no rows.
Result CurrentValue(const RowSource& rows, const QString& field, bool inWords) {
    const SourceColumn* column = rows.FindColumn(field);
    if (!column)
        return {};
    // A missing column gives no result, so the search goes on elsewhere. A column without a
    // current row gives an empty value, which counts as found and ends the search.
    const std::optional<SourceRecord> record = rows.Current();
    return FieldValue(*column, record ? record->Value(*column) : QVariant(), inWords);
}

Result Total(const RowSource& rows, const QString& field, bool inWords) {
    const SourceColumn* column = rows.FindColumn(field);
    if (!column)
        return {};
    const Footer* footer = FindFooter(rows.Totals(), column->field);
    if (footer && inWords && Values::HasValue(footer->value))
        return Money(footer->value);
    // One total of a number column is a number; anything else is what the grid shows.
    if (footer && footer->texts.size() == 1 && Ado::IsNumber(column->type) &&
        column->Text(footer->value) == footer->Text())
        return PlaceholderValue{footer->Text(), footer->value, *column};
    // Reached with several totals, a column that isn't a number, or no footer at all. The name
    // still counts as found, and `value` is just the text.
    return Plain(rows.FooterText(*column));
}

bool HasTab(const QString& table) {
    if (!TableExists(table))
        return false;
    const QStringList tabs = GetVisibleTabs().others << u"qdfMain"_s;
    return tabs.contains(table) || tabs.contains(PairName(table));
}

Result AsFallback(Result found) {
    if (auto* rows = found ? std::get_if<PlaceholderRows>(&*found) : nullptr)
        rows->byFallback = true;
    return found;
}

}  // namespace

PlaceholderRows PlaceholderRows::Whole(const RowSource& rows) {
    const std::vector<SourceColumn> visible = rows.VisibleColumns();
    return {rows, {visible.begin(), visible.end()}};
}

PlaceholderResolver::PlaceholderResolver(const SourceRecord& record) : m_record(record) {
    for (const QString& field : GetHiddenFields(record.DbTable()))
        m_hiddenNames << field << CaptionOf(record.DbTable(), field);
}

bool PlaceholderResolver::IsHidden(const QString& name) const {
    // A visible column may share its caption with a hidden one. While the record's source finds a
    // column by that name, the name isn't hidden.
    const auto hidden = [&](const QString& each) {
        return m_hiddenNames.contains(each, Qt::CaseInsensitive) &&
               !m_record.Source().FindColumn(each);
    };
    if (hidden(name) || hidden(WithBlanks(name)))
        return true;

    // The fields that follow the name of a table.
    QStringList fields = WithBlanks(name).replace(u'.', u' ').split(u' ');
    // Both "tblExams.Price_Date" and "tblExams_Price_Date" split into "tblExams", "Price" and
    // "Date". One hidden field among them refuses the whole name; the form with "_" can then still
    // get its rows from `RowsWithBlanks`.
    const QString table = fields.takeFirst();
    const bool isOwn = table == m_record.DbTable() || table == PairName(m_record.DbTable());
    return !fields.isEmpty() && TableExists(table) &&
           std::ranges::any_of(fields, [&](const QString& field) {
               return (isOwn && hidden(field)) ||
                      (FieldExistsInTable(table, field) && IsFieldHidden(table, field));
           });
}

Result PlaceholderResolver::ResolveBookmark(const QString& bookmark) {
    Result found = AnyBookmark(bookmark);
    return found ? found : RowsWithBlanks(bookmark);
}

Result PlaceholderResolver::AnyBookmark(const QString& bookmark) {
    const QString name = WithoutWordsEnding(bookmark);
    if (IsHidden(name))
        return {};
    if (Result found = Bookmark(name, name != bookmark))
        return found;
    // "Price_прописью_2" has its words ending in the middle, so nothing was cut above. Here it
    // loses "_2", the loop cuts "_прописью" from the rest, and "Price" is sought in words.
    const QString fallbacks[] = {HasNumberedPart(name) ? name.section(u'_', 0, -2) : name,
                                 TrimTrailingDigits(name), WithBlanks(name)};
    for (const QString& fallback : fallbacks) {
        const QString bare = WithoutWordsEnding(fallback);
        if (IsHidden(bare))
            return {};
        // A caption of several words has no other way to be named, so it keeps its words ending.
        const bool inWords = bare != fallback || (name != bookmark && bare == WithBlanks(name));
        if (Result found = fallback == name ? Result() : Bookmark(bare, inWords))
            return AsFallback(found);
    }
    return {};
}

Result PlaceholderResolver::Bookmark(const QString& name, bool inWords) {
    const RowSource& source = m_record.Source();
    if (name == source.Table())
        return MainRows();

    const QString rest = name.section(u'_', 1);
    // Once the first part names a sub-table, the answer is final here: a list with an unknown
    // column gives nothing and isn't sought among the record's own fields.
    if (const SourceSubTable* subTable = source.FindSubTable(name.section(u'_', 0, 0))) {
        if (rest.endsWith(FooterEnding))
            return Total(SubRows(*subTable), rest.chopped(FooterEnding.size()), inWords);
        return SubTableRows(*subTable, rest);
    }
    // The blank serves names whose "_" were replaced: "tblCities Name" gives "tblCities" and
    // "Name". Without a divider the index is -1.
    const qsizetype divider = name.indexOf(name.contains(u'_') ? u'_' : u' ');
    if (divider > 0 && HasTab(name.left(divider)))
        return JoinedField(name.left(divider), name.mid(divider + 1), inWords);

    Result found = OwnField(name, inWords);
    // The name is cut at the first "_Footer", so "Price_Footer_2" still gives the total of
    // "Price".
    if (!found && name.contains(FooterEnding))
        found = Total(source, name.left(name.indexOf(FooterEnding)), inWords);
    if (!found)
        found = OwnField(name + u"Calc"_s, inWords);
    if (!found)
        found = SubTableField(name, true, inWords);
    return found ? found : Constant(name, inWords);
}

Result PlaceholderResolver::ResolveToken(const QString& token) {
    const QString name = WithoutWordsEnding(token);
    Result found = Token(name, name != token);
    return found ? found : RowsWithBlanks(name);
}

Result PlaceholderResolver::Token(const QString& token, bool inWords) {
    const RowSource& source = m_record.Source();
    if (token.isEmpty() || IsHidden(token))
        return {};
    if (token == source.Table())
        return MainRows();

    Result found;
    // Unlike in `Bookmark`, a miss here isn't final: the whole token is still tried as a field,
    // which suits a caption with a dot in it.
    if (token.contains(u'.'))
        found = TokenOfTable(token.section(u'.', 0, 0).trimmed(), token.section(u'.', 1).trimmed(),
                             inWords);
    else if (const SourceSubTable* subTable = source.FindSubTable(token.section(u'_', 0, 0)))
        found = SubTableRows(*subTable, token.section(u'_', 1));
    if (!found)
        found = OwnField(token, inWords);
    if (!found)
        found = SubTableField(token, false, inWords);
    if (!found)
        found = Constant(token, inWords);
    // Each round drops the last part, so "Price_2_3" becomes "Price_2" and then "Price". The
    // recursion ends because every call gets a name with fewer "_" than the one before.
    if (!found && HasNumberedPart(token)) {
        const QString shorter = token.section(u'_', 0, -2);
        const QString bare = WithoutWordsEnding(shorter);
        found = AsFallback(Token(bare, inWords || bare != shorter));
    }
    if (!found && token.contains(u'_'))
        found = AsFallback(Token(WithBlanks(token), inWords));
    return found;
}

Result PlaceholderResolver::TokenOfTable(const QString& table, const QString& field, bool inWords) {
    if (field != u"Count" && !field.endsWith(FooterEnding))
        return JoinedField(table, field, inWords);
    const std::optional<RowSource> rows = m_record.RowsOf(table);
    if (!rows)
        return {};
    if (field != u"Count")
        return Total(*rows, field.chopped(FooterEnding.size()).trimmed(), inWords);
    const QString count = QString::number(rows->RowCount());
    // The words of a count don't go through `Money`, which would add roubles to them.
    return inWords ? Plain(AmountInWords(count)) : PlaceholderValue{count, int(rows->RowCount())};
}

Result PlaceholderResolver::MainRows() const {
    PlaceholderRows rows = PlaceholderRows::Whole(m_record.Source());
    rows.isMainTable = true;
    return rows;
}

Result PlaceholderResolver::SubTableRows(const SourceSubTable& subTable, const QString& fieldList,
                                         bool mayLackColumns) {
    // Two numbers or more are needed: "2_3" picks columns by number, while the lone "2" of
    // "tblExams_2" is sought as a column's name. When that fails, the caller's fallback drops it
    // as the number of a repeat and gives the whole table.
    static const QRegularExpression numbers(uR"(^\d+(_\d+)+$)"_s);
    static const QRegularExpression dividers(u"[_, ]"_s);
    const RowSource& rows = SubRows(subTable);
    const QStringList items = fieldList.split(dividers, Qt::SkipEmptyParts);
    if (items.isEmpty())
        return PlaceholderRows::Whole(rows);

    const bool byNumber = fieldList.contains(numbers);
    PlaceholderRows chosen{rows, {}};
    QStringList lacking;
    for (const QString& item : items) {
        const SourceColumn* column =
            byNumber ? rows.ColumnByNumber(item.toInt()) : rows.FindColumn(item);
        if (!column && !byNumber)
            lacking += subTable.Table() + u'.' + item;
        // A number without a column gives a blank one and isn't counted as lacking, so a list of
        // numbers doesn't fail.
        chosen.columns.push_back(column ? std::optional(*column) : std::nullopt);
    }
    // With `mayLackColumns`, one missing name of three is left blank, but three of three give no
    // table.
    if (!lacking.isEmpty() && (!mayLackColumns || lacking.size() == items.size()))
        return {};
    // Noted only once the list is accepted, or failed attempts would be reported as blanks.
    m_blanks += lacking;
    return chosen;
}

/// For the list of a sub-table some of whose columns are hidden or were deleted.
Result PlaceholderResolver::RowsWithBlanks(const QString& name) {
    // This ending only makes the name of a bookmark unique.
    static const QRegularExpression number(uR"((_\d+)+$)"_s);
    const QString columns = name.section(u'_', 1).remove(number);
    const SourceSubTable* subTable = m_record.Source().FindSubTable(name.section(u'_', 0, 0));
    // A total is one value, so "Price_Footer" must not be read as the columns "Price" and
    // "Footer".
    return subTable && !columns.endsWith(FooterEnding) ? SubTableRows(*subTable, columns, true)
                                                       : Result();
}

Result PlaceholderResolver::JoinedField(const QString& table, const QString& field,
                                        bool inWords) const {
    const QString own = m_record.DbTable();
    if (table == own || table == PairName(own)) {
        // A hidden field of the own table stops here, or the joined rows could still give its
        // value.
        if (Result found = OwnField(field, inWords); found || IsHidden(field))
            return found;
    }
    const std::optional<RowSource> joined = m_record.Joined(table);
    return joined ? CurrentValue(*joined, field, inWords) : Result();
}

Result PlaceholderResolver::OwnField(const QString& name, bool inWords) const {
    const SourceColumn* column = m_record.Source().FindColumn(name);
    return column ? FieldValue(*column, m_record.Value(*column), inWords) : Result();
}

Result PlaceholderResolver::SubTableField(const QString& name, bool selectedFirst, bool inWords) {
    // With `selectedFirst` the selected sub-tables are searched before all of them; otherwise both
    // rounds cover all. The first one with such a column wins, even if it has no rows.
    for (const bool onlySelected : {selectedFirst, false})
        for (const SourceSubTable& subTable : m_record.Source().SubTables())
            if (subTable.selected || !onlySelected)
                if (Result found = CurrentValue(SubRows(subTable), name, inWords))
                    return found;
    return {};
}

Result PlaceholderResolver::Constant(const QString& name, bool inWords) {
    const QString text = CDb::Instance().GetGlobalConstant(name);
    if (!text.isEmpty())
        return inWords ? Money(text) : Plain(text);
    // A known constant without a value counts as found, with an empty text, and is noted among the
    // blanks. An unknown name gives no result, so that other spellings can be tried.
    if (!GetConstantsDictionary().Contains(name))
        return {};
    m_blanks += name;
    return Plain({});
}

const RowSource& PlaceholderResolver::SubRows(const SourceSubTable& subTable) {
    // A map keeps its elements in place, so references handed out earlier stay valid when more
    // rows are added. The key is an address, so `subTable` must belong to the source of `m_record`
    // and not be a copy.
    auto found = m_subRows.find(&subTable);
    if (found == m_subRows.end())
        found = m_subRows.emplace(&subTable, m_record.SubRows(subTable)).first;
    return found->second;
}
