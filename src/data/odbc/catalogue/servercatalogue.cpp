#include "data/odbc/catalogue/servercatalogue.h"

#include "data/indexnames.h"
#include "data/jet/parser.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int unlimitedTextSize = 536870910;
/// A text column of at least this length counts as a long text.
constexpr int longTextLength = 4000;

/// Removes comments, which the program's SQL parser does not know.
QString WithoutComments(const QString& sql) {
    static const QRegularExpression piece(
        uR"(('[^']*'|"[^"]*"|\[[^\]]*\])|--[^\n]*|(/\*(?:[^*/]++|(?2)|\*(?!/)|/)*+\*/))"_s);
    QString rest;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : piece.globalMatch(sql)) {
        if (match.hasCaptured(1))
            continue;
        rest += sql.sliced(done, match.capturedStart() - done) + u' ';
        done = match.capturedEnd();
    }
    return rest + sql.sliced(done);
}

/// Returns what follows the AS of a CREATE VIEW statement.
QString SelectOfView(const QString& definition) {
    const Jet::Tokens tokens(definition);
    for (size_t i = 0; i + 1 < tokens.Size(); ++i) {
        if (!tokens.IsWord(tokens[i], u"AS"))
            continue;
        const QString select = definition.sliced(tokens[i + 1].start).trimmed();
        return select.endsWith(u';') ? select.chopped(1) : select;
    }
    return definition;
}

/// Removes the parentheses that the server puts round a default, and puts a text into double
/// quotes.
QString ToJetDefault(const QString& outline) {
    const Jet::Tokens tokens(outline);
    size_t first = 0;
    size_t end = tokens.Size() - 1;
    const auto isEnclosed = [&] {
        int depth = 0;
        for (size_t i = first; i < end; ++i) {
            depth += tokens.IsSymbol(tokens[i], u"(") - tokens.IsSymbol(tokens[i], u")");
            if (depth == 0)
                return i > first && i + 1 == end;
        }
        return false;
    };
    for (; isEnclosed(); --end)
        ++first;
    if (end == first + 1 && tokens[first].kind == Jet::Token::Kind::Text)
        return u'"' + tokens.Value(tokens[first]).replace(u'"', u"\"\""_s) + u'"';
    return outline.first(tokens[end].start).sliced(tokens[first].start).trimmed();
}

}  // namespace

void ServerCatalogue::Refresh() const {
    Entries entries;
    for (const OdbcRow& row : m_link.Run(m_link.Texts().objects).rows) {
        const QString name = row[0].toString();
        entries[name.toCaseFolded()] = {name, row[1].toBool(), row[2].toString()};
    }
    if (m_version == m_link.SchemaVersion()) {
        const auto isSame = [](const auto& left, const auto& right) {
            return left.second.name == right.second.name && left.second.stamp == right.second.stamp;
        };
        if (std::ranges::equal(entries, m_entries, isSame))
            return;
        m_link.NoteSchemaChange();
    }
    if (m_holds > 0)
        m_outdated.push_back(std::move(m_entries));
    m_entries = std::move(entries);
    m_version = m_link.SchemaVersion();
}

void ServerCatalogue::Release() {
    if (--m_holds == 0)
        m_outdated.clear();
}

ServerCatalogue::Entry* ServerCatalogue::Find(QStringView name) const {
    const QString key = name.toString().toCaseFolded();
    if (m_version != m_link.SchemaVersion() || (!key.isEmpty() && !m_entries.contains(key)))
        Refresh();
    const auto found = m_entries.find(key);
    return found == m_entries.end() ? nullptr : &found->second;
}

std::vector<CatalogueTable> ServerCatalogue::Tables() const {
    Refresh();
    std::vector<CatalogueTable> tables;
    for (const auto& [key, entry] : m_entries) {
        const QString kind = key.startsWith(u"msys") ? u"SYSTEM TABLE"_s : u"TABLE"_s;
        tables.push_back({entry.name, entry.isView ? u"VIEW"_s : kind});
    }
    std::ranges::sort(tables, [](const CatalogueTable& left, const CatalogueTable& right) {
        return Values::compareText(left.name, right.name) < 0;
    });
    return tables;
}

const SchemaTable* ServerCatalogue::FindTable(QStringView name) const {
    const Entry* entry = Find(name);
    return entry && !entry->isView ? FindTableOrView(name) : nullptr;
}

