/*
 * Shows field values as a tree that is read branch by branch, and turns the selected branch into
 * an SQL condition. `ShowLevels` puts the usable levels into `m_shown` and leaves only the root;
 * expanding a node then runs `Fill`, which reads the values under that node's condition. A node of
 * level n takes its children from `m_shown[n]`, so new levels need a new tree. Each tag joins the
 * parent's condition with the node's own, so `Condition` needs only the selected node.
 */
#include "grid/tree/treepane.h"

#include "db/currenterror.h"
#include "db/queries/levelvalues.h"
#include "db/rows/fieldtexts.h"
#include "db/rows/navigation.h"
#include "db/rows/rowsearch.h"
#include "db/tables/confidentialfield.h"
#include "db/tables/fields.h"
#include "db/users/rights.h"
#include "ui/controls/find.h"
#include "ui/controls/treebox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/looks/twips.h"
#include "util/messages.h"

#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// A value node's tag is the condition of its branch. Its key is the same in small letters: the
// database finds a value in any letter case, so "ржев" is no second branch beside "Ржев".
const QString allKey = u"All"_s;

TreeLevels UsualLevels(Recordset* rows, const QString& table) {
    TreeLevels levels;
    // Each of these fields that the rows have becomes a level, in this order. Only when there is
    // none of them is a single field guessed instead.
    for (const QString& field : {u"SaleSubject"_s, u"Year"_s, u"Domain1Level"_s}) {
        if (RecordsetHasField(rows, field))
            levels.push_back({.field = field});
    }
    if (!levels.empty())
        return levels;
    QString field = FindRepeatingField(rows);
    if (field.isEmpty())
        field = GetTableFieldNamesByType(table, Ado::VarWChar);
    if (!field.isEmpty())
        levels.push_back({.field = field});
    return levels;
}

}  // namespace

TreePane::TreePane(const OpenTable& table, GridControl& rows, QWidget* parent)
    : QWidget(parent),
      m_table(table),
      m_rows(rows),
      lblTree(Named<QLabel>("lblTree")),
      trvMain(Named<TreeBox>("trvMain")) {
    lblTree->setTextFormat(Qt::PlainText);
    lblTree->setWordWrap(true);
    lblTree->setContentsMargins(3, 0, 3, 3);
    auto* pane = new QVBoxLayout(this);
    pane->setContentsMargins({});
    pane->setSpacing(0);
    pane->addWidget(lblTree);
    trvMain->setAccessibleName(u"Дерево"_s);
    pane->addWidget(trvMain, 1);

    connect(trvMain, &QTreeWidget::itemExpanded, this,
            [this](QTreeWidgetItem* node) { Fill(static_cast<TreeNode&>(*node)); });
    connect(trvMain, &TreeBox::Picked, this, &TreePane::BranchPicked);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(trvMain, &QWidget::customContextMenuRequested, this, [this](QPoint point) {
        // The press has selected the node, and the menu may swallow the release that picks it.
        if (trvMain->NodeAt(point))
            Q_EMIT BranchPicked();
        // The tree reports the point in coordinates of its viewport, while listeners to the pane's
        // signal expect the pane's own.
        Q_EMIT customContextMenuRequested(trvMain->viewport()->mapTo(this, point));
    });
    UpdateCaption();
}

QString TreePane::Levels() const {
    if (!m_levels.isEmpty())
        return m_levels;
    // Without rows nothing can be guessed yet. An empty guess looks like none, so the next call
    // tries again.
    if (m_usualLevels.isEmpty() && m_rows.DataSource())
        m_usualLevels =
            TreeLevelsToText(UsualLevels(m_rows.DataSource().get(), m_table.identity.name));
    return m_usualLevels;
}

void TreePane::SetLevels(const QString& levels) {
    m_levels = levels;
    // Dropping the guess lets empty `levels` lead to a new one from the present rows. The tree on
    // screen changes only at the next `ShowLevels`.
    m_usualLevels.clear();
}

/// A level whose field is gone, confidential or hidden from the user ends the tree on screen. What
/// is stored stays: the field may come back, and others may see it.
std::vector<TreePane::ShownLevel> TreePane::FindLevels() const {
    std::vector<ShownLevel> shown;
    const TableIdentity& table = m_table.identity;
    for (const TreeLevel& level : TreeLevelsFromText(Levels())) {
        const FieldShape field = GetFieldType(table.name, level.field);
        if (field.type == 0 || IsFieldHidden(table.name, field.name) || Quietly(true, [&] {
                return IsConfidentialField(table.name, field.name, &m_table.settings.All());
            }))
            break;
        LevelField& found = shown.emplace_back(ShownLevel{{field.name, field.type}, level}).field;
        const QString format =
            TranslateFormatName(m_table.settings.FieldValue(field.name, u"Format"_s).trimmed());
        // The field's format groups dates only where the values are read from the table. A level
        // of offered values leaves `groupFormat` as it was.
        if (level.fromTable && Ado::IsDate(field.type) && GroupsDates(format))
            found.groupFormat = format;
    }
    return shown;
}

