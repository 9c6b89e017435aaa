#include "ui/grid/gridhost.h"
#include "ui/looks/twips.h"
#include "ui/user.h"
#include "util/values/adotype.h"

#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QLabel>
#include <QLineEdit>
#include <QPaintEngine>
#include <QPrintDialog>
#include <QPrintEngine>
#include <QPrintPreviewWidget>
#include <QPrinter>
#include <QRadioButton>
#include <QScreen>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

/// Writes down the texts of each page instead of printing them.
class PageTexts : public QPaintEngine, public QPrintEngine {
public:
    PageTexts() : QPaintEngine(AllFeatures & ~PaintEngineFeatures(PainterPaths)) {}

    QList<QStringList> pages;
    QHash<QString, QPointF> places;  ///< Where each text stands on its page.
    int dotsPerInch = 96;

private:
    bool begin(QPaintDevice*) override { return newPage(); }
    bool end() override { return true; }
    void updateState(const QPaintEngineState&) override {}
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
    void drawPolygon(const QPointF*, int, PolygonDrawMode) override {}
    void drawTextItem(const QPointF& place, const QTextItem& item) override {
        pages.back() += item.text();
        places[item.text()] = place;
    }
    Type type() const override { return User; }

    bool newPage() override {
        pages.append(QStringList());
        return true;
    }
    bool abort() override { return false; }
    void setProperty(PrintEnginePropertyKey, const QVariant&) override {}
    QVariant property(PrintEnginePropertyKey key) const override {
        return key == PPK_QPageLayout  ? QVariant::fromValue(m_layout)
               : key == PPK_Resolution ? QVariant(dotsPerInch)
                                       : QVariant();
    }
    int metric(QPaintDevice::PaintDeviceMetric metric) const override {
        const QSize size = m_layout.paintRectPixels(dotsPerInch).size();
        return metric == QPaintDevice::PdmWidth    ? size.width()
               : metric == QPaintDevice::PdmHeight ? size.height()
                                                   : dotsPerInch;
    }
    QPrinter::PrinterState printerState() const override { return QPrinter::Active; }

    QPageLayout m_layout{QPageSize(QPageSize::A5), QPageLayout::Portrait, {}};
};

struct TextPrinter : QPrinter {
    TextPrinter() { setEngines(&texts, &texts); }

    PageTexts texts;
};

struct GridPrinting : GridTest {
    /// Opens the preview and hands it to `look`.
    void Preview(const std::function<void(QWidget& window, QPrintPreviewWidget& pages)>& look,
                 const GridPrint& print = {}) {
        QTimer::singleShot(0, [&] {
            QWidget* preview = QApplication::activeModalWidget();
            look(*preview, *preview->findChild<QPrintPreviewWidget*>());
            preview->hide();
        });
        grid.Preview(print);
    }
    void Add(const QString& name, int count = 1) {
        for (int i = 0; i < count; ++i) {
            people->AddNew();
            people->Fields(0).SetValue(name);
            people->Update();
        }
    }
};

}  // namespace

TEST_F(GridPrinting, PagesHoldAllOrTheMarkedRows) {
    Add({}, 200);
    const auto pages = [this](bool markedOnly) {
        int count = 0;
        Preview([&](QWidget&, QPrintPreviewWidget& pages) { count = pages.pageCount(); },
                {.header = u"Люди"_s, .markedOnly = markedOnly});
        return count;
    };
    grid.SetSelBookmarks({people->BookmarkAt(3), people->BookmarkAt(150)});
    EXPECT_EQ(pages(false), 4);
    EXPECT_EQ(pages(true), 1);
    for (const int wide : {0, 1})
        grid.Columns(wide).SetWidth(ToTwips(700));
    EXPECT_EQ(pages(false), 8);
}

TEST_F(GridPrinting, ThePreviewFitsTheScreenAndTellsItsPage) {
    // The rows need one page, and their totals cannot follow them on it.
    grid.Columns(0).SetFooterText(u"1\r"_s.repeated(59) + u'1');
    grid.SetColumnFooters(true);
    grid.SetRowHeight(1500);
    Preview([this](QWidget& window, QPrintPreviewWidget&) {
        EXPECT_TRUE(window.screen()->availableGeometry().contains(window.geometry()));
        window.activateWindow();
        QApplication::processEvents();
        user.Press(Qt::Key_PageDown);
        EXPECT_EQ(window.findChild<QLabel*>()->text().trimmed(), u"Страница 2 из 2");
    });
}

