/*
 * Checks the design of a field against the database before it is saved, and gathers refusals and
 * questions in one list. ReviewField builds a Review, which loads the field as it stands now; Run
 * then checks the name and the caption, goes on to the checks for the kind of field, and ends with
 * the questions that confirm a change. A refusal ends at most the check that found it, so one run
 * can report faults in several inputs. FindTableOfSource stands apart: it looks for the table
 * behind a view from which a new field is to be taken.
 */
#include "db/cdb.h"
#include "db/schema/columns.h"
#include "db/schema/design/fielddesign.h"
#include "db/schema/design/fieldplaces.h"
#include "db/schema/design/fieldsaving.h"
#include "db/schema/indexes.h"
#include "db/schema/views.h"
#include "db/tables/fields.h"
#include "db/tables/keyfield.h"
#include "db/tables/tables.h"
#include "sql/columntypes.h"
#include "sql/text/clauses.h"
#include "sql/text/fieldscope.h"
#include "sql/text/viewcolumns.h"
#include "util/text/quote.h"
#include "util/values/compare.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using Input = DesignFinding::Input;
using Kind = FieldDesign::Kind;
using Icon = Messages::Icon;

namespace {

/// Returns what a change of type may take from the values for good, as a sentence after a blank.
QString LossOf(const QString& oldType, const QString& newType) {
    const QString whole = u"Числовой"_s;
    const QString yesNo = u"Да/Нет"_s;
    if (newType == yesNo)
        return u" Все числа, кроме нуля, станут значением \"Да\", а пустые значения - \"Нет\"."_s;
    // Yes/no values lose nothing as whole numbers, so that change gives an empty text, as do the
    // target types not named here. Confirm appends the result unchecked, which is why each
    // sentence starts with a blank.
    if (newType != whole || oldType == yesNo)
        return {};
    return oldType == FieldDesign::dateType ? u" Даты будут округлены до целого числа дней."_s
                                            : u" Дробные числа будут округлены до целых."_s;
}

class Review {
public:
    // For a new field m_before is a copy of the design. So m_before.kind can choose the checks in
    // both cases, and IsRetyped finds no difference. For an existing field the kind comes from the
    // database, not from the design.
    explicit Review(const FieldDesign& field)
        : m_field(field),
          m_before(field.IsNew() ? field : LoadField(field.table, field.oldName)),
          m_baseTable(GetBaseTable(field.table)) {}

    DesignFindings Run() {
        // The later checks look things up by the base table, so a missing one ends the review with
        // an exception instead of a finding.
        if (m_baseTable.isEmpty())
            throw DbError::NoTable(m_field.table);
        if (m_baseTable == u"tblSettings")
            Refuse(Input::None, u"Нельзя изменять структуру таблицы настроек 'tblSettings'!"_s);
        CheckName();
        CheckCaption();
        // A field that is neither stored nor calculated has its source checked only when it is
        // new.
        if (m_before.kind == Kind::Stored) {
            CheckType();
            CheckUniqueness();
        } else if (m_before.kind == Kind::Calculated)
            CheckFormula();
        else if (m_field.IsNew())
            CheckSource();
        // Comes last so that the questions about going ahead follow everything the checks have
        // found.
        Confirm();
        return m_findings;
    }

private:
    void Add(const DesignFindings& findings) {
        m_findings.insert(m_findings.end(), findings.begin(), findings.end());
    }
    // Only records the refusal. A check that can't go on after it has to return by itself, as the
    // "return Refuse(...)" lines do.
    void Refuse(Input input, const QString& text, const QString& title = {},
                Icon icon = Icon::Critical) {
        m_findings.push_back({input, text, title, icon});
    }
    // The last value marks the finding as a question, which CheckCaption and CheckNewForeignKey
    // tell apart from a refusal.
    void Ask(Input input, const QString& text, const QString& title, Icon icon = Icon::Warning) {
        m_findings.push_back({input, text, title, icon, true});
    }

    // An empty type on either side is not a change. UpdateField tests the same condition before it
    // converts the column; keep the two alike, or values would be converted without the question
    // that Confirm asks.
    bool IsRetyped() const {
        return m_before.kind == Kind::Stored && !m_before.type.isEmpty() &&
               !m_field.type.isEmpty() && m_field.type != m_before.type;
    }
    bool IsCounter() const {
        const auto column = FindTableColumn(m_field.table, m_field.oldName);
        return m_before.kind == Kind::Stored && column && column->counter;
    }

