#include "util/text/listedtexts.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QChar Simple(QChar letter) {
    const QChar folded = letter.toCaseFolded();
    return folded == u'ё' ? QChar(u'е') : folded;
}

/// Returns where the name in brackets begins, or -1.
qsizetype FindNameInItem(const QString& item) {
    return item.endsWith(u')') ? item.lastIndexOf(u" (") : -1;
}

}  // namespace

bool BeginsAsTyped(QStringView text, QStringView typed) {
    return text.size() >= typed.size() &&
           std::ranges::equal(text.first(typed.size()), typed, {}, Simple, Simple);
}

QStringList TextsFor(const QString& typed, const QStringList& listed, bool beginning) {
    QStringList spelled, equal, begun;
    for (const QString& text : listed) {
        if (!BeginsAsTyped(text, typed))
            continue;
        begun += text;
        if (text.size() == typed.size())
            equal += text;
        if (text.compare(typed, Qt::CaseInsensitive) == 0)
            spelled += text;
    }
    if (!spelled.isEmpty())
        return spelled;
    return equal.isEmpty() && beginning ? begun : equal;
}

bool AreOneText(const QStringList& texts) {
    return !texts.isEmpty() && std::ranges::all_of(texts, [&](const QString& text) {
        return text.compare(texts.first(), Qt::CaseInsensitive) == 0;
    });
}

QString UnlistedText(const QString& typed, const QString& fieldCaption) {
    return u"Значения '%1' нет в списке поля '%2'. Выберите другое или сначала добавьте его туда, "
           u"откуда берётся список."_s.arg(typed, fieldCaption);
}

QString WithoutYo(QString text) {
    return text.replace(u'ё', u'е').replace(u'Ё', u'Е');
}

QString WithEitherYo(const QString& pattern) {
    static const QRegularExpression letterOrClass(u"[её]|\\[[^]]*\\]"_s,
                                                  QRegularExpression::CaseInsensitiveOption);
    QString either;
    qsizetype done = 0;
    for (const QRegularExpressionMatch& match : letterOrClass.globalMatch(pattern)) {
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
    for (QString (*partOf)(const QString&) : {+whole, &NameInItem, &CaptionInItem}) {
        const auto found = std::ranges::find_if(items, [&](const QString& item) {
            const QString part = partOf(item);
            return part.size() == text.size() && BeginsAsTyped(part, text);
        });
        if (found != items.end())
            return *found;
    }
    return {};
}
