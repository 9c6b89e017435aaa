#include "ui/grid/print/gridprint.h"

#include "ui/boxes/printdialog.h"
#include "ui/grid/gridparts.h"
#include "ui/grid/print/gridpages.h"
#include "ui/looks/twips.h"
#include "ui/windows/appwindow.h"
#include "ui/windows/formposition.h"
#include "util/messages.h"

#include <QLabel>
#include <QPageSetupDialog>
#include <QPrintPreviewWidget>
#include <QScreen>
#include <QToolBar>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

void SetUp(QPrinter& printer, const GridPrint& print) {
    const double points = print.margins / 20.0;
    printer.setPageSize(QPageSize(QPageSize::A4));
    printer.setPageOrientation(print.orientation);
    printer.setPageMargins({points, points, points, points}, QPageLayout::Point);
    printer.setDocName(print.header.section(u"\\t"_s, 0, 0));
}

void TellNotPrinted() {
    Messages::Installed().ShowMessage(
        u"Не удалось напечатать таблицу. Проверьте, принимает ли принтер задания."_s,
        Messages::Icon::Critical);
}

class PreviewWindow : public AppWindow {
public:
    explicit PreviewWindow(GridControl& grid, const GridPrint& print,
                           const std::function<void(QPrinter&)>& paint);

private:
    void AddButtons(QToolBar& toolbar);
    void GoTo(int page);
    void ShowPageNumber();
    void Print();
    void SetUpPage();
    bool KeyDown(QKeyEvent& event) override;

    QPrinter m_printer{QPrinter::HighResolution};
    QPrintPreviewWidget m_pages{&m_printer};
    QLabel m_page;
};

PreviewWindow::PreviewWindow(GridControl& grid, const GridPrint& print,
                             const std::function<void(QPrinter&)>& paint)
    : AppWindow(&grid) {
    setObjectName(u"frmPreview"_s);
    setWindowTitle(u"Просмотр печати"_s);
    SetUp(m_printer, print);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    auto* toolbar = new QToolBar;
    AddButtons(*toolbar);
    toolbar->addWidget(&m_page);
    layout->addWidget(toolbar);
    layout->addWidget(&m_pages, 1);
    connect(&m_pages, &QPrintPreviewWidget::paintRequested, this,
            [paint](QPrinter* printer) { paint(*printer); });
    connect(&m_pages, &QPrintPreviewWidget::previewChanged, this, &PreviewWindow::ShowPageNumber);
    const QSize room = ToTwips(screen()->availableSize());
    CenterForm(*this,
               {.defaultWidth = room.width() * 3 / 4, .defaultHeight = room.height() * 9 / 10});
    m_pages.fitInView();
}

void PreviewWindow::GoTo(int page) {
    m_pages.setCurrentPage(std::clamp(page, 1, m_pages.pageCount()));
    // The preview emits no signal when a page is set by code, only when the user scrolls.
    ShowPageNumber();
}

void PreviewWindow::ShowPageNumber() {
    m_page.setText(u"  Страница %1 из %2"_s.arg(m_pages.currentPage()).arg(m_pages.pageCount()));
}

void PreviewWindow::AddButtons(QToolBar& toolbar) {
    const struct {
        const char* icon;
        QString text;
        std::function<void()> click;
    } buttons[] = {
        {"document-print", u"Печать"_s, [this] { Print(); }},
        {"document-properties", u"Параметры страницы"_s, [this] { SetUpPage(); }},
        {},
        {"zoom-in", u"Увеличить"_s, [this] { m_pages.zoomIn(); }},
        {"zoom-out", u"Уменьшить"_s, [this] { m_pages.zoomOut(); }},
        {"zoom-fit-width", u"По ширине"_s, [this] { m_pages.fitToWidth(); }},
        {"zoom-fit-page", u"Уместить в окне"_s, [this] { m_pages.fitInView(); }},
        {},
        {"go-first", u"Первая страница"_s, [this] { GoTo(1); }},
        {"go-previous", u"Предыдущая страница"_s, [this] { GoTo(m_pages.currentPage() - 1); }},
        {"go-next", u"Следующая страница"_s, [this] { GoTo(m_pages.currentPage() + 1); }},
        {"go-last", u"Последняя страница"_s, [this] { GoTo(m_pages.pageCount()); }},
    };
    for (const auto& [icon, text, click] : buttons) {
        if (click)
            toolbar.addAction(QIcon::fromTheme(QString::fromLatin1(icon)), text, this, click);
        else
            toolbar.addSeparator();
    }
}

void PreviewWindow::Print() {
    const QPageLayout shown = m_printer.pageLayout();
    const bool chosen = ChoosePrinter(m_printer, this);
    // The dialog sets the printer's own paper, but the pages shall be those on screen.
    m_printer.setPageLayout(shown);
    if (chosen) {
        m_pages.print();
        if (!TookPages(m_printer))
            TellNotPrinted();
    }
    m_printer.setPrintRange(QPrinter::AllPages);
    m_printer.setFromTo(0, 0);
}

void PreviewWindow::SetUpPage() {
    if (QPageSetupDialog(&m_printer, this).exec() == QDialog::Accepted)
        m_pages.updatePreview();
}

bool PreviewWindow::KeyDown(QKeyEvent& event) {
    switch (event.key()) {
        case Qt::Key_Escape:
            hide();
            return true;
        case Qt::Key_PageUp:
            GoTo(m_pages.currentPage() - 1);
            return true;
        case Qt::Key_PageDown:
            GoTo(m_pages.currentPage() + 1);
            return true;
        default:
            return false;
    }
}

}  // namespace

bool GridControl::Print(const GridPrint& print) {
    QPrinter printer(QPrinter::HighResolution);
    SetUp(printer, print);
    if (!ChoosePrinter(printer, window()))
        return false;
    const bool printed = GridPages(*d, print, printer).Paint() && TookPages(printer);
    if (!printed)
        TellNotPrinted();
    return printed;
}

void GridControl::Preview(const GridPrint& print) {
    auto* window = new PreviewWindow(*this, print, [&](QPrinter& printer) {
        if (!GridPages(*d, print, printer).Paint())
            TellNotPrinted();
    });
    window->OpenModal();
    window->Unload();
}
