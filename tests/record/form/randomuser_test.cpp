/*
 * Plays a seeded random user against the patient grid, its visits grid, the cards and the lists,
 * and after each step compares the database with a model of what it must contain. Step first lets
 * Judge settle the previous action, then Look remembers the open cells and the card, and only then
 * does it act. Judge moves a text that was left from cells to typed and, once its row is saved,
 * through Leave into expected, which Compare holds against a fresh File. The flags clicked and
 * gaveUp describe the last action, so they may be reset only after Judge has read them. GiveUp
 * closes what remains open at the end of the game.
 */
#include "grid/boxes/mybox.h"
#include "grid/editing/records.h"
#include "grid/table/frmtable.h"
#include "grid/table/subtables/subtablespane.h"
#include "record/form/frmdetails.h"
#include "seeds.h"
#include "ui/controls/value.h"
#include "ui/grid/griddropdown.h"
#include "util/text/listedtexts.h"
#include "util/values/value.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMessageBox>
#include <QPushButton>
#include <QThread>

#include <map>
#include <random>

using namespace Qt::StringLiterals;

namespace {

using Fields = std::map<QString, QString>;
/// The whole file: "tblVisits 3" and its fields as a user reads them.
using Contents = std::map<QString, Fields>;

/// A text that somebody may leave unfinished is completed as the list spells it.
bool IsSameText(const QString& left, const QString& right) {
    // The equal length turns a test for a beginning into one for the whole text: "рос" may begin
    // "Ростов", but 3 letters against 6 are not the same text.
    return left.size() == right.size() && BeginsAsTyped(left, right);
}

/// Somebody who works without a plan: he types names and beginnings of names, moves, confirms and
/// gives up, clicks and double-clicks at patients, their visits, their cards and all lists. What a
/// cell or box shows when he leaves it must be in the file afterwards, and nothing else.
struct RandomUser : Records, testing::WithParamInterface<unsigned> {
    // The seed decides every pick, so a failing game can be repeated with the same parameter.
    RandomUser() : random(GetParam()) {
        // The LEFT JOIN keeps visits without a doctor in the view. With an inner join a visit
        // would vanish from File as soon as its DoctorID was empty.
        for (const QString& sql : {
                 u"CREATE TABLE tblDoctors (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, "
                 u"DoctorName TEXT(50) WITH COMP, Room TEXT(10) WITH COMP)"_s,
                 u"ALTER TABLE tblVisits ADD COLUMN DoctorID INTEGER"_s,
                 u"CREATE VIEW qdfVisits AS SELECT tblVisits.*, tblDoctors.DoctorName AS "
                 u"DoctorNameCalc FROM tblVisits LEFT JOIN tblDoctors ON tblVisits.DoctorID = "
                 u"tblDoctors.ID"_s,
                 u"CREATE TABLE tblTowns (ID AutoIncrement PRIMARY KEY, Town TEXT(50) WITH COMP)"_s,
             })
            db.Con().Execute(sql);
        // The names are chosen to collide: "симонов" begins two of them, Быкова Яна exists twice
        // even when written in full, and two others differ only in ё and е. Only Лаптева is
        // reached by a short beginning such as "лап".
        for (const QString& doctor :
             {u"Симонов Кирилл"_s, u"Симонов Роман"_s, u"Быкова Яна"_s, u"Быкова Яна"_s,
              u"Семёнов Пётр"_s, u"Семенов Петр"_s, u"Лаптева Зоя"_s})
            db.Con().Execute(u"INSERT INTO tblDoctors (DoctorName) VALUES ('%1')"_s.arg(doctor));
        // "рж" leads to one town, "рос" to two, and Ростов is both a whole name and the beginning
        // of another.
        for (const QString& town : {u"Ржев"_s, u"Ростов"_s, u"Ростов Великий"_s, u"Старица"_s})
            db.Con().Execute(u"INSERT INTO tblTowns (Town) VALUES ('%1')"_s.arg(town));
        db.Con().Execute(u"UPDATE tblDoctors SET Room = ID"_s);
        // Visit 3 gets doctor 3, and so on, so the game starts from doctors that are known by key
        // and not merely by name.
        db.Con().Execute(u"UPDATE tblVisits SET DoctorID = ID, Notes = 'Осмотр'"_s);
        Set(u"qdfVisits.DoctorNameCalc.OtherTableFieldInput"_s, u"1"_s);
        Set(u"tblVisits.Notes.Lookups"_s, u"Осмотр\rПриём кардиолога\rПриём терапевта"_s);
        Set(u"tblMain.City.LookupsTable"_s, u"tblTowns"_s);
        Set(u"tblMain.City.LookupsTableField"_s, u"Town"_s);
        Set(u"qdfMain.SubTables"_s, u"qdfVisits|Один-ко-многим|MainID|=|ID||0"_s);
        InstallGridWindows(RecordFormWindows());
        grid.resize(1000, 600);
        Open(u"qdfMain"_s);
        // Even seeds switch this on and odd seeds switch it off, so the parameter chooses the way
        // of editing as well as the moves.
        grid.SetEditInForm(GetParam() % 2 == 0);
        // Must come after all changes to the tables above, because from here on any difference
        // from this state counts as an error unless Leave has recorded it.
        expected = File();
    }
    ~RandomUser() override { InstallGridWindows({}); }

