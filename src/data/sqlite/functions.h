#pragma once

#include "data/dberror.h"

#include <optional>

struct sqlite3;

/// Adds to SQLite what the translated statements use: the text order as collation `RUSSIAN`, which
/// every text column has, and the following functions. They work by the rules of `Values` and
/// return Null when an argument is Null, unless a line below says otherwise.
///
/// Values are passed as the file stores them: dates as day numbers, yes/no as -1 and 0. Where a
/// function has to know the type, the ADO type follows the value as another argument.
///
/// - jet_text(value, type): the value as text
/// - jet_number(text), jet_date(text), jet_boolean(text): the text as that type, or Null
/// - jet_whole(n), jet_money(n), jet_moment(d): rounded to a whole number, four decimals, a second
/// - jet_like(pattern, text): 1 or 0
/// - jet_key(text): bytes whose order is the text order
/// - jet_power(a, b), jet_divide_whole(a, b), jet_mod(a, b): the last two round their
///   arguments first
/// - jet_instr(start, text, part): ignores letter case
/// - jet_store(value, type, field's type, size, nullable, field): the value as `ConvertFor`
///   returns it, also for Null
/// - jet_sum(n), jet_avg(n), jet_sum_money(n), jet_avg_money(n): ignore Null
/// - jet_first(x), jet_last(x): the value of the group's first or last row, which may be Null
/// - the functions of `Jet::FindFunction`
///
/// When a function fails, it stores its error in `failure`, since SQLite can pass on only a text.
void RegisterFunctions(sqlite3* database, std::optional<DbError>* failure);
