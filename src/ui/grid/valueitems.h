#pragma once

#include <QHash>
#include <QStringList>
#include <QVariant>

#include <vector>

/// Returns a value as text, as a cell without a format shows and compares it. Yes/no values are
/// "-1" and "0".
QString CellText(const QVariant& value);

/// The values that a column offers, with the text for each. A value that is not among them is shown
/// as it is, so a list that was loaded for one row leaves the others readable.
class ValueItems {
public:
    enum Presentation : int { Plain = 0, Combo = 2, SortedCombo = 3, CheckBox = 4 };
    struct Item {
        QVariant value;
        QString displayValue;  ///< Empty to show the value itself.
    };

    Presentation GetPresentation() const { return m_presentation; }
    void SetPresentation(Presentation presentation) { m_presentation = presentation; }
    bool IsCombo() const { return m_presentation == Combo || m_presentation == SortedCombo; }
    /// Whether cells show the display text, and a typed display text is stored as its value.
    bool Translate() const { return m_translate; }
    void SetTranslate(bool on) { m_translate = on; }

    void Add(const QVariant& value, const QString& displayValue = {});
    void Clear();
    int Count() const { return int(m_items.size()); }
    const Item& operator[](int index) const { return m_items[size_t(index)]; }

    /// Returns the text of an item in the list and in a cell that has its value.
    QString ShownText(int index) const;
    /// Ignores letter case. Returns -1 when there is none.
    int Find(const QVariant& value) const;
    /// Finds an item by its shown text. One in the same letter case takes precedence. Returns -1
    /// when there is none.
    int FindByText(const QString& text) const;
    /// Returns the first item whose shown text begins with this one, or -1.
    int FindBeginning(const QString& text) const;
    /// Returns all shown texts that begin with this one.
    QStringList TextsBeginning(const QString& text) const;

private:
    Presentation m_presentation = Plain;
    bool m_translate = false;
    std::vector<Item> m_items;
    QHash<QString, int> m_byValue;
};