    // Reads everything anew on each call. The first part of a key is the name of the table as the
    // grid bears it, so patients are filed as "qdfMain 1" although they are read from tblMain;
    // RowOf builds the same keys, and the two must agree.
    Contents File() {
        Contents all;
        for (const auto& [table, sql] :
             {std::pair(u"qdfMain"_s, u"SELECT ID, Name, City FROM tblMain"_s),
              std::pair(
                  u"qdfVisits"_s,
                  u"SELECT ID, MainID, DoctorID, DoctorNameCalc, Price, Notes FROM qdfVisits"_s),
              std::pair(u"tblDoctors"_s, u"SELECT ID, DoctorName, Room FROM tblDoctors"_s)}) {
            Recordset rows;
            for (rows.Open(sql, db.Con()); !rows.Eof(); rows.MoveNext()) {
                Fields& row = all[table + u' ' + Values::ToText(rows.Fields(0).Value())];
                // Field 0 is the ID, which is already part of the key, so the comparison begins
                // with field 1.
                for (int i = 1; i < rows.FieldCount(); ++i)
                    row[rows.Fields(i).Name()] = Values::ToText(rows.Fields(i).Value());
            }
        }
        return all;
    }

    // Gives 0 to count - 1, for example 10 % 4 = 2; count must be above 0. The plain remainder
    // makes the same seed give the same picks with any standard library, which its distributions
    // do not promise.
    int Pick(int count) { return int(random() % unsigned(count)); }
    template <class Choices>
    auto PickOf(const Choices& choices) {
        return choices[typename Choices::size_type(Pick(int(std::size(choices))))];
    }

    // What the user sees.

