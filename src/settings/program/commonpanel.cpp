/*
 * Builds the rows of the common settings and connects the controls that depend on each other. The
 * boxes are made by SettingControls under the key of their setting, and the labels and extra
 * buttons of a row use the same key. The folder buttons and the connection dialog just put text
 * into a box, whereas the backup formula is stored as soon as it is entered. The order in which
 * MakeCommonPanel adds the rows is their order on screen.
 */
#include "settings/program/commonpanel.h"

#include "data/dberror.h"
#include "db/opening/serveropening.h"
#include "db/settings/programsettings.h"
#include "db/upkeep/folders.h"
#include "settings/program/frmconn.h"
#include "settings/program/settingcontrols.h"
#include "ui/boxes/filedialogs.h"
#include "ui/boxes/inputbox.h"
#include "ui/controls/find.h"
#include "ui/controls/value.h"
#include "ui/looks/icons.h"
#include "util/messages.h"
#include "util/text/numbers.h"
#include "util/values/clock.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

// The year is filled in so that the sample result looks current: in 2031 the prompt ends with
// '2031-12-31'.
QString FormulaPrompt() {
    return u"Введите формулу для генерации имени файла\n\n"
           u"ПРИМЕРЫ:\n"
           u"• NOW & '.mdb'\n"
           u"• FORMAT(NOW, 'yyyy-mm-dd') & '.mdb'\n"
           u"• FORMAT(NOW, 'yyyy-mm-dd hh_mm') & '_bak.mdb'\n\n"
           u"где в одинарных (или двойных) кавычках постоянные строки (текст), символ & "
           u"(амперсанд) соединяет (складывает) строки, функция NOW выдает текущую дату и время, "
           u"функция FORMAT форматирует значение текущей даты по образцу 'yyyy-mm-dd', например "
           u"'%1-12-31'\n"_s.arg(Values::Today().date().year());
}

/// Asks again with the typed text until the formula works or the user cancels.
void EditBackupFormula() {
    const QString title = u"Формула файла резервной копии"_s;
    // A refused formula is handled inside the loop, because the user can correct it. A database
    // error leaves the loop, whether it comes from reading the proposal or from storing.
    try {
        QString formula = ProposedBackupFormula();
        // The typed text stays in `formula` and is offered again after a refusal. A blank answer
        // ends the loop with nothing stored, so this prompt can't clear the formula.
        while (!(formula = InputBox({FormulaPrompt(), title, formula}).trimmed()).isEmpty()) {
            try {
                return StoreBackupFormula(formula);
            } catch (const RefusedSetting& refused) {
                Messages::Installed().ShowMessage(refused.reason, Messages::Icon::Critical, title);
            }
        }
    } catch (const DbError& error) {
        Messages::Installed().ShowErrorMessage(u"frmSettings.cmdFormula_Click"_s, error);
    }
}

// Puts the check box and the period in one row. The period's parts are visible only while the box
// is ticked.
QLayout* MakeRefreshRow(SettingControls& controls) {
    const QString key = u"RefreshByTimerSeconds"_s;
    QCheckBox* timer = controls.MakeCheckBox(u"RefreshByTimer"_s);
    QLineEdit* seconds = controls.MakeNumberBox(key, "txtRefreshByTimerSeconds");
    // Raises a period that is too short to the minimum: if that were 10, then 3 would become 10
    // and 45 would stay. The signal comes when the user presses Enter or leaves the box, so the
    // number isn't changed under his hands while he types.
    QObject::connect(seconds, &QLineEdit::editingFinished, seconds, [seconds] {
        seconds->setText(QString::number(std::max(TextToLong(seconds->text()), minRefreshSeconds)));
    });
    auto* row = new QHBoxLayout;
    row->addWidget(timer);
    for (QWidget* part :
         QWidgetList{controls.MakeLabel(key, "lblRefreshByTimer", u"(каждые"_s), seconds,
                     controls.MakeLabel(key, "lblRefreshByTimer2", u"секунд)"_s)}) {
        // The rows below must not jump when the period appears.
        QSizePolicy policy = part->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        part->setSizePolicy(policy);
        // The parts start hidden to match a check box that starts unticked. The signal `toggled`
        // also fires when code sets the box, so loading a stored "on" reveals them too.
        part->hide();
        QObject::connect(timer, &QCheckBox::toggled, part, &QWidget::setVisible);
        row->addWidget(part);
    }
    row->addStretch();
    return row;
}

QToolButton* MakeButton(const QString& name, const QString& icon, const QString& tip) {
    auto* button = new QToolButton;
    button->setObjectName(name);
    button->setIcon(GetIcon(icon));
    button->setToolTip(tip);
    // The button has no text, so a screen reader needs the tip as its name.
    button->setAccessibleName(tip);
    return button;
}

/// Returns a row with the box of a folder and the button that chooses one.
QBoxLayout* MakeFolderRow(SettingControls& controls, const QString& key, const char* name,
                          const QString& caption, const QString& buttonTip) {
    QLineEdit* box = controls.MakeTextBox(key, name);
    box->setAccessibleName(caption);
    QToolButton* choose = MakeButton(u"cmdChoose"_s + key, u"OpenFolder"_s, buttonTip);
    controls.Attach(key, choose);
    // With `box` as the context, the connection ends when the box is destroyed, and the captured
    // pointer isn't used after that. An empty answer from the folder dialog leaves the text alone.
    QObject::connect(choose, &QToolButton::clicked, box, [box] {
        SetFocusSafe(box);
        if (const QString folder = BrowseForFolder(u"Выберите папку"_s); !folder.isEmpty())
            box->setText(folder);
    });
    auto* row = new QHBoxLayout;
    row->addWidget(box);
    row->addWidget(choose);
    return row;
}

