/*
 * Lets five files of one replica set live through a random run of edits, exchanges, structure
 * changes and restored backups, and checks that they end equal. The test calls Step 250 times,
 * then ExchangeToRest, and only then the checks, because before that the files may rightly differ.
 * Each typed word is unique and entered in m_mustSurvive; Excuse takes it out before a member that
 * sees it overwrites or deletes it. What is left must be found in the master at the end, as a
 * value or as a recorded conflict. All choices come from one seeded generator, so a seed repeats
 * its sequence of choices.
 */
#include "data/replica/member.h"
#include "data/replica/member/marks.h"
#include "seeds.h"

#include <QDateTime>
#include <QTemporaryDir>

#include <algorithm>
#include <array>
#include <random>
#include <set>

using namespace Qt::StringLiterals;

namespace {

/// A master, two full replicas and two partial ones, each with its own wrong clock. Every value
/// that is typed is a word of its own, so that it can be looked for afterwards.
class Simulation {
public:
    // Member 0 is the master, 1 and 2 hold everything, 3 holds zone 1 and 4 holds zone 2. Records
    // of zone 3 are in no partial replica.
    Simulation(unsigned seed, bool restores) : m_random(seed), m_restores(restores) {
        Master().Create(PathOf(0));
        Replica::MakeReplicable(Master());
        for (int index = 1; index < int(m_members.size()); ++index) {
            // For a full replica this reads "Zone = 0", but with partial set to false it keeps
            // nothing out, as ExpectAllEqual demands.
            const QString zone = u"Zone = %1"_s.arg(ZoneOf(index));
            m_members[index].CreateFrom(Master(), PathOf(index),
                                        {.partial = ZoneOf(index) > 0,
                                         .filters = {{u"tblMain"_s, zone}, {u"tblLinks"_s, zone}}});
        }
    }

    void Step() {
        const int index = Pick(int(m_members.size()));
        Member& member = m_members[index];
        // Out of 100 steps about 65 write, 25 exchange, 5 change the structure and 5 back up or
        // restore; the last two kinds do nothing when their condition fails. The partner is 1 to 4
        // places further round, so a member is not paired with itself: 3 meets 4, 0, 1 or 2.
        if (const int choice = Pick(100); choice < 65)
            Write(member, index);
        else if (choice < 90)
            Exchange(member, m_members[(index + 1 + Pick(4)) % m_members.size()]);
        else if (choice < 95 && MasterIsNewest())
            ChangeStructure();
        else if (choice >= 95 && m_restores)
            BackUpOrRestore(member);
    }

    void ExchangeToRest() {
        // In the first round the master gathers what the replicas hold, but member 1 can hear of
        // member 4 only in the second.
        for (int round = 0; round < 3; ++round)
            for (size_t index = 1; index < m_members.size(); ++index)
                m_members[index].Exchange(Master());
    }

    void ExpectAllEqual() {
        for (int index = 1; index < int(m_members.size()); ++index) {
            SCOPED_TRACE(index);
            Member& member = m_members[index];
            const int zone = ZoneOf(index);
            const QString where = zone > 0 ? u" WHERE Zone = %1"_s.arg(zone) : QString();
            // The member is read whole and the master through the filter, so a record that should
            // have left a partial replica is found as well as one that is missing.
            const auto expectSame = [&](const QString& sql, const QString& filter) {
                EXPECT_EQ(member.Select(sql.arg(QString())), Master().Select(sql.arg(filter)));
            };
            EXPECT_EQ(member.Structure(), Master().Structure());
            expectSame(u"SELECT * FROM tblMain%1 ORDER BY ID"_s, where);
            expectSame(u"SELECT * FROM tblLinks%1 ORDER BY Name"_s, where);
            // 'Concurrent' belongs to each file alone and isn't exchanged.
            expectSame(u"SELECT SettingValue FROM tblSettings%1 ORDER BY SettingName"_s,
                       u" WHERE SettingName <> 'Concurrent'"_s);
            // A partial replica must have no conflicts at all, so it is compared with an empty
            // result.
            expectSame(u"SELECT LostValue FROM tblReplicaConflicts%1 ORDER BY LostValue"_s,
                       zone > 0 ? u" WHERE 0 = 1"_s : QString());
        }
    }

