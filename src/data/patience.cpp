#include "data/patience.h"

#include <QScopedValueRollback>

using namespace std::chrono_literals;

namespace {

constexpr auto betweenQuestions = 50ms;
constexpr auto longestSilence = 30s;

class EndlessPatience final : public Patience {
    bool IsOver(std::chrono::milliseconds) override { return false; }
    void StatementEnded() override {}
};

}  // namespace

Patience& Patience::Default() {
    static EndlessPatience patience;
    return patience;
}

bool Patience::IsLost(std::chrono::milliseconds running) {
    return running >= longestSilence;
}

bool StatementTime::Ask(bool (Patience::*question)(std::chrono::milliseconds)) {
    if (!m_started.isValid()) {
        m_started.start();
        m_nextQuestion = betweenQuestions;
        return false;
    }
    const std::chrono::milliseconds running(m_started.elapsed());
    if (running < m_nextQuestion)
        return false;
    const QScopedValueRollback asking(s_isAsking, true);
    const bool isOver = (Patience::Installed().*question)(running);
    m_nextQuestion = std::chrono::milliseconds(m_started.elapsed()) + betweenQuestions;
    return isOver;
}

void StatementTime::Finish() {
    const bool wasLong = m_started.elapsed() >= betweenQuestions.count();
    m_started.invalidate();
    if (wasLong)
        Patience::Installed().StatementEnded();
}