// The controls are made first and put into rows afterwards. The check box goes above the heading,
// and the folder row with its two buttons comes last.
void AddBackupRows(QBoxLayout& rows, SettingControls& controls) {
    const QString key = u"BackupFolder"_s;
    const QString maxFiles = u"BackupFolderMaxFiles"_s;
    QCheckBox* doBackup = controls.MakeCheckBox(u"DoBackup"_s);
    auto* heading = new QHBoxLayout;
    // The stretch gives the caption the spare width and pushes the file limit to the right edge.
    heading->addWidget(
        controls.MakeLabel(key, "lblBackupFolder", u"Папка для резервных копий базы данных"_s), 1);
    heading->addWidget(controls.MakeLabel(maxFiles, "lblMaxFiles", u"(максимум"_s));
    QLineEdit* number = controls.MakeNumberBox(maxFiles, "txtMaxFiles");
    number->setAccessibleName(u"Максимум резервных копий"_s);
    heading->addWidget(number);
    heading->addWidget(controls.MakeLabel(maxFiles, "lblMaxFiles2", u"файлов)"_s));
    QBoxLayout* folderRow =
        MakeFolderRow(controls, key, "txtBackupFolder", u"Папка для резервных копий"_s,
                      u"Указать папку для резервных копий"_s);
    QToolButton* formula = MakeButton(u"cmdFormula"_s, u"Formula"_s,
                                      u"Формула для генерации имени файла резервной копии"_s);
    controls.Attach(key, formula);
    folderRow->addWidget(formula);
    rows.addWidget(doBackup);
    rows.addLayout(heading);
    rows.addLayout(folderRow);

    // MakeFolderRow has made this box under the same key, so the lookup must come after that call.
    // The cast relies on the box being a QLineEdit.
    auto* folder = static_cast<QLineEdit*>(controls.Control(key));
    // Here `clicked` is used, not `toggled`: a default folder is proposed when the user ticks the
    // box, but not when stored settings are loaded into it. A folder that is already entered is
    // kept.
    QObject::connect(doBackup, &QCheckBox::clicked, folder, [folder, key](bool checked) {
        if (checked && folder->text().isEmpty())
            folder->setText(GetDefaultFolder(key));
    });
    QObject::connect(formula, &QToolButton::clicked, folder, [folder] {
        SetFocusSafe(folder);
        EditBackupFormula();
    });
}

// The button for the server dialog is added only when the program uses a server; otherwise the row
// is just the box.
QLayout* MakeConnectionRow(SettingControls& controls, const QString& key) {
    QLineEdit* box = controls.MakeTextBox(key, "txtConn");
    box->setAccessibleName(u"Строка соединения с базой данных"_s);
    auto* row = new QHBoxLayout;
    row->addWidget(box);
    if (!UsesServer())
        return row;
    QToolButton* button =
        MakeButton(u"cmdMsSqlSettings"_s, u"Settings"_s, u"Настройки соединения с MS SQL Server"_s);
    controls.Attach(key, button);
    // The owner window is looked up at the click, because the box has no window yet while the row
    // is being built. Cancel gives no value and keeps the old string. The password that comes back
    // with the string isn't used here.
    QObject::connect(button, &QToolButton::clicked, box, [box] {
        if (const std::optional<ServerAccess> access = frmConn::FormOpen(box->window()))
            box->setText(access->connectionString);
    });
    row->addWidget(button);
    return row;
}

}  // namespace

// The widgets have no parent until the caller installs the returned layout; Qt then gives them
// one.
QLayout* MakeCommonPanel(SettingControls& controls) {
    const QString documents = u"DocumentsFolder"_s;
    const QString templates = u"TemplatesFolder"_s;
    const QString connection = u"ConnectionString"_s;
    auto* rows = new QVBoxLayout;
    for (const QString& key : {u"Multiuser"_s, u"EditInForm"_s, u"UpdatesHistory"_s})
        rows->addWidget(controls.MakeCheckBox(key));
    rows->addLayout(MakeRefreshRow(controls));
    rows->addWidget(controls.MakeCheckBox(u"SometimesCompact"_s));
    AddBackupRows(*rows, controls);
    rows->addWidget(
        controls.MakeLabel(documents, "lblDocumentsFolder", u"Папка для хранения документов"_s));
    rows->addLayout(MakeFolderRow(controls, documents, "txtDocumentsFolder",
                                  u"Папка для документов"_s,
                                  u"Указать папку для хранения документов"_s));
    rows->addWidget(controls.MakeLabel(templates, "lblTemplatesFolder",
                                       u"Папка для хранения шаблонов документов"_s));
    rows->addLayout(MakeFolderRow(controls, templates, "txtTemplatesFolder",
                                  u"Папка для шаблонов"_s,
                                  u"Указать папку для хранения шаблонов документов"_s));
    rows->addWidget(
        controls.MakeLabel(connection, "lblConn", u"Строка соединения с базой данных:"_s));
    rows->addLayout(MakeConnectionRow(controls, connection));
    // The stretch takes the spare height, so the rows stay together at the top.
    rows->addStretch();
    return rows;
}
