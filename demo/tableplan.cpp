/*
 * Describes the tables of a medical practice as plain data: fields, indexes, colour rules, totals,
 * trees, filters, sub-tables, columns and forms. One function builds each plan, and TablePlans
 * gathers them once into a list that the code for structure, settings and reports reads. Fields
 * that several tables need are constants at the top. Plans refer to each other by name in plain
 * text, through sub-tables, foreign keys, SQL formulas and defaults, so a renamed table or field
 * has to be followed up in each of these. The order of the list counts too, because views are
 * created in it.
 */
#include "demo/tableplan.h"

#include "db/upkeep/visitpatients.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

using namespace Demo;

// The type names go unchanged into the column definitions that CreateTable passes on. A field left
// without a type isn't stored in the table and has to bring either a formula or another table to
// read from.
constexpr QStringView text = u"Текстовый";
constexpr QStringView longText = u"Большой текст";
constexpr QStringView number = u"Числовой";
constexpr QStringView fraction = u"Числовой дробный";
constexpr QStringView yesNo = u"Да/Нет";
constexpr QStringView date = u"Дата и время";
// SetUpGrid compares field types with this same word to decide whether a grid needs a width for
// its pictures tab, so the two spellings must agree.
constexpr QStringView picture = u"Картинка";

// The bare name of an operation, whereas the two totals below carry an expression after the prefix
// "Формула: ".
constexpr QStringView sum = u"Сумма";
// COUNT([Price]) counts only rows that have a price. If there are none, AVG would have nothing to
// work on, so the total shows an empty text instead of a caption without a number.
constexpr QStringView averagePrice =
    u"Формула: IIf(COUNT([Price]) = 0, '', 'Средняя цена ' & Format(AVG([Price]), 'Currency'))";
// Counts by ID, the key field, so the result doesn't depend on which column the total stands
// under.
constexpr QStringView count = u"Формула: 'Всего ' & Format(COUNT([ID]), '#,##0')";

// Packs the three parts into one number with red in the lowest byte. Each part must lie between 0
// and 255, since 256 of red would count as 1 of green. Grey comes to 172 + 256 * 168 + 65536 * 153
// = 10070188.
constexpr int Colour(int red, int green, int blue) {
    return red + 256 * green + 65536 * blue;
}
// Marks the patients whose card is in the archive.
constexpr int grey = Colour(172, 168, 153);
// Marks conclusions whose next visit is still ahead.
constexpr int blue = Colour(0, 84, 166);
// Marks patients with an entry under allergies.
constexpr int red = Colour(176, 0, 32);
// Fills the background of examinations that aren't paid for.
constexpr int pink = Colour(255, 228, 225);
// A colour rule has a place for a colour even when its property is FontBold, and the bold rule of
// the patients fills that place with this one.
constexpr int white = Colour(255, 255, 255);

// Stands first in the fields of each plan. ViewSql joins other tables on a column of exactly this
// name, and SetLayout puts it at the head of the column order, so it can't be renamed here alone.
constexpr FieldPlan key = {.name = u"ID", .caption = u"Код", .type = number};

/// The patient of an examination or a conclusion.
constexpr FieldPlan patientKey = {.name = u"PatientID",
                                  .caption = u"Код пациента",
                                  .type = number,
                                  .description = u"Заполняется при выборе пациента",
                                  .required = true};
/// A conclusion belongs to the patient of its examination.
constexpr FieldPlan patientKeyOfExam = [] {
    // Copies the shared patient key and changes nothing but the default, so caption, type and the
    // required flag stay the same in both tables.
    FieldPlan plan = patientKey;
    // <ExamID> stands for the value of that field in the same row. MAX makes the query return
    // exactly one row, holding Null if no examination has this ID.
    plan.defaultValue = u"FORMULA: SELECT MAX(PatientID) FROM tblExams WHERE ID = <ExamID>";
    return plan;
}();
// Has no type, so it becomes a column of the view only: qdfMain.FullNameCalc AS PatientNameCalc,
// joined on PatientID. It reads from the view of patients because the full name is calculated
// there and the table tblMain doesn't hold it. That view must therefore exist before any view that
// uses this field.
constexpr FieldPlan patientName = {.name = u"PatientNameCalc",
                                   .caption = u"Пациент",
                                   .description = u"Выберите пациента из списка",
                                   .otherTable = u"qdfMain",
                                   .otherTableField = u"FullNameCalc",
                                   .foreignKey = u"PatientID"};
