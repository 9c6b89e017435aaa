/*
 * Turns the text of a field into something the shell can open, or asks for a value when there is
 * none. A colour field goes to the colour dialog whatever it holds. Other text is opened by its
 * link kind, and an empty one leads to the file dialog for file and other links only. Chosen
 * values leave through the callbacks of the link.
 */
#include "grid/boxes/fieldlink.h"

#include "ui/boxes/filedialogs.h"
#include "ui/grid/gridcolumn.h"
#include "ui/looks/icons.h"
#include "ui/looks/tags.h"
#include "ui/services/shell.h"
#include "util/text/numbers.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

bool IsColorField(const QString& field) {
    return field == u"ColorExample" || field == u"BackColor" || field == u"ForeColor";
}

void ChooseColor(const FieldLink& link) {
    // The dialog opens only after `mayWrite` agrees. A refusal and a result of -1 both write
    // nothing.
    if (const int color = link.mayWrite() ? ShowDialogColor({}) : -1; color != -1)
        link.write(QString::number(color));
}

void ChooseFile(const FieldLink& link) {
    if (!link.mayWrite())
        return;
    const QString path =
        ShowDialogOpen({.title = u"Выбор файла"_s, .filter = u"Все файлы (*.*)|*.*"_s});
    if (!path.isEmpty())
        link.write(path);
}

// Needs "://" behind the scheme, so "C:\docs" and "mailto:" don't count as addresses with a
// protocol.
bool HasScheme(const QString& address) {
    static const QRegularExpression scheme(u"^[A-Za-z][A-Za-z0-9+.-]*://"_s);
    return address.contains(scheme);
}

bool Open(const QString& value, LinkKind kind) {
    static const QRegularExpression notDialled(u"[^0-9+]"_s);
    switch (kind) {
        case LinkKind::Web:
            return OpenAddress(FullWebAddress(value));
        case LinkKind::Email:
            return OpenAddress(value.startsWith(u"mailto:") ? value : u"mailto:"_s + value);
        case LinkKind::Phone:
            // Dials the part before the first comma, cut down to digits and plus signs: "+7 (495)
            // 123-45, 12" gives "tel:+749512345".
            return OpenAddress(u"tel:"_s + value.section(u',', 0, 0).remove(notDialled));
        default:
            return HasScheme(value) ? OpenAddress(value)
                                    : OpenFileInShell(value, {.messageTitle = u"Запуск файла"_s});
    }
}

}  // namespace

LinkKind LinkKindOf(const GridColumn& column) {
    return LinkKindFromNumber(TextToLong(GetTagValue(&column, u"LinkButton"_s)));
}

QIcon LinkIcon(LinkKind kind) {
    return GetIcon(LinkLook::Of(kind).icon.toString());
}

QString FullWebAddress(const QString& address) {
    return address.isEmpty() || HasScheme(address) ? address : u"http://"_s + address;
}

bool OpenFieldLink(const FieldLink& link) {
    const QString value = link.value.trimmed();
    if (IsColorField(link.field))
        ChooseColor(link);
    else if (!value.isEmpty())
        return Open(value, link.kind);
    else if (link.kind == LinkKind::File || link.kind == LinkKind::Other)
        ChooseFile(link);
    // Also reached after a cancelled or refused choice, and for an empty web, e-mail or phone
    // link, where nothing happens.
    return true;
}
