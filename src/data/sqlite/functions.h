#pragma once

#include "data/dberror.h"

#include <optional>

struct sqlite3;

/// What SQLite needs to answer like the program does: the text order as collation `RUSSIAN`
/// (declared on every text column), and the functions that the translator writes. They answer by
/// the same rules as `Values`, and Null when an argument is Null unless said otherwise.
///
/// Values have their form in the file: dates are day numbers, yes/no is -1 and 0. Where a function
/// needs to know more, the ADO type follows the value as one more argument.
///
/// - jet_text(value, type): the text form
/// - jet_number(text), jet_date(text), jet_boolean(text): the text read as that type, else Null
/// - jet_whole(n), jet_money(n), jet_moment(d): rounded to a whole number, four decimals, a second
/// - jet_like(pattern, text): 1 or 0
/// - jet_key(text): bytes that sort as the text order does
/// - jet_power(a, b), jet_divide_whole(a, b), jet_mod(a, b): the last two round both sides first
/// - jet_instr(start, text, part): letter case ignored
/// - jet_store(value, type, field's type, size, nullable, field): the value as the field keeps it,
///   by `ConvertFor`; Null too
/// - jet_sum(n), jet_avg(n), jet_sum_money(n), jet_avg_money(n): Null is passed over
/// - jet_first(x), jet_last(x): of the group's rows in their order, Null too
/// - those of `Jet::FindFunction`
///
/// A function that refuses leaves its error in `failure`: SQLite itself only carries a text.
void RegisterFunctions(sqlite3* database, std::optional<DbError>* failure);