    void ExpectNothingVanished() {
        // Works on a copy and strikes out each word found. Reading the master is enough once
        // ExpectAllEqual has passed, and the words left over are printed by name.
        std::set<QString> missing = m_mustSurvive;
        for (const QString& table :
             {u"tblMain"_s, u"tblLinks"_s, u"tblSettings"_s, u"tblReplicaConflicts"_s})
            for (const QString& word : Words(Master(), u"SELECT * FROM "_s + table))
                missing.erase(word);
        EXPECT_EQ(QStringList(missing.begin(), missing.end()).join(u' ').toStdString(), "");
    }

private:
    Member& Master() { return m_members[0]; }
    QString PathOf(int index) const { return m_folder.filePath(u"%1.mdb"_s.arg(index)); }
    /// Returns 0 for a member that holds all zones.
    static int ZoneOf(int index) { return std::max(0, index - 2); }
    // Returns 0 to count - 1; count must be above zero.
    int Pick(int count) { return int(m_random() % unsigned(count)); }

    static QStringList Words(Member& member, const QString& sql) {
        // Undoes the joining done by Rows(). An empty value or an empty result gives an empty
        // string, which callers have to expect.
        return QString::fromStdString(member.Select(sql)).remove(u';').split(u' ');
    }
    QString NewWord() {
        // Only the bare word is remembered; the quotes are for the SQL statement. The counter also
        // serves the field names, so no number is used twice.
        const QString word = u"w%1"_s.arg(++m_words);
        m_mustSurvive.insert(word);
        return u'\'' + word + u'\'';
    }
    /// Whoever sees these values may overwrite them.
    void Excuse(Member& member, const QString& fields, const QString& rows) {
        // Must run before the write, while the old values can still be read. A word that this
        // member hasn't received yet stays in the set, and so may not be lost through the write.
        for (const QString& word : Words(member, u"SELECT %1 FROM %2"_s.arg(fields, rows)))
            m_mustSurvive.erase(word);
    }
    /// Returns the fields with their types. Zone, Card and Photo decide other things.
    static std::vector<SchemaColumn> TypedFields(Member& member, const QString& table) {
        std::vector<SchemaColumn> fields;
        // ChangeStructure gives its fields names such as F12, so the letter F picks them out.
        for (const SchemaColumn& column : Catalogue(member).Columns(table))
            if (column.name == u"Name" || column.name.startsWith(u'F'))
                fields.push_back(column);
        return fields;
    }
    /// Returns a word or a value that some other types can hold too.
    QString NewValue(const SchemaColumn& field) {
        // Null stands last, so that a field that can't be empty leaves it out by drawing from 7
        // texts instead of 8. These values are not unique and so are not looked for afterwards.
        static const QStringList texts = {u"'012'"_s,    u"'12'"_s,         u"'1,5'"_s, u"'1e3'"_s,
                                          u"'Истина'"_s, u"'05.02.2026'"_s, u"''"_s,    u"Null"_s};
        static const QStringList numbers = {u"0"_s, u"12"_s, u"1.5"_s, u"-45000.25"_s, u"Null"_s};
        // A name is given a new word each time, because WriteRow finds its record by the name.
        if (field.name == u"Name" || (Ado::IsText(field.type) && Pick(2) == 0))
            return NewWord();
        if (Ado::IsText(field.type))
            return texts[Pick(int(texts.size()) - int(!field.nullable))];
        return field.type == Ado::Boolean ? u"True"_s : numbers[Pick(int(numbers.size()))];
    }

    void Write(Member& member, int index) {
        Transaction transaction(member);
        if (const int choice = Pick(5); choice == 0)
            WriteSetting(member);
        else
            WriteRow(member, choice == 1 ? u"tblLinks"_s : u"tblMain"_s);
        const qint64 day = 86'400'000;
        // Stamps the marks in the same transaction as the edit. Members 1 and 4 are a day ahead
        // and member 2 two days, so a later edit often bears an earlier time and loses.
        member.File().Run("UPDATE MSysChanged SET Time = " +
                          QByteArray::number(++m_clock + (index % 3) * day));
        transaction.Commit();
    }