// Shared by patients, examinations and conclusions. It isn't required, and the left join in
// ViewSql keeps a row that has no doctor.
constexpr FieldPlan doctorKey = {.name = u"DoctorID", .caption = u"Код врача", .type = number};
// Serves examinations and conclusions. The patients define a field of the same name themselves,
// because their caption is "Лечащий врач".
constexpr FieldPlan doctorName = {.name = u"DoctorNameCalc",
                                  .caption = u"Врач",
                                  .otherTable = u"tblDoctors",
                                  .otherTableField = u"DoctorName",
                                  .foreignKey = u"DoctorID"};

/// A row of the filter bar that hides nobody until part of a text is typed into it.
constexpr FilterPlan SearchFor(QStringView field) {
    return {.field = field, .op = u"Содержит", .turnOn = true};
}

/// Patients under a doctor, a town or a diagnosis.
const Layout patientColumns = {
    {u"FullNameCalc", 3300}, {u"AgeCalc", 840}, {u"Phone", 1900}, {u"LastVisitCalc", 1560}};

// The name of the doctor is unique and required. Three views fetch it through a join as
// DoctorNameCalc, so a change to tblDoctors or DoctorName reaches all of them.
TablePlan Doctors() {
    // The sub-table is the view qdfMain and not tblMain, because its columns include FullNameCalc,
    // AgeCalc and LastVisitCalc, which only the view has. It is read-only here, so patients aren't
    // edited from the list of doctors.
    return {
        .name = u"tblDoctors",
        .caption = u"Врачи",
        .description = u"Врачи, которые ведут приём",
        .fields =
            {
                key,
                {.name = u"DoctorName",
                 .caption = u"Врач",
                 .type = text,
                 .description = u"Фамилия и инициалы, как они печатаются в документах",
                 .required = true,
                 .unique = u"1"},
                {.name = u"Speciality",
                 .caption = u"Специальность",
                 .type = text,
                 .lookups = u"терапевт\rпедиатр\rкардиолог\rневролог\rэндокринолог\r"
                            u"оториноларинголог\rофтальмолог\rхирург",
                 .addIntoList = true,
                 .sortLookups = true},
                {.name = u"Room", .caption = u"Кабинет", .type = number},
            },
        .subTables = {{.table = u"qdfMain",
                       .boundField = u"DoctorID",
                       .readOnly = true,
                       .columns = patientColumns}},
        .columns = {{u"DoctorName", 2600}, {u"Speciality", 4200}, {u"Room", 960}},
        .sort = u"DoctorName",
    };
}

// Patients hold the name of their town as text and not its ID, so this table supplies the choices
// for their City field and is matched to them by name.
TablePlan Cities() {
    // The sub-table therefore states both ends of the relation: City on the side of the patients
    // and CityName on this side. The unique index on CityName keeps a patient from belonging to
    // two rows of this table.
    return {
        .name = u"tblCities",
        .caption = u"Города",
        .description = u"Откуда приезжают пациенты",
        .fields =
            {
                key,
                {.name = u"CityName",
                 .caption = u"Город",
                 .type = text,
                 .required = true,
                 .unique = u"1"},
                {.name = u"PostalCode",
                 .caption = u"Индекс",
                 .type = text,
                 .description = u"Почтовый индекс, шесть цифр",
                 .editMask = u"######"},
            },
        .subTables = {{.table = u"qdfMain",
                       .boundField = u"City",
                       .mainTableField = u"CityName",
                       .readOnly = true,
                       .columns = patientColumns}},
        .columns = {{u"CityName", 2600}, {u"PostalCode", 1200}},
        .sort = u"CityName",
    };
}

