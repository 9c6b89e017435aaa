#pragma once

#include "ui/controls/itemlist.h"

#include <QComboBox>
#include <QPersistentModelIndex>

/// A combo box whose signals `Clicked` and `Changed` are emitted only for new values. Those of Qt's
/// combo box also come while it is filled or cleared, so connect to these instead.
class ComboBox : public QComboBox, public ItemList {
    Q_OBJECT
    Q_PROPERTY(QString Text READ Text WRITE SetText USER true)

public:
    enum Style { ListOnly, Editable };

    explicit ComboBox(Style style = ListOnly, QWidget* parent = nullptr);

    /// Returns the text in the box. An editable box keeps it when its entries change.
    QString Text() const { return currentText(); }
    /// Does nothing if the box is not editable and has no such entry.
    void SetText(const QString& text);

    QList<ListEntry> Entries() const override;
    void SetEntries(const QList<ListEntry>& entries) override;
    /// Returns -1 when the user has typed a text that differs from the selected entry.
    int ListIndex() const override;
    void SetListIndex(int index) override { setCurrentIndex(index); }

Q_SIGNALS:
    /// Emitted when another entry was selected, by the user or by code.
    void Clicked();
    /// Emitted when another text was typed or set.
    void Changed();
    void GotFocus();

protected:
    void focusInEvent(QFocusEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void HoldValue();
    void RestoreValue();
    void TellText(const QString& text);
    void TellIndex(int index);

    bool m_filling = false;
    QPersistentModelIndex m_held;
    /// The text and index at the last signal.
    QString m_text;
    int m_index = -1;
};
