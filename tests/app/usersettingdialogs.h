/*
 * Fixture for tests of dialogs that copy settings between users or change them for a chosen user.
 * It installs a host that answers the user checklist by name, adds two users and two patients, and
 * signs in Анна before the main window opens. Tests set source and targets in copying, work the
 * dialog opened last through the static helpers, and can read the names it listed from offered.
 */
#pragma once

#include "app/builtinwindows.h"
#include "app/tabs.h"
#include "db/users/rights.h"
#include "grid/table/mygrid.h"
#include "shell.h"
#include "ui/controls/combobox.h"
#include "ui/grid/gridcontrol.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QPushButton>

/// The main window with two patients and two ordinary users. An administrator is signed in.
struct UserSettingDialogs : Shell {
    // The last two numbers rely on the constructor adding Ольга before Иван to a table that
    // already holds three users.
    static constexpr int guest = 1, anna = 2, petr = 3, olga = 4, ivan = 5;

    /// Ticks users by name.
    struct CopyingHost : ProgramHost {
        std::optional<Checked> ChooseChecked(const ChecklistChoice& choice) override {
            offered = choice.items;
            Checked checked{.userName = source};
            // The dialog expects positions, not names. With Анна, Иван, Ольга offered, the target
            // Ольга becomes 2; a name that wasn't offered becomes -1.
            for (const QString& name : std::as_const(targets))
                checked.items.push_back(int(offered.indexOf(name)));
            return checked;
        }

        QString source;
        QStringList targets;
        QStringList offered;
    };

    UserSettingDialogs() {
        using namespace Qt::StringLiterals;
        Host::Install(&copying);
        InstallGridWindows(BuiltInGridWindows());
        for (const QString& name : {u"Ольга"_s, u"Иван"_s})
            db.Con().Execute(
                u"INSERT INTO tblUsers (UserName, UserRole) VALUES ('%1', 'Пользователь')"_s.arg(
                    name));
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Иванов', 'Тверь')"_s);
        db.Con().Execute(u"INSERT INTO tblMain (Name, City) VALUES ('Петров', 'Клин')"_s);
        db.SetMultiuserOn(true);
        SignIn(anna, CDb::administratorRole);
        MainWindow().Open();
    }
    ~UserSettingDialogs() override {
        UnloadFormsExcept({QStringLiteral("frmMain")});
        InstallGridWindows({});
        db.SetPermissions({});
    }

    void SignIn(int id, QStringView role) {
        // The grid is closed while the old user is still set and opened again under the new
        // rights. The constructor calls this before the main window is opened, when there may be
        // no grid yet.
        if (MyGrid* grid = GetTabGrid(0))
            grid->CloseGrid();
        db.SetUser({.id = id, .role = role.toString()});
        LoadPermissions();
        RefreshTabs();
        Table().OpenGrid();
    }
    static MyGrid& Table() { return *GetTabGrid(0); }
    static GridColumn& Column(const QString& field) {
        return *FindFieldColumn(Table().MainGrid(), field);
    }

    template <class Control>
    static Control& The(const char* name) {
        return *LoadedWindows().last()->findChild<Control*>(QLatin1String(name));
    }
    static void Press(const char* button) { user.Click(The<QPushButton>(button)); }
    static void TypeInto(const char* list, int row, const QString& field, const QString& text) {
        user.Click(CellOf(The<GridControl>(list), row, field));
        user.Type(text + u'\t');
    }
    static void ChooseUser(int id) {
        auto& users = The<ComboBox>("cboUser");
        const int wanted = users.findData(id);
        users.setFocus();
        // The distance is measured once, before the first key: from index 1 to 4 it takes three
        // presses of Down. The id has to be in the list.
        for (int steps = std::abs(wanted - users.currentIndex()); steps > 0; --steps)
            user.Press(wanted < users.currentIndex() ? Qt::Key_Up : Qt::Key_Down);
    }

    CopyingHost copying;
};
