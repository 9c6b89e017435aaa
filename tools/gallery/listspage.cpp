/*
 * Builds the page with a list whose items can be moved, added and removed, and a tree of towns
 * with the people in them. The list works through handlers on the buttons below it, which share
 * one ListButtons record. The tree reads the towns at once but the names only when a town is
 * expanded, so the database connection must outlive the page.
 */
#include "data/connection.h"
#include "data/recordset.h"
#include "gallery.h"
#include "ui/controls/find.h"
#include "ui/controls/listbox.h"
#include "ui/controls/listbuttons.h"
#include "ui/controls/lists.h"
#include "ui/controls/treebox.h"
#include "ui/looks/icons.h"
#include "util/text/quote.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

QLayout* MakeList() {
    auto* list = Named<ListBox>("lstFields");
    // Entries are separated by ~ and each carries 1 or 0 after the bar, which makes five here. The
    // two literals form one string.
    FillListFromListText(*list,
                         u"Фамилия, имя, отчество|1~Город|1~Дата рождения|0~Задолженность по всем "
                         u"договорам на конец месяца|1~Телефон|0"_s);
    auto* label = new QLabel(u"&Поля отчета:"_s);
    // The & in the caption works as a shortcut to the list only through the buddy.
    label->setBuddy(list);
    auto* layout = new QVBoxLayout;
    layout->addWidget(label);
    layout->addWidget(list, 1);

    auto* buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    const auto add = [&](const QString& caption, auto act) {
        auto* button = new QPushButton(caption);
        QObject::connect(button, &QPushButton::clicked, act);
        buttons->addWidget(button);
        return button;
    };
    // Static because the handlers use it after this function has returned. There is one record for
    // the program, so a second call would point it at the new list's buttons.
    static ListButtons beside;
    beside.up = add(u"&Выше"_s, [list] { MoveListItem(*list, ListMove::Up, beside); });
    beside.down = add(u"&Ниже"_s, [list] { MoveListItem(*list, ListMove::Down, beside); });
    add(u"&Добавить"_s, [list] { AddListItem(*list, u"Новое поле"_s, beside); });
    beside.remove = add(u"&Удалить"_s, [list] { RemoveListItem(*list, beside); });
    QObject::connect(list, &ListBox::Clicked, [list] { UpdateListButtons(*list, beside); });
    // Comes last, when the record holds its buttons and Clicked is connected, so a Clicked raised
    // by this selection finds everything in place.
    list->SetListIndex(1);
    return layout;
}

/// Reads the records of a town when the user looks at it.
void FillTown(TreeBox& tree, TreeNode& town, Connection& database) {
    Recordset rows;
    rows.Open(u"SELECT DISTINCT FIO FROM tblMain WHERE City = %1 ORDER BY FIO"_s.arg(
                  QuoteValue(town.text(0))),
              database);
    for (; !rows.Eof(); rows.MoveNext()) {
        const QString name = rows.Fields(0).Value().toString();
        // Expanding a town again brings us here again, so a name for which Add returns no node is
        // skipped.
        if (TreeNode* node = tree.Add(&town, town.FullPath() + u'\\' + name, name))
            node->SetPictures(GetIcon(u"FOLDER"_s), {}, GetIcon(u"OPENFOLDER"_s));
    }
}

QLayout* MakeTree(Connection& database) {
    auto* tree = Named<TreeBox>("trvMain");
    TreeNode* root = tree->Add(nullptr, u"All"_s, u"(Все)"_s);
    root->SetPictures(GetIcon(u"FOLDER"_s), GetIcon(u"OPENFOLDER"_s));
    Recordset rows;
    rows.Open(u"SELECT DISTINCT City FROM tblMain ORDER BY City"_s, database);
    for (; !rows.Eof(); rows.MoveNext()) {
        const QString name = rows.Fields(0).Value().toString();
        // The key starts with the root's caption, not with its key "All": for Ржев it is
        // (Все)\Ржев.
        TreeNode* town = tree->Add(root, u"(Все)\\"_s + name, name);
        town->SetPictures(GetIcon(u"FOLDER"_s), GetIcon(u"OPENFOLDER"_s));
        // The town has no children yet, and without a forced indicator the user would have nothing
        // to click to load them.
        town->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    }
    QObject::connect(tree, &QTreeWidget::itemExpanded, [tree, &database](QTreeWidgetItem* item) {
        // The root emits this signal too; the level test lets only towns through. The cast
        // requires that the tree hold nothing but TreeNode items.
        if (auto* node = static_cast<TreeNode*>(item); node->Level() == 1)
            FillTown(*tree, *node, database);
    });
    root->setExpanded(true);
    // Expanding emits itemExpanded at once, so FillTown has run by the next line and child(0)
    // exists. This needs the connection made above, at least three towns and a name in the third.
    root->child(2)->setExpanded(true);
    tree->setCurrentItem(root->child(2)->child(0));

    auto* label = new QLabel(u"Д&ерево: Город / Фамилия, имя, отчество"_s);
    label->setBuddy(tree);
    auto* layout = new QVBoxLayout;
    layout->addWidget(label);
    layout->addWidget(tree, 1);
    return layout;
}

}  // namespace

QWidget* MakeListsPage(Connection& database) {
    auto* page = new QWidget;
    auto* layout = new QHBoxLayout(page);
    layout->addLayout(MakeList(), 1);
    layout->addLayout(MakeTree(database), 1);
    return page;
}
