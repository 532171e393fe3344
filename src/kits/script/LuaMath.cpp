#include "kits/calc/Exact.h"

#include <cmath>
#include <numbers>

#include "kits/script/LuaWork.h"

/// What the Lua library calls instead of the C library's functions, whose last bits differ between
/// processors. Scripts take part in the simulation, so they must compute the same everywhere. CMakeLists.txt
/// gives the calls these names.
namespace
{
constexpr int StepsForFunction = 16; // large arguments take long
}

extern "C"
{
    double halvorn_lua_pow(double x, double y)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Pow(x, y);
    }
    double halvorn_lua_sin(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Sin(x);
    }
    double halvorn_lua_cos(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Cos(x);
    }
    double halvorn_lua_tan(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Tan(x);
    }
    double halvorn_lua_asin(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Asin(x);
    }
    double halvorn_lua_acos(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Acos(x);
    }
    double halvorn_lua_atan(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Atan(x);
    }
    double halvorn_lua_atan2(double y, double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Atan2(y, x);
    }
    double halvorn_lua_exp(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Exp(x);
    }
    double halvorn_lua_log(double x)
    {
        luaWork.steps += StepsForFunction;
        return Calc::Log(x);
    }

    double halvorn_lua_log10(double x)
    {
        luaWork.steps += StepsForFunction;
        double result = Calc::Log(x) / std::numbers::ln10;
        double whole = std::nearbyint(result);
        return std::fabs(whole) <= 22 && Calc::Pow(10, whole) == x ? whole : result; // 1000 gives 3
    }

    double halvorn_lua_sinh(double x)
    {
        luaWork.steps += StepsForFunction;
        if (std::fabs(x) < 0.1) // the difference of the two exponentials would lose its digits
        {
            return x * (1 + x * x / 6 * (1 + x * x / 20 * (1 + x * x / 42)));
        }
        return (Calc::Exp(x) - Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_cosh(double x)
    {
        luaWork.steps += StepsForFunction;
        return (Calc::Exp(x) + Calc::Exp(-x)) / 2;
    }

    double halvorn_lua_tanh(double x)
    {
        luaWork.steps += StepsForFunction;
        if (std::fabs(x) > 20)
        {
            return x < 0 ? -1 : 1;
        }
        return halvorn_lua_sinh(x) / halvorn_lua_cosh(x);
    }

    double halvorn_lua_fmod(double x, double y)
    {
        luaWork.steps += 2 * StepsForFunction;
        return std::fmod(x, y);
    }
}
