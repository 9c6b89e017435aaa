#pragma once

#include <QLabel>
#include <QPointer>

/// Says below a cell or box why its text can't be taken. It never takes the focus, and goes when
/// the user types on or the field closes. Beside an open list it stays.
class ProblemTip : public QLabel {
public:
    /// Replaces the one that is shown.
    static void Show(QWidget& field, const QString& problem);
    /// Removes the one that is shown in this window.
    static void Remove(const QWidget& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    ProblemTip(QWidget& field, const QString& problem);
    void Place();
    void FollowTyping();
    void Leave();

    const QPointer<QWidget> m_field;
};
