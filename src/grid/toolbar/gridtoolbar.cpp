/*
 * Carries a toolbar between three forms: the stored text, a list of `ToolbarButtonRecord`, and the
 * actions of a `QToolBar`, whose tags hold the record. `BuildToolbar` first resets the toolbar to
 * the `gridButtons` table and then lays the stored records over it. `ShowButtons` comes last and
 * decides what is seen, from the tags and `canRun`. `BuildToolbarFullString` goes the other way
 * and reads the tags, not what is on screen. The role checks at the end work on keys alone, and
 * the functions that build the toolbar don't consult them.
 */
#include "grid/toolbar/gridtoolbar.h"

#include "db/cdb.h"
#include "db/users/rights.h"
#include "ui/controls/toolbar.h"
#include "ui/looks/icons.h"
#include "ui/looks/tags.h"
#include "ui/windows/loadedwindows.h"
#include "util/files/paths.h"
#include "util/text/numbers.h"
#include "util/values/number.h"

#include <QRegularExpression>
#include <QToolButton>

#include <algorithm>

using namespace Qt::StringLiterals;

// The stored text.

ToolbarButtonRecord ToolbarButtonRecord::FromText(const QString& text) {
    // `split` returns at least one element, so `fields[0]` exists even for an empty text. The
    // later fields are read with `value`, which gives an empty text where a short record has
    // ended.
    const QStringList fields = text.split(u'|');
    const auto isOn = [&](int field) { return Values::Val(fields.value(field)) != 0; };
    return {.key = fields[0].trimmed(),
            .caption = fields.value(1),
            .toolTipText = fields.value(2),
            .image = fields.value(3),
            .visible = isOn(4),
            .enabled = isOn(5),
            .command = fields.value(6),
            .parameter = fields.value(7),
            .hotKey = fields.value(8).trimmed()};
}

QString ToolbarButtonRecord::ToText() const {
    const auto yesNo = [](bool on) { return on ? u"1"_s : u"0"_s; };
    // The order must match the indexes in `FromText`. A visible, enabled button "Add" with only
    // the tip "New" becomes "Add||New||1|1|||".
    QStringList fields{key,     caption,   toolTipText, image, yesNo(visible), yesNo(enabled),
                       command, parameter, hotKey};
    // A separator inside a field would spoil all buttons behind it.
    for (QString& field : fields)
        field.remove(u'|').remove(u'~');
    return fields.join(u'|');
}

ToolbarText ToolbarFromText(const QString& text) {
    static const QRegularExpression lineEnd(u"\r\n?|\n"_s);
    ToolbarText buttons;
    // A single "~" anywhere makes it the only separator, so line ends inside the fields then split
    // nothing. In the older form "\r\n" counts as one line end, not two.
    for (const QString& button : text.contains(u'~') ? text.split(u'~') : text.split(lineEnd)) {
        // Skips blank pieces, so a separator at the end of the text adds no button without a key.
        if (!button.trimmed().isEmpty())
            buttons.push_back(ToolbarButtonRecord::FromText(button.trimmed()));
    }
    return buttons;
}

QString ToolbarToText(const ToolbarText& buttons) {
    QStringList texts;
    for (const ToolbarButtonRecord& button : buttons)
        texts += button.ToText();
    return texts.join(u'~');
}

QString GetToolbarButtonEnabled(const QString& text, const QString& key) {
    for (const ToolbarButtonRecord& button : ToolbarFromText(text)) {
        // The first record with the key decides, in any letter case. Only `enabled` counts here: a
        // hidden button can still give "1".
        if (button.key.compare(key, Qt::CaseInsensitive) == 0)
            return button.enabled ? u"1"_s : u"0"_s;
    }
    return {};
}

bool SaveToolbarString(int userId, const QString& table, const QString& text, int captions) {
    const QString name = QString::number(userId) + u'.' + table;
    CDb& db = CDb::Instance();
    // The captions are written only when the buttons were stored. No transaction is opened here,
    // so a caller who needs both or neither must open one, as `StoreUserToolbar` does.
    return db.UpdateDbSetting(name + u".ToolbarFullString"_s, text) &&
           db.UpdateDbSetting(name + u".ToolbarCaptionsVisible"_s, QString::number(captions));
}

// The buttons.

