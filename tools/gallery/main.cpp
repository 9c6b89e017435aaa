// A window with every control of the program, to try them by hand and to photograph them.

#include "data/connection.h"
#include "gallery.h"
#include "ui/boxes/boxmessages.h"
#include "ui/controls/find.h"
#include "ui/controls/maintabs.h"
#include "ui/controls/statusbar.h"
#include "ui/controls/toolbar.h"
#include "ui/looks/icons.h"
#include "ui/menus/menuarray.h"
#include "ui/windows/application.h"
#include "ui/windows/appwindow.h"
#include "ui/windows/wait.h"

#include <QCommandLineParser>
#include <QMenuBar>
#include <QTemporaryDir>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// QPalette derives its remaining colours from the button and window colours given here; the four
// roles below are then replaced one by one.
QPalette DarkPalette() {
    QPalette dark(QColor(49, 54, 59), QColor(42, 46, 50));
    dark.setColor(QPalette::Base, QColor(27, 30, 32));
    dark.setColor(QPalette::AlternateBase, QColor(35, 38, 41));
    dark.setColor(QPalette::Highlight, QColor(61, 174, 233));
    dark.setColor(QPalette::Link, QColor(29, 153, 243));
    return dark;
}

// Puts the menu, the toolbar, the four pages and the status bar into one window. The pages query
// the database while they are being built, so the sample tables must exist before this constructor
// runs. Closing the window ends the program through Unloading.
class GalleryWindow : public AppWindow {
public:
    GalleryWindow(Connection& database, const QString& picture) {
        setObjectName(u"frmGallery"_s);
        setWindowTitle(u"Галерея элементов управления"_s);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins({});
        layout->setSpacing(0);
        layout->setMenuBar(MakeMenu());
        // The toolbar's handler uses the first status panel, which is added further down. That
        // works because the handler runs on a click, after the constructor has finished.
        layout->addWidget(MakeToolbar());
        layout->addWidget(tabs, 1);
        layout->addWidget(status);

        const std::pair<QString, QWidget*> pages[] = {
            {u"Поля"_s, MakeFieldsPage(database, picture)},
            {u"Списки и дерево"_s, MakeListsPage(database)},
            {u"Панели и вкладки"_s, MakePanesPage(database)},
            {u"Таблица"_s, MakeGridPage(database)},
        };
        for (const auto& [caption, page] : pages)
            tabs->addTab(page, caption);

        // Has to stay the first panel: the toolbar and GalleryMessages write their texts to
        // Panels().first().
        status->AddPanel(u"Main"_s, u"Статус"_s).SetText(u"Готово"_s);
        StatusPanel& file = status->AddPanel(u"Database"_s, u"Текущая база данных"_s);
        // Takes what follows the last slash, so /a/b/c shows as c.
        file.SetText(database.Path().section(u'/', -1), GetIcon(u"TABLE"_s));
        status->AddPanel(u"User"_s, u"Пользователь"_s).SetText(u"Администратор"_s);
    }

    // Initialised before the constructor body runs, so the layout can use both. They are public
    // because main picks the page and hands over the status bar.
    MainTabs* const tabs = Named<MainTabs>("sstMain");
    StatusBar* const status = Named<StatusBar>("staMain");

private:
    QMenuBar* MakeMenu() {
        auto* bar = new QMenuBar;
        QMenu* file = bar->addMenu(u"&Файл"_s);
        AddMenuArrayItem(*file, {.caption = u"Открыть базу данных..."_s, .enabled = false});
        AddMenuArrayItem(*file, {.caption = u"-"_s});
        QAction* exit = AddMenuArrayItem(*file, {.caption = u"В&ыход"_s});
        connect(exit, &QAction::triggered, this, &AppWindow::Unload);

        QMenu* panels = bar->addMenu(u"&Строка состояния"_s);
        // Rebuilt at each opening, so the ticks show the present state of the panels. isHidden
        // tells whether a panel itself was hidden, while isVisible would also be false whenever
        // the window is not shown.
        connect(panels, &QMenu::aboutToShow, this, [this, panels] {
            ResetMenuArray(*panels);
            for (const StatusPanel* panel : status->Panels())
                AddMenuArrayItem(*panels, {.caption = panel->toolTip(),
                                           .checked = !panel->isHidden(),
                                           .tag = panel->objectName()});
        });
        connect(panels, &QMenu::triggered, this, [this](QAction* item) {
            // Reads back the panel's object name that was stored as the tag. By the time triggered
            // is emitted the tick has already changed, so isChecked is the wanted state.
            status->findChild<StatusPanel*>(item->data().toString())->setVisible(item->isChecked());
        });
        return bar;
    }