    QList<GridControl*> Grids() const {
        // The main grid comes first and the one below it, if there is one, last; Rows relies on
        // this order.
        GridControl* below = grid.GetCurrentSubGrid();
        return below ? QList{&grid.MainGrid(), below} : QList{&grid.MainGrid()};
    }
    /// The grid that has the keyboard.
    GridControl& Rows() const {
        // Falls back to the main grid even if the keyboard is in neither grid, which is why
        // RowsOfList asks a second time.
        return Grids().last()->isAncestorOf(qApp->focusWidget()) ? *Grids().last()
                                                                 : grid.MainGrid();
    }
    /// Null when another one has the keyboard, such as the filters.
    GridControl* RowsOfList() const {
        return Rows().isAncestorOf(qApp->focusWidget()) ? &Rows() : nullptr;
    }
    // A row that is being added has no key yet and is called "qdfVisits new", for example. Leave
    // looks for this ending and replaces it with the key found in the file.
    static QString RowOf(const GridControl& rows) {
        const bool isNew = rows.GetAddState() != GridControl::NotAdding;
        return rows.Table().name + u' ' +
               (isNew ? u"new"_s : Values::ToText(rows.FindColumn(u"ID"_s)->Value()));
    }
    static GridDropDown* OpenListOf(const GridControl& rows) {
        GridDropDown* list = rows.Col() < 0 ? nullptr : rows.Columns(rows.Col()).DropDown();
        return list && list->IsOpen() ? list : nullptr;
    }
    static QString KeyIn(GridDropDown& list) {
        return Values::ToText(list.List().FindColumn(u"ID"_s)->Value());
    }
    frmDetails* Card() const {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            auto* form = qobject_cast<frmDetails*>(window);
            if (form && form->isVisible())
                return form;
        }
        return nullptr;
    }
    // The texts are filed by field name, so that card.shown and card.loaded can be compared field
    // by field and handed to Leave like the cells of a row.
    static Fields TextsIn(const frmDetails& form) {
        Fields texts;
        for (const MyBox* box : form.findChildren<MyBox*>())
            texts[box->DataField()] = Values::ToText(GetControlText(box->MainControl()));
        return texts;
    }

    // What he left.

    /// Notes what stands in the open cell and in the card, before the next step.
    void Look() {
        // Remembered before the step, since the step may move to another patient while a new visit
        // still belongs to this one.
        patient = Values::ToText(grid.MainGrid().FindColumn(u"ID"_s)->Value());
        for (GridControl* rows : Grids()) {
            // A closed cell is forgotten here and not in Judge, which runs first and still needs
            // it to see that it was left.
            if (!rows->EditActive()) {
                cells.erase(rows);
                continue;
            }
            const QString field = rows->Columns(rows->Col()).DataField();
            const QString text = rows->EditText();
            Cell& cell = cells[rows];
            GridDropDown* list = OpenListOf(*rows);
            // The key is taken only while the marked line says the same as the cell. If the list
            // then closes and field and text stay the same, the key is kept; any other text clears
            // it. This tells doctor 3 from doctor 4, who are both Быкова Яна.
            if (list && list->HasChoice() && list->Text() == text)
                cell.key = KeyIn(*list);
            else if (cell.field != field || cell.text != text)
                cell.key.clear();
            cell = {RowOf(*rows), field, text, cell.key};
            steps += u"["_s + cell.row + u' ' + field + u": "_s + text + u']';
        }
        frmDetails* form = Card();
        // Another card, or none, starts with empty texts, so that the first look at it fills
        // loaded again.
        if (form != card.form)
            card = {form, {}, {}, {}};
        if (!form)
            return;
        card.row =
            form->DbTable() + u' ' + (form->AddNewMode() ? u"new"_s : Values::ToText(form->Key()));
        card.shown = TextsIn(*form);
        // Only the first look sets the starting texts. Judge later takes just the fields that
        // differ from them as typed by the user.
        if (card.loaded.empty())
            card.loaded = card.shown;
    }

