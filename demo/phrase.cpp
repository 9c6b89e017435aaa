#include "demo/phrase.h"

#include <QList>

namespace {

constexpr QStringView opening = u"{<";
constexpr QStringView closing = u"}>";

struct Choices {
    QList<QStringView> texts;
    qsizetype length = 0;  ///< with both brackets
};

/// What stands between a bracket and the one that closes it.
Choices ReadChoices(QStringView text) {
    Choices choices;
    int depth = 0;
    qsizetype start = 1;
    for (qsizetype i = 0; i < text.size(); ++i) {
        depth += opening.contains(text[i]) - closing.contains(text[i]);
        if (depth == 0 || (depth == 1 && text[i] == u'|')) {
            choices.texts += text.sliced(start, i - start);
            start = i + 1;
        }
        choices.length = i + 1;
        if (depth == 0)
            break;
    }
    return choices;
}

}  // namespace

QString Demo::Phrase(QStringView text, Dice& dice, bool isWoman) {
    QString written;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (!opening.contains(text[i])) {
            written += text[i];
            continue;
        }
        const Choices choices = ReadChoices(text.sliced(i));
        const QStringView first = choices.texts.front();
        const qsizetype dots = choices.texts.size() == 1 ? first.indexOf(u"..") : -1;
        if (text[i] == u'<')
            written += Phrase(choices.texts[isWoman], dice, isWoman);
        else if (dots > 0)
            written += QString::number(
                dice.Between(first.first(dots).toInt(), first.sliced(dots + 2).toInt()));
        else
            written += Phrase(dice.Pick(choices.texts), dice, isWoman);
        i += choices.length - 1;
    }
    return written;
}
