#pragma once

#include "data/recordset.h"
#include "util/files/keyedlist.h"

#include <QString>
#include <QStringList>

#include <memory>

// The state of dialogs, and small tables, as lines of elements. It looks like XML, but nothing in
// it is escaped: stored texts hold "<ID>" and "&" as they are, and an element ends with its own end
// tag, maybe lines later. So no reader or writer of real XML can take these texts.

/// What the controls of a window hold, by their names in tab order. Letter case counts.
using FormState = KeyedList<>;
/// Boxes that only show a tip or a caption are left out.
QString FormToXml(const FormState& state, const QString& rootTag);
FormState XmlToForm(const QString& xml);

/// Every element, inner ones too, with all that it holds. The last of equal names counts.
KeyedList<> XmlToDictionary(const QString& xml);
/// What the first element of that name holds, trimmed. Letter case does not count.
QString GetXmlTagValue(const QString& xml, const QString& tag);
/// With its attributes, when it has any.
QString GetFirstXmlTagName(const QString& xml);

struct RecordsetXmlOptions {
    QString rootTag = {};
    QString recordTag = {};
    bool onlyCurrentRecord = false;
    bool withDeclaration = false;
    QStringList without = {};  ///< names of fields
};
QString RecordsetToXml(Recordset* rows, const RecordsetXmlOptions& options = {});
/// The current record without a declaration.
QString GetRecordsetXml(Recordset* rows, const QString& rootTag = {},
                        const QString& recordTag = {});

/// The records as a list in memory, with the columns that any of them has. Only names of two Latin
/// letters or more are read. In the attribute form a record is one element on one line.
std::unique_ptr<Recordset> XmlToRecordset(const QString& xml, bool attributeForm = false);
