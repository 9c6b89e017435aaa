/*
 * Runs random sequences of record and field operations on linked tables and checks after each step
 * that every link still names the right owner. The proof is a second set of books: each row has a
 * Tag, and beside each link field a note keeps the owner's Tag. The operations under test change
 * the links, while the helpers correct the notes by plain SQL to what is expected. ExpectAllBelong
 * then finds each owner both ways and compares. A helper that changes ownership must therefore
 * update the notes before its step ends. The seed decides the tables, the links and the steps.
 */
#include "db/messagelog.h"
#include "db/practice.h"
#include "db/records/copiedrecord.h"
#include "db/records/recordcopying.h"
#include "db/records/recorddeletion.h"
#include "db/rows/formstate.h"
#include "db/schema/design/fielddeletion.h"
#include "db/schema/design/fielddesign.h"
#include "db/upkeep/compaction.h"
#include "db/upkeep/sequentialkeys.h"
#include "db/upkeep/visitpatients.h"
#include "seeds.h"
#include "util/files/paths.h"

#include <map>
#include <random>
#include <set>

using namespace Qt::StringLiterals;

namespace {

/// A field that names records of another table, or of its own. Beside it, `note` holds the tag of
/// the record that the row belongs to, which no operation knows of.
struct Link {
    // Both are indexes as Name() takes them. For a link table, `table` is its main table, and
    // TableOf() gives the name of the table that really has the fields.
    int table;
    int owner;
    QString field;
    QString note;
    /// The owner's field that holds the same values: its key or its card number.
    QString ownerField = u"ID"_s;
    /// A view that shows the owner through a calculated field only.
    QString view = {};
    /// One row for each pair of records, which a table of its own holds.
    bool isLinkTable = false;
};

/// Tables that are linked in every way that an administrator has, and what users do to them. The
/// last two are visits and their conclusions: both name a patient, and must name the same.
class Belonging : public Practice, public testing::WithParamInterface<unsigned> {
protected:
    // The order matters: MakeLink compares its field names with the links that MakeVisits made,
    // and Add fills only the links that exist by then, as well as the link table. Rows therefore
    // come last.
    Belonging() {
        Transaction transaction(db.Con());
        for (int table = 0; table < tableCount; ++table)
            MakeTable(table);
        MakeVisits();
        for (int number = 0; number < 6; ++number)
            MakeLink(number);
        MakeLinkTable(0, 1);
        for (int i = 0; i < 40; ++i)
            Add(Pick(tableCount));
        transaction.Commit();
    }

    // Indexes 0 to 3 are plain tables, tblThingsAs to tblThingsDs, and the first of them serves as
    // the patients.
    static constexpr int tableCount = 6;
    static constexpr int patients = 0;
    static constexpr int visits = 4;
    static constexpr int conclusions = 5;

    // Returns 0 to count - 1, so count must be above 0. All choices come from here, and an added
    // or removed call changes everything that a seed does afterwards.
    int Pick(int count) { return int(m_random() % unsigned(count)); }
    static QString Name(int table) {
        return table == visits        ? u"tblExams"_s
               : table == conclusions ? u"tblConclusions"_s
                                      : u"tblThings%1s"_s.arg(QChar(u'A' + table));
    }
    static QString View(int table) { return u"qdf"_s + Name(table).sliced(3); }
    void Run(const QString& sql) { db.Con().Execute(sql); }
    // Reads everything before it returns, so callers may change the same tables while they go
    // through the result. A null arrives as an empty text, which the callers test with isEmpty().
    std::vector<QStringList> Rows(const QString& sql) {
        Recordset rows;
        rows.Open(sql, db.Con());
        std::vector<QStringList> all;
        for (; !rows.Eof(); rows.MoveNext()) {
            all.emplace_back();
            for (int i = 0; i < rows.FieldCount(); ++i)
                all.back() += rows.Fields(i).Value().toString();
        }
        return all;
    }
    /// Returns a row of the table, or nothing when it has none.
    QStringList AnyRow(int table, const QString& fields, const QString& where = u"1 = 1"_s) {
        // The order by key makes the same seed choose the same row.
        const auto rows =
            Rows(u"SELECT %1 FROM %2 WHERE %3 ORDER BY ID"_s.arg(fields, Name(table), where));
        return rows.empty() ? QStringList() : rows[Pick(int(rows.size()))];
    }

