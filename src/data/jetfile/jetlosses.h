#pragma once

#include <QMap>
#include <QString>
#include <QStringList>

/// What the new file lacks or has in another form, by the kind of the loss.
class JetLosses {
public:
    void Add(const QString& kind, const QString& what) { m_losses[kind] += what; }

    /// Returns one line for each kind.
    QStringList Lines() const;

private:
    QMap<QString, QStringList> m_losses;
};