    /// The fields of the table and of its view, since a new name must be free in both.
    std::vector<FieldAndCaption> OtherFields() const {
        std::vector<FieldAndCaption> others;
        // Starts with the field's old name, so that a field never clashes with itself.
        QStringList seen = {m_field.oldName};
        // The field's own table comes first, so a name found in more than one place takes its
        // caption from there. The same table may come up twice here; its names are then in the
        // list of seen ones already and add nothing.
        for (const QString& table : {m_field.table, m_baseTable, GetCounterpartTable(m_baseTable)})
            for (const QString& field : GetTableFieldNames(table))
                if (!seen.contains(field)) {
                    seen += field;
                    others.push_back({field, CaptionOf(table, field)});
                }
        return others;
    }

    void CheckName() {
        // An existing name that stays as it is isn't checked, so a name that breaks the rules
        // doesn't block other changes to the field.
        if (!m_field.IsNew() && !m_field.IsRenamed())
            return;
        // A key field keeps its name whatever the new one is, so the remaining rules for names are
        // not tried.
        if (IsCounter())
            return Refuse(Input::Name, u"Нельзя изменить имя ключевого поля!"_s);
        Add(ReviewFieldName(m_field.name, OtherFields(), m_before.kind != Kind::Stored));
        if (m_field.IsRenamed() && m_before.kind == Kind::Stored &&
            m_before.type == FieldDesign::pictureType)
            Add(ReviewPictureName(m_field.name));
    }

    void CheckCaption() {
        const QString caption = m_field.properties.caption.trimmed();
        // Both captions are compared without outer blanks, so adding or removing a blank at the
        // end doesn't count as a change.
        if (!m_field.IsNew() && caption == m_before.properties.caption.trimmed())
            return;
        const std::vector<FieldAndCaption> others = OtherFields();
        const auto same = std::ranges::find(others, caption, &FieldAndCaption::caption);
        // Names the other field that has this caption. For a new field this test is skipped, and
        // the findings of ReviewFieldCaption, which gets the same list, decide alone.
        if (!m_field.IsNew() && same != others.end())
            return Refuse(Input::Caption,
                          u"Такое наименование поля \"%1\" уже присутствует в таблице %2 у поля "
                          u"%3.\nЗадайте другое наименование поля во избежание путаницы!"_s.arg(
                              caption, m_field.table, same->field));
        // For an existing field only the refusals are kept; a new field gets the questions as
        // well.
        for (const DesignFinding& finding :
             ReviewFieldCaption(caption, m_field.name, m_field.table, others))
            if (m_field.IsNew() || !finding.isQuestion)
                m_findings.push_back(finding);
    }

    void CheckType() {
        const QString title = u"Изменение типа поля"_s;
        // The column definition is built only to learn whether the type is known: an empty one
        // means that it isn't. This runs even when the type stays the same.
        if (GetUserFieldTypeDdl(m_baseTable, m_field.name, m_field.type, Engine::File).isEmpty())
            Refuse(Input::Type, u"Неизвестный тип данных '%1'!"_s.arg(m_field.type));
        // At most one of these three refusals is given. IsCounter stands last, so the column is
        // looked up only when the type really changes and no picture field is involved.
        if (IsRetyped() && m_field.type == FieldDesign::pictureType)
            Refuse(Input::Type,
                   u"Нельзя изменить тип поля на поле-картинку. Поля-картинки обязательно должны "
                   u"иметь окончание 'Pic'!"_s,
                   title, Icon::Warning);
        else if (IsRetyped() && m_before.type == FieldDesign::pictureType)
            Refuse(Input::Type, u"Нельзя изменить тип полей-картинок!"_s, title, Icon::Warning);
        else if (IsRetyped() && IsCounter())
            Refuse(Input::Type, u"Нельзя изменить тип ключевого поля!"_s, title, Icon::Warning);
        if (m_field.type == FieldDesign::dateType && !m_field.properties.editMask.isEmpty() &&
            m_field.properties.format.isEmpty())
            Refuse(Input::Format,
                   u"Для полей типа \"Дата и время\" при заданной маске необходимо "
                   u"также задать формат!"_s);
    }

    /// Views may join the table by a field that is unique by itself.
    void CheckUniqueness() {
        // UniqueFieldsOf gives the names as the database has them now, so a rename alone doesn't
        // look like a change of the index. Going from Code to Code and Year needs the check,
        // because Code may then repeat; a list of just Code leaves the field unique by itself and
        // returns early.
        const QStringList fields = UniqueFieldsOf(m_field);
        if (m_field.IsNew() || fields == m_before.uniqueFields ||
            fields == QStringList(m_field.oldName))
            return;
        if (const QString reason = ReasonToStayUnique(m_baseTable, m_field.oldName);
            !reason.isEmpty())
            Refuse(Input::Unique, reason, u"Контроль уникальности"_s);
    }

