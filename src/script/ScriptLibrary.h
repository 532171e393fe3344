#pragma once

#include "kits/script/LuaBinding.h"

class GameObj;
class Vesk;
class World;

/// What the game's libraries have in common.
///
/// A function that finds nothing to work on, because no match runs, says so where the script prints, does
/// nothing and gives 0, false or nil. An argument that can't be meant raises an error, which ends the script.
///
/// Scripts of a mission take part in the simulation. What is seen, heard or set up on one machine must not
/// reach them where others simulate or replay the same match; see AnswerHere.
class ScriptLibrary : public LuaLibrary
{
public:
    /// What calls cost a mission's script, see luax_spend.
    static constexpr std::int64_t StepsForEffect = 10'000, StepsForFile = 200'000,
                                  StepsForCinematic = 500'000;

protected:
    template<class Function> void Bind(LuaConfig& state, const char* name, Function function)
    {
        StoreLuaBindingObj(state, LuaBinding::MakeObj(state, name, function));
    }

    /// For functions that work on the running match, and maybe on its world: f(GameObj&, ...) or
    /// f(GameObj&, World&, ...).
    template<class Function> void BindMatch(LuaConfig& state, const char* name, Function function)
    {
        Bind(state, name, OnMatch(name, std::function{function}));
    }

    /// For functions that write files or measure for long. The script of a mission may be anybody's: outside
    /// developer mode it only gets a warning.
    template<class Function> void BindTool(LuaConfig& state, const char* name, Function function)
    {
        Bind(state, name, AsTool(name, std::function{function}));
    }

    static bool IsDeveloperMode();

    /// Prints the function's name and the text.
    static void Say(const char* function, const char* text);

    /// The caller is the script of a mission.
    static bool IsCallerMission();

    /// The same, of one that must run alike on other machines, or in a replay.
    static bool IsCallerShared();

    /// Raises an error in matches that other machines simulate, or that are recorded: a change made from the
    /// console would happen on this machine only.
    static void RequireOwnSimulation(const char* function);

    /// What is true on this machine only; `neutral`, with a warning, for callers that are shared.
    template<class T> static T AnswerHere(const char* function, T answer, T neutral)
    {
        return MayKnow(function) ? answer : neutral;
    }

private:
    static GameObj* FindMatch(const char* function);
    static World* FindWorld(const char* function);
    static bool MayKnow(const char* function);
    static bool MayUseTool(const char* function);

    template<class R, class... A>
    static std::function<R(A...)> AsTool(const char* name, std::function<R(A...)> function)
    {
        return [=](A... arguments) -> R { return MayUseTool(name) ? function(arguments...) : R(); };
    }

    template<class R, class... A>
    static std::function<R(A...)> OnMatch(const char* name, std::function<R(GameObj&, A...)> function)
    {
        return [=](A... arguments) -> R {
            GameObj* match = FindMatch(name);
            return match ? function(*match, arguments...) : R();
        };
    }

    template<class R, class... A>
    static std::function<R(A...)> OnMatch(const char* name, std::function<R(GameObj&, World&, A...)> function)
    {
        return [=](A... arguments) -> R {
            GameObj* match = FindMatch(name);
            World* world = match ? FindWorld(name) : nullptr;
            return world ? function(*match, *world, arguments...) : R();
        };
    }
};
