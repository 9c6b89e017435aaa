#include "sql/text/fieldnames.h"

#include "sql/fieldtypes.h"
#include "util/text/patterns.h"
#include "util/text/trim.h"
#include "util/text/words.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The words are sorted for the binary search.
constexpr QStringView reservedWords =
    u"ABSOLUTE|ACTION|ADD|ADMINDB|ALL|ALLOCATE|ALPHANUMERIC|ALTER|AND|ANY|APPLICATION|ARE|AS|"
    u"ASC|ASSERTION|ASSISTANT|AT|AUTHORIZATION|AUTOINCREMENT|AVG|BAND|BEGIN|BETWEEN|BINARY|"
    u"BIT|BIT_LENGTH|BNOT|BOOLEAN|BOR|BOTH|BXOR|BY|BYTE|CASCADE|CASCADED|CASE|CAST|CATALOG|"
    u"CHAR|CHARACTER|CHARACTER_LENGTH|CHAR_LENGTH|CHECK|CLOSE|COALESCE|COLLATE|COLLATION|"
    u"COLUMN|COMMIT|COMP|COMPACTDATABASE|COMPRESSION|CONNECT|CONNECTION|CONSTRAINT|"
    u"CONSTRAINTS|CONTAINER|CONTINUE|CONVERT|CORRESPONDING|COUNT|COUNTER|CREATE|"
    u"CREATEDATABASE|CREATEDB|CREATEFIELD|CREATEGROUP|CREATEINDEX|CREATEOBJECT|CREATEPROPERTY|"
    u"CREATERELATION|CREATETABLEDEF|CREATEUSER|CREATEWORKSPACE|CROSS|CURRENCY|CURRENT|"
    u"CURRENTUSER|CURRENT_DATE|CURRENT_TIME|CURRENT_TIMESTAMP|CURRENT_USER|CURSOR|DATABASE|"
    u"DATE|DATETIME|DAY|DEALLOCATE|DEC|DECIMAL|DECLARE|DEFAULT|DEFERRABLE|DEFERRED|DELETE|"
    u"DESC|DESCRIBE|DESCRIPTOR|DIAGNOSTICS|DISALLOW|DISCONNECT|DISTINCT|DISTINCTROW|DOMAIN|"
    u"DOUBLE|DROP|ECHO|ELSE|END|END-EXEC|EQV|ERROR|ESCAPE|EXCEPT|EXCEPTION|EXCLUSIVECONNECT|"
    u"EXEC|EXECUTE|EXISTS|EXIT|EXTERNAL|EXTRACT|FALSE|FETCH|FIELD|FIELDS|FILLCACHE|FIRST|"
    u"FLOAT|FLOAT4|FLOAT8|FOR|FOREIGN|FORM|FORMS|FOUND|FROM|FULL|FUNCTION|GENERAL|GET|"
    u"GETOBJECT|GETOPTION|GLOBAL|GO|GOTO|GOTOPAGE|GRANT|GROUP|GROUP BY|GUID|HAVING|HOUR|"
    u"IDENTITY|IDLE|IEEEDOUBLE|IEEESINGLE|IF|IGNORE|IMAGE|IMMEDIATE|IMP|IN|INDEX|INDEXES|"
    u"INDICATOR|INHERITABLE|ININDEX|INITIALLY|INNER|INPUT|INSENSITIVE|INSERT|INSERTTEXT|INT|"
    u"INTEGER|INTEGER1|INTEGER2|INTEGER3|INTEGER4|INTERSECT|INTERVAL|INTO|IS|ISOLATION|JOIN|"
    u"KEY|LANGUAGE|LAST|LASTMODIFIED|LEADING|LEFT|LEVEL|LIKE|LOCAL|LOGICAL|LOGICAL1|LONG|"
    u"LONGBINARY|LONGCHAR|LONGTEXT|LOWER|MACRO|MATCH|MAX|MEMO|MIN|MINUTE|MOD|MODULE|MONEY|"
    u"MONTH|MOVE|NAMES|NATIONAL|NATURAL|NCHAR|NEWPASSWORD|NEXT|NO|NOT|NOTE|NULL|NULLIF|NUMBER|"
    u"NUMERIC|OBJECT|OCTET_LENGTH|OF|OFF|OLEOBJECT|ON|ONLY|OPEN|OPENRECORDSET|OPTION|OR|ORDER|"
    u"ORIENTATION|OUTER|OUTPUT|OVERLAPS|OWNERACCESS|PAD|PARAMETER|PARAMETERS|PARTIAL|PASSWORD|"
    u"PERCENT|PIVOT|POSITION|PRECISION|PREPARE|PRESERVE|PRIMARY|PRIOR|PRIVILEGES|PROC|"
    u"PROCEDURE|PROPERTY|PUBLIC|QUERIES|QUERY|QUIT|READ|REAL|RECALC|RECORDSET|REFERENCES|"
    u"REFRESH|REFRESHLINK|REGISTERDATABASE|RELATION|RELATIVE|REPAINT|REPAIRDATABASE|REPORT|"
    u"REPORTS|REQUERY|RESTRICT|REVOKE|RIGHT|ROLLBACK|ROWS|SCHEMA|SCREEN|SCROLL|SECOND|SECTION|"
    u"SELECT|SELECTSCHEMA|SELECTSECURITY|SESSION|SESSION_USER|SET|SETFOCUS|SETOPTION|SHORT|"
    u"SINGLE|SIZE|SMALLINT|SOME|SPACE|SQL|SQLCODE|SQLERROR|SQLSTATE|STDEV|STDEVP|STRING|"
    u"SUBSTRING|SUM|SYSTEM_USER|TABLE|TABLEDEF|TABLEDEFS|TABLEID|TEMPORARY|TEXT|THEN|TIME|"
    u"TIMESTAMP|TIMEZONE_HOUR|TIMEZONE_MINUTE|TO|TOP|TRAILING|TRANSACTION|TRANSFORM|TRANSLATE|"
    u"TRANSLATION|TRIM|TRUE|TYPE|UNION|UNIQUE|UNIQUEIDENTIFIER|UNKNOWN|UPDATE|UPDATEIDENTITY|"
    u"UPDATEOWNER|UPDATESECURITY|UPPER|USAGE|USER|USING|VALUE|VALUES|VAR|VARBINARY|VARCHAR|"
    u"VARP|VARYING|VIEW|WHEN|WHENEVER|WHERE|WITH|WORK|WORKSPACE|WRITE|XOR|YEAR|YES|YESNO|ZONE";
