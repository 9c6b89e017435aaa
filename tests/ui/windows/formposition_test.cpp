#include "ui/windows/formposition.h"

#include "ui/looks/twips.h"
#include "ui/user.h"

#include <QGuiApplication>
#include <QScreen>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

AppWindow* NewSample() {
    auto* window = new AppWindow;
    window->setObjectName(u"frmSample"_s);
    return window;
}

/// The window as it stands when it was opened with what is stored.
struct Opened {
    bool applied = false;
    QRect place;
    bool maximised = false;
};

Opened Open(const FormPositionOptions& options = {},
            const std::function<void(AppWindow&)>& use = {}) {
    Opened opened;
    auto* window = NewSample();
    RunProgram({
        [&] {
            opened.applied = LoadFormPosition(*window, options);
            opened.place = QRect(window->pos(), window->size());
            window->Open();
        },
        [&] {
            opened.maximised = window->isMaximized();
            if (use)
                use(*window);
        },
        [&] {
            SaveFormPosition(*window, options);
            window->Unload();
        },
    });
    return opened;
}

}  // namespace

TEST(FormPosition, AWindowComesBackWhereItWasLeft) {
    DeleteRegSetting(u"frmSample"_s);
    const Opened first = Open({.defaultWidth = 6000, .defaultHeight = 3000}, [](AppWindow& window) {
        window.move(41, 53);
        window.resize(411, 307);
    });
    EXPECT_FALSE(first.applied);
    EXPECT_EQ(first.place.size(), QSize(400, 200));
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    EXPECT_EQ(first.place.topLeft(),
              QPoint((screen.width() - 400) / 2, (screen.height() - 200) / 2 - 20));

    const QString stored = GetRegSetting(u"frmSample"_s);
    EXPECT_EQ(stored, u"0 615 795 6165 4605"_s);
    for (int time = 0; time < 3; ++time) {
        EXPECT_TRUE(Open().applied);
        EXPECT_EQ(GetRegSetting(u"frmSample"_s), stored);
    }

    Open({}, [](AppWindow& window) { window.showMaximized(); });
    EXPECT_TRUE(GetRegSetting(u"frmSample"_s).startsWith(u'1'));
    EXPECT_TRUE(Open().maximised);
    Open({}, [](AppWindow& window) { window.showMinimized(); });
    EXPECT_TRUE(GetRegSetting(u"frmSample"_s).startsWith(u'1')) << "stored while minimised";
}

TEST(FormPosition, AWindowThatNobodyMovedKeepsItsPlace) {
    for (const QString& stored :
         {u"1 300 600 6000 3000"_s, u"0 300 600 6000 3000"_s, u"0 300 600 90000 60000"_s}) {
        SaveRegSetting(u"frmSample"_s, stored);
        for (int time = 0; time < 2; ++time)
            Open();
        EXPECT_EQ(GetRegSetting(u"frmSample"_s), stored);
    }
}

TEST(FormPosition, TextsThatFitNoScreenStillShowTheWindow) {
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const struct {
        QString stored;
        bool applied;
        bool maximised;
    } cases[] = {
        {u"0 900000 900000 6000 3000"_s, true, false},
        {u"0 -900000 -900000 6000 3000"_s, true, false},
        {u"0 0 0 900000 900000"_s, true, false},
        {u"2"_s, true, true},
        {u"0 abc"_s, false, false},
        {u"0 10 10 0 -5"_s, false, false},
    };
    for (const auto& [stored, applied, maximised] : cases) {
        SaveRegSetting(u"frmSample"_s, stored);
        const Opened opened = Open();
        EXPECT_EQ(opened.applied, applied) << stored.toStdString();
        EXPECT_EQ(opened.maximised, maximised) << stored.toStdString();
        EXPECT_TRUE(screen.contains(opened.place)) << stored.toStdString();
    }
}

TEST(FormPosition, AStoredSizeBelowTheMinimumIsRaisedToIt) {
    SaveRegSetting(u"frmSample"_s, u"0 0 0 1500 1500"_s);
    auto* window = NewSample();
    RunProgram({
        [&] {
            window->SetFormMinSize(6080, 3375);
            LoadFormPosition(*window);
            window->Open();
        },
        [&] {
            EXPECT_EQ(ToTwips(window->size()), QSize(6075, 3375));
            window->Unload();
        },
    });
}