const SchemaTable* ServerCatalogue::FindTableOrView(QStringView name) const {
    Entry* entry = Find(name);
    if (entry && !entry->table)
        entry->table = ReadTable(*entry);
    return entry ? &*entry->table : nullptr;
}

const SchemaView* ServerCatalogue::FindView(QStringView name) const {
    Entry* entry = Find(name);
    if (!entry || !entry->isView)
        return nullptr;
    if (!entry->view)
        entry->view = ReadView(entry->name);
    return &*entry->view;
}

SchemaColumn ServerCatalogue::ColumnOfType(const QString& type, int length) const {
    const auto& types = m_link.Texts().types;
    const auto found = std::ranges::find(types, QStringView(type), &ServerTexts::Type::word);
    const int adoType = found == types.end() ? Ado::VarWChar : found->adoType;
    if (Ado::IsText(adoType)) {
        const bool isUnlimited = length < 0 || adoType == Ado::LongVarWChar;
        return isUnlimited ? SchemaColumn{.type = Ado::LongVarWChar, .size = unlimitedTextSize}
                           : SchemaColumn{.type = adoType, .size = length};
    }
    const int size = adoType == Ado::LongVarBinary                         ? 0
                     : adoType == Ado::Boolean || adoType == Ado::SmallInt ? 2
                     : adoType == Ado::Integer || adoType == Ado::Single   ? 4
                                                                           : 8;
    return {.type = adoType, .size = size};
}

SchemaTable ServerCatalogue::ReadTable(const Entry& entry) const {
    const ServerTexts& texts = m_link.Texts();
    SchemaTable table{.name = entry.name};
    for (const OdbcRow& row : m_link.Run(texts.columns, {entry.name}).rows) {
        SchemaColumn column = ColumnOfType(row[1].toString(), row[2].toInt());
        if (Ado::IsText(column.type) && column.size >= longTextLength)
            column.type = Ado::LongVarWChar;
        column.name = row[0].toString();
        column.counter = row[3].toBool();
        column.nullable = row[4].toBool();
        column.defaultValue = ToJetDefault(texts.outline(row[5].toString()));
        if (column.counter && !entry.isView)
            table.key = column.name;
        table.columns.push_back(column);
    }
    if (entry.isView)
        return table;
    for (const SchemaIndex& index : ReadIndexes(entry.name)) {
        const auto first =
            std::ranges::find(table.columns, index.columns.front(), &SchemaColumn::name);
        if (first == table.columns.end())
            continue;
        first->indexed = true;
        first->unique |= index.unique && index.columns.size() == 1;
    }
    return table;
}

SchemaView ServerCatalogue::ReadView(const QString& name) const {
    const ServerTexts& texts = m_link.Texts();
    const QString definition = m_link.Run(texts.viewDefinition, {name}).FirstValue().toString();
    SchemaView view{.name = name, .text = SelectOfView(WithoutComments(definition))};
    try {
        Jet::Statement parsed = Jet::Parse(Jet::Tokens(texts.outline(view.text)));
        if (auto* query = std::get_if<Jet::Query>(&parsed))
            view.query = std::make_shared<const Jet::Query>(std::move(*query));
    } catch (const DbError&) {
        // A view that was written with the server's own tools can still be read, but has no
        // `query`.
    }
    return view;
}

std::vector<SchemaIndex> ServerCatalogue::ReadIndexes(const QString& table) const {
    std::vector<SchemaIndex> indexes;
    for (const OdbcRow& row : m_link.Run(m_link.Texts().indexes, {table}).rows) {
        if (indexes.empty() || indexes.back().name != row[0].toString())
            indexes.push_back({row[0].toString(), row[1].toBool(), row[2].toBool()});
        indexes.back().columns += row[3].toString();
    }
    return indexes;
}

QString ServerCatalogue::ShortIndexName(const QString& table, const QString& stored) {
    const QString prefix = table + u'.';
    return stored.startsWith(prefix) ? stored.sliced(prefix.size()) : stored;
}

std::vector<CatalogueIndex> ServerCatalogue::Indexes(const QString& table) const {
    const Entry* entry = Find(table);
    if (!entry || entry->isView)
        throw DbError::NoTable(table);
    std::vector<CatalogueIndex> indexes;
    for (const SchemaIndex& index : ReadIndexes(entry->name)) {
        const QString name = ShortIndexName(entry->name, index.name);
        if (!IsAutomaticIndex(name))
            indexes.push_back({index.primary ? u"PrimaryKey"_s : name, index.unique, index.primary,
                               index.columns});
    }
    return indexes;
}
