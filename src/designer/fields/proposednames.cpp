/*
 * Works out names and captions from a field's kind, type and source by adding and cutting endings.
 * An ending also counts when digits follow it, so the number that tells two fields apart survives
 * a change of kind.
 */
#include "designer/fields/proposednames.h"

#include "db/tables/fields.h"
#include "db/tables/tables.h"
#include "util/text/russian.h"
#include "util/text/trim.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// The type alone doesn't decide, since a calculated field may still carry the picture type.
bool IsPicture(const FieldDesign& field) {
    return field.kind == FieldDesign::Kind::Stored && field.type == FieldDesign::pictureType;
}

/// Digits may follow the ending.
QString WithEnding(const QString& name, const QString& ending, bool wanted) {
    const QString stem = TrimTrailingDigits(name);
    if (stem.endsWith(ending) == wanted)
        return name;
    // A wanted ending goes after the digits, while an unwanted one is cut from in front of them:
    // "Photo2" becomes "Photo2Pic", and "PhotoPic2" becomes "Photo2".
    return wanted ? name + ending : stem.chopped(ending.size()) + name.sliced(stem.size());
}

}  // namespace

QString NameForKind(const FieldDesign& field) {
    const QString calc = u"Calc"_s;
    const QString pic = u"Pic"_s;
    const QString name = field.name.trimmed();
    if (name.isEmpty())
        return name;
    // The other kind's ending goes first, so "Field3Pic" becomes "Field3Calc" and not
    // "Field3PicCalc".
    if (field.kind != FieldDesign::Kind::Stored)
        return WithEnding(WithEnding(name, pic, false), calc, true);
    return WithEnding(WithEnding(name, calc, false), pic, IsPicture(field));
}

QString CaptionForType(const FieldDesign& field) {
    static const QRegularExpression proposal(u"^(?:Новое поле|Картинка)( \\d+)?$"_s);
    const QRegularExpressionMatch match = proposal.match(field.properties.caption);
    if (!match.hasMatch())
        return field.properties.caption;
    // The captured part includes the space before the number, and is empty for a caption without
    // one.
    return (IsPicture(field) ? u"Картинка"_s : u"Новое поле"_s) + match.captured(1);
}

bool IsProposedCalcName(const QString& name) {
    static const QRegularExpression proposal(u"^Field\\d*Calc\\d*$"_s);
    return proposal.match(name).hasMatch();
}

QString NameForSource(const FieldDesign& field) {
    const QString view = field.table.startsWith(u"tbl") ? PairName(field.table) : field.table;
    return GetNewFieldName(view, WithEnding(field.source.otherTableField, u"Calc"_s, true), false);
}

QString NameForForeignKey(const ViewFieldSource& source) {
    QString stem = SingularName(CutAnyPrefix(source.otherTable, true, {u"qdf"_s, u"tbl"_s}));
    // "Main" says nothing about the records, so the chosen field provides the stem: "ClientName"
    // gives "ClientID".
    if (stem == u"Main")
        stem = SingularName(CutSuffix(source.otherTableField, u"Name", true, true));
    return stem + u"ID"_s;
}
