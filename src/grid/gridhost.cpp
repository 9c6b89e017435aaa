#include "grid/gridhost.h"

namespace {

class NoCommands : public GridHost {
public:
    bool CanRunCommand(const QString&) const override { return false; }
    void RunCommand(const QString&, const QString&, MyGrid&) override {}
};

}  // namespace

GridHost& GridHost::Default() {
    static NoCommands none;
    return none;
}
