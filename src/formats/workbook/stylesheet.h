#pragma once

#include "formats/workbook/cellstyle.h"

#include <QByteArray>
#include <QHash>
#include <QString>

#include <map>
#include <pugixml.hpp>
#include <vector>

/// The styles of a workbook, which cells name by number. New ones are appended to those of the
/// file, and equal ones are one entry.
class StyleSheet {
public:
    struct Font {
        QString name;
        double size;
        bool bold;
    };

    /// Edits the `styleSheet` element in place.
    explicit StyleSheet(pugi::xml_node root);

    /// Returns the number of the style that is `style` with the change made.
    int Derive(int style, const CellStyle& change);
    bool IsChanged() const { return !m_changes.empty(); }

    Font FontOf(int style) const;
    bool Wraps(int style) const;
    /// Returns Excel's notation, or an empty text for the default format.
    const QString& NumberFormatOf(int style) const;

private:
    /// One of the numbered lists: fonts, fills, borders, or the styles themselves.
    class List {
    public:
        List(pugi::xml_node root, const char* name);
        /// An unknown number gives the first entry.
        pugi::xml_node At(int number) const;
        /// Appends a copy of an entry, to be changed and then passed to `Keep`.
        pugi::xml_node Copy(int number);
        /// Returns the number of the new entry, or drops it in favour of an equal one.
        int Keep(pugi::xml_node entry);

    private:
        pugi::xml_node m_element;
        std::vector<pugi::xml_node> m_entries;
        QHash<QByteArray, int> m_numbers;
    };

    struct Change {
        CellStyle change;
        QHash<int, int> results;
    };

    QString ReadNumberFormat(int style) const;
    int Add(int style, const CellStyle& change);
    int AddFont(int font, const CellStyle& change);
    int AddFill(QRgb color);
    int AddBorder(int border, int sides);
    int AddNumberFormat(const QString& code);

    pugi::xml_node m_root;
    List m_fonts;
    List m_fills;
    List m_borders;
    List m_styles;
    QHash<int, QString> m_numberFormats;
    std::vector<Change> m_changes;
    mutable std::map<int, QString> m_formatsOfStyles;
};
