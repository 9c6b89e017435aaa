/*
 * Supplies a host that refuses every command and has no tabs, as one shared object created at the
 * first call.
 */
#include "grid/gridhost.h"

namespace {

class NoCommands : public GridHost {
public:
    bool CanRunCommand(const QString&) const override { return false; }
    void RunCommand(const QString&, const QString&, MyGrid&) override {}
    QList<TabGrid> TabGrids() const override { return {}; }
    bool SelectTab(const MyGrid&) override { return false; }
};

}  // namespace

GridHost& GridHost::Default() {
    static NoCommands none;
    return none;
}