    void MakeTable(int table) {
        Run(u"CREATE TABLE %1 (ID AutoIncrement CONSTRAINT PrimaryKey PRIMARY KEY, Tag INTEGER, "
            u"Card INTEGER, Price INTEGER)"_s.arg(Name(table)));
        // Card numbers are unique, so a link through them finds one owner at most, but any number
        // of rows may have none, as copies do.
        Run(u"CREATE UNIQUE INDEX Card ON "_s + Name(table) + u" (Card) WITH IGNORE NULL"_s);
        // The label of tag 12 is x12. Views that show an owner pass this label on, and
        // ExpectAllBelong compares it with the note.
        Run(u"CREATE VIEW %2 AS SELECT %1.*, ('x' & %1.Tag) AS LabelCalc FROM %1"_s.arg(
            Name(table), View(table)));
    }

    // Links visits to patients, and conclusions to both patients and visits, each with its note
    // and a tab in the owner's settings. These are the links that Correct and MoveToOtherVisit
    // rely on.
    void MakeVisits() {
        const Link links[] = {{visits, patients, u"PatientID"_s, u"PatientNote"_s},
                              {conclusions, patients, u"PatientID"_s, u"PatientNote"_s},
                              {conclusions, visits, u"ExamID"_s, u"ExamNote"_s}};
        for (const Link& link : links) {
            Run(u"ALTER TABLE %1 ADD COLUMN %2 INTEGER"_s.arg(Name(link.table), link.field));
            Run(u"ALTER TABLE %1 ADD COLUMN %2 INTEGER"_s.arg(Name(link.table), link.note));
            AddTab(link.owner, u"%1|Один-ко-многим|%2|=|ID||0"_s.arg(Name(link.table), link.field));
            m_links.push_back(link);
        }
        Set(u"tblConclusions.PatientID.DefaultValue"_s,
            u"FORMULA: SELECT MAX(PatientID) FROM tblExams WHERE ID = <ExamID>"_s);
        AddVisitPatientTriggers();
    }

    /// Returns the conclusions that have another patient than their visit, with that patient.
    std::vector<QStringList> Contradictions() {
        // A null on either side makes the comparison unknown, so a conclusion or a visit without a
        // patient contradicts nothing.
        return Rows(
            u"SELECT a.ID, b.PatientID, b.PatientNote FROM tblConclusions AS a INNER JOIN tblExams "
            u"AS b ON a.ExamID = b.ID WHERE a.PatientID <> b.PatientID"_s);
    }

