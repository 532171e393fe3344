#include "kits/calc/Exact.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <numbers>
#include <utility>

// Scripts take part in the simulation, so they must compute the same on every machine, wherever their values
// lie in memory. CMakeLists.txt makes the Lua library call these functions instead of others.

extern "C"
{
    // Instead of the C library's functions, whose last bits differ between processors.

    double halvorn_lua_pow(double x, double y)
    {
        return Calc::Pow(x, y);
    }
    double halvorn_lua_sin(double x)
    {
        return Calc::Sin(x);
    }
    double halvorn_lua_cos(double x)
    {
        return Calc::Cos(x);
    }
    double halvorn_lua_tan(double x)
    {
        return Calc::Tan(x);
    }
    double halvorn_lua_asin(double x)
    {
        return Calc::Asin(x);
    }
    double halvorn_lua_acos(double x)
    {
        return Calc::Acos(x);
    }
    double halvorn_lua_atan(double x)
    {
        return Calc::Atan(x);
    }
    double halvorn_lua_atan2(double y, double x)
    {
        return Calc::Atan2(y, x);
    }
    double halvorn_lua_exp(double x)
    {
        return Calc::Exp(x);
    }
    double halvorn_lua_log(double x)
    {
        return Calc::Log(x);
    }

    double halvorn_lua_log10(double x)
    {
        double result = Calc::Log(x) / std::numbers::ln10;
        double whole = std::nearbyint(result);
        return std::fabs(whole) <= 22 && Calc::Pow(10, whole) == x ? whole : result; // 1000 gives 3
    }

    double halvorn_lua_sinh(double x)
    {
        if (std::fabs(x) < 0.1) // the difference of the two exponentials would lose its digits
        {
            return x * (1 + x * x / 6 * (1 + x * x / 20 * (1 + x * x / 42)));
        }
        return (Calc::Exp(x) - Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_cosh(double x)
    {
        return (Calc::Exp(x) + Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_tanh(double x)
    {
        if (std::fabs(x) > 20)
        {
            return x < 0 ? -1 : 1;
        }
        return halvorn_lua_sinh(x) / halvorn_lua_cosh(x);
    }

    /// By bytes, whatever the machine's language is.
    int halvorn_lua_strcoll(const char* a, const char* b)
    {
        return std::strcmp(a, b);
    }

    /// A text of a million digits is no number: some functions of the library read thousands of them at once.
    double halvorn_lua_strtod(const char* text, char** end)
    {
        constexpr size_t mostLetters = 1000;
        if (strnlen(text, mostLetters) == mostLetters)
        {
            *end = const_cast<char*>(text);
            return 0;
        }
        return std::strtod(text, end);
    }

    // Instead of functions of the Lua library itself.

    struct Table;
    struct Text;
    struct Value
    {
        void* value;
        int type; // 0: nil
    };
    const Value* luaH_getnum(Table*, int);
    Value* __real_luaT_gettm(Table*, int, Text*);

    /// The operator "#". Lua's own answer depends on how far its tables have grown, and that on the addresses
    /// of the keys in them, as soon as a list has holes. Ours depends on the entries alone.
    int __wrap_luaH_getn(Table* table)
    {
        const auto isFilled = [table](int64_t place) { return luaH_getnum(table, int(place))->type != 0; };
        int64_t filled = 0, empty = 1;
        while (empty <= std::numeric_limits<int>::max() && isFilled(empty))
        {
            filled = std::exchange(empty, 2 * empty);
        }
        while (empty - filled > 1)
        {
            const int64_t middle = (filled + empty) / 2;
            (isFilled(middle) ? filled : empty) = middle;
        }
        return int(filled);
    }

    /// No table is weak: scripts would see when the garbage collector runs.
    Value* __wrap_luaT_gettm(Table* events, int event, Text* name)
    {
        constexpr int mode = 3; // "__mode" among Lua's metamethods
        return event == mode ? nullptr : __real_luaT_gettm(events, event, name);
    }
}