// The price list. Examinations take their default price from here with an SQL text that names
// tblExamTypes and Price, and their view fetches ExamName, so these names are tied to the plan of
// the examinations.
TablePlan ExamTypes() {
    // The price is copied into an examination as its default, so a later change here leaves the
    // prices already stored there as they are.
    return {
        .name = u"tblExamTypes",
        .caption = u"Виды осмотров",
        .description = u"Прейскурант практики",
        .fields =
            {
                key,
                {.name = u"ExamName",
                 .caption = u"Вид осмотра",
                 .type = text,
                 .required = true,
                 .unique = u"1"},
                {.name = u"Price", .caption = u"Цена", .type = fraction, .format = u"Денежный"},
                {.name = u"Duration",
                 .caption = u"Минут",
                 .type = number,
                 .description = u"Сколько времени отводится в расписании"},
            },
        .columns = {{u"ExamName", 4200}, {u"Price", 1400}, {u"Duration", 960}},
        .sort = u"ExamName",
    };
}

// A patient may have several diagnoses and a diagnosis several patients, so the two are tied
// through the link table and neither holds a key of the other. The patients' plan names the same
// link table from its side.
TablePlan Diagnoses() {
    // The choices for DiseaseClass come from the values already present in this table, each once,
    // so there is no separate table of classes to keep. The same field forms the single level of
    // the tree. The sub-table gives a link table in place of a bound field, which SetUpTable takes
    // as the sign of a many-to-many relation.
    return {
        .name = u"tblDiagnoses",
        .caption = u"Диагнозы",
        .description = u"Диагнозы по МКБ-10 и пациенты, у которых они есть",
        .fields =
            {
                key,
                {.name = u"IcdCode",
                 .caption = u"МКБ-10",
                 .type = text,
                 .description = u"Латинская буква и цифры, например I10 или J06.9",
                 .editMask = u"[A-Z]##*",
                 .required = true,
                 .unique = u"1"},
                {.name = u"DiagnosisName", .caption = u"Диагноз", .type = text, .required = true},
                {.name = u"DiseaseClass",
                 .caption = u"Класс болезней",
                 .type = text,
                 .lookupsTable = u"FORMULA: SELECT DISTINCT DiseaseClass FROM tblDiagnoses"},
            },
        .treeLevels = {u"DiseaseClass"},
        .treeWidth = 4500,
        .subTables = {{.table = u"qdfMain",
                       .linkTable = diagnosisLinks,
                       .readOnly = true,
                       .columns = patientColumns}},
        .columns = {{u"IcdCode", 960}, {u"DiagnosisName", 5800}, {u"DiseaseClass", 3600}},
        .sort = u"IcdCode",
    };
}

