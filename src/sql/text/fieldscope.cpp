#include "sql/text/fieldscope.h"

#include "util/values/compare.h"

#include <algorithm>

namespace {

std::optional<FieldUse> FieldAt(const SqlText& text, size_t index) {
    const auto follows = [&](QStringView symbol) {
        return index > 0 && text.IsSymbol(index - 1, symbol);
    };
    const auto followsWord = [&](QStringView word) {
        return index > 0 && text.IsWord(index - 1, word);
    };
    const bool isQualified = index > 1 && follows(u".");
    const bool isStar = text.IsSymbol(index, u"*") &&
                        (isQualified || index == 0 || follows(u",") || followsWord(u"SELECT"));
    const bool isField = text[index].IsName() && !text.IsSymbol(index + 1, u".") &&
                         !text.IsSymbol(index + 1, u"(") && !followsWord(u"AS");
    const bool marksUnicode = text.IsWord(index, u"N") &&
                              text[index + 1].kind == Jet::Token::Kind::Text &&
                              text[index + 1].start == text.EndOf(index);
    if ((!isStar && !isField) || marksUnicode)
        return {};
    // The views of a server may also contain the schema: dbo.tblMain.ID.
    const bool hasSchema = isQualified && index > 3 && text.IsSymbol(index - 3, u".");
    return FieldUse{.range = {index - (hasSchema     ? 4
                                       : isQualified ? 2
                                                     : 0),
                              index + 1},
                    .qualifier = isQualified ? text.Value(index - 2) : QString(),
                    .field = text.Value(index)};
}

}  // namespace

FieldScope::FieldScope(std::vector<JoinedTable> tables, const FieldsOfTable& fieldsOf)
    : m_fieldsOf(fieldsOf) {
    for (JoinedTable& table : tables) {
        QStringList fields = fieldsOf ? fieldsOf(table.table) : QStringList();
        m_tables.emplace_back(std::move(table), std::move(fields));
    }
}

std::vector<FieldScope::Table>::const_iterator FieldScope::FindOwner(const QString& qualifier,
                                                                     const QString& field) const {
    return std::ranges::find_if(m_tables, [&](const Table& each) {
        const auto& [table, fields] = each;
        return qualifier.isEmpty() ? fields.contains(field, Qt::CaseInsensitive)
                                   : Values::SameText(table.Qualifier(), qualifier);
    });
}

std::optional<JoinedTable> FieldScope::OwnerOf(const QString& qualifier,
                                               const QString& field) const {
    const auto owner = FindOwner(qualifier, field);
    return owner == m_tables.end() ? std::nullopt : std::optional(owner->first);
}

std::vector<FieldUse> FieldScope::FindUses(const SqlText& text) const {
    std::vector<FieldUse> uses;
    FindUses(text, {0, text.Size() - 1}, uses);
    return uses;
}

void FieldScope::FindUses(const SqlText& text, TokenRange range,
                          std::vector<FieldUse>& uses) const {
    for (size_t i = range.begin; i < range.end; ++i) {
        if (text.IsSubselect(i) && !text.Inside(i).IsEmpty()) {
            const TokenRange select = text.Inside(i);
            FieldScope inner(GetJoinedTables(text.Written(select)), m_fieldsOf);
            inner.m_innerTables = inner.m_tables.size() + m_innerTables;
            inner.m_tables.insert(inner.m_tables.end(), m_tables.begin(), m_tables.end());
            inner.FindUses(text, select, uses);
            i = select.end;
        } else if (std::optional<FieldUse> use = FieldAt(text, i)) {
            const auto owner = FindOwner(use->qualifier, use->field);
            if (owner != m_tables.end())
                use->owner = owner->first;
            const bool isStarAlone = use->field == u"*" && use->qualifier.isEmpty();
            use->isInner =
                isStarAlone ? m_innerTables > 0 : size_t(owner - m_tables.begin()) < m_innerTables;
            uses.push_back(std::move(*use));
        }
    }
}
