#pragma once

#include "util/values/compare.h"

#include <QString>

#include <string>
#include <unordered_map>
#include <vector>

/// Values by name, in the order in which the names were added. By default names that differ only in
/// letter case are the same, by the database's rules (Cyrillic included).
template <class T = QString>
class KeyedList {
public:
    struct Item {
        QString key;
        T value;
    };

    explicit KeyedList(Qt::CaseSensitivity caseSensitivity = Qt::CaseInsensitive)
        : m_caseSensitivity(caseSensitivity) {}

    bool Contains(const QString& key) const { return m_places.contains(Folded(key)); }
    T Value(const QString& key, const T& defaultValue = {}) const {
        const auto place = m_places.find(Folded(key));
        return place == m_places.end() ? defaultValue : m_items[place->second].value;
    }

    /// Returns false, and keeps the old value, when the name is in the list already.
    bool Add(const QString& key, const T& value) {
        const bool isNew = m_places.try_emplace(Folded(key), m_items.size()).second;
        if (isNew)
            m_items.push_back({key, value});
        return isNew;
    }
    /// Adds the name or replaces its value. A name that is in the list already keeps its position.
    void Set(const QString& key, const T& value) {
        if (!Add(key, value))
            m_items[m_places[Folded(key)]].value = value;
    }
    bool Remove(const QString& key) {
        const auto found = m_places.find(Folded(key));
        if (found == m_places.end())
            return false;
        const size_t removed = found->second;
        m_places.erase(found);
        m_items.erase(m_items.begin() + removed);
        for (auto& [name, place] : m_places)
            place -= place > removed;
        return true;
    }
    void Clear() {
        m_items.clear();
        m_places.clear();
    }

    qsizetype Count() const { return qsizetype(m_items.size()); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

private:
    std::string Folded(const QString& key) const {
        const std::string text = key.toStdString();
        if (m_caseSensitivity == Qt::CaseSensitive)
            return text;
        std::string folded;
        Values::AppendSortKey(text, folded);
        return folded;
    }

    Qt::CaseSensitivity m_caseSensitivity;
    std::vector<Item> m_items;
    std::unordered_map<std::string, size_t> m_places;
};

/// Adds the items "name|value" of a text to the list, and replaces the values of names that it has
/// already. "~" separates the items, or line ends when the text has no "~". "," and ";" never do,
/// since values contain them ("Адрес|Ржев, Ленина 5").
void TextToDictionary(KeyedList<>& dictionary, const QString& text);
QString DictionaryToText(const KeyedList<>& dictionary, const QString& nameSeparator,
                         const QString& itemSeparator);