// The stored fields come first and the calculated ones last, and this order becomes that of the
// columns in the table and in the view. The card number has unique "1" and gets a unique index;
// the policy number has "2" and gets none, so the database accepts a repeated one.
std::vector<FieldPlan> PatientFields() {
    // AgeCalc subtracts the years and takes off one more while the birthday is still ahead,
    // comparing month * 100 + day. For a birth on 20.06.1990 and the date 10.03.2024 it finds 34
    // years and, as 620 > 310, gives 33; on the birthday itself nothing is taken off. In
    // FullNameCalc, Trim removes the space left at the end if there is no middle name.
    // LastVisitCalc is Null for a patient without examinations.
    return {
        key,
        {.name = u"CardNumber",
         .caption = u"№ карты",
         .type = number,
         .description = u"Номер амбулаторной карты; новой карте даётся следующий",
         .defaultValue = u"Максимальное плюс один",
         .required = true,
         .unique = u"1"},
        {.name = u"LastName", .caption = u"Фамилия", .type = text, .required = true},
        {.name = u"FirstName", .caption = u"Имя", .type = text, .required = true},
        {.name = u"MiddleName", .caption = u"Отчество", .type = text},
        {.name = u"Gender",
         .caption = u"Пол",
         .type = text,
         .lookups = u"женский\rмужской",
         .dropDownList = true},
        {.name = u"BirthDate",
         .caption = u"Дата рождения",
         .type = date,
         .editMask = u"##.##.####",
         .format = u"dd.MM.yyyy",
         .required = true},
        {.name = u"City",
         .caption = u"Город",
         .type = text,
         .lookupsTable = u"tblCities",
         .lookupsTableField = u"CityName",
         .defaultValue = u"Ржев",
         .addIntoList = true,
         .sortLookups = true},
        {.name = u"Address", .caption = u"Адрес", .type = text},
        {.name = u"Phone",
         .caption = u"Телефон",
         .type = text,
         .description = u"У ребёнка — телефон родителей",
         .editMask = u"+7 (###) ###-##-##",
         .linkButton = LinkKind::Phone},
        {.name = u"PolicyNumber",
         .caption = u"Полис ОМС",
         .type = text,
         .description = u"Шестнадцать цифр; о повторе программа предупредит",
         .editMask = u"################",
         .unique = u"2"},
        doctorKey,
        {.name = u"BloodGroup",
         .caption = u"Группа крови",
         .type = text,
         .lookups = u"I (0) Rh+\rI (0) Rh−\rII (A) Rh+\rII (A) Rh−\rIII (B) Rh+\rIII (B) Rh−\r"
                    u"IV (AB) Rh+\rIV (AB) Rh−",
         .dropDownList = true},
        {.name = u"Allergies",
         .caption = u"Аллергия",
         .type = text,
         .description = u"Можно отметить несколько",
         .lookups = u"йод\rновокаин\rпенициллины\rпыльца\rцитрусовые\rшерсть животных",
         .multipleCheck = true},
        {.name = u"Observed",
         .caption = u"На учёте",
         .type = yesNo,
         .description = u"Состоит на диспансерном учёте"},
        {.name = u"Archived",
         .caption = u"В архиве",
         .type = yesNo,
         .description = u"Давно не приходил, карта сдана в архив"},
        {.name = u"Registered",
         .caption = u"Карта заведена",
         .type = date,
         .format = u"dd.MM.yyyy",
         .defaultValue = u"Текущая дата"},
        {.name = u"Remarks", .caption = u"Примечание", .type = longText, .wrapText = true},
        {.name = u"PhotoPic", .caption = u"Фото", .type = picture},

        {.name = u"FullNameCalc",
         .caption = u"Пациент",
         .formula = u"Trim([LastName] & ' ' & [FirstName] & ' ' & [MiddleName])"},
        {.name = u"AgeCalc",
         .caption = u"Возраст",
         .description = u"Полных лет на сегодня",
         .formula = u"Year(Date()) - Year([BirthDate]) - IIf(Month([BirthDate]) * 100 + "
                    u"Day([BirthDate]) > Month(Date()) * 100 + Day(Date()), 1, 0)"},
        {.name = u"LastVisitCalc",
         .caption = u"Последний осмотр",
         .format = u"dd.MM.yyyy",
         .formula = u"(SELECT MAX(ExamDate) FROM tblExams WHERE tblExams.PatientID = tblMain.ID)"},
        {.name = u"DoctorNameCalc",
         .caption = u"Лечащий врач",
         .otherTable = u"tblDoctors",
         .otherTableField = u"DoctorName",
         .foreignKey = u"DoctorID"},
    };
}

