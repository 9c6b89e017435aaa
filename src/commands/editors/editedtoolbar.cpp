/*
 * Converts a toolbar between its stored records and the text rows of its editor. `CompleteToolbar`
 * merges the stored records into the defaults, `ToolbarToRows` drops what the editor can't show,
 * and `ToolbarFromRows` turns the edited rows back and restores the dropped built-in buttons from
 * the toolbar that was loaded.
 */
#include "commands/editors/editedtoolbar.h"

#include "grid/table/commands/gridcommands.h"
#include "util/text/patterns.h"
#include "util/values/number.h"

#include <QToolBar>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsDamaged(const ToolbarButtonRecord& button) {
    return button.key.isEmpty() || IsLike(button.key, u"*[А-я]*");
}

ToolbarButtonRecord ButtonOf(const TextRow& row) {
    ToolbarButtonRecord button = ToolbarButtonRecord::FromText(row.join(u'|'));
    // A separator keeps nothing but its key and visibility, so the defaults below are not applied
    // to it.
    if (IsSeparatorKey(button.key))
        return {.key = button.key, .visible = button.visible};
    if (button.toolTipText.isEmpty())
        button.toolTipText = button.key;
    if (button.image.isEmpty())
        button.image = u"UNDEFINED"_s;
    // Captions typed or stored in place of command names are turned into the names: "Показать
    // таблицу" becomes OpenTable.
    button.command = button.command.trimmed()
                         .replace(u"Запустить файл"_s, u"OpenFile"_s)
                         .replace(u"Показать таблицу"_s, u"OpenTable"_s);
    return button;
}

}  // namespace

bool IsSeparatorKey(const QString& key) {
    return key.startsWith(u"Separator");
}

bool IsOwnButtonKey(const QString& key) {
    return key.startsWith(u"UDB");
}

bool IsDeletableKey(const QString& key) {
    return IsOwnButtonKey(key) || IsLike(key, u"Separator#*");
}

// Compares the numbers and not the texts: UDB2 and UDB10 give UDB11. Gaps are not filled, and
// without a match the first number is 1.
QString GetNextButtonKey(const TextRows& rows, const QString& prefix) {
    qint64 highest = 0;
    for (const TextRow& row : rows) {
        if (row.first().startsWith(prefix))
            highest = std::max(highest, qRound64(Values::Val(row.first().sliced(prefix.size()))));
    }
    return prefix + QString::number(highest + 1);
}

ToolbarText CompleteToolbar(const ToolbarText& stored) {
    QToolBar defaults;
    AddGridButtons(defaults, CanRunToolbarButton);
    ToolbarText buttons = ToolbarFromText(BuildToolbarFullString(defaults));
    for (ToolbarButtonRecord button : stored) {
        // A known key is overwritten where it stands, which keeps the default order; an unknown
        // one goes to the end. As the search covers added buttons too, a repeated key replaces the
        // earlier record.
        const auto known = std::ranges::find(buttons, button.key, &ToolbarButtonRecord::key);
        if (known == buttons.end()) {
            buttons.push_back(button);
            continue;
        }
        if (button.image.isEmpty())
            button.image = known->image;
        *known = button;
    }
    return buttons;
}

TextRows ToolbarToRows(const ToolbarText& buttons) {
    TextRows rows;
    for (ToolbarButtonRecord button : buttons) {
        if (IsDamaged(button) || LacksGridWindow(button.key))
            continue;
        if (IsSeparatorKey(button.key))
            button.caption = button.toolTipText = button.image = QString();
        // Older toolbars were stored with the current field in their tips: Свойства поля "Имя".
        button.toolTipText = button.toolTipText.section(u'"', 0, 0).trimmed();
        rows += button.ToText().split(u'|');
    }
    return rows;
}

ToolbarText ToolbarFromRows(const TextRows& rows, const ToolbarText& loaded) {
    ToolbarText buttons;
    for (const TextRow& row : rows)
        buttons.push_back(ButtonOf(row));
    // Going through the places in ascending order puts each button back at its old index. When
    // rows were deleted the index is capped: place 5 among three buttons means the end.
    for (size_t place = 0; place < loaded.size(); ++place) {
        if (LacksGridWindow(loaded[place].key))
            buttons.insert(buttons.begin() + qsizetype(std::min(place, buttons.size())),
                           loaded[place]);
    }
    return buttons;
}