    void CheckFormula() {
        // An unchanged formula isn't tested again, so the other properties can be saved even if
        // the formula no longer works.
        if (!m_field.IsNew() && m_field.properties.formula == m_before.properties.formula)
            return;
        // The tidied text is the one to test, since PropertiesToSave stores a changed formula in
        // that form.
        const QString formula = TidyFormula(m_field.properties.formula);
        if (formula.isEmpty())
            return Refuse(Input::Formula, u"Введите формулу для вычисления значения поля."_s);
        if (const QString fault = FaultOfFormula(formula); !fault.isEmpty())
            return Refuse(Input::Formula, u"ОШИБКА В ФОРМУЛЕ ВЫЧИСЛЯЕМОГО ПОЛЯ: "_s + fault,
                          u"Проверка формулы вычисляемого поля"_s);
        // This advice is reached only by a formula that has passed the test, and is given only for
        // a new field. A subselect with "SUM(" in it, in capitals or not, gets no advice.
        if (m_field.IsNew() && SqlText(formula).IsSubselect(0) &&
            !formula.contains(u"SUM(", Qt::CaseInsensitive))
            Ask(Input::Formula,
                u"Подзапрос SELECT в скобках является не эффективным решением для построения "
                u"вычисляемого поля и сильно утяжеляет представление. Это особенно заметно при "
                u"сетевой работе с данным представлением: падает общая скорость работы с таблицей "
                u"и надежность. Рекомендуется, по возможности, использовать галочку \"Вывести поле "
                u"из другой таблицы\" или другие варианты (например, создание отдельного "
                u"представления с уже посчитанными итоговыми значениями и далее \"Вывести поле из "
                u"другой таблицы\" или вообще, создание специального отчета с вычисляемыми полями, "
                u"а не добавление сложных вычисляемых полей в таблицу).\n\nВсе равно продолжить?"_s,
                u"Рекомендация"_s, Icon::Information);
    }

    /// The text of the view that the field is in or is going into.
    QString ViewText() const {
        // A design made on the base table is tested in the view that belongs to that table. Where
        // there is none, a plain SELECT of the whole table takes its place, so that a formula or a
        // join can be tried before a view exists.
        const QString view =
            m_field.table == m_baseTable ? GetCounterpartTable(m_baseTable) : m_field.table;
        return view.isEmpty() ? u"SELECT * FROM [%1]"_s.arg(m_baseTable)
                              : GetEditableViewText(view);
    }

    QString FaultOfFormula(const QString& formula) const {
        // The view in the database still has the old name, so a renamed field is tested under that
        // one.
        const QString name = m_field.IsNew() ? m_field.name : m_field.oldName;
        // With the added brackets the formula must be one bracketed whole, so the bracket at 0 has
        // to close at the last character. "(1) AS A, (2)" has 13 characters, but its first bracket
        // closes at 2 and not at 12, so it is refused.
        const QString expression = u'(' + formula + u')';
        const SqlText text(expression);
        // Otherwise "1) AS A, (2" would add two columns.
        if (text.Next(0) != text.Size() - 1)
            return u"непарные скобки."_s;
        // An unqualified name without an owner is read as a column of the view, which here would
        // be the field itself. A use with a qualifier or a known owner may have the same name and
        // is let through.
        for (const FieldUse& use : FieldScope({}, GetTableFieldNames).FindUses(text))
            if (use.qualifier.isEmpty() && !use.owner && Values::SameText(use.field, name))
                return u"формула не может ссылаться на само поле %1."_s.arg(name);
        try {
            // The database judges the formula: it describes the view's text with the column put
            // in. The description itself is dropped, and only a DbError counts as a fault.
            CDb::Instance().Con().Describe(WithColumn(ViewText(), {expression, name}));
            return {};
        } catch (const DbError& error) {
            // Matches "0,9", but also the arguments in "F(1,2)". It is therefore no fault by
            // itself and only adds a hint to an error that the database has reported.
            static const QRegularExpression decimalComma(u"\\d,\\d"_s);
            return error.Text() + NamesForCaptions(text) +
                   (formula.contains(decimalComma) ? u" Дроби пишут с точкой: 0.9"_s : QString());
        }
    }