    void MakeLink(int number) {
        Link link{.table = Pick(tableCount),
                  .owner = Pick(tableCount),
                  .field = u"Link%1"_s.arg(number),
                  .note = u"Note%1"_s.arg(number)};
        const QString table = Name(link.table);
        // Decides what gives the link away: for 0 only the field's name, for 1 a tab that joins by
        // card number, for 2 a tab that joins by key, for 3 and 4 a view. Only the last two may
        // hold their values as text.
        const int kind = Pick(5);
        if (kind == 1 || (kind > 2 && Pick(4) == 0))
            link.ownerField = u"Card"_s;
        // Where it holds card numbers, the name misleads.
        if (kind == 0 || Pick(4) == 0)
            link.field = Name(link.owner).sliced(3).chopped(1) + u"ID"_s;
        // Two links of one table to the same owner can get the same name, such as ExamID, which
        // conclusions already have. The second is given up, so there may be fewer than six.
        for (const Link& other : m_links)
            if (other.table == link.table && other.field == link.field)
                return;
        const QString type = kind > 2 && Pick(3) == 0 ? u"TEXT(20)"_s : u"INTEGER"_s;
        Run(u"ALTER TABLE %1 ADD COLUMN %2 %3"_s.arg(table, link.field, type));
        Run(u"ALTER TABLE %1 ADD COLUMN %2 INTEGER"_s.arg(table, link.note));
        if (kind == 1 || kind == 2) {
            AddTab(link.owner,
                   u"%1|Один-ко-многим|%2|=|%3||0"_s.arg(Pick(2) ? table : View(link.table),
                                                         link.field, link.ownerField));
        } else if (kind > 2) {
            link.view = u"qdfShown"_s + QString::number(number);
            // One relation in four forms: a left join, its mirror image, a join through WHERE, and
            // a subquery. The placeholders mean the same in each, so one call fills whichever is
            // picked. The owner is read through its own view, which makes the label a calculated
            // field of a view on a view.
            const QString views[] = {
                u"CREATE VIEW %1 AS SELECT a.Tag, b.LabelCalc AS OwnerCalc FROM %2 AS a LEFT JOIN "
                u"%3 AS b ON a.%4 = b.%5"_s,
                u"CREATE VIEW %1 AS SELECT a.Tag, b.LabelCalc AS OwnerCalc FROM %3 AS b RIGHT JOIN "
                u"%2 AS a ON b.%5 = a.%4"_s,
                u"CREATE VIEW %1 AS SELECT a.Tag, LabelCalc AS OwnerCalc FROM %2 AS a, %3 AS b "
                u"WHERE %4 = b.%5"_s,
                u"CREATE VIEW %1 AS SELECT Tag, (SELECT MAX(LabelCalc) FROM %3 AS b WHERE b.%5 = "
                u"a.%4) AS OwnerCalc FROM %2 AS a"_s};
            Run(views[Pick(4)].arg(link.view, table, View(link.owner), link.field,
                                   link.ownerField));
        }
        m_links.push_back(link);
    }

    void MakeLinkTable(int table, int owner) {
        Run(u"CREATE TABLE %1_%2 (MainTableID INTEGER, BoundID INTEGER, MainNote INTEGER, "
            u"BoundNote "
            u"INTEGER)"_s.arg(Name(table), Name(owner)));
        AddTab(table, Name(owner) + u"|Многие-ко-многим|ID|=|ID||0"_s);
        // One row of this table belongs to two records, so it is entered as two links with the
        // same `table`, one for each side.
        for (const bool isMain : {true, false})
            m_links.push_back({.table = table,
                               .owner = isMain ? table : owner,
                               .field = isMain ? u"MainTableID"_s : u"BoundID"_s,
                               .note = isMain ? u"MainNote"_s : u"BoundNote"_s,
                               .isLinkTable = true});
        m_linkTable = Name(table) + u'_' + Name(owner);
    }

    /// The sub-tables may be those of another user.
    void AddTab(int table, const QString& tab) {
        // The prefix makes it a setting of user 5, for example 5.qdfThingsAs.SubTables. Tabs that
        // the setting already has are kept, with a carriage return between them.
        const QString setting = (Pick(2) ? u"5."_s : QString()) + View(table) + u".SubTables"_s;
        const QString tabs = Stored(setting);
        Set(setting, tabs.isEmpty() ? tab : tabs + u'\r' + tab);
    }

    QString TableOf(const Link& link) const {
        return link.isLinkTable ? m_linkTable : Name(link.table);
    }

