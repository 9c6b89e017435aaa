#pragma once

/// The type codes of fields and values. Settings, filters and formats store these numbers.
namespace Ado {

enum Type : int {
    Unknown = 0,
    SmallInt = 2,
    Integer = 3,
    Single = 4,
    Double = 5,
    Currency = 6,
    Date = 7,
    Boolean = 11,
    Decimal = 14,
    TinyInt = 16,
    BigInt = 20,
    Numeric = 131,
    TimeStamp = 135,
    VarChar = 200,
    LongVarChar = 201,
    VarWChar = 202,
    LongVarWChar = 203,
    LongVarBinary = 205,
};

constexpr bool IsWhole(int type) {
    return type == SmallInt || type == Integer || type == TinyInt || type == BigInt;
}
constexpr bool IsFractional(int type) {
    return type == Single || type == Double || type == Currency || type == Decimal ||
           type == Numeric;
}
constexpr bool IsNumber(int type) {
    return IsWhole(type) || IsFractional(type);
}
constexpr bool IsDate(int type) {
    return type == Date || type == TimeStamp;
}
constexpr bool IsText(int type) {
    return type >= VarChar && type <= LongVarWChar;
}

}  // namespace Ado
