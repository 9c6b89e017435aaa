/*
 * Finds the entries of a list that a typed text stands for, and builds and splits items of the
 * form "caption (name)". `AnswerFor` takes the candidates from `TextsFor` and decides whether they
 * amount to one answer, several or none. Both rest on `BeginsAsTyped`, which ignores letter case
 * and takes ё for е; the spelling with ё then narrows the candidates. `FindNamedItem` uses the
 * same comparison for whole items, names and captions.
 */
#include "util/text/listedtexts.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QChar Simple(QChar letter) {
    // Folding comes first, so that "Ё" is caught as well.
    const QChar folded = letter.toCaseFolded();
    return folded == u'ё' ? QChar(u'е') : folded;
}

bool AreOneText(const QStringList& texts) {
    // Here ё and е differ, so "Семён" and "Семен" are two texts.
    return std::ranges::all_of(texts, [&](const QString& text) {
        return text.compare(texts.first(), Qt::CaseInsensitive) == 0;
    });
}

/// Returns whether the text begins with the typed one, in which е may stand for ё but not the other
/// way round.
bool BeginsAsSpelled(QStringView text, QStringView typed) {
    // `first` needs a text at least as long as the typed one. The names come from `TextsFor`,
    // where `BeginsAsTyped` has checked that.
    return std::ranges::equal(text.first(typed.size()), typed, [](QChar letter, QChar key) {
        return letter.toCaseFolded() == key.toCaseFolded() ||
               (key.toCaseFolded() == u'е' && Simple(letter) == u'е');
    });
}

/// Of several spellings of one name, returns those that have every ё that was typed.
QStringList NamesAsSpelled(const QString& typed, const QStringList& names) {
    // Equal length makes the comparison of beginnings one of whole names, so this holds for
    // "Семён" and "Семен" but not for "Семён" and "Семёнов".
    const bool isOneName = std::ranges::all_of(names, [&](const QString& name) {
        return name.size() == names.first().size() && BeginsAsTyped(name, names.first());
    });
    // Different names give an empty list, by which `TextsFor` keeps all candidates. For one name,
    // typing "Семён" drops "Семен", while typing "Семен" keeps both.
    QStringList spelled = isOneName ? names : QStringList();
    spelled.removeIf([&](const QString& name) { return !BeginsAsSpelled(name, typed); });
    return spelled;
}

/// Returns where the name in brackets begins, or -1.
qsizetype FindNameInItem(const QString& item) {
    // The last " (" counts: in "Вес (кг) (qdfMain)" it is at position 8, behind the caption's own
    // brackets.
    return item.endsWith(u')') ? item.lastIndexOf(u" (") : -1;
}

}  // namespace

bool BeginsAsTyped(QStringView text, QStringView typed) {
    // The length must be checked first, as `first` may not go beyond the text. An empty typed text
    // fits all texts.
    return text.size() >= typed.size() &&
           std::ranges::equal(text.first(typed.size()), typed, {}, Simple, Simple);
}

QStringList TextsFor(const QString& typed, const QStringList& listed, ListSearch search) {
    // The three lists get stricter: texts that begin so, those that are also of the same length,
    // and those that agree even in ё.
    QStringList begun, equal, spelled;
    for (const QString& text : listed) {
        if (!BeginsAsTyped(text, typed))
            continue;
        begun += text;
        if (text.size() == typed.size())
            equal += text;
        if (text.compare(typed, Qt::CaseInsensitive) == 0)
            spelled += text;
    }
    // A complete match goes before longer texts, so "Прошлый месяц" doesn't also mean "Прошлый
    // месяц любого года".
    const QStringList fitting = equal.isEmpty() && search.beginning ? begun : equal;
    // The strict list is replaced for records, since it would settle on "Семен" although "Семён"
    // may be meant.
    if (search.ofRecords)
        spelled = NamesAsSpelled(typed, fitting);
    return spelled.isEmpty() ? fitting : spelled;
}