    // Inserts by plain SQL a row that belongs to a random owner through each link of its table,
    // and writes the note together with the link.
    void Add(int table) {
        QStringList fields{u"Tag"_s, u"Card"_s, u"Price"_s};
        // The list is evaluated from left to right, so Card uses the new tag: tag 1 gives 5 + 3 +
        // 1 = 9, tag 33 gives 5 + 2 + 33 = 40. A card number is always above the tag, which helps
        // to tell it from a key.
        QStringList values{QString::number(++m_tags), QString::number(5 + m_tags * 3 % 97 + m_tags),
                           QString::number(Pick(1000))};
        for (const Link& link : m_links) {
            const QStringList owner = AnyRow(link.owner, link.ownerField + u", Tag"_s);
            // An owner without a card number can't be named by one, so the field and its note both
            // stay null.
            if (link.isLinkTable || link.table != table || owner.isEmpty() || owner[0].isEmpty())
                continue;
            fields << link.field << link.note;
            values += owner;
        }
        Run(u"INSERT INTO %1 (%2) VALUES (%3)"_s.arg(Name(table), fields.join(u", "),
                                                     values.join(u", ")));
        // Patient and visit were picked independently and may disagree. The conclusion then takes
        // the patient of its visit, together with the note.
        for (const QStringList& row : Contradictions())
            Run(u"UPDATE tblConclusions SET PatientID = %2, PatientNote = %3 WHERE ID = %1"_s.arg(
                row[0], Literal(row[1]), Literal(row[2])));
        // The values follow the column order of MakeLinkTable: both keys, then both tags. A pair
        // may come up more than once.
        const QStringList main = AnyRow(0, u"ID, Tag"_s);
        const QStringList bound = AnyRow(1, u"ID, Tag"_s);
        if (!main.isEmpty() && !bound.isEmpty())
            Run(u"INSERT INTO %1 VALUES (%2, %3, %4, %5)"_s.arg(m_linkTable, main[0], bound[0],
                                                                main[1], bound[1]));
    }

    // Deletes a random record with a random half of the tables linked to it. A row that remains
    // keeps its note; as that tag is gone, ExpectAllBelong demands that the link finds no owner
    // either.
    void Delete(int table) {
        const QStringList row = AnyRow(table, u"ID, Tag"_s);
        if (row.isEmpty())
            return;
        RecordDeletion deletion(Pick(2) ? Name(table) : View(table), row[0]);
        std::vector<LinkedTable> linked = deletion.LinkedTables();
        std::erase_if(linked, [&](const LinkedTable&) { return Pick(2) == 0; });
        const std::map<QString, std::set<QString>> before = Notes();
        deletion.Run(linked);
        const std::map<QString, std::set<QString>> after = Notes();
        // If tag 7 is deleted, tag 9 may vanish with it only when one of the notes of 9 is 7.
        for (const auto& [tag, owners] : before)
            EXPECT_TRUE(after.contains(tag) || tag == row[1] || owners.contains(row[1]))
                << tag.toStdString() << " went with a stranger";
    }

    /// Returns the tags of the records that each row belongs to.
    std::map<QString, std::set<QString>> Notes() {
        std::map<QString, std::set<QString>> notes;
        for (int table = 0; table < tableCount; ++table)
            for (const QStringList& row : Rows(u"SELECT Tag FROM "_s + Name(table)))
                notes[row[0]];
        for (const Link& link : m_links)
            if (!link.isLinkTable)
                for (const QStringList& row :
                     Rows(u"SELECT Tag, %1 FROM %2"_s.arg(link.note, Name(link.table))))
                    notes[row[0]].insert(row[1]);
        return notes;
    }

    static QString Literal(const QString& number) { return number.isEmpty() ? u"NULL"_s : number; }

    // An empty table gives 0, so every row it gets later counts as new to TakeCopies. Must be
    // called before the copying.
    std::vector<qint64> LastKeys() {
        std::vector<qint64> last;
        for (int table = 0; table < tableCount; ++table)
            last.push_back(Value(u"SELECT MAX(ID) FROM "_s + Name(table)).toLongLong());
        return last;
    }