    QToolBar* MakeToolbar() {
        auto* toolbar = Named<QToolBar>("tbrMain");
        toolbar->setIconSize({16, 16});
        const ToolbarButton buttons[] = {
            {u"Add"_s, u"Добавить"_s, u"Добавить запись (Ctrl+N)"_s, GetIcon(u"ADD"_s)},
            {u"Edit"_s, u"Изменить"_s, u"Изменить запись"_s, GetIcon(u"EDIT"_s)},
            {u"Delete"_s, u"Удалить"_s, u"Удалить запись"_s, GetIcon(u"DELETE"_s)},
            {.key = u"Separator1"_s, .style = ToolbarButton::Separator},
            {u"ShowFilters"_s, u"Фильтры"_s, u"Показать фильтры"_s, GetIcon(u"SHOWFILTERS"_s),
             ToolbarButton::Check},
            {u"Captions"_s, u"Подписи"_s, u"Показать подписи кнопок"_s, GetIcon(u"SETFIELDS"_s),
             ToolbarButton::Check},
        };
        for (const ToolbarButton& button : buttons)
            AddToolbarButton(*toolbar, button);
        connect(toolbar, &QToolBar::actionTriggered, this, [this, toolbar](QAction* button) {
            // The object name is compared with the key from the table above. This button changes
            // the toolbar and then, like the others, shows its hint for 2 seconds.
            if (button->objectName() == "Captions"_L1)
                toolbar->setToolButtonStyle(button->isChecked() ? Qt::ToolButtonTextUnderIcon
                                                                : Qt::ToolButtonIconOnly);
            status->Panels().first()->ShowNotice(button->toolTip(), 2);
        });
        return toolbar;
    }

    // Makes application.exec in main return, after which main still does its cleanup.
    void Unloading() override { QCoreApplication::quit(); }
};

// Shows messages in the first status panel instead of in boxes. It needs a status bar that already
// has a panel, and it keeps a reference, so the panel must exist as long as messages are shown.
class GalleryMessages : public BoxMessages {
public:
    // The handler goes to the base class before m_panel is bound. It reads m_panel only when
    // called, so it must not be called during construction.
    explicit GalleryMessages(const StatusBar& status)
        : BoxMessages([this](const QString& text, double seconds) {
              m_panel.SetText(text);
              Pause(seconds);
          }),
          m_panel(*status.Panels().first()) {}

    void ShowNotice(const QString& text, double seconds) override {
        m_panel.ShowNotice(text, seconds);
    }

private:
    StatusPanel& m_panel;
};

}  // namespace

int main(int argc, char** argv) {
    Application application(argc, argv);
    QCommandLineParser options;
    const QCommandLineOption dark(u"dark"_s, u"Темная палитра"_s);
    const QCommandLineOption shot(u"shot"_s, u"Сохранить снимок окна и выйти"_s, u"FILE.png"_s);
    const QCommandLineOption page(u"page"_s, u"Номер страницы, с 0"_s, u"N"_s);
    options.addOptions({dark, shot, page});
    options.addHelpOption();
    options.process(application);
    if (options.isSet(dark))
        QApplication::setPalette(DarkPalette());

    // Declared before the database, so it is destroyed after it: the connection is gone by the
    // time the folder and its files are removed.
    const QTemporaryDir folder;
    Connection database;
    std::unique_ptr<GalleryMessages> messages;
    // Runs once the event loop has started. Called earlier, QCoreApplication::exit would have no
    // effect and a run with --shot would not end. The locals captured by reference live until exec
    // returns.
    QTimer::singleShot(0, &application, [&] {
        // Must come before the window, whose pages read the tables made here.
        MakePractice(database, folder.path());
        auto* window = new GalleryWindow(database, MakePicture(folder.path()));
        messages = std::make_unique<GalleryMessages>(*window->status);
        Messages::Install(messages.get());
        window->resize(900, 620);
        // Without --page the value is empty and toInt gives 0, the first page; text that is not a
        // number gives 0 as well.
        window->tabs->SetTab(options.value(page).toInt());
        window->Open();
        if (!options.isSet(shot))
            return;
        Pause(0);
        const bool saved = window->grab().save(options.value(shot));
        // A picture that could not be written, for example because of an unknown file suffix,
        // makes the program end with code 1.
        QCoreApplication::exit(saved ? 0 : 1);
    });
    const int result = application.exec();
    // Takes the pointer back before messages is destroyed at the end of main.
    Messages::Install(nullptr);
    return result;
}