namespace {

// The default of one built-in button. The views point at string literals, which live as long as
// the program, and this lets the table be `constexpr`.
struct GridButton {
    QStringView key;
    QStringView tip = {};
    ToolbarButton::Style style = ToolbarButton::Plain;
    bool visible = true;
};

// The buttons are added in this order. Keys must be unique, since lookups by key stop at the first
// match. Those marked `false` stay hidden until a stored toolbar makes them visible.
constexpr GridButton gridButtons[] = {
    {u"Add", u"Добавить новую запись"},
    {u"Edit", u"Изменить"},
    {u"Duplicate", u"Дублировать"},
    {u"Delete", u"Удалить"},
    {u"DeleteAll", u"Удалить все"},
    {u"Separator1", {}, ToolbarButton::Separator},
    {u"FilterAdd", u"Добавить фильтр"},
    {u"FilterDelete", u"Удалить фильтр"},
    {u"FiltersDelete", u"Удалить все фильтры"},
    {u"FiltersCheck", u"Включить все фильтры", ToolbarButton::Plain, false},
    {u"FiltersUncheck", u"Выключить все фильтры", ToolbarButton::Plain, false},
    {u"FiltersLoad", u"Загрузить фильтры из файла", ToolbarButton::Plain, false},
    {u"FiltersSave", u"Сохранить фильтры в файле", ToolbarButton::Plain, false},
    {u"Separator2", {}, ToolbarButton::Separator},
    {u"Refresh", u"Обновить (F5)"},
    {u"ShowTree", u"Показывать дерево", ToolbarButton::Check},
    {u"ShowFilters", u"Показывать фильтры", ToolbarButton::Check},
    {u"ShowSQL", u"SQL запрос (F11)", ToolbarButton::Check},
    {u"Find", u"Найти (Ctrl+F)"},
    {u"Print", u"Печать"},
    {u"Preview", u"Предварительный просмотр"},
    {u"Separator3", {}, ToolbarButton::Separator},
    {u"ExportToWord", u"Экспорт таблицы в Word"},
    {u"ExportToExcel", u"Экспорт таблицы в Excel"},
    {u"NewWordDoc", u"Новый документ Word по шаблону"},
    {u"NewExcelDoc", u"Новый документ Excel по шаблону"},
    {u"ExportToCsv", u"Экспорт в текстовый формат CSV"},
    {u"ExportToHtml", u"Экспорт в HTML"},
    {u"DocumentsPacket", u"Создание пакета документов", ToolbarButton::Plain, false},
    {u"Chart", u"График"},
    {u"Separator4", {}, ToolbarButton::Separator},
    {u"FieldAdd", u"Добавить поле в таблицу"},
    {u"FieldDelete", u"Удалить поле", ToolbarButton::Plain, false},
    {u"FieldProp", u"Свойства поля"},
    {u"TableProp", u"Свойства таблицы"},
    {u"SetFields", u"Настройка полей"},
    {u"Triggers", u"Триггеры", ToolbarButton::Plain, false},
    {u"Separator5", {}, ToolbarButton::Separator},
    {u"MoveFirst", u"Первая запись"},
    {u"MovePrevious", u"Предыдущая запись"},
    {u"MoveNext", u"Следующая запись"},
    {u"MoveLast", u"Последняя запись"},
};

ToolbarButtonRecord RecordOf(const GridButton& button) {
    const bool isSeparator = button.style == ToolbarButton::Separator;
    // The picture's key is the button's key in capitals: "FilterAdd" gets "FILTERADD". The caption
    // stays empty and `enabled` keeps its default, true.
    return {.key = button.key.toString(),
            .toolTipText = button.tip.toString(),
            .image = isSeparator ? QString() : button.key.toString().toUpper(),
            .visible = button.visible};
}

ToolbarButtonRecord RecordOf(const QAction& button) {
    const auto tag = [&](const QString& key) { return GetTagValue(&button, key); };
    return {.key = button.objectName(),
            .caption = tag(u"Caption"_s),
            .toolTipText = tag(u"ToolTipText"_s),
            .image = tag(u"Image"_s),
            .visible = tag(u"Visible"_s) == u"1",
            .enabled = tag(u"Enabled"_s) == u"1",
            .command = tag(u"Command"_s),
            .parameter = tag(u"Parameter"_s),
            .hotKey = tag(u"HotKey"_s)};
}

bool HasPicture(const QString& image) {
    if (image.isEmpty() || image == u"UNDEFINED")
        return false;
    // An image that is no built-in key may be a file. Whatever follows " /" is cut off before the
    // file is looked for, so "note.ico /1" is looked up as "note.ico".
    return ToolbarImageKeys().contains(image, Qt::CaseInsensitive) ||
           DataFileExists(image.section(u" /"_s, 0, 0).trimmed());
}

/// A button without a picture shows its name, or nobody would find it.
Qt::ToolButtonStyle StyleOf(const ToolbarButtonRecord& record, Qt::ToolButtonStyle captions) {
    if (!HasPicture(record.image))
        return Qt::ToolButtonTextOnly;
    return record.caption.isEmpty() ? Qt::ToolButtonIconOnly : captions;
}

void SetRecord(QToolBar& toolbar, QAction& button, const ToolbarButtonRecord& record) {
    const auto yesNo = [](bool on) { return on ? u"1"_s : u"0"_s; };
    // `RecordOf` reads these tags back by the same names, so a field added to the record needs a
    // line in both. The key is not among them, because it is the action's object name.
    SetTags(&button, {{{u"Caption"_s, record.caption},
                       {u"ToolTipText"_s, record.toolTipText},
                       {u"Image"_s, record.image},
                       {u"Visible"_s, yesNo(record.visible)},
                       {u"Enabled"_s, yesNo(record.enabled)},
                       {u"Command"_s, record.command},
                       {u"Parameter"_s, record.parameter},
                       {u"HotKey"_s, record.hotKey}}});
    // A separator has no `QToolButton`. It keeps its tags, which `ShowButtons` and
    // `BuildToolbarFullString` need, and has nothing more to set.
    auto* shown = qobject_cast<QToolButton*>(toolbar.widgetForAction(&button));
    if (!shown)
        return;
    const QString name = !record.toolTipText.isEmpty() ? record.toolTipText
                         : !record.caption.isEmpty()   ? record.caption
                                                       : record.key;
    // In the menu of the buttons that found no room each stands with its name.
    button.setText(name);
    // With an empty icon text Qt falls back to the action's text, here the long name. That is how
    // a button without a picture gets its label, and why `StyleOf` shows a picture without a
    // caption alone.
    button.setIconText(record.caption);
    button.setToolTip(name);
    button.setIcon(GetIcon(record.image));
    // Only the enabled state is applied here. Visibility also depends on `canRun` and is left to
    // `ShowButtons`, which must therefore run after the records are set.
    button.setEnabled(record.enabled);
    shown->setAccessibleName(name);
}

/// Leaves out what can't run, and separators that separate nothing.
void ShowButtons(QToolBar& toolbar, Qt::ToolButtonStyle captions, CanRunButton canRun) {
    // This must come before the loop: a toolbar passes a changed style on to its buttons and would
    // undo the styles that are set one by one below.
    toolbar.setToolButtonStyle(captions);
    bool hasButton = false;
    QAction* separator = nullptr;
    for (QAction* button : toolbar.actions()) {
        const bool wanted = GetTagValue(button, u"Visible"_s) == u"1";
        if (button->isSeparator()) {
            // Each separator starts hidden and is only remembered, until a visible button follows
            // it. With Add, Separator1, a hidden button, Separator2 and Find, Separator2 replaces
            // Separator1 and is the only one shown. One at the start or the end of the toolbar
            // never appears.
            button->setVisible(false);
            if (wanted && hasButton)
                separator = button;
            continue;
        }
        button->setVisible(wanted && canRun(*button));
        // This asks for the action's own state, not the widget's, so it also works while the
        // toolbar is not on screen.
        if (!button->isVisible())
            continue;
        if (auto* shown = qobject_cast<QToolButton*>(toolbar.widgetForAction(button)))
            shown->setToolButtonStyle(StyleOf(RecordOf(*button), captions));
        if (separator)
            separator->setVisible(true);
        separator = nullptr;
        hasButton = true;
    }
}

/// Its own command may be what takes it away.
void RemoveButton(QAction& button) {
    // The action lives on until the program is idle. Without its name `GetOrAddButton` can't find
    // it and reuse a button that is about to vanish, and `BuildToolbarFullString` leaves it out.
    button.setObjectName({});
    SetTags(&button, {});
    button.setVisible(false);
    DestroyWhenIdle(&button);
}

QAction& GetOrAddButton(QToolBar& toolbar, const QString& key) {
    // A button that exists keeps its place, so the order of the stored records does not move the
    // built-in buttons.
    if (auto* button = toolbar.findChild<QAction*>(key))
        return *button;
    // The stored text has no field for the style, so the key tells it: "Separator6" becomes a
    // separator though the built-in table has none of that name.
    const bool isSeparator = key.startsWith(u"Separator");
    return AddToolbarButton(
        toolbar,
        {.key = key, .style = isSeparator ? ToolbarButton::Separator : ToolbarButton::Plain});
}

}  // namespace