    /// Gives new rows, which have the tags and notes of their originals, their own. Expects each to
    /// belong to the same records as its original or to nothing, but to the copies of those that
    /// were copied with it. What was pasted below another record may belong to `above`.
    void TakeCopies(const std::vector<qint64>& last, bool isPasted = false,
                    const QString& above = {}) {
        // Maps the tag of an original to that of its copy. All tables are gone through before any
        // link is checked, since a link may name a copy in a later table.
        std::map<QString, QString> copies;
        for (int table = 0; table < tableCount; ++table) {
            for (const QStringList& row : Rows(
                     u"SELECT ID, Tag FROM %1 WHERE ID > %2"_s.arg(Name(table)).arg(last[table]))) {
                EXPECT_FALSE(copies.contains(row[1])) << "copied twice";
                copies[row[1]] = QString::number(++m_tags);
                Run(u"UPDATE %1 SET Tag = %2 WHERE ID = %3"_s.arg(Name(table), copies[row[1]],
                                                                  row[0]));
            }
        }
        for (const Link& link : m_links) {
            // A link table has neither ID nor Tag, by which copies are found here.
            if (link.isLinkTable)
                continue;
            for (const QStringList& row :
                 Rows(u"SELECT a.ID, a.%1, b.Tag FROM %2 AS a LEFT JOIN %3 AS b ON a.%4 = b.%5 "
                      u"WHERE a.ID > %6"_s
                          .arg(link.note, Name(link.table), Name(link.owner), link.field,
                               link.ownerField)
                          .arg(last[link.table]))) {
                // Suppose 12 belongs to 7 and both were duplicated as 42 and 41. The copy 42 still
                // has the note 7 but must name 41, or nobody if the link goes by card number. If 7
                // was not copied, 42 may name 7 or nobody.
                const QString &noted = row[1], &owner = row[2];
                // A copy has no card number to be named by.
                const bool isRight =
                    !isPasted && copies.contains(noted)
                        ? owner == (link.ownerField == u"ID" ? copies[noted] : u""_s)
                        : owner.isEmpty() || owner == noted || owner == above;
                EXPECT_TRUE(isRight) << (TableOf(link) + u'.' + link.field).toStdString() << " of "
                                     << noted.toStdString() << " names " << owner.toStdString();
                // From here on the note holds the owner that was found, so the copy is checked
                // like any other row after later steps.
                Run(u"UPDATE %1 SET %2 = %3 WHERE ID = %4"_s.arg(Name(link.table), link.note,
                                                                 Literal(owner), row[0]));
            }
        }
    }

    void Duplicate(int table) {
        const QStringList row = AnyRow(table, u"ID"_s);
        if (row.isEmpty())
            return;
        const std::vector<qint64> last = LastKeys();
        const RecordCopying copying(View(table), row[0]);
        std::vector<LinkedTable> linked = copying.LinkedTables();
        std::erase_if(linked, [&](const LinkedTable&) { return Pick(3) == 0; });
        copying.Run(linked);
        TakeCopies(last);
    }

    /// Copies a row and pastes it into its table, or below a record that it can belong to.
    void TryToPaste(int table) {
        try {
            Paste(table);
        } catch (const DbError& error) {
            // The copied values may name a record that was deleted or renumbered since. Only the
            // refusal for that reason is accepted; another text fails the test.
            EXPECT_TRUE(error.Text().contains(u"выбрана запись, которой нет"_s));
        }
    }
    void Paste(int table) {
        const QStringList row = AnyRow(table, u"ID"_s);
        if (row.isEmpty())
            return;
        Recordset rows;
        rows.Open(u"SELECT * FROM %1 WHERE ID = %2"_s.arg(View(table), row[0]), db.Con());
        // The row goes through XML text and back, so the paste works from the text alone.
        const CopiedRecord copied =
            CopiedRecord::FromText(RecordsetToXml(&rows, {.onlyCurrentRecord = true}));
        rows.Close();
        const std::vector<qint64> last = LastKeys();
        // Any link may come up. Unless it leads from this table to an owner that can be named, the
        // row is pasted without a parent.
        const Link& link = m_links[Pick(int(m_links.size()))];
        const QStringList above = AnyRow(link.owner, link.ownerField + u", Tag"_s);
        if (link.isLinkTable || link.table != table || above.isEmpty() || above[0].isEmpty()) {
            SaveRecord(View(table), {}, copied.ValuesFor(View(table)));
            return TakeCopies(last, true);
        }
        const ParentLink parent{View(link.owner), link.ownerField, link.field};
        const QVariant key =
            SaveRecord(View(table), {}, copied.ValuesBelow(View(table), parent, above[0]),
                       {.automatic = {{link.field, above[0]}}, .parent = parent})
                .key;
        // Whatever owner the original had, the pasted row must name the chosen parent.
        EXPECT_EQ(AnyRow(table, link.field, u"ID = "_s + key.toString()), QStringList(above[0]));
        // What is pasted below a visit has its patient.
        if (link.owner == visits && table == conclusions)
            Run(u"UPDATE tblConclusions SET PatientNote = %1 WHERE ID = %2"_s.arg(
                Literal(AnyRow(visits, u"PatientNote"_s, u"ID = "_s + above[0])[0]),
                key.toString()));
        // The patient's note had to be set first: apart from no owner at all, TakeCopies accepts
        // only the noted one or the parent, whose tag is passed here.
        TakeCopies(last, true, above[1]);
    }

