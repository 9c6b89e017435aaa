#pragma once

#include <QHash>
#include <QString>
#include <QVariant>

#include <vector>

/// A value as a cell without a format shows and compares it: yes/no values are "-1" and "0".
QString CellText(const QVariant& value);

/// The values that a column offers, with the text that each shows. A value without an item shows
/// itself, so a list made for one row leaves the others readable.
class ValueItems {
public:
    enum Presentation : int { Plain = 0, Combo = 2, SortedCombo = 3, CheckBox = 4 };
    struct Item {
        QVariant value;
        QString displayValue;  ///< Empty: as the value.
    };

    Presentation GetPresentation() const { return m_presentation; }
    void SetPresentation(Presentation presentation) { m_presentation = presentation; }
    bool IsCombo() const { return m_presentation == Combo || m_presentation == SortedCombo; }
    /// Cells show the display text, and typed display texts are stored as their value.
    bool Translate() const { return m_translate; }
    void SetTranslate(bool on) { m_translate = on; }

    void Add(const QVariant& value, const QString& displayValue = {});
    void Clear();
    int Count() const { return int(m_items.size()); }
    const Item& operator[](int index) const { return m_items[size_t(index)]; }

    /// Of an item, in the list and in a cell that holds its value.
    QString ShownText(int index) const;
    /// Letter case does not count. -1 when there is none.
    int Find(const QVariant& value) const;
    /// By the shown text, as it is written if there is one, else in another letter case.
    int FindByText(const QString& text) const;
    /// The first whose shown text begins so.
    int FindBeginning(const QString& text) const;

private:
    Presentation m_presentation = Plain;
    bool m_translate = false;
    std::vector<Item> m_items;
    QHash<QString, int> m_byValue;
};
