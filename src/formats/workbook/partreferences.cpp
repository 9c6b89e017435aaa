/*
 * Keeps formulas, ranges and drawings pointing at the right cells when rows are inserted or
 * deleted. `ShiftFormulasIn` rewrites formula texts, `ShiftPlacesIn` moves ranges, page breaks and
 * anchors, and `ShiftLegacyDrawing` works on plain text. `ResetFormulas` belongs before the shift
 * of a sheet with shared formulas, since a cell that merely refers to a shared one has no text
 * that could be corrected.
 */
#include "formats/workbook/partreferences.h"

#include "formats/workbook/sheetformulas.h"
#include "formats/workbook/sheetxml.h"

using namespace Qt::StringLiterals;
using namespace SheetXml;

namespace {

constexpr std::string_view FormulaElements[] = {"f",
                                                "formula",
                                                "formula1",
                                                "formula2",
                                                "definedName",
                                                "calculatedColumnFormula",
                                                "totalsRowFormula"};

bool ChangeText(pugi::xml_node element, const QString& text) {
    return text != Text(element) && element.text().set(text.toUtf8().constData());
}

bool ChangeAttribute(pugi::xml_node element, const char* name, const QString& value) {
    return value != Get(element, name) &&
           element.attribute(name).set_value(value.toUtf8().constData());
}

// The cell with `ref` holds the text of a shared formula, and the others name it by `si`. An empty
// one gets the model's text, moved by the distance between the cells: `A2*2` in B2 becomes `A5*2`
// in B5.
void WriteOutSharedFormulas(const std::vector<pugi::xml_node>& formulas) {
    struct Model {
        QString formula;
        CellAddress cell;
    };
    const auto cellOf = [](pugi::xml_node formula) {
        return CellAddress::FromText(Get(formula.parent(), "r")).value_or(CellAddress());
    };
    std::vector<pugi::xml_node> shared = formulas;
    std::erase_if(shared, [](pugi::xml_node formula) { return Get(formula, "t") != u"shared"; });

    // The models are gathered first, because the second loop removes the `ref` and `si` by which
    // they are found.
    QHash<QString, Model> models;
    for (const pugi::xml_node formula : shared) {
        if (formula.attribute("ref"))
            models.insert(Get(formula, "si"), {Text(formula), cellOf(formula)});
    }
    for (pugi::xml_node formula : shared) {
        const Model model = models.value(Get(formula, "si"));
        const CellAddress cell = cellOf(formula);
        // A cell with a text of its own, such as the model, keeps it.
        if (Text(formula).isEmpty()) {
            ChangeText(formula, CopyFormula(model.formula, cell.row - model.cell.row,
                                            cell.column - model.cell.column));
        }
        for (const char* name : {"t", "ref", "si"})
            formula.remove_attribute(name);
    }
}

/// Drawings, and page breaks too, count rows from 0.
int ShiftIndex(int index, RowShift shift) {
    // With two rows inserted at row 3, index 4 is row 5, which becomes row 7 and so index 6.
    return shift.Apply(index + 1) - 1;
}

bool ShiftAnchor(pugi::xml_node anchor, RowShift shift) {
    const auto rowOf = [anchor](std::string_view corner) {
        return anchor.find_child([=](pugi::xml_node n) { return Xml::LocalName(n) == corner; })
            .find_child([](pugi::xml_node n) { return Xml::LocalName(n) == "row"; })
            .text();
    };
    pugi::xml_text from = rowOf("from");
    pugi::xml_text to = rowOf("to");
    const int distance = ShiftIndex(from.as_int(), shift) - from.as_int();
    // A drawing that keeps its size moves its lower end by as much as its upper one. Otherwise
    // each end moves on its own: for one from 3 to 8, two rows inserted at row 6 give 3 to 10, so
    // it is stretched.
    const bool keepsSize =
        Get(anchor, "editAs") == u"oneCell" || Get(anchor, "editAs") == u"absolute";
    const int newTo = keepsSize ? to.as_int() + distance : ShiftIndex(to.as_int(), shift);
    if (distance == 0 && newTo == to.as_int())
        return false;
    from.set(from.as_int() + distance);
    to.set(newTo);
    return true;
}

/// Adds what has lost all its cells to `lost`.
bool ShiftPlace(pugi::xml_node element, RowShift shift, std::vector<pugi::xml_node>& lost) {
    const std::string_view name = Xml::LocalName(element);
    if (name == "from")
        return ShiftAnchor(element.parent(), shift);
    if (name == "brk" && Xml::LocalName(element.parent()) == "rowBreaks") {
        const int index = ShiftIndex(element.attribute("id").as_int(), shift);
        return ChangeAttribute(element, "id", QString::number(index));
    }
    if (name == "sqref") {
        const QString ranges = ShiftRanges(Text(element), shift);
        // Here the ranges are the element's text, so the parent that owns them goes, not just the
        // `sqref`.
        if (ranges.isEmpty())
            lost.push_back(element.parent());
        return ChangeText(element, ranges);
    }
    const char* attribute = element.attribute("sqref") ? "sqref" : "ref";
    if (!element.attribute(attribute) || name == "selection" || name == "dimension")
        return false;
    const QString ranges = ShiftRanges(Get(element, attribute), shift);
    if (ranges.isEmpty())
        lost.push_back(element);
    return ChangeAttribute(element, attribute, ranges);
}

}  // namespace