    /// Gives a visit or a conclusion another patient.
    void Correct(int table) {
        const QStringList row = AnyRow(table, u"ID"_s);
        const QStringList patient = AnyRow(patients, u"ID, Tag"_s);
        if (row.isEmpty() || patient.isEmpty())
            return;
        // Only PatientID is given. For a visit, the notes below expect all its conclusions to
        // follow to the new patient. For a conclusion, they accept that it may lose its visit, and
        // then clear ExamNote as well.
        SaveRecord(Pick(2) ? Name(table) : View(table), row[0], {{u"PatientID"_s, patient[0]}});
        const QString note = u"UPDATE %1 SET PatientNote = %2 WHERE %3 = %4"_s;
        Run(note.arg(Name(table), patient[1], u"ID"_s, row[0]));
        if (table == visits)
            Run(note.arg(Name(conclusions), patient[1], u"ExamID"_s, row[0]));
        else
            Run(u"UPDATE tblConclusions SET ExamNote = NULL WHERE ExamID IS NULL AND ID = "_s +
                row[0]);
    }

    /// Gives a conclusion another visit, which it keeps unless that has another patient.
    void MoveToOtherVisit() {
        const QStringList row = AnyRow(conclusions, u"ID, PatientID"_s);
        const QStringList visit = AnyRow(visits, u"ID, PatientID, Tag"_s);
        if (row.isEmpty() || visit.isEmpty())
            return;
        SaveRecord(View(conclusions), row[0], {{u"ExamID"_s, visit[0]}});
        // With patient 3 in the conclusion and 5 in the visit, the link must end up empty; if
        // either has no patient, it stays. PatientNote isn't touched, so the conclusion's patient
        // must remain as it was.
        const bool keeps = row[1].isEmpty() || visit[1].isEmpty() || row[1] == visit[1];
        Run(u"UPDATE tblConclusions SET ExamNote = %1 WHERE ID = %2"_s.arg(
            Literal(keeps ? visit[2] : QString()), row[0]));
    }

    void AddField(int table) {
        const Link* link = nullptr;
        // The first fitting link is always taken, and each later one replaces it with a chance of
        // one half. Without a link the field can only be a calculated one.
        for (const Link& each : m_links)
            if (each.table == table && !each.isLinkTable && (!link || Pick(2)))
                link = &each;
        const QString name = u"Field%1Calc"_s.arg(++m_fields);
        FieldDesign field{.table = View(table), .name = name, .properties = {name}};
        if (link && Pick(3)) {
            field.kind = FieldDesign::Kind::Joined;
            field.source = {Pick(2) ? Name(link->owner) : View(link->owner), u"Price"_s,
                            link->field, link->ownerField};
        } else {
            field.kind = FieldDesign::Kind::Calculated;
            field.properties.formula =
                u"SELECT SUM(Price) FROM %1 WHERE %1.ID < 5"_s.arg(Name(Pick(tableCount)));
        }
        // A text can't be joined to a number, nor a view to one that reads it.
        try {
            // Only a field that was really saved is remembered, so RemoveField has no refused one
            // to delete.
            SaveField(field);
            m_added.emplace_back(View(table), name);
        } catch (const DesignError&) {
        }
    }

    void RemoveField() {
        if (m_added.empty())
            return;
        const auto field = m_added.begin() + Pick(int(m_added.size()));
        DeleteField(field->first, field->second);
        m_added.erase(field);
    }

    void Clear(int table) {
        // ClearDb asks first, and the answer is yes for this call alone.
        messages.answer = true;
        EXPECT_TRUE(ClearDb({Name(table)}));
        messages.answer = false;
    }

