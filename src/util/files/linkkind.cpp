/*
 * Keeps one table of names, tips and icons, which the number of a link kind indexes.
 */
#include "util/files/linkkind.h"

#include <algorithm>

std::span<const LinkLook> LinkLook::All() {
    static constexpr QStringView openFile = u"Открыть или выбрать файл";
    static constexpr LinkLook looks[] = {
        {u"", openFile, u"FileOpen"},
        {u"Ссылка на файл", openFile, u"FileOpen"},
        {u"Ссылка на сайт", u"Открыть веб страницу", u"Site"},
        {u"Ссылка на e-mail", u"Написать емейл", u"SendEmail"},
        {u"Ссылка на телефон", u"Позвонить", u"Phone"},
        {u"Другая ссылка", openFile, u"FileOpen"},
    };
    static_assert(std::size(looks) == size_t(LinkKind::Count));
    return looks;
}

// Clamping keeps the number a valid index: -1 becomes 0, and 9 becomes 5, the last of six.
LinkKind LinkKindFromNumber(qint64 number) {
    return LinkKind(std::clamp<qint64>(number, 0, qint64(LinkLook::All().size()) - 1));
}
