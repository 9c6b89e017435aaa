#pragma once

#include "data/dberror.h"
#include "data/sqlite/storedvalue.h"
#include "util/values/date.h"

#include <sqlite3.h>

#include <new>
#include <optional>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <variant>

// These turn plain C++ functions into functions of SQLite. The signature determines how arguments
// and result are converted:
//
//     std::string_view Left(std::string_view text, qint64 count);
//     constexpr SqlFunction functions[] = {DefineSql<Left>("jet_left")};
//
// An argument that is a reference to any other type is constructed from a text, and only once when
// that text is the same for all rows. Dates outside the calendar give Null, and so does a result
// that is not a number. A `DbError` ends the statement.

/// A number that remains an integer if it was one.
using SqlNumber = std::variant<qint64, double>;

inline std::string_view TextOf(sqlite3_value* value) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
    return {text, size_t(sqlite3_value_bytes(value))};
}

/// An argument whose ADO type follows it as another argument.
struct TypedValue {
    sqlite3_value* value;
    int type;

    bool IsNull() const { return sqlite3_value_type(value) == SQLITE_NULL; }
    QVariant ToVariant() const { return FromStored(value, type); }
};

/// A result that consists of bytes and not of text.
struct SqlBytes {
    std::string_view bytes;
};

struct SqlFunction {
    const char* name;
    int fewestArguments;
    int mostArguments;
    void (*call)(sqlite3_context*, int, sqlite3_value**);
};

enum class Nulls { GiveNull, ArePassed };

namespace SqlDetail {

template <class Type>
constexpr bool isOptional = false;
template <class Type>
constexpr bool isOptional<std::optional<Type>> = true;

template <class Type>
constexpr int width = std::is_same_v<Type, TypedValue> ? 2 : 1;

struct Arguments {
    sqlite3_context* context;
    int count;
    sqlite3_value** values;
    int next = 0;

    template <class Type>
    Type Next() {
        if constexpr (isOptional<Type>) {
            return next < count ? Type(Next<typename Type::value_type>()) : std::nullopt;
        } else if constexpr (std::is_reference_v<Type>) {
            return *Made<std::remove_cvref_t<Type>>(next++);
        } else if constexpr (std::is_same_v<Type, TypedValue>) {
            next += 2;
            return {values[next - 2], sqlite3_value_int(values[next - 1])};
        } else {
            return Convert<Type>(values[next++]);
        }
    }

    template <class Type>
    static Type Convert(sqlite3_value* value) {
        if constexpr (std::is_same_v<Type, sqlite3_value*>) {
            return value;
        } else if constexpr (std::is_same_v<Type, std::string_view>) {
            return TextOf(value);
        } else if constexpr (std::is_same_v<Type, QString>) {
            return QString::fromUtf8(TextOf(value));
        } else if constexpr (std::is_same_v<Type, SqlNumber>) {
            if (sqlite3_value_type(value) == SQLITE_INTEGER)
                return sqlite3_value_int64(value);
            return sqlite3_value_double(value);
        } else if constexpr (std::is_same_v<Type, QDateTime>) {
            return Values::FromDayNumber(sqlite3_value_double(value));
        } else if constexpr (std::is_floating_point_v<Type>) {
            return sqlite3_value_double(value);
        } else {
            static_assert(std::is_same_v<Type, qint64> || std::is_same_v<Type, bool>);
            return sqlite3_value_int64(value);
        }
    }

    template <class Type>
    const Type* Made(int argument) {
        if (const void* kept = sqlite3_get_auxdata(context, argument))
            return static_cast<const Type*>(kept);
        auto* made = new Type(QString::fromUtf8(TextOf(values[argument])));
        sqlite3_set_auxdata(context, argument, made,
                            [](void* old) { delete static_cast<Type*>(old); });
        // SQLite may have deleted it at once if it had no memory left.
        if (!sqlite3_get_auxdata(context, argument))
            throw std::bad_alloc();
        return made;
    }
};

/// Returns false for a day number far outside the calendar.
template <class Type>
bool IsUsable(const Type& argument) {
    if constexpr (std::is_same_v<Type, QDateTime>)
        return argument.isValid();
    return true;
}

template <class Type>
void Return(sqlite3_context* context, const Type& result) {
    const auto text = [&](std::string_view utf8) {
        sqlite3_result_text64(context, utf8.data(), utf8.size(), SQLITE_TRANSIENT, SQLITE_UTF8);
    };
    const auto bytes = [&](std::string_view data) {
        sqlite3_result_blob64(context, data.data(), data.size(), SQLITE_TRANSIENT);
    };

    if constexpr (std::is_same_v<Type, std::nullptr_t>) {
        sqlite3_result_null(context);
    } else if constexpr (std::is_same_v<Type, bool>) {
        sqlite3_result_int(context, result ? -1 : 0);
    } else if constexpr (std::is_integral_v<Type>) {
        sqlite3_result_int64(context, result);
    } else if constexpr (std::is_floating_point_v<Type>) {
        if (qIsFinite(result))
            sqlite3_result_double(context, result);
    } else if constexpr (std::is_same_v<Type, sqlite3_value*>) {
        sqlite3_result_value(context, result);
    } else if constexpr (std::is_same_v<Type, QDateTime>) {
        sqlite3_result_double(context, Values::ToDayNumber(result));
    } else if constexpr (std::is_same_v<Type, SqlBytes>) {
        bytes(result.bytes);
    } else if constexpr (std::is_same_v<Type, QByteArray>) {
        bytes({result.constData(), size_t(result.size())});
    } else if constexpr (std::is_same_v<Type, QString>) {
        const QByteArray utf8 = result.toUtf8();
        text({utf8.constData(), size_t(utf8.size())});
    } else if constexpr (std::is_convertible_v<Type, std::string_view>) {
        text(result);
    } else if constexpr (isOptional<Type>) {
        if (result)
            Return(context, *result);
    } else {
        std::visit([&](const auto& value) { Return(context, value); }, result);
    }
}

/// Stores an error where `Database` finds it, since SQLite can pass on only a text.
template <class Body>
void Guarded(sqlite3_context* context, const Body& body) {
    try {
        body();
    } catch (const DbError& error) {
        *static_cast<std::optional<DbError>*>(sqlite3_user_data(context)) = error;
        sqlite3_result_error(context, error.what(), -1);
    } catch (const std::exception&) {
        sqlite3_result_error_nomem(context);
    }
}

template <auto function, Nulls nulls, class Result, class... Types>
constexpr SqlFunction Define(const char* name, Result (*)(Types...)) {
    const auto call = [](sqlite3_context* context, int count, sqlite3_value** values) {
        if constexpr (nulls == Nulls::GiveNull) {
            for (int i = 0; i < count; ++i) {
                if (sqlite3_value_type(values[i]) == SQLITE_NULL)
                    return;
            }
        }
        Guarded(context, [&] {
            Arguments arguments{context, count, values};
            // Braces guarantee that the arguments are read in their order.
            const std::tuple<Types...> taken{arguments.Next<Types>()...};
            if (std::apply([](const auto&... each) { return (IsUsable(each) && ...); }, taken))
                Return(context, std::apply(function, taken));
        });
    };
    return {name, (0 + ... + (isOptional<Types> ? 0 : width<Types>)), (0 + ... + width<Types>),
            call};
}

}  // namespace SqlDetail

template <auto function, Nulls nulls = Nulls::GiveNull>
constexpr SqlFunction DefineSql(const char* name) {
    return SqlDetail::Define<function, nulls>(name, function);
}