    /// Compares the file with all that was left in it, after a step.
    void Judge() {
        for (const auto& [rows, cell] : cells) {
            const bool isStillOpen = rows->EditActive() && RowOf(*rows) == cell.row &&
                                     rows->Columns(rows->Col()).DataField() == cell.field;
            if (isStillOpen || gaveUp)
                continue;
            const bool isClicked = clicked.rows == rows;
            Typed& row = typed[rows];
            const auto left = row.fields.find(cell.field);
            // A cell that was merely visited must not count as typed. Its text is compared with
            // what was left earlier in the same unsaved row, or else with the file's model; a
            // click on a line or a key from the list always counts as a choice.
            const bool isUntouched =
                !isClicked && cell.key.isEmpty() &&
                (left != row.fields.end()
                     ? row.name == cell.row && left->second == cell.text
                     : expected.contains(cell.row) && expected[cell.row][cell.field] == cell.text);
            if (isUntouched)
                continue;
            row.name = cell.row;
            // After a click on a line, the text remembered by Look is out of date, because it was
            // read before the click.
            row.fields[cell.field] = isClicked ? clicked.text : cell.text;
            // The name in the view follows from DoctorID, so both must be expected to change. An
            // empty key means that only a name was typed, and Compare then decides whether a
            // doctor may have been found.
            if (cell.field == u"DoctorNameCalc")
                row.fields[u"DoctorID"_s] = isClicked ? clicked.key : cell.key;
        }
        const Contents now = File();
        for (auto& [each, row] : typed) {
            // A row that is still current and changed is not in the file yet, so it waits in typed
            // for a later step. Judging it now would demand texts that nobody has saved.
            if (RowOf(*each) == row.name && (each->RowIsChanged() || each->EditActive()))
                continue;
            if (!gaveUp)
                Leave(row, now);
            // Cleared after saving and after giving up alike, so that abandoned texts cannot be
            // demanded from the file later.
            row = {};
        }
        if (card.form && Card() != card.form && !gaveUp) {
            Typed row{card.row, {}};
            for (const auto& [field, text] : card.shown)
                if (text != card.loaded[field])
                    row.fields[field] = text;
            // The card's texts hold no key for a chosen doctor, so the number is left open and
            // Compare checks it through the name.
            if (row.fields.contains(u"DoctorNameCalc"_s))
                row.fields[u"DoctorID"_s] = QString();
            Leave(row, now);
        }
        Compare(now);
    }

    struct Typed {
        QString name;
        Fields fields;
    };
    // Enters the texts of a saved row in expected. For a new row it first looks in the file for a
    // record of the same table that is not expected yet: "qdfVisits new" loses its last 3 letters,
    // and "qdfVisits 9" would match the rest. Once name holds that key, it no longer ends in "new"
    // and the search takes no further record.
    void Leave(const Typed& row, const Contents& now) {
        QString name = row.name;
        for (const auto& [each, fields] : now)
            if (name.endsWith(u"new") && each.startsWith(name.chopped(3)) &&
                !expected.contains(each)) {
                name = each;
                expected[name];
                if (fields.contains(u"MainID"_s))
                    expected[name][u"MainID"_s] = patient;
            }
        for (const auto& [field, text] : row.fields) {
            steps += u"{left "_s + name + u' ' + field + u": "_s + text + u'}';
            // Without this test, the brackets would create a record for a name that the file does
            // not have, and the counts in Compare would differ.
            if (expected.contains(name))
                expected[name][field] = text;
        }
    }

    void Compare(const Contents& now) {
        // The counts must be compared before the loop, because expected[name][field] adds what is
        // missing and would hide a surplus record.
        EXPECT_EQ(now.size(), expected.size()) << Steps();
        for (const auto& [name, fields] : now) {
            for (const auto& [field, text] : fields) {
                QString& wanted = expected[name][field];
                // A name that was typed must have been the only one.
                if (field == u"DoctorID" && wanted.isEmpty() && !text.isEmpty()) {
                    // "лап" fits one doctor, so the program may fill in the number. "симонов" fits
                    // two, and any number in the file is then an error. The accepted number
                    // becomes the expected one and must stay the same in later steps.
                    EXPECT_EQ(Namesakes(expected[name][u"DoctorNameCalc"_s]), 1) << Steps();
                    wanted = text;
                }
                // The beginning of a single text in a list stands for the whole.
                const bool mayBegin =
                    (field == u"DoctorNameCalc" || field == u"City" || field == u"Notes") &&
                    !wanted.isEmpty();
                // Spaces at the ends do not count, as some words are typed with one. The longer
                // text must be the one in the file: "Ростов" satisfies "рос", but not the other
                // way round.
                EXPECT_TRUE(IsSameText(text.trimmed(), wanted.trimmed()) ||
                            (mayBegin && BeginsAsTyped(text, wanted.trimmed())))
                    << name.toStdString() << ' ' << field.toStdString() << " is '"
                    << text.toStdString() << "', but '" << wanted.toStdString()
                    << "' was left after" << Steps();
            }
        }
    }
    // Counts the doctors in the model whose names begin with the typed one. If ё was typed, names
    // without ё are left out, so "семёнов пётр" is not ambiguous because of Семенов Петр.
    int Namesakes(const QString& name) const {
        return int(std::ranges::count_if(expected, [&](const auto& row) {
            return row.first.startsWith(u"tblDoctors") && row.second.contains(u"DoctorName"_s) &&
                   BeginsAsTyped(row.second.at(u"DoctorName"_s), name.trimmed()) &&
                   (!name.contains(u'ё') || row.second.at(u"DoctorName"_s).contains(u'ё'));
        }));
    }