// The main table, shown through its view qdfMain. Examinations, conclusions, doctors, towns and
// diagnoses all refer to that view by name. The index covers the same three stored fields by which
// the grid is sorted; calculated fields such as FullNameCalc can't be indexed, since the table
// doesn't contain them.
TablePlan Patients() {
    // Rules, columns, filters and the form take field names from PatientFields, and a rule, total
    // or filter with an unknown name would break the caption lookup. Sub-tables use shown names,
    // hence qdfExams but tblDiagnoses, which has no view. The form properties are set between two
    // other parts of one text, so they neither begin nor end with "~". PhotoPic appears in the
    // form but not among the columns, and SetUpForm adds it separately to the fields that stay
    // visible for an archived patient.
    return {
        .name = u"tblMain",
        .caption = u"Пациенты",
        .description = u"Картотека пациентов",
        .hasView = true,
        .fields = PatientFields(),
        .indexes = {u"LastName, FirstName, MiddleName"},
        .colourRules = {{u"FontBold", white, u"Observed", u"=", u"Да"},
                        {u"ForeColor", red, u"Allergies", u"<>", u""},
                        {u"ForeColor", grey, u"Archived", u"=", u"Да"}},
        .totals = {{u"FullNameCalc", count},
                   {u"AgeCalc", u"Формула: 'Средний возраст ' & Format(AVG([AgeCalc]), '0.0')"}},
        .treeLevels = {u"City", u"DoctorNameCalc"},
        .treeVisible = true,
        .treeWidth = 3000,
        .filters = {SearchFor(u"FullNameCalc")},
        .subTables =
            {{.table = u"qdfExams",
              .boundField = u"PatientID",
              .sort = u"ExamDate DESC",
              .columns = {{u"ExamDate", 1750},
                          {u"ExamNameCalc", 3200},
                          {u"DoctorNameCalc", 1600},
                          {u"Complaints", 3000},
                          {u"Price", 1200},
                          {u"Paid", 900},
                          {u"PaymentMethod", 1400}}},
             {.table = u"qdfConclusions",
              .boundField = u"PatientID",
              .sort = u"ConclusionDate DESC",
              .columns = {{u"ConclusionDate", 1200},
                          {u"DiagnosisNameCalc", 3000},
                          {u"DoctorNameCalc", 1600},
                          {u"ConclusionText", 5400},
                          {u"Advice", 3600},
                          {u"NextVisit", 1750}}},
             {.table = u"tblDiagnoses",
              .linkTable = diagnosisLinks,
              .columns = {{u"IcdCode", 960}, {u"DiagnosisName", 5800}, {u"DiseaseClass", 3600}}}},
        .columns = {{u"FullNameCalc", 3300}, {u"AgeCalc", 840},         {u"BirthDate", 1300},
                    {u"CardNumber", 900},    {u"Phone", 1900},          {u"City", 1500},
                    {u"Allergies", 2000},    {u"DoctorNameCalc", 1600}, {u"LastVisitCalc", 1560},
                    {u"Observed", 900},      {u"LastName", 1500},       {u"FirstName", 1300},
                    {u"MiddleName", 1500},   {u"Gender", 1000},         {u"Address", 3000},
                    {u"PolicyNumber", 1900}, {u"BloodGroup", 1300},     {u"Archived", 900},
                    {u"Registered", 1400},   {u"Remarks", 3000}},
        .sort = u"LastName, FirstName, MiddleName",
        .tip =
            u"Поиск: впишите часть имени в «Значение». Жирные — на учёте, красные — с аллергией.",
        .rightPanelFields = {u"FullNameCalc", u"Phone", u"Address", u"Allergies", u"Remarks"},
        .form = {u"AddNewCaption|Новый пациент~EditCaption|Карта пациента~"
                 u"ColumnWidth|3900~ColumnMaxHeight|4900~PictureControlHeight|1950~"
                 u"CheckedListControlHeight|1800~MemoControlHeight|1750",
                 {{u"Карта",
                   u"LastName FirstName MiddleName Gender BirthDate CardNumber "
                   u"City Address Phone PolicyNumber DoctorNameCalc BloodGroup "
                   u"PhotoPic Allergies"},
                  {u"Наблюдение", u"Registered LastVisitCalc AgeCalc Observed Archived Remarks"}}},
        .hidingRules = {{u"Archived", u"Observed"}},
    };
}

