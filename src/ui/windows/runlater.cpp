#include "ui/windows/runlater.h"

#include <QCoreApplication>
#include <QEvent>

#include <utility>

namespace {

/// `BusyInput` can keep an event without contents for later, so the work is kept here.
class LaterCall : public QObject {
public:
    LaterCall(QObject* context, std::function<void()> work)
        : QObject(context), m_work(std::move(work)) {
        QCoreApplication::postEvent(this, new QEvent(QEvent::User));
    }

protected:
    void customEvent(QEvent*) override {
        deleteLater();
        // The work may destroy the context, and this object with it.
        const auto work = std::move(m_work);
        work();
    }

private:
    std::function<void()> m_work;
};

}  // namespace

void RunLater(QObject* context, std::function<void()> work) {
    new LaterCall(context, std::move(work));
}