    // What he does.

    /// Returns whether the program is still busy with the last step.
    static bool IsBusy() {
        // A nested event loop without a modal window means that an earlier step has not returned.
        // With a modal window the program is waiting for the user, and the game must go on inside
        // that loop.
        return QThread::currentThread()->loopLevel() > 1 && !QApplication::activeModalWidget();
    }

    // A step that finds the program busy is dropped, not postponed, so a game may have fewer than
    // its 60 moves.
    void Step() {
        if (HasFailure() || IsBusy())
            return;
        if (!steps.isEmpty())
            Judge();
        if (HasFailure())
            return;
        Look();
        gaveUp = false;
        clicked = {};
        QWidget* popup = QApplication::activePopupWidget();
        QWidget* modal = QApplication::activeModalWidget();
        // A popup takes precedence over a modal window, because a list can be open on top of a
        // card.
        if (popup)
            WorkInList(*popup);
        else if (auto* question = qobject_cast<QMessageBox*>(modal))
            Answer(*question);
        else if (auto* list = qobject_cast<frmTable*>(modal))
            ClickSomehow(CellOf(list->Grid().MainGrid(), Pick(3), u"ID"_s), u"row"_s);
        else if (auto* form = qobject_cast<frmDetails*>(modal))
            WorkInCard(*form);
        else
            WorkInCells();
    }
    /// Closes whatever is open.
    void GiveUp() {
        if (IsBusy())
            return;
        // After a failure nothing more is judged, but windows are still closed, since an open
        // modal window would keep its event loop running.
        if (!HasFailure()) {
            Judge();
            Look();
        }
        clicked = {};
        steps += u"Esc"_s;
        // Set after Judge, which still has to see how the step before ended; the next Judge reads
        // this value.
        gaveUp = true;
        if (auto* question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
            user.Click(*question->button(QMessageBox::No));
        else if (Card() && QApplication::activeModalWidget() == Card())
            user.Click(*Card()->findChild<QPushButton*>(u"cmdCancel"_s));
        else
            user.Press(Qt::Key_Escape);
    }
    std::string Steps() const { return "\n" + steps.join(u", "_s).toStdString(); }

    void ClickSomehow(const Spot& spot, const QString& name) {
        const bool isDouble = Pick(2) == 0;
        steps += (isDouble ? u"double click on "_s : u"click on "_s) + name;
        if (isDouble)
            User::ClicksTwice(spot);
        else
            user.Click(spot);
    }
    void PressSomehow(Qt::Key key) {
        const bool isDouble = key == Qt::Key_Return && Pick(2) == 0;
        steps += (isDouble ? u"double "_s : QString()) + QKeySequence(key).toString();
        const QWidget* inFocus = qApp->focusWidget();
        // Determined before the key is sent, because the key may move the focus or close the card.
        // With the focus on the cancel button, every key counts as giving up.
        gaveUp = key == Qt::Key_Escape || (inFocus && inFocus->objectName() == u"cmdCancel");
        if (isDouble)
            User::TypesTwice(key);
        else
            user.Press(key);
    }
    // The words mix unique beginnings, ambiguous ones, texts that no list contains, such as
    // "Тверь", and endings with a space. A field that is not listed gets "7".
    void TypeFor(const QString& field) {
        static const std::map<QString, QStringList> words = {
            {u"Name"_s, {u"Ия"_s, u"Пётр "_s}},
            {u"City"_s, {u"рж"_s, u"рос"_s, u"Ростов"_s, u"р"_s, u"Тверь"_s, u"старица "_s}},
            {u"DoctorNameCalc"_s,
             {u"симонов к"_s, u"симонов"_s, u"быкова"_s, u"лап"_s, u"семенов петр"_s,
              u"семёнов пётр"_s, u"лаптева зоя "_s, u"приём кар"_s}},
            {u"Notes"_s, {u"прием"_s, u"приём кар"_s, u"осмотр "_s, u"Боль"_s}},
            {u"Price"_s, {u"158"_s, u"749"_s, u"нет"_s}}};
        const auto found = words.find(field);
        const QString word = found == words.end() ? u"7"_s : PickOf(found->second);
        steps += u'\'' + word + u'\'';
        // One time in four, 1 to 3 letters are taken back afterwards. What really remains in the
        // cell is read by the next Look, not worked out from the word.
        user.Type(word);
        // He takes back the last letters, or the ending that was proposed.
        for (int i = Pick(4) == 0 ? 1 + Pick(3) : 0; i > 0; --i) {
            steps += u"Backspace"_s;
            user.Press(Qt::Key_Backspace);
        }
    }
    // Two times in three a key is pressed, otherwise the mouse is used on a line or beside the
    // list. The grid's own lists give a text and a key; other popups are handled as plain item
    // views and give a text only.
    void WorkInList(QWidget& popup) {
        if (Pick(3) > 0)
            return PressSomehow(
                PickOf(std::array{Qt::Key_Down, Qt::Key_Down, Qt::Key_Up, Qt::Key_Return,
                                  Qt::Key_Return, Qt::Key_Tab, Qt::Key_Escape, Qt::Key_F4}));
        if (GridDropDown* list = OpenListOf(Rows())) {
            const int line = Pick(std::min(3, int(list->DataSource()->RecordCount())));
            const auto textAt = [&](const QString& field) {
                // Here line counts from 0, as CellOf expects it, while ValueAt is given line + 1.
                return Values::ToText(
                    list->DataSource()->ValueAt(line + 1, list->DataSource()->FieldIndex(field)));
            };
            if (Pick(4) == 0 || list->DataSource()->RecordCount() == 0)
                return ClickBeside();
            // Read before the click, after which the list may be closed and the keyboard
            // elsewhere. If no grid has the keyboard, rows is null and Judge matches the click
            // with no cell.
            clicked = {RowsOfList(), textAt(list->DataField()), textAt(u"ID"_s)};
            return ClickSomehow(CellOf(list->List(), line, list->DataField()), clicked.text);
        }
        auto* list = popup.findChild<QAbstractItemView*>();
        if (!list)
            list = qobject_cast<QAbstractItemView*>(&popup);
        if (!list || list->model()->rowCount() == 0 || Pick(4) == 0)
            return ClickBeside();
        const QModelIndex line = list->model()->index(Pick(list->model()->rowCount()), 0);
        // The line must be scrolled into view first, or the centre of its rectangle could lie
        // outside the viewport.
        list->scrollTo(line);
        clicked = {RowsOfList(), line.data().toString(), {}};
        ClickSomehow({*list->viewport(), list->visualRect(line).center()}, clicked.text);
    }
    // Leaves clicked empty, so Judge goes by the text that stood in the cell and not by a line of
    // the list.
    void ClickBeside() {
        // Below a new row begins the next new one, which has the same name here.
        const int shown = int(grid.MainGrid().DataSource()->RecordCount());
        ClickSomehow(CellOf(grid.MainGrid(), Pick(std::clamp(shown, 1, 3)), u"Name"_s),
                     u"a patient"_s);
    }
    void Answer(const QMessageBox& question) {
        const auto button =
            PickOf(std::array{QMessageBox::Yes, QMessageBox::No, QMessageBox::Cancel});
        steps += u"answer %1"_s.arg(button);
        gaveUp = button != QMessageBox::Yes;
        // A question need not offer all three buttons; button() is null for a missing one, and
        // Return is pressed instead.
        if (QAbstractButton* shown = question.button(button))
            user.Click(*shown);
        else
            user.Press(Qt::Key_Return);
    }
    void WorkInCard(const frmDetails& form) {
        const QList<MyBox*> boxes = form.findChildren<MyBox*>();
        const MyBox& box = *PickOf(boxes);
        const auto* inFocus = qApp->focusWidget();
        // The focus lies in a control inside the box, so the parents are climbed until the box is
        // found. On a button the search ends with null, and a key is pressed instead of typing.
        while (inFocus && !qobject_cast<const MyBox*>(inFocus))
            inFocus = inFocus->parentWidget();
        switch (Pick(6)) {
            case 0:
                return ClickSomehow(*form.findChild<QPushButton*>(u"cmdOK"_s), u"OK"_s);
            case 1:
                return ClickSomehow(*box.MainControl(), box.DataField());
            case 2:
            case 3:
                if (inFocus)
                    return TypeFor(static_cast<const MyBox*>(inFocus)->DataField());
                [[fallthrough]];
            default:
                PressSomehow(PickOf(std::array{Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Return,
                                               Qt::Key_Escape, Qt::Key_F4, Qt::Key_Down}));
        }
    }
    void WorkInCells() {
        GridControl* below = grid.GetCurrentSubGrid();
        GridControl& aimed = below && Pick(2) == 0 ? *below : grid.MainGrid();
        const auto fields = &aimed == below
                                ? std::vector{u"DoctorNameCalc"_s, u"Notes"_s, u"Price"_s}
                                : std::vector{u"Name"_s, u"City"_s};
        const QString field = PickOf(fields);
        // One line more than there are records, so that the row for a new record can be hit too:
        // with 2 records the picks are 0, 1 and 2.
        const int lines = int(aimed.DataSource()->RecordCount()) + 1;
        switch (Pick(4)) {
            case 0:
                return ClickSomehow(CellOf(aimed, Pick(lines), field), field);
            case 1:
            case 2:
                // Typing goes to the cell that has the keyboard, which need not be in the grid
                // chosen above; that choice matters only for the click.
                if (Rows().Col() >= 0)
                    return TypeFor(Rows().Columns(Rows().Col()).DataField());
                [[fallthrough]];
            default:
                PressSomehow(
                    PickOf(std::array{Qt::Key_Tab, Qt::Key_Down, Qt::Key_Up, Qt::Key_Return,
                                      Qt::Key_Escape, Qt::Key_F4, Qt::Key_F2, Qt::Key_Left}));
        }
    }

    std::mt19937 random;
    // Begins as a copy of the file and is changed by Leave; Compare adds only doctor numbers and
    // fields it had not met.
    Contents expected;
    std::map<GridControl*, Typed> typed;  ///< Rows that are not saved yet.
    struct Cell {
        QString row, field, text;
        QString key;  ///< Of the record that the list has marked for this text.
    };
    std::map<GridControl*, Cell> cells;  ///< The open ones.
    QString patient;                     ///< The key of the one whose visits are shown.
    struct {
        frmDetails* form = nullptr;
        QString row;
        Fields loaded, shown;
    } card;
    struct {
        GridControl* rows = nullptr;
        QString text, key;
    } clicked;            ///< The line of a list at which the last click was aimed.
    // Keeps Judge from recording the texts that were open or unsaved.
    bool gaveUp = false;  ///< The last step was Esc, or a "no".
    // Printed with each failed comparison as the way to it; while it is empty, Step has nothing to
    // judge.
    QStringList steps;
};

}  // namespace

TEST_P(RandomUser, FindsInTheFileWhatHeReadAndNothingElse) {
    std::vector<std::function<void()>> game(60, [this] { Step(); });
    // One call closes at most one thing, such as a list, then a question, then the card, so
    // several are needed before the check that no card is left.
    game.insert(game.end(), 12, [this] { GiveUp(); });
    game.emplace_back([this] { EXPECT_FALSE(Card()) << Steps(); });
    RunProgram(game);
    // Settles the last action, which no further step would judge.
    Judge();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomUser, Seeds(4));
