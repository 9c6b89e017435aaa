/*
 * Converts between the entries of combo boxes or lists and texts, arrays or recordset rows. The
 * filling functions collect their entries first and pass them on in a single SetEntries call. The
 * others build a text from entries and ticks, or search for entries and set ticks or the current
 * row. Functions that set ticks need a ListBox, while filling and searching work through ItemList.
 */
#include "ui/controls/lists.h"

#include "data/recordset.h"
#include "ui/controls/listbox.h"
#include "ui/controls/value.h"
#include "util/text/lists.h"
#include "util/text/patterns.h"
#include "util/text/quote.h"
#include "util/values/adotype.h"
#include "util/values/compare.h"
#include "util/values/value.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool IsNumberRow(Recordset& rows, Field& field) {
    const int typeField = rows.FieldIndex(u"FieldType"_s);
    // The type is read from the current row of `rows`, so the answer can differ from row to row.
    // Without a FieldType field it depends on `field` alone.
    return Ado::IsNumber(typeField < 0 ? field.Type() : rows.Fields(typeField).Value().toInt());
}

QString NameOf(const QString& caption, const FieldOfCaption& fieldOf) {
    // Calling an empty std::function would throw, so without one the caption itself serves as the
    // name.
    return fieldOf ? fieldOf(caption) : caption;
}

template <class Condition>
int IndexWhere(const ItemList& list, Condition condition) {
    const QList<ListEntry> entries = list.Entries();
    const auto found = std::find_if(entries.begin(), entries.end(), condition);
    // The position among the entries is also the list index. Of several matches the first one
    // counts.
    return found == entries.end() ? -1 : int(found - entries.begin());
}

void TickAll(ListBox& list, bool ticked) {
    SetFocusSafe(&list);
    // A disabled list keeps its ticks. The test is repeated before each entry, so the loop also
    // stops if a receiver of ItemCheck disables the list midway.
    for (int index = 0; list.isEnabled() && index < list.count(); ++index)
        list.SetTicked(index, ticked);
    list.scrollToTop();
}

}  // namespace

void FillListFromListText(ItemList& list, const QString& listText, const ListTextFilling& options) {
    if (listText.isEmpty())
        return;
    const QString separator = options.rowSeparator.isEmpty() ? DetectListSeparator(listText, u";"_s)
                                                             : options.rowSeparator;
    QList<ListEntry> entries;
    for (QString row : listText.split(separator)) {
        // The text may separate its rows by CR LF although the caller passes CR.
        row.remove(u'\r').remove(u'\n');
        // The masks see the row before it is split, so they also have to match a trailing "|1".
        if ((!options.includeMask.isEmpty() && !IsLike(row, options.includeMask)) ||
            (!options.excludeMask.isEmpty() && IsLike(row, options.excludeMask)))
            continue;
        // "Milk|1" gives a ticked Milk. "Milk" has no second part, so value(1) is empty and the
        // entry stays unticked unless tickAll is set. Further parts are ignored.
        const QStringList fields = row.split(u'|');
        entries.append(
            {.text = fields.first(), .ticked = options.tickAll || fields.value(1) == "1"_L1});
    }
    if (options.sort) {
        // Entries that compare as equal keep the order they had in the text.
        std::stable_sort(entries.begin(), entries.end(),
                         [](const ListEntry& left, const ListEntry& right) {
                             return Values::compareText(left.text, right.text) < 0;
                         });
    }
    list.SetEntries(entries);
}

void FillListFromArray(ItemList& list, const QStringList& texts) {
    QList<ListEntry> entries;
    for (const QString& text : texts)
        entries.append({text});
    list.SetEntries(entries);
}

void FillListFromCollection(ItemList& list, const QStringList& names) {
    QStringList texts;
    for (const QString& name : names)
        texts += RemoveEnclosing(name, u"[", u"]");
    FillListFromArray(list, texts);
}

void FillListWithFieldValues(ItemList& list, const Recordset& rows,
                             const FieldValuesFilling& options) {
    QList<ListEntry> entries;
    // A recordset that is not open still reaches SetEntries below, with no entries.
    if (rows.GetState() == Recordset::IsOpen) {
        const std::unique_ptr<Recordset> walk = rows.Clone();
        // One reference serves the whole loop, as its value follows the current row of `walk`.
        Field& field = options.field.isEmpty() ? walk->Fields(0) : walk->Fields(options.field);
        // Sort and filter are set on the clone, so that it visits the same records as `rows`, in
        // the same order unless sorting by the field is asked for. The brackets allow field names
        // with spaces.
        walk->SetSort(options.sort ? u'[' + field.Name() + u']' : rows.Sort());
        walk->SetFilter(rows.Filter());
        // This is decided before any row is examined. The empty entry therefore remains even if
        // every row is then skipped, and skipEmpty does not remove it.
        if (options.emptyFirst && !walk->Eof())
            entries.append(ListEntry{});
        for (; !walk->Eof(); walk->MoveNext()) {
            const QString text = Values::ToText(field.Value());
            if ((options.skipEmpty && text.isEmpty()) ||
                (options.numericOnly && !IsNumberRow(*walk, field)))
                continue;
            entries.append({text, options.itemDataField.isEmpty()
                                      ? QVariant()
                                      : walk->Fields(options.itemDataField).Value()});
        }
    }
    list.SetEntries(entries);
}