bool ResetFormulas(pugi::xml_node sheet) {
    std::vector<pugi::xml_node> formulas;
    for (const pugi::xml_node row : Children(Child(sheet, "sheetData"), "row")) {
        for (pugi::xml_node cell : Children(row, "c")) {
            if (const pugi::xml_node formula = Child(cell, "f")) {
                formulas.push_back(formula);
                cell.remove_child(Child(cell, "v"));
                // `t` is the type of the stored result and has no meaning without it.
                cell.remove_attribute("t");
                cell.remove_attribute("vm");
            }
        }
    }
    WriteOutSharedFormulas(formulas);
    return !formulas.empty();
}

bool ShiftFormulasIn(pugi::xml_node root, const QString& ownSheet, const QString& shiftedSheet,
                     RowShift shift) {
    const auto shifted = [&](const QString& formula) {
        return ShiftFormula(formula, ownSheet, shiftedSheet, shift);
    };
    bool changed = false;
    for (const pugi::xml_node element : AllElements(root)) {
        const std::string_view name = Xml::LocalName(element);
        // Names are compared without their prefix, so formulas in extensions and charts are found
        // too. A link with a relationship leads out of the workbook, so its `location` is no place
        // in this one.
        if (std::ranges::count(FormulaElements, name) > 0)
            changed |= ChangeText(element, shifted(Text(element)));
        else if (name == "hyperlink" && GetRelationship(element).isEmpty())
            changed |= ChangeAttribute(element, "location", shifted(Get(element, "location")));
    }
    return changed;
}

bool ShiftPlacesIn(pugi::xml_node root, RowShift shift) {
    bool changed = false;
    // Elements are only collected during the walk, which could not go on from one that has been
    // removed.
    std::vector<pugi::xml_node> lost;
    for (const pugi::xml_node element : AllElements(root))
        changed |= ShiftPlace(element, shift, lost);
    // Backwards, so that no element is looked at after its parent has been removed.
    for (auto element = lost.rbegin(); element != lost.rend(); ++element) {
        const bool parentIsLost = std::ranges::count(lost, element->parent()) > 0;
        if (!parentIsLost)
            RemoveEntry(*element);
    }
    return changed;
}

bool ShiftLegacyDrawing(QByteArray& drawing, RowShift shift) {
    static const QRegularExpression place(uR"(<\w+:(Row|Anchor)>([\d\s,]+))"_s);
    // Latin-1 maps each byte to one character and back, so text in another encoding survives the
    // round trip.
    const QString text = QString::fromLatin1(drawing);
    QString result;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : place.globalMatch(text)) {
        // An anchor is column, offset, row and offset, first of one corner and then of the other.
        QStringList numbers = match.captured(2).split(u',');
        // A `Row` holds one number, at 0. An `Anchor` holds eight, with its rows at 2 and 6: these
        // are 4 and 9 in "1, 15, 4, 2, 3, 30, 9, 5".
        for (qsizetype i = numbers.size() == 1 ? 0 : 2; i < numbers.size(); i += 4) {
            // Numbers that stay are not rewritten, since this would drop the blanks around them
            // and report a change.
            if (const int index = numbers[i].toInt(); ShiftIndex(index, shift) != index)
                numbers[i] = QString::number(ShiftIndex(index, shift));
        }
        result += text.sliced(copied, match.capturedStart(2) - copied) + numbers.join(u',');
        copied = match.capturedEnd();
    }
    result += text.sliced(copied);
    drawing = result.toLatin1();
    return result != text;
}