    void WriteSetting(Member& member) {
        // Two of the names differ only in case, which a unique index here takes as equal, so
        // members can type the same setting in different ways.
        const QString name = QStringList{u"'Цвет'"_s, u"'ЦВЕТ'"_s, u"'Title'"_s}[Pick(3)];
        const QString rows = u"tblSettings WHERE SettingName = "_s + name;
        Excuse(member, u"SettingValue"_s, rows);
        member.Execute(u"DELETE FROM "_s + rows);
        // In one case of four the setting stays deleted, and the deletion may meet an edit made
        // elsewhere.
        if (Pick(4) > 0)
            member.Execute(u"INSERT INTO tblSettings VALUES (%1, %2)"_s.arg(name, NewWord()));
    }

    void WriteRow(Member& member, const QString& table) {
        QStringList names = Words(member, u"SELECT Name FROM %1 ORDER BY Name"_s.arg(table));
        names.removeAll(QString());
        const QString zone = QString::number(1 + Pick(3));
        const int choice = Pick(10);
        // With fewer than two names left a record is added whatever the choice, so the table
        // doesn't run empty and the draw below has something to pick from.
        if (names.size() < 2 || choice < 2) {
            member.Execute(
                u"INSERT INTO %1 (Zone, Name) VALUES (%2, %3)"_s.arg(table, zone, NewWord()));
            return;
        }
        const QString where = u" WHERE Name = '%1'"_s.arg(names[Pick(int(names.size()))]);
        if (choice == 2) {
            Excuse(member, u"*"_s, table + where);
            member.Execute(u"DELETE FROM "_s + table + where);
        } else if (choice == 3) {
            // Nothing is excused here: a record that leaves a partial replica's zone must live on
            // in the master with all its words.
            member.Execute(u"UPDATE %1 SET Zone = %2"_s.arg(table, zone) + where);
        } else {
            const std::vector<SchemaColumn> fields = TypedFields(member, table);
            const SchemaColumn& field = fields[Pick(int(fields.size()))];
            // Only the changed field is excused. The words in the other fields of the record must
            // outlast the edit.
            Excuse(member, field.name, table + where);
            member.Execute(u"UPDATE %1 SET %2 = %3"_s.arg(table, field.name, NewValue(field)) +
                           where);
        }
    }

    void Exchange(Member& one, Member& other) {
        const auto direction = Replica::Direction(1 + Pick(3));
        // Read before the exchange, which may bring the two versions level.
        const bool isSameStructure =
            Replica::StateOf(one).structureVersion == Replica::StateOf(other).structureVersion;
        const QString refusal = Refusal([&] { one.Exchange(other, direction); });
        // With different structures a one-way exchange may be refused, and only with a message
        // about the structure. An exchange in both directions has to succeed.
        const bool mayBeRefused = !isSameStructure && direction != Replica::Direction::Both;
        EXPECT_TRUE(refusal.isEmpty() || (mayBeRefused && refusal.startsWith(u"Структура")))
            << refusal.toStdString();
    }

    /// A restored master must not be changed before it has learnt the newest structure again.
    bool MasterIsNewest() {
        // After a restore the master can be behind a replica. A change made then would be
        // independent of the one the replicas already have, and they could not be joined.
        const int version = Replica::StateOf(Master()).structureVersion;
        return std::ranges::all_of(m_members, [&](Member& member) {
            return Replica::StateOf(member).structureVersion <= version;
        });
    }

    void ChangeStructure() {
        const QString table = u"tblMain"_s;
        std::vector<SchemaColumn> fields = TypedFields(Master(), table);
        std::erase_if(fields, [](const SchemaColumn& each) { return each.name == u"Name"; });
        const QString newName = u"F%1"_s.arg(++m_words);
        // Adds a field only while there are fewer than two, so the master has at most two of them.
        // Of the defaults, '07' can become a number and 'd' can't.
        if (fields.size() < 2) {
            Master().Execute(u"ALTER TABLE tblMain ADD COLUMN %1 TEXT(20) DEFAULT %2"_s.arg(
                newName, Pick(2) == 0 ? u"'d'"_s : u"'07'"_s));
            return;
        }
        const SchemaColumn& column = fields[Pick(int(fields.size()))];
        const QString field = column.name;
        Catalogue catalogue(Master());
        switch (Pick(6)) {
            case 0:
                // The words in a dropped field go with it, but only those that the master sees are
                // excused.
                Excuse(Master(), field, table);
                Master().Execute(u"ALTER TABLE tblMain DROP COLUMN "_s + field);
                return;
            case 1:
                return catalogue.RenameColumn(table, field, newName);
            case 2:
                return catalogue.SetPosition(table, field, 1 + Pick(4));
            case 3:
                return catalogue.SetDefault(
                    table, field, Ado::IsText(column.type) ? u"'%1'"_s.arg(newName) : u"1"_s);
            case 4:
                return Ado::IsText(column.type) ? SwitchNull(column) : void();
            default:
                return RetypeField(column);
        }
    }