    /// Returns the names of the fields that a formula calls by their captions, as a hint.
    QString NamesForCaptions(const SqlText& formula) const {
        QStringList hints;
        for (const FieldUse& use : FieldScope({}, GetTableFieldNames).FindUses(formula)) {
            // No hint is given for a word that is no caption, or for a caption that equals the
            // field's name.
            const QString name = CDb::Instance().GetFieldByCaption(m_field.table, use.field);
            if (!name.isEmpty() && !Values::SameText(name, use.field))
                hints += u" Поле \"%1\" в формулах называется %2."_s.arg(use.field, name);
        }
        // A formula that uses a caption twice would otherwise give its hint twice. Each hint
        // begins with a blank, so they are joined without a separator.
        hints.removeDuplicates();
        return hints.join(QString());
    }

    void CheckSource() {
        const ViewFieldSource& source = m_field.source;
        // Each refusal in this chain returns, because the tests after it look up what was chosen
        // in the inputs before.
        if (source.otherTable.isEmpty())
            return Refuse(Input::OtherTable,
                          u"Выберите таблицу, из которой вы хотите вывести поле."_s);
        if (!FieldExistsInTable(source.otherTable, source.otherTableField))
            return Refuse(Input::OtherTableField, u"Выберите поле, которое вы хотите вывести."_s);
        // The foreign key may be a column of the view or of the base table. If neither has it, the
        // design passes only when it asks for the key to be created.
        const bool hasKey = FieldExistsInTable(m_field.table, source.foreignKey) ||
                            FieldExistsInTable(m_baseTable, source.foreignKey);
        if (source.foreignKey.isEmpty() || (!hasKey && !m_field.createForeignKey))
            return Refuse(Input::ForeignKey,
                          u"Выберите поле внешнего ключа текущей таблицы %1. Если его ещё нет, "
                          u"отметьте \"Создать поле внешнего ключа в таблице\"."_s.arg(
                              QuoteValue(m_field.table)));
        if (!FieldExistsInTable(source.otherTable, source.otherTableKey))
            return Refuse(Input::OtherTableKey, u"Выберите ключевое поле другой таблицы."_s);
        // The join must find one row at most for each record. If the key value 5 stood in two rows
        // of the other table, a record with 5 would be shown twice and counted twice in totals.
        if (!FindsOneRow(source.otherTable, source.otherTableKey))
            return Refuse(
                Input::OtherTableKey,
                u"Значения поля \"%1\" таблицы \"%2\" могут повторяться. Тогда записи текущей "
                u"таблицы были бы показаны по нескольку раз, и выросли бы все итоги.\n\nВыберите "
                u"ключевое поле. Если значения поля \"%1\" не повторяются, сначала включите для "
                u"него \"Уникальные значения\" (\"Контроль уникальности\" - \"Уникальное поле\" в "
                u"свойствах поля)."_s.arg(source.otherTableKey, source.otherTable),
                u"Вывод поля из другой таблицы"_s);
        // An existing key is compared by type with the other table's key; for one still to be
        // created, the name is checked.
        if (hasKey)
            CheckForeignKey();
        else
            CheckNewForeignKey();

        // The limit counts the view's own table too, so it leaves room for three others. Going
        // from 4 tables to 5 asks the question, and going from 3 to 4 doesn't. A field from a
        // table that is joined already leaves the count as it was, so nothing is asked, however
        // many there are.
        constexpr size_t mostTables = 4;
        const size_t before = GetJoinedTables(ViewText()).size();
        const size_t after =
            GetJoinedTables(WithJoinedField(ViewText(), source, m_field.name, GetTableFieldNames))
                .size();
        if (after > before && after > mostTables && !CDb::Instance().Con().IsOnServer())
            Ask(Input::OtherTable,
                u"При присоединении более трех внешних таблиц может быть достигнут предел "
                u"сложности представления, а также возможны неочевидные циклические ссылки. "
                u"Рекомендуется сделать резервную копию БД перед продолжением. Продолжить "
                u"добавление поля?"_s,
                u"Вывод поля из другой таблицы"_s);
    }

    void CheckForeignKey() {
        const ViewFieldSource& source = m_field.source;
        const auto column = FindTableColumn(m_baseTable, source.foreignKey);
        // The table's own key in this place is probably a slip, but it can be meant, so this is a
        // question and the types are still compared below.
        if (source.foreignKey == u"ID" || (column && column->counter))
            Ask(Input::ForeignKey,
                u"Вероятно, неправильно задано поле внешнего ключа '%1', проверьте связь. Все "
                u"равно продолжить?"_s.arg(source.foreignKey),
                u"Связь"_s);
        // Without a column in the base table the key is one that only the view has, so its type is
        // read from there.
        const QString type =
            GetUserFieldType(column ? m_baseTable : m_field.table, source.foreignKey);
        const QString keyType = GetUserFieldType(source.otherTable, source.otherTableKey);
        if (type != keyType)
            Refuse(Input::ForeignKey,
                   u"Типы поля внешнего ключа этой таблицы и ключевого поля другой таблицы должны "
                   u"быть одинаковыми! В данном случае тип поля \"%1\" - \"%2\", а тип поля \"%3\" "
                   u"- \"%4\"."_s.arg(source.foreignKey, type, source.otherTableKey, keyType),
                   u"Разные типы полей"_s);
    }

