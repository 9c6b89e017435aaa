/*
 * Lists the documents that tables can make, and derives from that list both a table's own
 * documents and the packet that joins them. DocumentsOf() does the choosing for PacketText() and
 * for the toolbar, so a new entry shows up in both. The file name constants tie the list to the
 * templates that WriteTemplates() saves under the same names.
 */
#include "demo/templates.h"

#include "formats/package/package.h"
#include "util/files/paths.h"

#include <QDir>
#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

constexpr QStringView visitConclusion = u"Заключение.docx";
constexpr QStringView cardConclusion = u"Заключение по карте.docx";
constexpr QStringView visitInvoice = u"Счёт за осмотр.xlsx";
constexpr QStringView cardInvoice = u"Счёт по карте.xlsx";

// The order here is the order in the packet and also numbers the toolbar's buttons.
constexpr DocumentPlan documents[] = {
    {u"qdfMain", u"Заключение", u"CONTRACT", cardConclusion,
     u"[FullNameCalc] & ', заключение по карте ' & [CardNumber]"},
    {u"qdfMain", u"Счёт", u"BILL", cardInvoice,
     u"[FullNameCalc] & ', счёт по карте ' & [CardNumber]"},
    {u"qdfExams", u"Заключение", u"CONTRACT", visitConclusion,
     // A visit may have several.
     u"[PatientNameCalc] & ', заключение по осмотру ' & [ID] & '-' & [qdfConclusions].[ID]"},
    {u"qdfExams", u"Счёт", u"BILL", visitInvoice, u"[PatientNameCalc] & ', счёт ' & [ID]"},
    {u"qdfConclusions", u"Заключение", u"CONTRACT", visitConclusion,
     u"[PatientNameCalc] & ', заключение ' & [ID]"},
};

}  // namespace

QString Demo::DocumentPlan::FileFormula() const {
    // The bill of a visit gives "[PatientNameCalc] & ', счёт ' & [ID] & '.xlsx'". The file name
    // must contain a dot, as sliced() takes no negative position.
    return u"%1 & '%2'"_s.arg(nameFormula, file.sliced(file.lastIndexOf(u'.')));
}

std::vector<DocumentPlan> Demo::DocumentsOf(const TablePlan& plan) {
    std::vector<DocumentPlan> own;
    for (const DocumentPlan& document : documents) {
        // The entries name views, so a plan is matched by what users see.
        if (document.table == plan.Shown())
            own.push_back(document);
    }
    return own;
}

QString Demo::PacketText(const TablePlan& plan) {
    QStringList rows;
    for (const DocumentPlan& document : DocumentsOf(plan))
        rows += u"1|%1||%2|1|"_s.arg(document.file, document.FileFormula());
    return rows.size() > 1 ? rows.join(u'\r') : QString();
}

void Demo::WriteTemplates(const QString& folder) {
    // Holding functions instead of packages means that a template is built only when its file is
    // missing.
    constexpr std::pair<QStringView, Package (*)()> templates[] = {
        {visitConclusion, VisitConclusion},
        {cardConclusion, CardConclusion},
        {visitInvoice, VisitInvoice},
        {cardInvoice, CardInvoice}};
    QDir().mkpath(folder);
    for (const auto& [name, make] : templates) {
        if (const QString path = CombinePath(folder, name.toString()); !QFileInfo::exists(path))
            make().Save(OutputFile::Own(path));
    }
}
