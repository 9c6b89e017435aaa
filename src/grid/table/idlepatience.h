#pragma once

#include "data/patience.h"

struct sqlite3;

/// While it exists, statements are read that nobody waits for, such as the totals below a table.
/// One is stopped as soon as the user does anything, another program wants to save, or it has taken
/// longer than `longest`.
class IdlePatience final : public Patience {
public:
    explicit IdlePatience(std::chrono::milliseconds longest);
    ~IdlePatience() override;

    /// Returns whether a statement was stopped.
    bool IsLost() const { return m_isLost; }

private:
    bool IsOver(std::chrono::milliseconds running) override;
    void StatementEnded() override;

    std::chrono::milliseconds m_longest;
    sqlite3* m_file;
    Patience* m_before;
    bool m_isLost = false;
};