    /// As the program does when a field becomes unique, and when it is no longer.
    void SwitchNull(const SchemaColumn& column) {
        // Exchanging '' and Null is no edit by a user. Marked, it would compete with what was
        // typed in the replicas.
        const UnmarkedWrites unmarked(Master());
        const auto replace = [&](const QString& from, const QString& to) {
            Master().Execute(
                u"UPDATE tblMain SET %1 = %2 WHERE %1 %3"_s.arg(column.name, to, from));
        };
        // Null must be gone before the field is made required. The other way round, '' becomes
        // Null only after the field allows it. The column describes the field as it was before the
        // change.
        if (column.nullable)
            replace(u"IS NULL"_s, u"''"_s);
        Catalogue catalogue(Master());
        catalogue.SetNullable(u"tblMain"_s, column.name, !column.nullable);
        catalogue.SetDefault(u"tblMain"_s, column.name, column.nullable ? u"''"_s : QString());
        if (!column.nullable)
            replace(u"= ''"_s, u"NULL"_s);
    }

    /// The master refuses while one of its own values doesn't fit, so these are put right first.
    /// The replicas hold others.
    void RetypeField(const SchemaColumn& column) {
        static const QStringList types = {u"TEXT(20)"_s,
                                          u"TEXT(12) NOT NULL DEFAULT ''"_s,
                                          u"MEMO"_s,
                                          u"INTEGER"_s,
                                          u"DOUBLE"_s,
                                          u"CURRENCY"_s,
                                          u"TEXT(20) NOT NULL DEFAULT 'd'"_s,
                                          u"YESNO"_s,
                                          u"DATETIME"_s};
        const QString field = column.name;
        const QString definition = field + u' ' + types[Pick(int(types.size()))];
        const auto retype = [&] { Catalogue(Master()).RetypeColumn(u"tblMain"_s, definition); };
        // Done if the master's values fit. A word such as w17 fits no number, so a field that
        // holds one is refused at first.
        if (Refusal(retype).isEmpty())
            return;
        Excuse(Master(), field, u"tblMain"_s);
        // A required text can't take Null and is emptied with '' instead.
        const bool isRequired = Ado::IsText(column.type) && !column.nullable;
        Master().Execute(
            u"UPDATE tblMain SET %1 = %2"_s.arg(field, isRequired ? u"''"_s : u"Null"_s));
        (void)Refusal(retype);  // a yes/no field can't be emptied, and is no date
    }

    void BackUpOrRestore(Member& member) {
        const QString path = member.Path();
        const QString backup = path + u".backup"_s;
        // The first call makes a backup and the next one returns to it. The backup is then
        // removed, so a third call makes a new one.
        if (!QFile::exists(backup))
            return DbFile::Copy(member, backup);
        // The file has to be closed while it is replaced under the same path.
        member.Close();
        DbFile::Replace(path, backup);
        QFile::remove(backup);
        member.Open(path);
    }

    // Declared before the members, so the files are closed before the folder is removed.
    QTemporaryDir m_folder;
    std::array<Member, 5> m_members;
    std::mt19937 m_random;
    const bool m_restores;
    int m_words = 0;
    // Moves on by 1 ms with each write, so that two writes by one member can't bear the same time.
    qint64 m_clock = QDateTime::currentMSecsSinceEpoch();
    std::set<QString> m_mustSurvive;
};

using ReplicaSimulation = testing::TestWithParam<unsigned>;

}  // namespace

TEST_P(ReplicaSimulation, AllEndEqualAndNothingTypedVanishesUnseen) {
    // A restore loses what was typed since the backup, as it would without replicas.
    const bool restores = GetParam() % 3 == 0;
    Simulation simulation(GetParam(), restores);
    for (int step = 0; step < 250; ++step)
        simulation.Step();
    simulation.ExchangeToRest();
    simulation.ExpectAllEqual();
    if (!restores)
        simulation.ExpectNothingVanished();
}

INSTANTIATE_TEST_SUITE_P(Seeds, ReplicaSimulation, Seeds(6));