/// Existing databases use these words as field names, and they cause no trouble.
constexpr QStringView toleratedWords[] = {u"DESCRIPTION", u"DOCUMENT", u"NAME"};

/// Advice for names that match `pattern` but not `exception`.
struct Advice {
    QStringView pattern;
    QStringView exception;
    QStringView text;
    bool storedFieldsOnly = false;
};

constexpr char16_t meaningfulName[] =
    u"Рекомендуется давать содержательные имена полей, например \"FirstName\", \"ClientName\", "
    u"\"InnNumber\", \"OkpoCode\" (а не оставлять предлагаемое по умолчанию \"Field1\", "
    u"\"Field2\"...).";
constexpr Advice nameAdvice[] = {
    {u"Field#*", u"", meaningfulName},
    {u"UDF*", u"", meaningfulName},
    {u"[a-z][a-z]*", u"",
     u"Рекомендуется давать внутренние имена полей с заглавной буквы в стиле конвенции "
     u"\"Паскаль\", примеры: \"FirstName\", \"ClientName\", \"InnNumber\", \"OkpoCode\"."},
    {u"*_?*", u"",
     u"Символ нижнего подчеркивания не рекомендуется использовать в именах полей. Примеры "
     u"именования полей: \"FirstName\", \"ClientName\", \"InnNumber\", \"OkpoCode\"."},
    {u"*ID[A-z]*", u"*IDCalc*",
     u"Поле внешнего ключа лучше именовать в стиле 'внутреннее имя таблицы в единственном числе' & "
     u"'ID', например \"ClientID\", \"ContactID\", \"ProductID\".",
     true},
};

NameFinding Advise(const QString& text) {
    return {NameFinding::Kind::Advice, text + u" Все равно продолжить?"_s};
}

