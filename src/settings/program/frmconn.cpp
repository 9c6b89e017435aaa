/*
 * Lets the user enter a server connection either in separate boxes or as a connection string. When
 * the string's box gets the focus, the values typed in the other boxes are worked into it and into
 * its samples. OK merely hides the window, so FormOpen can still read the boxes, confirm the
 * connection and return it.
 */
#include "settings/program/frmconn.h"

#include "sql/server/connectionstring.h"
#include "ui/controls/combobox.h"
#include "ui/controls/find.h"
#include "ui/forms/dialogparts.h"
#include "ui/windows/formposition.h"
#include "ui/windows/pointer.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

QList<ListEntry> Samples(const ServerDetails& details) {
    QList<ListEntry> entries;
    for (const QString& sample : ConnectionStringSamples(details))
        entries += {.text = sample};
    return entries;
}

}  // namespace

std::optional<ServerAccess> frmConn::FormOpen(QWidget* owner) {
    auto* window = new frmConn(owner, ServerConnection::Load());
    SetPointer(Pointer::Normal);
    if (!window->OpenModal())
        return {};
    // The boxes belong to the window, so their texts are copied before it is unloaded.
    ServerConnection typed = window->Typed();
    window->Unload();
    const QString connectionString = typed.Confirm();
    return ServerAccess{connectionString, typed.password};
}

frmConn::frmConn(QWidget* owner, const ServerConnection& stored)
    : AppWindow(owner),
      txtMsSqlServer(Named<QLineEdit>("txtMsSqlServer", stored.server)),
      txtMsSqlDb(Named<QLineEdit>("txtMsSqlDb", stored.database)),
      txtMsSqlLogin(Named<QLineEdit>("txtMsSqlLogin", stored.login)),
      txtMsSqlPassword(Named<QLineEdit>("txtMsSqlPassword", stored.password)),
      cboMsSqlConn(Named<ComboBox>("cboMsSqlConn", ComboBox::Editable)) {
    setWindowTitle(u"Соединение с Microsoft SQL Server"_s);
    txtMsSqlPassword->setEchoMode(QLineEdit::Password);
    // Without this policy the longest sample would set the width of the box and so of the dialog.
    cboMsSqlConn->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    // These samples hold placeholders until the box first gets the focus with a server typed. The
    // stored string is set after the entries, so that filling the list can't replace it.
    cboMsSqlConn->SetEntries(Samples({u"SERVER"_s, u"sa"_s}));
    cboMsSqlConn->SetText(stored.connectionString);
    connect(cboMsSqlConn, &ComboBox::GotFocus, this, &frmConn::FitConnectionString);

    const DialogButtons buttons = MakeOkAndCancel(*this);
    SetDefaultButton(buttons.ok);
    connect(buttons.ok, &QPushButton::clicked, this, &frmConn::hide);

    auto* rows = new QVBoxLayout(this);
    rows->addWidget(MakePanel(), 1);
    rows->addWidget(buttons.box);
    SetFormMinSize(7400, 3700);
    LoadFormPosition(*this, {.defaultWidth = 12000, .defaultHeight = 3700});
    // Without a keyring the password is all that is missing at each start.
    if (!stored.login.isEmpty() && stored.password.isEmpty())
        txtMsSqlPassword->setFocus();
}

// Each logical row takes two grid rows, the caption above its box. Row 1 gives grid rows 2 and 3;
// the connection string in row 2 gives 4 and 5 and spans both columns.
QWidget* frmConn::MakePanel() {
    auto* panel = Named<QGroupBox>("picSqlServer", u"Microsoft SQL Server"_s);
    auto* grid = new QGridLayout(panel);
    const auto add = [&](const QString& caption, QWidget* box, int row, int column, int width) {
        auto* label = new QLabel(caption);
        label->setBuddy(box);
        grid->addWidget(label, 2 * row, column, 1, width);
        grid->addWidget(box, 2 * row + 1, column, 1, width);
    };
    add(u"SQL сервер:"_s, txtMsSqlServer, 0, 0, 1);
    add(u"База данных:"_s, txtMsSqlDb, 1, 0, 1);
    add(u"Пользователь:"_s, txtMsSqlLogin, 0, 1, 1);
    add(u"Пароль:"_s, txtMsSqlPassword, 1, 1, 1);
    add(u"Строка соединения с базой данных:"_s, cboMsSqlConn, 2, 0, 2);
    // The row count is 6 here, so the stretch goes to an empty row below the last box.
    grid->setRowStretch(grid->rowCount(), 1);
    return panel;
}

ServerConnection frmConn::Typed() const {
    return {.server = txtMsSqlServer->text(),
            .database = txtMsSqlDb->text(),
            .login = txtMsSqlLogin->text(),
            .password = txtMsSqlPassword->text(),
            .connectionString = cboMsSqlConn->Text()};
}

// With a blank server nothing is fitted, and a string written by hand stays as it is.
void frmConn::FitConnectionString() {
    ServerConnection typed = Typed();
    if (typed.server.trimmed().isEmpty())
        return;
    typed.Fit();
    cboMsSqlConn->SetEntries(Samples(typed.Details()));
    cboMsSqlConn->SetText(typed.connectionString);
}

void frmConn::Unloading() {
    SaveFormPosition(*this);
}