    /// Advice about its name was given when the user typed it.
    void CheckNewForeignKey() {
        // The refusals are entered anew under the foreign key input, since that is where this name
        // was typed.
        for (const DesignFinding& finding :
             ReviewFieldName(m_field.source.foreignKey, OtherFields(), false))
            if (!finding.isQuestion)
                Refuse(Input::ForeignKey, finding.text, finding.title);
    }

    /// Returns the formulas that may give another result, or none, for values of another type.
    QString FormulasToCheck() const {
        const QStringList fields = FindFieldsCalculatedFrom(m_field.table, m_field.oldName);
        return fields.isEmpty()
                   ? QString()
                   : u" Это поле используют вычисляемые поля, и их потребуется проверить: %1."_s
                         .arg(fields.join(u", "));
    }

    void Confirm() {
        // These parts are put together into one text, so each brings its own blanks.
        const QString backUp = u" Рекомендуется сделать резервную копию БД перед продолжением. "_s;
        const QString exchangeFirst =
            CDb::Instance().IsReplicated()
                ? u" Сначала синхронизируйте все реплики, иначе часть их непереданных изменений в "
                  u"этой таблице попадёт в конфликты."_s
                : QString();
        // The two tests are independent: a design that changes both the name and the type gets
        // both questions, the name first.
        if (m_field.IsRenamed())
            Ask(Input::Name,
                u"Подтвердите изменение внутреннего имени поля с %1 на %2. Имя поля также будет "
                u"изменено во всех представлениях, ссылающихся на него. Шаблоны документов тоже "
                u"называют поле: закладки %1 в них нужно переименовать вручную."_s.arg(
                    m_field.oldName, m_field.name) +
                    backUp + u"Продолжить изменение имени поля?"_s,
                u"Подтверждение"_s);
        // FormulasToCheck searches the texts of all views, so it is called only when the type does
        // change.
        if (IsRetyped())
            Ask(Input::Type,
                u"Подтвердите изменение типа поля с '%1' на '%2'. Значения поля во всех записях "
                u"будут преобразованы."_s.arg(m_before.type, m_field.type) +
                    LossOf(m_before.type, m_field.type) + FormulasToCheck() + exchangeFirst +
                    backUp + u"Продолжить изменение типа поля?"_s,
                u"Подтверждение"_s);
    }

    // Refers to the caller's design, which has to outlive the Review. ReviewField keeps to this by
    // using the object within a single expression.
    const FieldDesign& m_field;
    /// The field as the database has it; a new field stands for itself.
    const FieldDesign m_before;
    const QString m_baseTable;
    DesignFindings m_findings;
};

}  // namespace

DesignFindings ReviewField(const FieldDesign& field) {
    return Review(field).Run();
}

// Returns the base table behind a view chosen as the source, if the table has the same field and
// key and the view leaves none of its records out. Otherwise the result is empty, as it is for
// existing fields and for fields that are not joined.
QString FindTableOfSource(const FieldDesign& field) {
    const ViewFieldSource& source = field.source;
    if (!field.IsNew() || field.kind != Kind::Joined ||
        GetDbObjectType(source.otherTable) != u"VIEW")
        return {};
    // A quantifier, a WHERE or an inner join can each leave out records that the table has. The
    // word INNER is looked for anywhere in the FROM text, so a name that contains it also gives an
    // empty result.
    const SelectClauses view = SplitSelectClauses(GetViewDefinition(source.otherTable));
    const bool hasAllRecords = view.quantifier.isEmpty() && view.where.isEmpty() &&
                               !view.from.contains(u"INNER", Qt::CaseInsensitive);
    const QString table = GetBaseTable(source.otherTable);
    // The name has to be the same in the view and in the table. A column that the view shows as
    // Name but stores as Client fails here, because the table couldn't be asked for Name.
    const auto isOfTable = [&](const QString& name) {
        const StoredField stored = GetStoredField(source.otherTable, name);
        return stored.table == table && stored.field == name;
    };
    return hasAllRecords && isOfTable(source.otherTableField) && isOfTable(source.otherTableKey)
               ? table
               : QString();
}