/// Returns why the characters of a name are not allowed, or an empty text.
QString RefuseCharacters(const QString& name) {
    if (TrimAll(name).isEmpty())
        return u"Заполните внутреннее имя поля!"_s;
    if (name.contains(u' '))
        return u"Внутреннее имя поля не может содержать пробелы. Удалите все пробелы из имени поля!"_s;
    if (const QString character = GetForbiddenNameCharacters(name); !character.isEmpty())
        return u"Внутреннее имя поля содержит недопустимый символ: "_s + character +
               u"\nУдалите недопустимый символ из имени поля!"_s;
    if (std::ranges::any_of(name, [](QChar c) { return u"[](){}<>|\\,@^~+"_s.contains(c); }))
        return u"Внутреннее имя поля содержит недопустимые символы: "
               u"[] () {} <> | \" ' \\ / : ; , . ? ! @ # $ % ^ & * ~ + -\n"
               u"Удалите недопустимые символы из имени поля!"_s;
    // A name that contains "NULL" would be read as a missing value.
    if (!std::ranges::all_of(name, IsWordChar) || name.contains(u"NULL"))
        return u"Внутреннее имя поля содержит недопустимые символы!"_s;
    return {};
}

QString RefuseName(const QString& name, const std::vector<FieldAndCaption>& columns,
                   bool isCalculated) {
    if (const QString refusal = RefuseCharacters(name); !refusal.isEmpty())
        return refusal;
    const auto same = std::ranges::find(columns, name, &FieldAndCaption::field);
    if (same != columns.end())
        return u"Такое внутреннее имя поля \"%1\" уже присутствует в данной таблице у поля \"%2\". "
               u"Задайте другое внутреннее имя поля!"_s.arg(name, same->caption);
    if (std::ranges::any_of(name, [](QChar c) { return IsCyrillicChar(c); }))
        return u"Внутренние имена полей должны быть НА АНГЛИЙСКОМ ЯЗЫКЕ с заглавной буквы в стиле "
               u"конвенции \"Паскаль\", примеры: \"FirstName\", \"ClientName\", \"InnNumber\", "
               u"\"OkpoCode\"!"_s;
    if (IsReservedWord(name, true))
        return u"Вы задали недопустимое имя поля, поскольку %1 - зарезервированное слово. Измените "
               u"внутреннее имя поля!"_s.arg(name.toUpper());
    if (isCalculated && !IsCalcField(name))
        return u"Имя вычисляемого поля должно обязательно заканчиваться окончанием Calc! Измените "
               u"внутреннее имя поля."_s;
    return {};
}

}  // namespace

std::optional<NameFinding> CheckFieldName(const QString& name,
                                          const std::vector<FieldAndCaption>& columns,
                                          bool isCalculated) {
    if (const QString refusal = RefuseName(name, columns, isCalculated); !refusal.isEmpty())
        return NameFinding{NameFinding::Kind::Refusal, refusal};
    for (const Advice& advice : nameAdvice)
        if (IsLike(name, advice.pattern, true) && !IsLike(name, advice.exception, true) &&
            !(advice.storedFieldsOnly && isCalculated))
            return Advise(advice.text.toString());
    return {};
}

std::optional<NameFinding> CheckFieldCaption(const QString& caption, const QString& field,
                                             const QString& table,
                                             const std::vector<FieldAndCaption>& columns) {
    if (TrimAll(caption).isEmpty())
        return NameFinding{NameFinding::Kind::Refusal, u"Заполните наименование поля!"_s};
    const auto same = std::ranges::find_if(columns, [&](const FieldAndCaption& column) {
        return column.caption == caption && column.field != field;
    });
    if (same != columns.end())
        return NameFinding{
            NameFinding::Kind::Refusal,
            u"Такое наименование поля \"%1\" уже присутствует в таблице \"%2\" у "
            u"поля \"%3\". Задайте другое наименование поля!"_s.arg(caption, table, same->field)};
    if (IsLike(caption, u"[a-zа-я][a-zа-я]*", true))
        return Advise(
            u"Рекомендуется давать наименования полей с заглавной буквы. В данном случае "
            u"наименование \"%1\"."_s.arg(caption));
    return {};
}

QString GetForbiddenNameCharacters(const QString& name) {
    for (QChar character : u"./*;:!#&-?\"'$%"_s)
        if (name.contains(character))
            return character;
    return {};
}

bool IsReservedWord(QStringView name, bool forNewName) {
    static const QList<QStringView> reserved = reservedWords.split(u'|');
    const QString word = name.toString().toUpper();
    return std::ranges::binary_search(reserved, QStringView(word)) ||
           (forNewName && std::ranges::find(toleratedWords, word) != std::end(toleratedWords));
}
