/*
 * Checks what is said about the name and the caption of a new or changed field: nothing, a refusal
 * or mere advice. Told shortens a finding to a mark and one telling word, so the cases do not
 * depend on the whole message.
 */
#include "sql/text/fieldnames.h"

#include "util/text/textcases.h"

#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

const std::vector<FieldAndCaption> columns = {{u"City"_s, u"Город"_s}, {u"Phone"_s, u"Телефон"_s}};

/// "-" for a refusal, "?" for advice, and the word that tells which.
QString Told(const std::optional<NameFinding>& finding, const QStringList& words) {
    // The words are tried in their order, and the first one found in the message wins. If none
    // fits, the whole message comes back without a mark, so a failed case shows it.
    if (!finding)
        return u"fine"_s;
    QString told(finding->kind == NameFinding::Kind::Refusal ? u'-' : u'?');
    for (const QString& word : words)
        if (finding->text.contains(word))
            return told + word;
    return finding->text;
}

QString Name(const QString& name, bool isCalculated = false) {
    return Told(CheckFieldName(name, columns, isCalculated),
                {u"Заполните"_s, u"пробелы"_s, u"символ: ."_s, u"символ: *"_s, u"символы: ["_s,
                 u"символы!"_s, u"Город"_s, u"АНГЛИЙСКОМ"_s, u"содержательные"_s, u"с заглавной"_s,
                 u"подчеркивания"_s, u"зарезервированное"_s, u"ключа"_s, u"Calc"_s});
}

QString Caption(const QString& caption) {
    // The caption is checked for the field City, so "Город" is its own, while the caption of Phone
    // is taken.
    return Told(CheckFieldCaption(caption, u"City"_s, u"tblMain"_s, columns),
                {u"Заполните"_s, u"\"tblMain\" у поля \"Phone\""_s, u"с заглавной"_s});
}

}  // namespace

TEST(FieldNames, Names) {
    // In a*b.c the dot is reported though the asterisk comes first, as the order of the list of
    // characters decides. NULL is refused in capitals only: IsNullFlag passes. For "select" the
    // refusal has to win over the advice about small letters.
    CheckTexts({
        {"good",
         Name(u"ClientName"_s) + Name(u"ClientID"_s) + Name(u"ClientIDCalc"_s) + Name(u"Name_"_s),
         u"finefinefinefine"_s},
        {"blank", Name(u" \u00a0\t"_s), u"-Заполните"_s},
        {"two words", Name(u"First Name"_s), u"-пробелы"_s},
        {"the first forbidden character by the list", Name(u"a*b.c"_s), u"-символ: ."_s},
        {"a bracket", Name(u"First(Name)"_s), u"-символы: ["_s},
        {"a line break", Name(u"First\nName"_s), u"-символы!"_s},
        {"an operator", Name(u"A=B"_s), u"-символы!"_s},
        {"NULL", Name(u"IsNULLFlag"_s) + Name(u"IsNullFlag"_s), u"-символы!fine"_s},
        {"taken", Name(u"City"_s), u"-Город"_s},
        {"Russian", Name(u"Имя"_s), u"-АНГЛИЙСКОМ"_s},
        {"left as offered", Name(u"Field1"_s) + Name(u"UDF2"_s),
         u"?содержательные?содержательные"_s},
        {"small letters", Name(u"firstName"_s), u"?с заглавной"_s},
        {"two words joined", Name(u"First_Name"_s), u"?подчеркивания"_s},
        {"reserved", Name(u"Leading"_s) + Name(u"Name"_s),
         u"-зарезервированное-зарезервированное"_s},
        {"reserved goes before advice, which could be overruled", Name(u"select"_s),
         u"-зарезервированное"_s},
        {"a foreign key", Name(u"IDClient"_s), u"?ключа"_s},
        {"calculated", Name(u"TotalCalc2"_s, true) + Name(u"Total"_s, true), u"fine-Calc"_s},
    });
}

TEST(FieldNames, ReservedWords) {
    for (QStringView word : {u"ABSOLUTE", u"group by", u"End-Exec", u"Note", u"ZONE"})
        EXPECT_TRUE(IsReservedWord(word)) << word.toUtf8().data();
    // Name is not in this list, yet CheckFieldName refuses it above, so that check knows more than
    // these words. "GROUP|HAVING" must not pass as one entry.
    for (QStringView word : {u"", u"Client", u"GROUP|HAVING", u"Name", u"Document"})
        EXPECT_FALSE(IsReservedWord(word)) << word.toUtf8().data();
}

TEST(FieldNames, Captions) {
    // Captions are compared with their letter case, so "ТЕЛЕФОН" does not clash with "Телефон".
    CheckTexts({
        {"its own", Caption(u"Город"_s), u"fine"_s},
        {"another letter case", Caption(u"ТЕЛЕФОН"_s), u"fine"_s},
        {"blank", Caption(u" "_s), u"-Заполните"_s},
        {"taken", Caption(u"Телефон"_s), u"-\"tblMain\" у поля \"Phone\""_s},
        {"small letters", Caption(u"телефон 2"_s), u"?с заглавной"_s},
    });
}
