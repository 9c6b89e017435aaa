#pragma once

class Connection;
struct JetQuery;

/// DISTINCTROW shows each row of the shown tables once, however many rows of other tables it meets.
/// The program reads past the word. Where that would repeat rows, this rewrites the query by the
/// keys of the shown tables, so that two people of one name stay two. Elsewhere the query stays as
/// it is, since rows without groups can be edited. Returns false when rows may be repeated.
bool KeepRowsDistinct(JetQuery& query, Connection& to);