void AddGridButtons(QToolBar& toolbar, CanRunButton canRun) {
    toolbar.setIconSize({16, 16});
    // The buttons are added bare. Tips, pictures and visibility come from the reset below, so the
    // first display and each later reset take the same path.
    for (const GridButton& button : gridButtons)
        AddToolbarButton(toolbar, {.key = button.key.toString(), .style = button.style});
    ResetToolbarButtons(toolbar, canRun);
}

void ResetToolbarButtons(QToolBar& toolbar, CanRunButton canRun) {
    for (QAction* button : toolbar.actions()) {
        // Names are compared in exact letter case. An action whose name is not in the table, or
        // that has none, is removed.
        const auto* designed =
            std::ranges::find(gridButtons, button->objectName(), &GridButton::key);
        if (designed == std::end(gridButtons))
            RemoveButton(*button);
        else
            SetRecord(toolbar, *button, RecordOf(*designed));
    }
    ShowButtons(toolbar, Qt::ToolButtonIconOnly, canRun);
}

QString BuildToolbar(QToolBar& toolbar, const QString& table, CanRunButton canRun) {
    // The reset removes what the toolbar of another table or an earlier call has left. It also
    // stands as the result when the stored text is missing or damaged and the function returns
    // early.
    ResetToolbarButtons(toolbar, canRun);
    CDb& db = CDb::Instance();
    const QString text = db.GetToolbarFullString(db.UserID(), table);
    const ToolbarText records = ToolbarFromText(text);
    // One record is the rest of a damaged text.
    if (records.size() < 2)
        return {};
    const qint64 captions =
        TextToLong(db.GetDbSetting(u"%1.%2.ToolbarCaptionsVisible"_s.arg(db.UserID()).arg(table)));
    for (ToolbarButtonRecord record : records) {
        // A record without a key can't be matched to a button. `GenerateWordDoc` is another name
        // for the built-in `NewWordDoc`, so adding it would make a second button for one command.
        if (record.key.isEmpty() || record.key == u"GenerateWordDoc")
            continue;
        QAction& button = GetOrAddButton(toolbar, record.key);
        // After the reset the tag of a built-in button holds its default picture, so a stored
        // "Refresh" without an image keeps "REFRESH". This must be read before `SetRecord`
        // overwrites the tag.
        if (record.image.isEmpty())
            record.image = GetTagValue(&button, u"Image"_s);
        SetRecord(toolbar, button, record);
    }
    // Any number other than 0 and 2 puts the captions below the pictures.
    ShowButtons(toolbar,
                captions == 0   ? Qt::ToolButtonIconOnly
                : captions == 2 ? Qt::ToolButtonTextBesideIcon
                                : Qt::ToolButtonTextUnderIcon,
                canRun);
    return text;
}