bool TreePane::Refresh() {
    QStringList branch;
    // Collects keys from the top down, without the root, which has no parent. Pointers would not
    // do, since `ShowLevels` deletes the nodes.
    for (const TreeNode* node = trvMain->Selected(); node && node->Parent(); node = node->Parent())
        branch.prepend(node->Key());

    // A node tells what it does when it opens, and whoever hears that may close the grid.
    ShowLevels()->setExpanded(true);
    TreeNode* chosen = trvMain->Find(allKey);
    for (const QString& key : branch) {
        if (!chosen)
            break;
        // Expanding runs `Fill` at once, so the children exist when the next line looks for one.
        // The last node of the branch is selected but not expanded.
        chosen->setExpanded(true);
        chosen = trvMain->Find(key);
    }
    // Without a root the tree was cleared while it was being filled. That counts as success, so
    // the caller doesn't reload a table that has been closed.
    const bool isClosed = !trvMain->Find(allKey);
    trvMain->setCurrentItem(chosen ? chosen : trvMain->Find(allKey));
    return chosen || isClosed;
}

TreeNode* TreePane::ShowLevels() {
    // While others lock the database, this throws and the old tree stays.
    m_shown = FindLevels();
    trvMain->clear();
    UpdateCaption();
    TreeNode* all = trvMain->Add(nullptr, allKey, u"(Все)"_s);
    all->SetPictures(GetIcon(u"FOLDER"_s), GetIcon(u"OPENFOLDER"_s));
    return all;
}

void TreePane::Clear() {
    trvMain->clear();
}

/// What is there already stays, with the branches that the user has opened under it.
void TreePane::Fill(TreeNode& node) {
    // With two levels the root (0) and its children (1) can be filled; nodes of level 2 have
    // nothing below them.
    if (node.Level() >= int(m_shown.size()))
        return;
    Messages& messages = Messages::Installed();
    const QString key = node.Key();
    if (CountRecords(m_rows.DataSource().get()) > 0)
        messages.ShowStatus(u"Строим дерево..."_s);
    // Whoever hears the status may have cleared the tree, and `node` with it. So the key was
    // copied before, and only the address of `node` is used here.
    if (trvMain->Find(key) != &node)
        return;
    const QIcon folder = GetIcon(u"FOLDER"_s);
    const QIcon openFolder = GetIcon(u"OPENFOLDER"_s);
    const bool isLast = node.Level() + 1 == int(m_shown.size());
    for (const QVariant& value : ValuesUnder(node)) {
        TreeNode* child = AddNode(node, value);
        if (!child)
            continue;
        child->SetPictures(folder, isLast ? QIcon() : openFolder, isLast ? openFolder : QIcon());
        // The children are not read yet, so the node must show an arrow regardless, or the user
        // could not open it. Once it has been filled, the policy set below the loop removes the
        // arrow if it has no children.
        if (!isLast)
            child->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    }
    node.setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    messages.ShowStatus(u"Готово"_s);
}

QVariantList TreePane::ValuesUnder(const TreeNode& node) const {
    const auto& [field, level] = m_shown[size_t(node.Level())];
    // Offered values don't depend on the parent's condition. They are the same under each parent,
    // and such a branch may match no record.
    if (!level.fromTable)
        return OfferedValues(m_table.settings, field.name);
    const QString& table = m_table.identity.name;
    QString condition = node.Tag();
    if (CDb::Instance().BuildTreeAfterFilters())
        condition = JoinConditions(condition, m_table.query.filters);
    return FirstColumn(field.ValuesSql(table, condition, level.descending));
}

/// Nothing when it is there already.
TreeNode* TreePane::AddNode(TreeNode& parent, const QVariant& value) {
    const LevelField& field = m_shown[size_t(parent.Level())].field;
    const QString branch = JoinConditions(parent.Tag(), field.Condition(value));
    // The whole joined condition is the key, so one value under two different parents gives two
    // nodes, while a repeated value under the same parent gives none.
    TreeNode* node = trvMain->Add(&parent, branch.toLower(), field.NodeText(value));
    if (node)
        node->SetTag(branch);
    return node;
}

QString TreePane::Condition() const {
    // `IsAllChosen` is also true when nothing is selected, so `Selected` is not null on the other
    // path.
    return IsAllChosen() ? QString() : trvMain->Selected()->Tag();
}

bool TreePane::IsAllChosen() const {
    return !trvMain->Selected() || trvMain->Selected()->Key() == allKey;
}

void TreePane::Choose(const QString& condition) {
    // Only nodes that have been read can be found. A condition from a branch that was not opened
    // yet selects the root.
    TreeNode* branch = condition.isEmpty() ? nullptr : trvMain->Find(condition.toLower());
    trvMain->setCurrentItem(branch ? branch : trvMain->Find(allKey));
}

void TreePane::UpdateCaption() {
    QStringList captions;
    for (const ShownLevel& shown : m_shown) {
        const GridColumn* column = m_rows.FindColumn(shown.field.name);
        captions += column ? column->Caption() : CaptionOf(m_table.identity.name, shown.field.name);
    }
    const QString list = captions.join(u" / "_s);
    lblTree->setText(u"Дерево: "_s + list);
    constexpr int oneLine = 315;
    // The height is measured after `setText` and for the present width. The tooltip repeats the
    // list only when the caption is higher than `oneLine`.
    const bool isHigh = ToTwips(lblTree->heightForWidth(lblTree->width())) > oneLine;
    lblTree->setToolTip(isHigh ? list : QString());
}

TreeBox& TreePane::Tree() const {
    return *trvMain;
}