ListedAnswer AnswerFor(const QString& typed, const QStringList& listed, ListSearch search,
                       const QString& proposed) {
    QStringList fitting = TextsFor(typed, listed, search);
    // Blanks are removed only after the text as typed has found nothing, so entries that have such
    // blanks can still be reached. A text of blanks alone isn't tried again, because an empty one
    // would fit the beginning of every entry.
    if (const QString tidy = typed.trimmed(); fitting.isEmpty() && !tidy.isEmpty())
        fitting = TextsFor(tidy, listed, search);
    if (fitting.isEmpty())
        return {};
    // Two records with equal texts remain two answers, whereas entries of a plain list that differ
    // only in letter case are one.
    const bool isOne = search.ofRecords ? fitting.size() == 1 : AreOneText(fitting);
    // The typed letter case is kept if the list has exactly that text.
    if (isOne)
        return {ListedAnswer::One, fitting.contains(typed) ? typed : fitting.first(),
                fitting.size() == 1};
    // With "Прошлый месяц" proposed, the candidates "Прошлый месяц" and "Прошлый месяц любого
    // года" both start with it, so the proposal is the answer. `isOnly` stays false then.
    const bool isShown = !proposed.isEmpty() && std::ranges::all_of(fitting, [&](QStringView text) {
        return text.startsWith(proposed, Qt::CaseInsensitive);
    });
    return isShown ? ListedAnswer{ListedAnswer::One, proposed}
                   : ListedAnswer{ListedAnswer::Several};
}

QString UnlistedText(const QString& typed, const QString& fieldCaption) {
    // Both texts go into one call of `arg`, so a "%2" in the typed text isn't replaced by the
    // caption.
    return u"Значения '%1' нет в списке поля '%2'. Выберите другое или сначала добавьте его туда, "
           u"откуда берётся список."_s.arg(typed, fieldCaption);
}

QString WithoutYo(QString text) {
    return text.replace(u'ё', u'е').replace(u'Ё', u'Е');
}

QString WithEitherYo(const QString& pattern) {
    // Whole classes are matched too, so that the letters in them aren't found on their own.
    static const QRegularExpression letterOrClass(u"[её]|\\[[^]]*\\]"_s,
                                                  QRegularExpression::CaseInsensitiveOption);
    QString either;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : letterOrClass.globalMatch(pattern)) {
        // A class is left for the next copy, since `done` doesn't move: "Лев[а-е]%" becomes
        // "Л[её]в[а-е]%".
        if (match.capturedLength() > 1)
            continue;
        either += pattern.sliced(done, match.capturedStart() - done) + u"[её]"_s;
        done = match.capturedEnd();
    }
    return either + pattern.sliced(done);
}

QString NamedItem(const QString& caption, const QString& name) {
    return caption.isEmpty() || caption == name ? name : caption + u" ("_s + name + u')';
}

QString NameInItem(const QString& item) {
    const qsizetype name = FindNameInItem(item);
    // This skips the " (" and drops the closing bracket.
    return name < 0 ? item : item.sliced(name + 2).chopped(1).trimmed();
}

QString CaptionInItem(const QString& item) {
    const qsizetype name = FindNameInItem(item);
    return name < 0 ? item : item.first(name);
}

QStringList WithNamesInFront(const QStringList& items) {
    QStringList texts;
    for (const QString& item : items)
        texts += NameInItem(item) + u'|' + item;
    return texts;
}

QString FindNamedItem(const QStringList& items, const QString& typed) {
    const QString text = typed.trimmed();
    const auto whole = [](const QString& item) { return item; };
    // The whole list is searched for one part before the next is tried, so a name found anywhere
    // goes before an equal caption further up. The "+" turns the lambda into a function pointer,
    // the type of the other two.
    for (QString (*partOf)(const QString&) : {+whole, &NameInItem, &CaptionInItem}) {
        const auto found = std::ranges::find_if(items, [&](const QString& item) {
            const QString part = partOf(item);
            // With equal lengths, the test of the beginning covers the whole part.
            return part.size() == text.size() && BeginsAsTyped(part, text);
        });
        if (found != items.end())
            return *found;
    }
    return {};
}
