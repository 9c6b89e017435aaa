/*
 * Fills a menu from a table of commands and later runs the one whose tag the chosen item carries.
 * The tag alone links the two, so a caption can change freely, and an item with an unknown tag
 * does nothing.
 */
#include "ui/menus/picturemenu.h"

#include "ui/controls/picturebox.h"
#include "ui/menus/menuarray.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

struct PictureCommand {
    QString caption;
    QString tag;
    void (*run)(PictureBox&);
};
const PictureCommand commands[] = {
    {u"Увеличить масштаб"_s, u"ZoomIn"_s, [](PictureBox& box) { box.ZoomIn(); }},
    {u"Уменьшить масштаб"_s, u"ZoomOut"_s, [](PictureBox& box) { box.ZoomOut(); }},
    {u"Копировать в буфер"_s, u"CopyPictureToClipboard"_s,
     [](PictureBox& box) { box.CopyToClipboard(); }},
};

}  // namespace

void FillPictureMenu(QMenu& menu) {
    // Filling the same menu again would otherwise repeat the commands.
    ResetMenuArray(menu);
    for (const PictureCommand& command : commands)
        AddMenuArrayItem(menu, {.caption = command.caption, .tag = command.tag});
}

void DoPictureMenuCommand(const QAction& item, PictureBox& picture) {
    for (const PictureCommand& command : commands) {
        if (item.data().toString() == command.tag)
            command.run(picture);
    }
}
