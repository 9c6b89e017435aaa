/*
 * Splits, joins and filters lists of texts, and picks the column that best tells rows apart. The
 * functions share no state and work on copies, so the caller's lists stay as they were. Null and
 * empty texts count as the same, as Qt compares them equal.
 */
#include "util/text/lists.h"

#include "util/text/patterns.h"

#include <QSet>

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

QString DetectListSeparator(const QString& listText, const QString& fallback) {
    const qsizetype pairs = listText.count(u"\r\n");
    // The CR of each CR LF is taken off, so that it isn't counted twice.
    const qsizetype returns = listText.count(u'\r') - pairs;
    const qsizetype tildes = listText.count(u'~');
    // On a tie, CR LF goes before CR, and CR before "~". If all counts are 0, the weaker
    // separators below are tried.
    if (const qsizetype most = std::max({pairs, returns, tildes}))
        return pairs == most ? u"\r\n"_s : returns == most ? u"\r"_s : u"~"_s;

    const qsizetype semicolons = listText.count(u';');
    const qsizetype commas = listText.count(u',');
    if (semicolons == 0 && commas == 0)
        return fallback;
    // A tie goes to the semicolon: "a, b; c" is split at ";".
    if (semicolons >= commas)
        return u";"_s;
    // One comma without a blank, as in "a, b,c", is enough to give ",". The blank then stays with
    // the item.
    return listText.count(u", ") == commas ? u", "_s : u","_s;
}

QString GetListPartLike(const QString& list, QStringView pattern, const QString& separator,
                        bool last) {
    QStringList items = list.split(separator);
    // Reversed, the list gives its last match first, so one loop serves both directions.
    if (last)
        std::ranges::reverse(items);
    for (const QString& item : items)
        if (IsLike(item.trimmed(), pattern))
            return item.trimmed();
    return {};
}

QString JoinNonEmpty(const QStringList& texts, const QString& separator) {
    QStringList present = texts;
    present.removeAll(QString());
    return present.join(separator);
}

QString AppendAllOrNothing(const QString& base, const QStringList& parts) {
    if (base.isEmpty() || parts.contains(QString()))
        return {};
    // The blanks within stay; only the ends of the joined text are trimmed.
    return (base + parts.join(QString())).trimmed();
}

QString ExcludeArrayItems(const QStringList& items, const QStringList& excludedItems) {
    QStringList kept = items;
    // Items are emptied instead of removed, so "a", "b", "c" without "b" give "a  c" with two
    // blanks.
    for (QString& item : kept)
        if (excludedItems.contains(item))
            item.clear();
    return kept.join(u' ');
}

qsizetype FindNamingColumn(const QList<QStringList>& columns) {
    std::vector<qsizetype> counts;
    // Repeated texts count once, and an empty cell counts as a text like others.
    for (const QStringList& texts : columns)
        counts.push_back(QSet<QString>(texts.begin(), texts.end()).size());
    const auto most = std::ranges::max_element(counts);
    // This happens only when there are no columns at all.
    if (most == counts.end())
        return -1;
    // With 4, 10 and 12 different texts, 4 * 2 is less than 12 but 10 * 2 isn't, so the result is
    // 1. The search can't fail, because the most varied column meets the condition itself.
    return std::ranges::find_if(counts, [most](qsizetype count) { return count * 2 >= *most; }) -
           counts.begin();
}
