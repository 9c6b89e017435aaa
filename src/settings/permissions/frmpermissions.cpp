/*
 * Edits the field and record rules of one user at a time in a modal dialog with two lists.
 * ShowSetting fills the lists from m_entered or, if the user has no entry there, from the
 * database, and notes their text in m_before. LeaveSetting compares the lists with m_before and
 * keeps changed rules in m_entered, and StoreSetting writes that map together with the lists on
 * screen. The map is what lets edits for several users wait for a single store.
 */
#include "settings/permissions/frmpermissions.h"

#include "db/users/rights.h"
#include "db/users/userrules.h"
#include "settings/permissions/permissionspanel.h"
#include "ui/controls/find.h"
#include "ui/controls/memobox.h"
#include "ui/controls/value.h"
#include "ui/grid/gridcontrol.h"
#include "ui/looks/icons.h"
#include "ui/windows/formposition.h"
#include "ui/windows/loadedwindows.h"

#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

QWidget* MakeExamples() {
    const QStringList lines = {
        u"ПРИМЕРЫ ОГРАНИЧЕНИЙ ПО ПОЛЯМ:"_s,
        u"1. 'tblUsers Password Только просмотр' - пользователь не сможет изменять поле Password"_s,
        u"2. 'tblUsers Password Недоступно' - пользователь вообще не увидит поле Password"_s,
        u"ПРИМЕРЫ ОГРАНИЧЕНИЙ ПО ЗАПИСЯМ:"_s,
        u"1. 'tblDeals Status = Закрыт  Только просмотр' - пользователь не сможет менять закрытые "
        u"сделки"_s,
        u"2. 'tblMain UserName <> Иванов  Только просмотр' - пользователь не сможет изменять не "
        u"свои записи"_s,
        u"3. 'tblMain ID <> 0  Только просмотр' - пользователь не сможет изменять все записи "
        u"таблицы (условие всегда верно, т.к. ID всегда <> 0)"_s};
    auto* box = Named<MemoBox>("txtTip");
    box->setAccessibleName(u"Примеры"_s);
    box->SetText(lines.join(u"\r\n"_s));
    SetLocked(*box, true);
    // Tab passes over the box, while a click still focuses it.
    box->setFocusPolicy(Qt::ClickFocus);
    // The seven lines get the height of eight, so the box has one line spacing to spare.
    box->setFixedHeight(int(lines.size() + 1) * box->fontMetrics().lineSpacing());
    return box;
}

QLayout* MakeTip() {
    auto* picture = Named<QLabel>("imgTip");
    picture->setPixmap(GetIcon(u"LightOn"_s).pixmap(16));
    picture->setToolTip(u"Совет"_s);
    auto* tip = Named<QLabel>(
        "lblTip",
        u"Правило действует на одну таблицу и её представление (например, tblMain и qdfMain): для "
        u"подчинённых таблиц нужны свои правила. "
        u"Запрет добавления/удаления записей делается установкой невидимости или недоступности "
        u"соответствующей кнопки на панели инструментов таблицы для конкретного пользователя."_s);
    tip->setWordWrap(true);
    tip->setToolTip(
        u"Настройка панели инструментов любой таблицы вызывается из контекстного меню "
        u"по правому клику на ней"_s);
    auto* row = new QHBoxLayout;
    row->addWidget(picture, 0, Qt::AlignTop);
    row->addWidget(tip, 1);
    return row;
}

// Gives both kinds of rules as one text, so that two sets can be compared with a plain string
// comparison.
QString ToText(const PermissionRules& rules) {
    return rules.FieldRulesToText() + u'\n' + rules.RecordRulesToText();
}

}  // namespace

void frmPermissions::FormOpen(int userId) {
    auto* window = new frmPermissions;
    const Frame frame{.users = OfferedUsers::WithoutAdministrators,
                      .firstUserId = userId,
                      .hasApply = false,
                      .heading = MakeExamples(),
                      .userTip =
                          u"Список пользователей с ролью \"Пользователь\" или \"Гость\" "
                          u"(для администраторов нельзя задать ограничения)"_s};
    if (!window->Start(window->MakeContent(), frame))
        return;
    // The saved layouts are applied before the dialog opens; Unloading saves them again.
    window->m_fields->LoadLayout();
    window->m_records->LoadLayout();
    window->SetFormMinSize(8380, 6800);
    LoadFormPosition(*window, {.defaultWidth = 14400, .defaultHeight = 9900});
    window->OpenModal();
}

frmPermissions::frmPermissions()
    : UserSettingDialog(FindWindow(u"frmMain"_s),
                        {.title = u"Копировать права доступа"_s,
                         .subject = u"права доступа"_s,
                         .buttonTip = u"Копировать все настройки прав доступа данного пользователя "
                                      u"другим пользователям"_s}),
      m_fields(new PermissionsPanel(PermissionsPanel::Kind::Fields)),
      m_records(new PermissionsPanel(PermissionsPanel::Kind::Records)) {
    setWindowTitle(u"Права доступа"_s);
}

// Both panels have stretch 1 and share the spare height equally; the tip below takes just what it
// needs.
QLayout* frmPermissions::MakeContent() {
    auto* content = new QVBoxLayout;
    content->addWidget(m_fields, 1);
    content->addWidget(m_records, 1);
    content->addLayout(MakeTip());
    return content;
}

bool frmPermissions::CheckSetting() {
    // A problem in the field rules ends the check, so the user gets one message at a time.
    return m_fields->Check() && m_records->Check();
}

// AddTo appends, so the collection has to start from an empty object.
PermissionRules frmPermissions::ShownRules() const {
    PermissionRules rules;
    m_fields->AddTo(rules);
    m_records->AddTo(rules);
    return rules;
}

// The grids are committed first, so that a cell still being edited counts. Unchanged rules return
// true without a check and without an entry in m_entered. Changed ones must pass CheckSetting, or
// the user stays on them.
bool frmPermissions::LeaveSetting() {
    if (!CommitGrids(*this))
        return false;
    const PermissionRules rules = ShownRules();
    // Another administrator may be changing the rules of those whom this one only looks at.
    if (ToText(rules) == m_before)
        return true;
    if (!CheckSetting())
        return false;
    m_entered[EditedUserId()] = rules;
    return true;
}

void frmPermissions::ShowSetting(int userId) {
    const auto entered = m_entered.find(userId);
    const PermissionRules rules =
        entered != m_entered.end() ? entered->second : LoadPermissionRules(userId);
    m_fields->Show(rules);
    m_records->Show(rules);
    // The text is read back from the lists, not taken from `rules`. Whatever the trip through the
    // grids alters then doesn't look like an edit in LeaveSetting.
    m_before = ToText(ShownRules());
}

// What the lists show replaces an older entry of the same user. With entries for users 3 and 5
// while 5 is shown, 3 is stored from the map and 5 from the lists. The map is cleared last, so the
// entries survive if storing throws.
void frmPermissions::StoreSetting(int userId) {
    std::map<int, PermissionRules> rules = m_entered;
    rules[userId] = ShownRules();
    StorePermissionRules(rules);
    m_entered.clear();
}

void frmPermissions::CopySetting(int sourceUserId, const std::vector<int>& targetUserIds) {
    CopyPermissionRules(sourceUserId, targetUserIds);
}

void frmPermissions::RefreshProgram() {
    LoadPermissions();
}

void frmPermissions::Unloading() {
    m_fields->SaveLayout();
    m_records->SaveLayout();
    UserSettingDialog::Unloading();
}