TEST_F(GridPrinting, EachSheetTellsItsRowsApartAndShowsTheirWholeTexts) {
    const auto people = std::make_shared<Recordset>();
    for (const QString& field : {u"Город"_s, u"Имя"_s, u"Аллергия"_s})
        people->AppendField(field, Ado::VarWChar, 250);
    people->Open();
    const QString allergy = u"пенициллин, пыльца берёзы, шерсть кошек, арахис, йод, новокаин"_s;
    for (const QString& name : {u"Анна"_s, u"Борис"_s, u"Вера"_s}) {
        people->AddNew();
        people->Fields(0).SetValue(u"Ржев"_s);
        people->Fields(1).SetValue(name);
        people->Fields(2).SetValue(allergy);
        people->Update();
    }
    grid.ClearFields();
    grid.SetDataSource(people);
    for (const auto& [column, width] : {std::pair(0, 300), std::pair(1, 100), std::pair(2, 240)})
        grid.Columns(column).SetWidth(ToTwips(width));

    TextPrinter printer;
    Preview([&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&printer); });
    ASSERT_EQ(printer.texts.pages.size(), 2);
    EXPECT_EQ(printer.texts.pages[1].join(u' '),
              u"№ Имя Аллергия Анна %1 1 Борис %1 2 Вера %1 3"_s.arg(allergy));
}

TEST_F(GridPrinting, EverySheetNamesThePatientHoweverWideItsColumnsAre) {
    const auto advice = std::make_shared<Recordset>();
    const std::pair<QString, int> columns[] = {
        {u"Осмотр"_s, 500}, {u"Дата"_s, 90}, {u"Пациент"_s, 400}, {u"Совет"_s, 900}};
    for (const auto& [field, width] : columns)
        advice->AppendField(field, Ado::VarWChar, 250);
    advice->Open();
    for (const QString& number : {u"1"_s, u"2"_s}) {
        advice->AddNew();
        advice->Fields(0).SetValue(number);
        advice->Fields(1).SetValue(number);
        advice->Fields(2).SetValue(u"Анна"_s);
        advice->Fields(3).SetValue(u"Покой"_s);
        advice->Update();
    }
    grid.ClearFields();
    grid.SetDataSource(advice);
    for (int i = 0; i < 4; ++i)
        grid.Columns(i).SetWidth(ToTwips(columns[i].second));

    TextPrinter printer;
    Preview([&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&printer); },
            {.namingField = u"Пациент"_s});
    ASSERT_EQ(printer.texts.pages.size(), 3);
    EXPECT_EQ(printer.texts.pages[0].join(u' '), u"№ Пациент Осмотр Анна 1 1 Анна 2 2"_s);
    EXPECT_EQ(printer.texts.pages[1].join(u' '), u"№ Пациент Дата Анна 1 1 Анна 2 2"_s);
    EXPECT_EQ(printer.texts.pages[2].join(u' '), u"№ Пациент Совет Анна Покой 1 Анна Покой 2"_s);
}

TEST_F(GridPrinting, ATextLongerThanAPageGoesOnOverleafUnderItsName) {
    QStringList lines;
    for (int i = 1; i <= 150; ++i)
        lines += u"Строка "_s + QString::number(i);
    const auto conclusions = std::make_shared<Recordset>();
    conclusions->AppendField(u"Заключение"_s, Ado::LongVarWChar);
    conclusions->AppendField(u"Пациент"_s, Ado::VarWChar, 50);
    conclusions->Open();
    for (const auto& [text, name] :
         {std::pair(lines.join(u"\r\n"_s), u"Анна"_s), std::pair(u"Здоров"_s, u"Борис"_s)}) {
        conclusions->AddNew();
        conclusions->Fields(0).SetValue(text);
        conclusions->Fields(1).SetValue(name);
        conclusions->Update();
    }
    grid.ClearFields();
    grid.SetDataSource(conclusions);

    TextPrinter printer;
    Preview([&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&printer); },
            {.namingField = u"Пациент"_s});
    QStringList printed;
    for (const QStringList& page : printer.texts.pages) {
        EXPECT_EQ(page.count(u"Анна"_s), 1);
        printed += page.filter(u"Строка"_s);
    }
    EXPECT_EQ(printed, lines);
    EXPECT_TRUE(printer.texts.pages.last().contains(u"Борис"_s));

    grid.Columns(1).SetVisible(false);
    TextPrinter nameless;
    Preview([&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&nameless); });
    EXPECT_TRUE(nameless.texts.pages.last().contains(lines.last()));
}

