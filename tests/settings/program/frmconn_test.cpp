/*
 * Drives the connection dialog with simulated keys and checks what it returns and what it stores.
 * AskWhile opens the dialog in one step of RunProgram and types in the next, while FormOpen still
 * waits for an answer. The keys must therefore end by closing the dialog; an empty result means
 * that it was cancelled.
 */
#include "settings/program/frmconn.h"

#include "db/messagelog.h"
#include "ui/controls/combobox.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"
#include "util/machine/regstore.h"
#include "util/values_print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

std::optional<ServerAccess> AskWhile(const std::function<void()>& typing) {
    std::optional<ServerAccess> access;
    RunProgram({[&] { access = frmConn::FormOpen(nullptr); }, typing});
    return access;
}

}  // namespace

TEST(ConnectionDialog, ReturnsTheTypedPasswordApartEvenWithoutAKeyring) {
    const MessageLog told;
    const std::optional<ServerAccess> access = AskWhile([] {
        user.Press(Qt::Key_A, Qt::ControlModifier);
        // The tabs lead through server, database, user and password. A semicolon parts the entries
        // of a connection string, so this password would add a Database entry if it were joined to
        // it. The space before srv must be dropped.
        user.Type(u" srv,1500\tКлиника\tanna\ta;Database=x\t"_s);
        EXPECT_EQ(FindWindow(u"frmConn"_s)->findChild<ComboBox*>()->Text(),
                  u"Provider=SQLOLEDB.1;Persist Security Info=False;Data Source=srv,1500;"
                  u"User ID=anna;Initial Catalog=Клиника;");
        user.Press(Qt::Key_Return);
    });
    ASSERT_TRUE(access);
    EXPECT_EQ(access->password, u"a;Database=x");
    EXPECT_EQ(CatalogOf(access->connectionString), u"Клиника");
    EXPECT_FALSE(access->connectionString.contains(u"Database=x"));
    EXPECT_EQ(ServerConnection::Load().server, u"srv,1500");
    EXPECT_EQ(told.boxes.size(), 1);
}

TEST(ConnectionDialog, BeginsWithThePasswordWhenOnlyThatIsMissing) {
    const MessageLog told;
    SaveRegSetting(u"MsSqlLogin"_s, u"anna"_s);
    const std::optional<ServerAccess> access = AskWhile([] { user.Keys(u"'secret' Return"_s); });
    EXPECT_EQ(access.value().password, u"secret");
}

TEST(ConnectionDialog, StoresNothingWhenItIsCancelled) {
    EXPECT_FALSE(AskWhile([] { user.Keys(u"'srv' Tab 'db' Escape"_s); }));
    EXPECT_FALSE(RegSettingExists(u"MsSqlDb"_s));
    EXPECT_FALSE(IsFormLoaded(u"frmConn"_s));
}
