#include "settings/program/settingcontrols.h"

#include "db/settings/programsettings.h"
#include "ui/controls/find.h"
#include "ui/controls/wrappedtip.h"

#include <QCheckBox>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct SettingTexts {
    QStringView key;
    /// Of a check box.
    QStringView caption = {};
    QStringView tip = {};
};

constexpr SettingTexts settingTexts[] = {
    {u"Multiuser", u"Многопользовательский режим",
     u"Каждый пользователь проходит авторизацию при старте и получает права на основе его роли "
     u"(администратор, пользователь или гость) и заданных для него прав доступа"},
    {u"EditInForm", u"Редактирование в отдельной форме",
     u"Изменение данных не в самой таблице (как в Excel), а в отдельной форме. Эту настройку можно "
     u"задать для каждой таблицы отдельно (в свойствах таблицы)"},
    {u"UpdatesHistory", u"Ведение истории изменений",
     u"Ведение истории изменений по всем записям всех таблиц в таблице \"История изменений\". При "
     u"частом изменении данных размер БД может значительно возрастать, не включайте без "
     u"необходимости!"},
    {u"RefreshByTimer", u"Автообновление таблиц",
     u"Открытая таблица время от времени перечитывается, чтобы были видны изменения других "
     u"пользователей"},
    {u"RefreshByTimerSeconds", {}, u"Период автообновления, не менее 60 секунд"},
    {u"SometimesCompact", u"Делать иногда сжатие базы данных",
     u"После удаления большого числа записей, таблиц или полей рекомендуется делать сжатие БД для "
     u"уменьшения ее размера. Выполняется по закрытию БД (последним пользователем при "
     u"многопользовательском режиме)"},
    {u"DoBackup", u"Делать резервную копию базы данных по выходу из программы",
     u"Если пользователи входят по паролю, копию делают только те, от кого правила доступа ничего "
     u"не скрывают: кто из них вышел первым за день и кто последним. Если в папке "
     u"для копий уже лежит сегодняшняя, она обновляется при выходе каждого из них"},
    {u"BackupFolderMaxFiles",
     {},
     u"Самые старые резервные копии сверх этого числа удаляются. При 0 хранятся все копии"},
    {u"ConnectionString",
     {},
     u"Строка соединения различается в разных операционных системах и СУБД. Вместо <%Path%> "
     u"подставляется путь к файлу базы данных"},
    {u"ShowDbList", u"Показывать список баз данных при старте",
     u"При старте показывается отдельная форма со списком баз данных для удобного выбора. Данная "
     u"настройка хранится в системном реестре и не привязана к пользователям."},
    {u"FilterButtonsVisible", u"Показывать кнопки для фильтров справа от таблицы с фильтрами",
     u"Кнопки \"Добавить фильтр\", \"Удалить фильтр\", \"Удалить фильтры\" и \"Обновить\" помимо "
     u"панели инструментов будут также показываться справа от таблицы с фильтрами"},
    {u"AutoRefresh", u"Автоматически применять фильтры при включении/выключении",
     u"Каждый раз, когда пользователь ставит или снимает галочку \"Включен\" в таблице "
     u"\"Фильтры\", выполняется запрос к базе данных для обновления основной таблицы"},
    {u"FilterLookups", u"Делать выборку возможных значений для фильтров",
     u"Когда в таблице с фильтрами курсор приходит в последнюю колонку \"Значение\", строится "
     u"уникальный список из всех содержащихся записей в основной таблице в данном поле"},
    {u"BuildTreeAfterFilters", u"Строить дерево данных с учетом фильтров",
     u"Сначала выполняется фильтрация данных по указанным фильтрам, а затем, на основе полученных "
     u"данных, строится дерево"},
    {u"KeepPoz", u"Сохранять текущую запись после сортировки и фильтрации",
     u"Каждый раз после сортировки, фильтрации или обновления предпринимается попытка "
     u"восстановления текущей записи (если она не скрывается фильтрами)"},
    {u"AllowGrouping", u"Разрешить группировку перетаскиванием полей",
     u"Позволяет перетаскивать заголовки полей таблицы в специальную область, где написано "
     u"\"Перетащите сюда...\" для группировки по этим полям"},
    {u"ScalePictures", u"Масштабировать картинки",
     u"Автоматическая подгонка размеров изображений под размеры контейнера для полей типа "
     u"\"Картинка\""},
};

SettingTexts TextsOf(const QString& key) {
    const auto* found = std::ranges::find(settingTexts, QStringView(key), &SettingTexts::key);
    return found == std::end(settingTexts) ? SettingTexts{} : *found;
}

QString TipOf(const QString& key) {
    return WrappedTip(TextsOf(key).tip.toString());
}

}  // namespace

QCheckBox* SettingControls::MakeCheckBox(const QString& key) {
    auto* box = new QCheckBox(TextsOf(key).caption.toString());
    box->setObjectName(u"chk"_s + key);
    box->setToolTip(TipOf(key));
    m_controls[key] = box;
    return box;
}

QLineEdit* SettingControls::MakeTextBox(const QString& key, const char* name) {
    auto* box = Named<QLineEdit>(name);
    box->setToolTip(TipOf(key));
    m_controls[key] = box;
    return box;
}

QLineEdit* SettingControls::MakeNumberBox(const QString& key, const char* name) {
    QLineEdit* box = MakeTextBox(key, name);
    box->setFixedWidth(box->fontMetrics().horizontalAdvance(u"0000000"_s));
    box->setValidator(new QIntValidator(0, 999'999'999, box));
    return box;
}

QLabel* SettingControls::MakeLabel(const QString& key, const char* name, const QString& text) {
    auto* label = Named<QLabel>(name, text);
    label->setToolTip(TipOf(key));
    Attach(key, label);
    return label;
}

void SettingControls::Attach(const QString& key, QWidget* companion) {
    m_companions.insert(key, companion);
}

void SettingControls::Show(const QMap<QString, QString>& values) {
    for (const auto& [key, control] : m_controls.asKeyValueRange()) {
        if (auto* box = qobject_cast<QLineEdit*>(control)) {
            box->setText(values[key]);
            box->setCursorPosition(0);
        } else {
            static_cast<QCheckBox*>(control)->setChecked(values[key] == u"1");
        }
        for (QWidget* each : m_companions.values(key) + QWidgetList{control})
            each->setEnabled(MayChangeProgramSetting(key));
    }
}

QMap<QString, QString> SettingControls::Values() const {
    QMap<QString, QString> values;
    for (const auto& [key, control] : m_controls.asKeyValueRange()) {
        if (const auto* box = qobject_cast<QLineEdit*>(control))
            values[key] = box->text();
        else
            values[key] = static_cast<QCheckBox*>(control)->isChecked() ? u"1"_s : u"0"_s;
    }
    return values;
}
