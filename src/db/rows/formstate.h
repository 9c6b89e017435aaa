#pragma once

#include "data/recordset.h"
#include "util/files/keyedlist.h"

#include <QString>
#include <QStringList>

#include <memory>

// The state of dialogs, and small tables, as lines of elements. It looks like XML, but nothing in
// it is escaped: stored texts hold "<ID>" and "&" as they are, and an element ends with its own end
// tag, maybe lines later. So no reader or writer of real XML can take these texts.

/// The values of a window's controls in tab order, by their case-sensitive names.
using FormState = KeyedList<>;
/// Boxes that only show a tip or a caption are left out.
QString FormToXml(const FormState& state, const QString& rootTag);
FormState XmlToForm(const QString& xml);

/// Returns the contents of all elements, including nested ones. The last of equal names wins.
KeyedList<> XmlToDictionary(const QString& xml);
/// Returns the trimmed contents of the first element with that name, ignoring case.
QString GetXmlTagValue(const QString& xml, const QString& tag);
/// The result includes the tag's attributes, if any.
QString GetFirstXmlTagName(const QString& xml);

struct RecordsetXmlOptions {
    QString rootTag = {};
    QString recordTag = {};
    bool onlyCurrentRecord = false;
    bool withDeclaration = false;
    QStringList without = {};  ///< The names of fields to leave out.
};
QString RecordsetToXml(Recordset* rows, const RecordsetXmlOptions& options = {});
/// Returns the current record as elements, without an XML declaration.
QString GetRecordsetXml(Recordset* rows, const QString& rootTag = {},
                        const QString& recordTag = {});

/// Returns the records as a list in memory, with every column that any of them has. Only names of
/// two or more Latin letters are read. In the attribute form each record is one element on one
/// line.
std::unique_ptr<Recordset> XmlToRecordset(const QString& xml, bool attributeForm = false);
