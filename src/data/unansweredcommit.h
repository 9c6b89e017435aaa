#pragma once

#include "data/dberror.h"

/// A server has not answered a commit, and can't be asked yet whether it has stored the changes.
/// Whoever may be told to do the same again keeps `Commit` and asks `Backend::WasStored` first.
class UnansweredCommit final : public DbError {
public:
    /// `commit` is 0 when nobody will ever be able to say.
    explicit UnansweredCommit(qint64 commit)
        : DbError(Kind::Disconnected,
                  commit == 0
                      ? QStringLiteral(
                            "Связь с сервером прервалась, пока он сохранял изменения. Обновите "
                            "таблицу (F5) и проверьте, сохранились ли они.")
                      : QStringLiteral(
                            "Связь с сервером прервалась, пока он сохранял изменения. Пока "
                            "неизвестно, сохранены ли они.\n\nНе вводите их заново. Когда связь "
                            "восстановится, повторите то же действие или нажмите F5: программа "
                            "сначала спросит сервер и ничего не сохранит дважды.")),
          m_commit(commit) {}

    qint64 Commit() const { return m_commit; }

private:
    qint64 m_commit;
};

/// An earlier commit without an answer was stored after all, so what is being added now may be the
/// same again.
class PossibleRepetition final : public DbError {
public:
    PossibleRepetition()
        : DbError(Kind::Disconnected,
                  QStringLiteral(
                      "Сервер ответил: предыдущие изменения сохранены.\n\nЕсли вы делаете то же "
                      "самое ещё раз, это не нужно: обновите таблицу (F5). Если это другое "
                      "действие, повторите его.")) {}
};
