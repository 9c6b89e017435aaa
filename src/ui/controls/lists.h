#pragma once

#include "ui/controls/itemlist.h"

#include <QStringList>

#include <functional>

class ListBox;
class Recordset;

// These fill combo boxes and lists.

struct ListTextFilling {
    /// If empty, it is detected in the text.
    QString rowSeparator = {};
    /// A pattern of `IsLike` for the whole row.
    QString includeMask = {};
    QString excludeMask = {};
    bool sort = false;
    bool tickAll = false;
};
/// Adds an entry for each row: its text, or "text|1" for a ticked entry. An empty text changes
/// nothing.
void FillListFromListText(ItemList& list, const QString& listText,
                          const ListTextFilling& options = {});

void FillListFromArray(ItemList& list, const QStringList& texts);
/// Adds the names without the square brackets round them.
void FillListFromCollection(ItemList& list, const QStringList& names);

struct FieldValuesFilling {
    QString field = {};          ///< Empty for the first field.
    QString itemDataField = {};  ///< The values of this field are stored with the entries.
    bool sort = false;
    bool skipEmpty = false;
    bool emptyFirst = false;
    /// Adds only rows about numbers: the value of the field `FieldType` must be a number's ADO type
    /// or, if there is no such field, the field itself must be numeric.
    bool numericOnly = false;
};
/// Adds the text of the field from each row. Neither the current row nor the order of the recordset
/// changes.
void FillListWithFieldValues(ItemList& list, const Recordset& rows,
                             const FieldValuesFilling& options = {});

/// Adds the formats that the user can choose for a field. `fieldType` is the type's name as the
/// user sees it.
void FillFormatList(ItemList& list, const QString& fieldType);

// These read and select entries.

struct ListTextOptions {
    bool tickedOnly = false;
    /// If set, each text is followed by this separator and "1" or "0" for its tick.
    QString tickSeparator = {};
};
QString GetListText(const ItemList& list, const QString& separator,
                    const ListTextOptions& options = {});

/// Returns the name of the field that has this caption.
using FieldOfCaption = std::function<QString(const QString&)>;

/// Returns the texts of the ticked entries, each followed by the suffix.
QString GetSelectedListFields(const ListBox& list, const QString& separator,
                              const QString& suffix = {}, const FieldOfCaption& fieldOf = {});

struct ListSelection {
    QString separator = {};  ///< If empty, it is detected in the text.
    bool keepWhenEmpty = false;
    FieldOfCaption fieldOf = {};
};
/// Ticks the entries that the text contains and no others. Letter case counts.
void SelectListItemsFromText(ListBox& list, const QString& text, const ListSelection& options = {});

/// Returns "1" or "0" for each entry.
QString GetListSelectionText(const ListBox& list, const QString& separator);
/// `fallback` is used for entries without a value in the text.
void SetListSelectionFromText(ListBox& list, const QString& text, const QString& separator,
                              bool fallback = false);
void SelectAllListItems(ListBox& list);
void UnselectAllListItems(ListBox& list);

/// Returns -1 when there is none. Letter case counts.
int FindListItem(const ItemList& list, const QString& text);
void SelectListItemByText(ItemList& list, const QString& text);
void SelectListItemByData(ItemList& list, const QVariant& data);
QString GetSelectedItemData(const ItemList& list, const QString& fallback = {});