QString BuildToolbarFullString(const QToolBar& toolbar) {
    ToolbarText records;
    for (const QAction* button : toolbar.actions()) {
        // Buttons that `RemoveButton` has taken away may still be among the actions; they have no
        // name.
        if (!button->objectName().isEmpty())
            records.push_back(RecordOf(*button));
    }
    return ToolbarToText(records);
}

// Who may press what.

QString CommandKeyOf(const QString& key) {
    static const QHash<QString, QString> otherNames{{u"DeleteAllRecords"_s, u"DeleteAll"_s},
                                                    {u"GenerateWordDoc"_s, u"NewWordDoc"_s},
                                                    {u"GenerateExcelDoc"_s, u"NewExcelDoc"_s}};
    return otherNames.value(key, key);
}

bool ChangesRecords(const QString& key) {
    static const QStringList keys{u"Add"_s, u"Edit"_s, u"Duplicate"_s, u"Delete"_s, u"DeleteAll"_s};
    // The other names count too: "DeleteAllRecords" becomes "DeleteAll" and so changes records.
    return keys.contains(CommandKeyOf(key));
}

bool IsButtonClosedToRole(const QString& key, bool hasOwnToolbar) {
    static const QStringList closedToUsers{u"DeleteAll"_s, u"ShowSQL"_s, u"FieldAdd"_s,
                                           u"FieldDelete"_s};
    // Guests are handled first, before `hasOwnToolbar` is looked at, so their own toolbar opens
    // nothing to them. "Add" is closed to a guest but open to an ordinary user.
    if (IsGuest())
        return closedToUsers.contains(CommandKeyOf(key)) || ChangesRecords(key) ||
               key == u"SetFields";
    // Only `userRole` is restricted here. For such a user "ShowSQL" is closed without an own
    // toolbar and open with one.
    return !hasOwnToolbar && CDb::Instance().UserRole() == CDb::userRole &&
           closedToUsers.contains(CommandKeyOf(key));
}