// Each examination ties a patient, a type and a doctor by their IDs, and the view adds the three
// names through joins. The price default reads <ExamTypeID> from the same row, so it depends on
// the type being chosen. The index on PatientID and ExamDate fits the subquery of LastVisitCalc,
// which looks for the greatest date of one patient.
TablePlan Exams() {
    // The average price stands under Complaints because the Price column already carries the sum,
    // and its formula names [Price] itself, so the column above it doesn't matter. Of the three
    // filters only the search by name is expressly turned on here. Conclusions hang on ExamID, so
    // the sub-table shows those written for the selected examination.
    return {
        .name = u"tblExams",
        .caption = u"Осмотры",
        .description = u"Все приёмы и исследования с оплатой",
        .hasView = true,
        .fields =
            {
                key,
                patientKey,
                {.name = u"ExamDate",
                 .caption = u"Дата и время",
                 .type = date,
                 .format = u"dd.MM.yyyy HH:mm",
                 .defaultValue = u"Текущая дата и время",
                 .required = true},
                {.name = u"ExamTypeID", .caption = u"Код вида", .type = number},
                doctorKey,
                {.name = u"Complaints",
                 .caption = u"Жалобы",
                 .type = longText,
                 .description = u"Со слов пациента",
                 .wrapText = true},
                // Without a total, so that a higher price of today asks nothing about old rows.
                {.name = u"Price",
                 .caption = u"Цена",
                 .type = fraction,
                 .description = u"Новому осмотру ставится цена из прейскуранта",
                 .format = u"Денежный",
                 .defaultValue =
                     u"FORMULA: SELECT Price FROM tblExamTypes WHERE ID = <ExamTypeID>"},
                {.name = u"Paid", .caption = u"Оплачено", .type = yesNo},
                {.name = u"PaymentMethod",
                 .caption = u"Способ оплаты",
                 .type = text,
                 .lookups = u"карта\rналичные\rполис ДМС",
                 .dropDownList = true},
                patientName,
                {.name = u"ExamNameCalc",
                 .caption = u"Вид осмотра",
                 .otherTable = u"tblExamTypes",
                 .otherTableField = u"ExamName",
                 .foreignKey = u"ExamTypeID"},
                doctorName,
            },
        // It finds a patient's last examination at once.
        .indexes = {u"PatientID, ExamDate"},
        .colourRules = {{u"BackColor", pink, u"Paid", u"=", u"Нет"}},
        // The sum stays a number, since invoices print it in words.
        .totals = {{u"PatientNameCalc", count}, {u"Complaints", averagePrice}, {u"Price", sum}},
        .treeLevels = {u"DoctorNameCalc", u"ExamNameCalc"},
        .treeWidth = 4800,
        .filters = {SearchFor(u"PatientNameCalc"),
                    {u"ExamDate", u"=", u"Прошлый месяц"},
                    {u"Paid", u"=", u"Нет"}},
        .subTables = {{.table = u"qdfConclusions",
                       .boundField = u"ExamID",
                       .columns = {{u"ConclusionDate", 1200},
                                   {u"DiagnosisNameCalc", 3000},
                                   {u"ConclusionText", 6000},
                                   {u"Advice", 4200},
                                   {u"NextVisit", 1750}}}},
        .columns = {{u"ExamDate", 1750},
                    {u"PatientNameCalc", 3300},
                    {u"ExamNameCalc", 3200},
                    {u"DoctorNameCalc", 1600},
                    {u"Complaints", 4200},
                    {u"Price", 1500},
                    {u"Paid", 900},
                    {u"PaymentMethod", 1400}},
        .sort = u"ExamDate DESC",
        .subTablesHeight = 1700,
        .triggers = {conclusionsFollowTheirVisit},
    };
}