    /// Returns the table that changed.
    int Step() {
        // The choice is a percentage: 25 of 100 steps add a row, 20 delete one, 9 renumber keys,
        // and so on. The result is -1 for steps that may change neither the number of rows nor a
        // price in any table.
        const int table = Pick(tableCount);
        const int choice = Pick(100);
        const StoredField key{Name(table), u"ID"_s};
        if (choice < 25)
            Add(table);
        else if (choice < 45)
            Delete(table);
        else if (choice < 50)
            Duplicate(table);
        else if (choice < 55)
            TryToPaste(table);
        else if (choice < 59)
            Correct(Pick(2) ? visits : conclusions);
        else if (choice < 61)
            MoveToOtherVisit();
        else if (choice < 70)
            MakeSequential(key, FindKeyLinks(key));
        else if (choice < 74)
            Clear(table);
        else if (choice < 90)
            AddField(table);
        else
            RemoveField();
        // Correct and RemoveField choose their own target, so for choices 55 to 58 and from 90 on
        // the table in this text need not be the one worked on.
        m_lastStep = u"%1 on %2"_s.arg(choice).arg(Name(table));
        return choice < 55 || (choice >= 70 && choice < 74) ? table : -1;
    }

    void ExpectAllBelong() {
        EXPECT_TRUE(Contradictions().empty());
        for (const Link& link : m_links) {
            // Here b is the owner that the link finds and c the one that the note names. They must
            // be the same record, or both absent.
            const QString sql =
                u"SELECT a.%1, b.Tag, c.Tag FROM (%2 AS a LEFT JOIN %3 AS b ON a.%4 = b.%5) "
                u"LEFT JOIN %3 AS c ON a.%1 = c.Tag"_s.arg(
                    link.note, TableOf(link), Name(link.owner), link.field, link.ownerField);
            for (const QStringList& row : Rows(sql))
                EXPECT_EQ(row[1], row[2]) << (TableOf(link) + u'.' + link.field).toStdString()
                                          << " of " << row[0].toStdString();
            if (link.view.isEmpty())
                continue;
            // The views show no key, so rows are matched by tag. Rows without an owner have no
            // label and are passed over.
            for (const QStringList& row :
                 Rows(u"SELECT a.%1, b.OwnerCalc FROM %2 AS a INNER JOIN %3 AS b ON a.Tag = "
                      u"b.Tag WHERE b.OwnerCalc <> ''"_s.arg(link.note, Name(link.table),
                                                             link.view)))
                EXPECT_EQ(row[1], u'x' + row[0]);
        }
    }

    QString Sum(const QString& table) {
        return Rows(u"SELECT COUNT(*), SUM(Price) FROM "_s + table)[0].join(u' ');
    }

    DataFolderForTests dataFolder{folder.path()};
    MessageLog messages;
    std::mt19937 m_random{GetParam()};
    std::vector<Link> m_links;
    QString m_linkTable;
    std::vector<std::pair<QString, QString>> m_added;
    QString m_lastStep;
    // Counts across all tables, so a tag stands for one row of the whole database.
    int m_tags = 0;
    int m_fields = 0;
};

}  // namespace

TEST_P(Belonging, StaysWhateverIsDoneToOtherRecords) {
    // Stops at the first failure, because later steps would only build on a state that is already
    // wrong.
    for (int step = 0; step < 60 && !HasFailure(); ++step) {
        std::vector<QString> before;
        for (int table = 0; table < tableCount; ++table)
            before.push_back(Sum(Name(table)));
        const int changed = Step();
        SCOPED_TRACE(step);
        SCOPED_TRACE(m_lastStep.toStdString());
        ExpectAllBelong();
        for (int table = 0; table < tableCount; ++table) {
            // Holds even after joined fields were added to the view: they must neither drop nor
            // repeat a row.
            EXPECT_EQ(Sum(View(table)), Sum(Name(table)));
            if (changed < 0) {
                EXPECT_EQ(Sum(Name(table)), before[table]);
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, Belonging, Seeds(4));