void FillFormatList(ItemList& list, const QString& fieldType) {
    QStringList formats;
    // The type names are Russian: numeric, fractional numeric, and below them date and time. Any
    // other type leaves the list without formats.
    if (fieldType == u"Числовой"_s || fieldType == u"Числовой дробный"_s)
        formats = {u""_s, u"Основной"_s, u"Денежный"_s, u"Процентный"_s, u"###,###0.000"_s};
    else if (fieldType == u"Дата и время"_s)
        formats = {u""_s, u"dd.MM.yyyy"_s, u"dd.MM.yyyy HH:mm"_s, u"dd.MM.yyyy HH:mm:ss"_s,
                   u"HH:mm"_s};
    FillListFromArray(list, formats);
}

QString GetListText(const ItemList& list, const QString& separator,
                    const ListTextOptions& options) {
    QStringList texts;
    for (const ListEntry& entry : list.Entries()) {
        if (options.tickedOnly && !entry.ticked)
            continue;
        // With "|" as tick separator, an entry becomes "Milk|1" or "Milk|0", a row that
        // FillListFromListText can read back.
        texts += options.tickSeparator.isEmpty()
                     ? entry.text
                     : entry.text + options.tickSeparator + (entry.ticked ? u'1' : u'0');
    }
    return texts.join(separator);
}

QString GetSelectedListFields(const ListBox& list, const QString& separator, const QString& suffix,
                              const FieldOfCaption& fieldOf) {
    QStringList texts;
    for (const ListEntry& entry : list.Entries()) {
        if (entry.ticked)
            texts += NameOf(entry.text, fieldOf) + suffix;
    }
    return texts.join(separator);
}

void SelectListItemsFromText(ListBox& list, const QString& text, const ListSelection& options) {
    // Without keepWhenEmpty, an empty text splits into one empty name, so all entries that have a
    // name lose their ticks.
    if (text.trimmed().isEmpty() && options.keepWhenEmpty)
        return;
    const QString separator =
        options.separator.isEmpty() ? DetectListSeparator(text, u";"_s) : options.separator;
    const QStringList named = text.split(separator);
    // Names are compared whole and with their spaces. With ";" as separator, "Nut; Milk" contains
    // "Nut" and " Milk", so an entry "Milk" is not ticked.
    for (int index = 0; index < list.count(); ++index)
        list.SetTicked(index, named.contains(NameOf(list.item(index)->text(), options.fieldOf)));
    // No entry stays current after the ticks are set, and an index of -1 emits no Clicked.
    list.SetListIndex(-1);
}

QString GetListSelectionText(const ListBox& list, const QString& separator) {
    QStringList ticks;
    for (int index = 0; index < list.count(); ++index)
        ticks += list.Ticked(index) ? u"1"_s : u"0"_s;
    return ticks.join(separator);
}

void SetListSelectionFromText(ListBox& list, const QString& text, const QString& separator,
                              bool fallback) {
    // Splitting an empty text would give one empty part, and the first entry would then be
    // unticked instead of getting the fallback.
    const QStringList ticks = text.isEmpty() ? QStringList() : text.split(separator);
    // Ticks belong to entries by position. For three entries, "1;0" with a fallback of true gives
    // ticked, unticked, ticked. Only the end of a part counts, so "Milk|1" ticks too.
    for (int index = 0; index < list.count(); ++index)
        list.SetTicked(index, index < ticks.size() ? ticks[index].endsWith(u'1') : fallback);
    list.SetListIndex(-1);
}

void SelectAllListItems(ListBox& list) {
    TickAll(list, true);
}

void UnselectAllListItems(ListBox& list) {
    TickAll(list, false);
}

int FindListItem(const ItemList& list, const QString& text) {
    return IndexWhere(list, [&](const ListEntry& entry) { return entry.text == text; });
}

void SelectListItemByText(ItemList& list, const QString& text) {
    // If nothing matches, the current selection stays.
    if (const int index = FindListItem(list, text); index >= 0)
        list.SetListIndex(index);
}

void SelectListItemByData(ItemList& list, const QVariant& data) {
    // The data are compared as values, not by their displayed text, and the first equal entry is
    // taken.
    const int index = IndexWhere(
        list, [&](const ListEntry& entry) { return Values::Compare(entry.data, data) == 0; });
    if (index >= 0)
        list.SetListIndex(index);
}

QString GetSelectedItemData(const ItemList& list, const QString& fallback) {
    // An index of -1 gives a default entry with empty data, so a missing selection and an entry
    // without data both lead to the fallback.
    const QString data = Values::ToText(list.Entries().value(list.ListIndex()).data);
    return data.isEmpty() ? fallback : data;
}