TEST_F(GridPrinting, TabsStayTabs) {
    Add(u"Пульс\t71\r\nСахар\t5,1\r\n\tнатощак"_s);
    for (const int dotsPerInch : {96, 1200}) {
        TextPrinter printer;
        printer.texts.dotsPerInch = dotsPerInch;
        Preview(
            [&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&printer); });
        const QHash<QString, QPointF>& places = printer.texts.places;
        EXPECT_EQ(places[u"Пульс"_s].y(), places[u"71"_s].y());
        EXPECT_EQ(places[u"71"_s].x(), places[u"5,1"_s].x());
        EXPECT_EQ(places[u"5,1"_s].x(), places[u"натощак"_s].x());
        EXPECT_GT(places[u"натощак"_s].y(), places[u"5,1"_s].y());
    }
}

TEST_F(GridPrinting, ABoldTextThatHasRoomTakesOneLine) {
    struct BoldRows : GridEvents {
        void FetchRowStyle(GridControl&, const QVariant&, GridStyle& style) override {
            style.bold = true;
        }
    } bold;
    const QString name = u"Константинопольский Константин Константинович"_s;
    Add(name, 25);
    for (int column = 1; column < grid.ColumnCount(); ++column)
        grid.Columns(column).SetVisible(false);
    grid.Columns(0).SetWidth(ToTwips(grid.fontMetrics().horizontalAdvance(name) + 10));
    grid.SetEvents(&bold);
    TextPrinter printer;
    Preview([&](QWidget&, QPrintPreviewWidget& pages) { Q_EMIT pages.paintRequested(&printer); });
    EXPECT_EQ(printer.texts.pages.size(), 1);
    EXPECT_EQ(printer.texts.pages[0].count(name), 25);
    grid.SetEvents(&host);
}

TEST_F(GridPrinting, ThePaperOfThePreviewIsPrintedAndAllItsPagesStay) {
    Add(u"Глеб"_s, 200);
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"list.pdf"_s);
    const auto choosePrinter = [&] {
        auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
        ASSERT_NE(dialog, nullptr);
        // The last of the printers is a PDF file.
        auto* printers = dialog->findChild<QComboBox*>(u"printers"_s);
        printers->setCurrentIndex(printers->count() - 1);
        dialog->findChild<QLineEdit*>(u"filename"_s)->setText(file);
        dialog->findChild<QRadioButton*>(u"printRange"_s)->setChecked(true);
        dialog->findChild<QSpinBox*>(u"to"_s)->setValue(3);
        dialog->findChild<QSpinBox*>(u"from"_s)->setValue(2);
        dialog->accept();
    };
    Preview([&](QWidget& window, QPrintPreviewWidget& pages) {
        QPrinter* printer = nullptr;
        QObject::connect(&pages, &QPrintPreviewWidget::paintRequested, &pages,
                         [&](QPrinter* used) { printer = used; });
        pages.updatePreview();
        printer->setPageSize(QPageSize(QPageSize::A5));
        pages.updatePreview();
        const int count = pages.pageCount();
        EXPECT_GT(count, 4);

        QTimer::singleShot(0, choosePrinter);
        for (QAction* action : window.findChildren<QAction*>())
            if (action->text() == u"Печать")
                action->trigger();
        pages.updatePreview();
        EXPECT_EQ(pages.pageCount(), count);
    });
    QFile printed(file);
    ASSERT_TRUE(printed.open(QIODevice::ReadOnly));
    const QByteArray pdf = printed.readAll();
    EXPECT_EQ(pdf.count("/MediaBox [0 0 420"), 2);
}
