#pragma once

#include "ui/controls/itemlist.h"

#include <QStringList>

#include <functional>

class ListBox;
class Recordset;

// Filling combo boxes and lists.

struct ListTextFilling {
    /// Empty: the one that the text uses.
    QString rowSeparator = {};
    /// Wildcards of `IsLike`, matched with the whole row.
    QString includeMask = {};
    QString excludeMask = {};
    bool sort = false;
    bool tickAll = false;
};
/// One entry a row: its text, or "text|1" for a ticked one. An empty text changes nothing.
void FillListFromListText(ItemList& list, const QString& listText,
                          const ListTextFilling& options = {});

void FillListFromArray(ItemList& list, const QStringList& texts);
/// Names, without the square brackets around them.
void FillListFromCollection(ItemList& list, const QStringList& names);

struct FieldValuesFilling {
    QString field = {};          ///< Empty: the first.
    QString itemDataField = {};  ///< Its values are kept with the entries.
    bool sort = false;
    bool skipEmpty = false;
    bool emptyFirst = false;
    /// Only rows whose field `FieldType`, or without one the field itself, is a number's.
    bool numericOnly = false;
};
/// The field's text of every row. The recordset keeps its row and order.
void FillListWithFieldValues(ItemList& list, const Recordset& rows,
                             const FieldValuesFilling& options = {});

/// The formats that people may choose for fields of a type, which is called as they see it.
void FillFormatList(ItemList& list, const QString& fieldType);

// Reading and choosing.

struct ListTextOptions {
    bool tickedOnly = false;
    /// Behind each text comes its tick as "1" or "0", after this separator.
    QString tickSeparator = {};
};
QString GetListText(const ItemList& list, const QString& separator,
                    const ListTextOptions& options = {});

/// Gives the field name of a caption.
using FieldOfCaption = std::function<QString(const QString&)>;

/// The ticked entries, each with the suffix.
QString GetSelectedListFields(const ListBox& list, const QString& separator,
                              const QString& suffix = {}, const FieldOfCaption& fieldOf = {});

struct ListSelection {
    QString separator = {};  ///< Empty: the one that the text uses, else ";".
    bool keepWhenEmpty = false;
    FieldOfCaption fieldOf = {};
};
/// Ticks the entries that the text names, and no others. Letter case counts.
void SelectListItemsFromText(ListBox& list, const QString& text, const ListSelection& options = {});

/// The ticks of all entries as "1" and "0".
QString GetListSelectionText(const ListBox& list, const QString& separator);
/// `fallback` stands for values that the text lacks.
void SetListSelectionFromText(ListBox& list, const QString& text, const QString& separator,
                              bool fallback = false);
void SelectAllListItems(ListBox& list);
void UnselectAllListItems(ListBox& list);

/// -1 when there is none; letter case counts.
int FindListItem(const ItemList& list, const QString& text);
void SelectListItemByText(ItemList& list, const QString& text);
void SelectListItemByData(ItemList& list, const QVariant& data);
QString GetSelectedItemData(const ItemList& list, const QString& fallback = {});
