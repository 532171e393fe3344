#include "kits/calc/Exact.h"

#include <cmath>
#include <numbers>

/// What the Lua library calls instead of the C library's functions, whose last bits differ between
/// processors. Scripts take part in the simulation, so they must compute the same everywhere. CMakeLists.txt
/// gives the calls these names.
extern "C"
{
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
            return x * (1 + x * x / 6 * (1 + x * x / 20 * (1 + x * x / 42)));
        return (Calc::Exp(x) - Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_cosh(double x)
    {
        return (Calc::Exp(x) + Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_tanh(double x)
    {
        if (std::fabs(x) > 20)
            return x < 0 ? -1 : 1;
        return halvorn_lua_sinh(x) / halvorn_lua_cosh(x);
    }
}
