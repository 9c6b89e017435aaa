/*
 * Decides whether a running statement is to be stopped, and tells the user why he waits. From 2
 * seconds on, Tell puts a text on the status line and the splash window; StatementEnded restores
 * the former ones.
 */
#include "app/programpatience.h"

#include "app/exitapp.h"
#include "app/frmsplash.h"
#include "app/statusline.h"
#include "ui/windows/busyinput.h"
#include "ui/windows/runlater.h"

#include <QCoreApplication>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

constexpr auto unnoticed = 2s;
constexpr auto unnoticedAfterStop = 500ms;

}  // namespace

bool ProgramPatience::IsOver(std::chrono::milliseconds running) {
    if (m_wasStopped) {
        // A server may need a while to stop.
        if (m_before)
            BusyInput::Look();
        // After a stop, 500 ms are enough: a statement at 600 ms is over, though a first one would
        // still run unnoticed.
        return running >= unnoticedAfterStop;
    }
    if (running < unnoticed)
        return false;
    Tell(u"Запрос выполняется долго. Чтобы остановить его, нажмите Esc"_s);
    if (!BusyInput::Look() && !IsAskedToEnd())
        return false;
    m_wasStopped = true;
    RunLater(&m_laterContext, [this] { m_wasStopped = false; });
    return true;
}

bool ProgramPatience::IsLost(std::chrono::milliseconds running) {
    TellToWait(running, u"Сервер ещё не ответил, сохранены ли изменения. Подождите"_s);
    return Patience::IsLost(running);
}

bool ProgramPatience::IsRestoreLost(std::chrono::milliseconds running) {
    TellToWait(running, u"Сервер восстанавливает базу данных. Прервать это нельзя, подождите"_s);
    return Patience::IsRestoreLost(running);
}

void ProgramPatience::TellToWait(std::chrono::milliseconds running, const QString& why) {
    if (running < unnoticed)
        return;
    Tell(why);
    BusyInput::Look();
}

void ProgramPatience::Tell(const QString& text) {
    // Later calls for the same statement must not save our own text as the former one.
    if (!m_before)
        m_before = {ReplaceStatus(text), ReplaceSplashStep(text)};
}

void ProgramPatience::StatementEnded() {
    if (!m_before)
        return;
    // First is the status line, last the splash window, in the order Tell stored them.
    ReplaceStatus(m_before->first());
    ReplaceSplashStep(m_before->last());
    m_before.reset();
    BusyInput::Deliver();
}
