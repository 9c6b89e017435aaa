#include "ui/grid/gridhost.h"
#include "ui/user.h"
#include "ui/windows/loadedwindows.h"

#include <QEventLoop>
#include <QHeaderView>
#include <QTimer>

#include <functional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

struct Closing {
    const char* name;
    std::function<void(ShownGrid&)> close;
};

const Closing closings[] = {
    {"Recordset", [](ShownGrid& test) { test.people->Close(); }},
    {"RecordsetLetGo",
     [](ShownGrid& test) {
         test.grid.SetDataSource(nullptr);
         test.people.reset();
     }},
    {"Columns", [](ShownGrid& test) { test.grid.ClearFields(); }},
    {"OneColumn", [](ShownGrid& test) { test.grid.RemoveColumn(0); }},
    {"Requery", [](ShownGrid& test) { test.people->SetSort(u"Age DESC"_s); }},
    {"InABox",
     [](ShownGrid& test) {
         QEventLoop box;
         QTimer::singleShot(0, &box, [&] {
             test.people->Close();
             test.grid.ClearFields();
         });
         QTimer::singleShot(5, &box, &QEventLoop::quit);
         box.exec();
     }},
    {"Window", [](ShownGrid& test) { DestroyWhenIdle(test.window); }},
};

/// Everything that a user can make happen.
constexpr char session[] =
    "'x' Down Paid:1 Paid:1 Name:3 'Y' Tab '7' Tab Tab Tab F2 Enter Name:0 F4 Down Enter Up 'a' "
    "Esc "
    "Shift+Down Delete Age:0 Age:0 '5-' Enter Esc Esc";

void Work(ShownGrid& test) {
    test.grid.SetAllowAddNew(true);
    test.grid.SetAllowDelete(true);
    test.grid.FindColumn(u"Paid"_s)->Items().SetPresentation(ValueItems::CheckBox);
    ValueItems& names = test.grid.FindColumn(u"Name"_s)->Items();
    names.SetPresentation(ValueItems::Combo);
    names.Add(u"Ева"_s);
    names.Add(u"Яна"_s);
    test.Do(session);
    QWidget& headings = *test.view.horizontalHeader()->viewport();
    user.Click({headings, {20, 5}});
    user.Drag({headings, {20, 5}}, {200, 5});
    user.Click(SelectorOf(test.grid, 0));
}

struct GridClosing : testing::TestWithParam<Closing> {};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, GridClosing, testing::ValuesIn(closings),
                         [](const auto& info) { return info.param.name; });

TEST_P(GridClosing, FromAnyEventCrashesNothing) {
    QStringList events;
    {
        ShownGrid grid;
        grid.host.on = [&](const QString& event) {
            if (!events.contains(event))
                events += event;
        };
        Work(grid);
    }
    EXPECT_GE(events.size(), 19);
    for (const QString& event : events) {
        SCOPED_TRACE(event.toStdString());
        ShownGrid grid;
        bool closed = false;
        grid.host.on = [&](const QString& now) {
            if (now == event && !std::exchange(closed, true))
                GetParam().close(grid);
        };
        RunProgram({[&] { Work(grid); }});
        EXPECT_TRUE(closed);
    }
}