// A conclusion belongs to both a patient and an examination. The patient's key is filled by
// default from the examination named in ExamID, while ExamID itself isn't required, so a
// conclusion can also be stored without one.
TablePlan Conclusions() {
    // The single colour rule compares NextVisit with the word NOW instead of a fixed date. This
    // plan has no sub-tables, so SetUpGrid writes no height for them, but it does set a row
    // height. The form has one tab, which lists names such as PatientNameCalc and DoctorNameCalc
    // where the table stores IDs; a field added to the plan doesn't reach the form until it is
    // also listed there.
    return {
        .name = u"tblConclusions",
        .caption = u"Заключения",
        .description = u"Заключения врачей и протоколы исследований",
        .hasView = true,
        .fields =
            {
                key,
                patientKeyOfExam,
                {.name = u"ExamID",
                 .caption = u"Код осмотра",
                 .type = number,
                 .description = u"Осмотр, по которому написано заключение"},
                {.name = u"ConclusionDate",
                 .caption = u"Дата",
                 .type = date,
                 .format = u"dd.MM.yyyy",
                 .defaultValue = u"Текущая дата",
                 .required = true},
                doctorKey,
                {.name = u"DiagnosisID", .caption = u"Код диагноза", .type = number},
                {.name = u"ConclusionText",
                 .caption = u"Заключение",
                 .type = longText,
                 .wrapText = true},
                {.name = u"Advice", .caption = u"Рекомендации", .type = longText, .wrapText = true},
                {.name = u"NextVisit",
                 .caption = u"Повторный приём",
                 .type = date,
                 .description = u"Когда пациента ждут снова",
                 .format = u"dd.MM.yyyy"},
                {.name = u"ScanFile",
                 .caption = u"Файл исследования",
                 .type = text,
                 .description = u"Снимок, кардиограмма или выписка",
                 .linkButton = LinkKind::File},
                patientName,
                doctorName,
                {.name = u"DiagnosisNameCalc",
                 .caption = u"Диагноз",
                 .otherTable = u"tblDiagnoses",
                 .otherTableField = u"DiagnosisName",
                 .foreignKey = u"DiagnosisID"},
            },
        .colourRules = {{u"ForeColor", blue, u"NextVisit", u">=", u"NOW"}},
        .totals = {{u"PatientNameCalc", count}},
        .treeLevels = {u"DoctorNameCalc", u"DiagnosisNameCalc"},
        .treeWidth = 4800,
        .filters = {SearchFor(u"PatientNameCalc")},
        .columns = {{u"ConclusionDate", 1200},
                    {u"PatientNameCalc", 3000},
                    {u"DiagnosisNameCalc", 3000},
                    {u"ConclusionText", 6600},
                    {u"Advice", 4200},
                    {u"NextVisit", 1750},
                    {u"DoctorNameCalc", 1600},
                    {u"ScanFile", 2400}},
        .sort = u"ConclusionDate DESC",
        .rowHeight = 1125,
        .form = {u"AddNewCaption|Новое заключение~EditCaption|Заключение~"
                 u"ColumnWidth|6300~ColumnMaxHeight|5900~MemoControlHeight|2250",
                 {{u"Заключение",
                   u"PatientNameCalc ConclusionDate DoctorNameCalc DiagnosisNameCalc NextVisit "
                   u"ScanFile ConclusionText Advice"}}},
        .triggers = conclusionLeavesForeignVisit,
    };
}

}  // namespace

QString Demo::TablePlan::Shown() const {
    // Swaps the first three characters, so tblMain becomes qdfMain. The name of a table with a
    // view must therefore have a prefix of exactly three characters; a table without a view is
    // shown under its own name.
    return hasView ? u"qdf" % name.sliced(3) : name.toString();
}

const std::vector<TablePlan>& Demo::TablePlans() {
    // Built at the first call and kept until the program ends, so references to the plans and
    // their fields stay valid. Patients must stand before examinations and conclusions, because
    // CreateTables makes the views in this order and the later two read qdfMain. The settings are
    // written in the same order, and so are the tabs.
    static const std::vector<TablePlan> plans = {Doctors(),  Cities(), ExamTypes(),  Diagnoses(),
                                                 Patients(), Exams(),  Conclusions()};
    return plans;
}
