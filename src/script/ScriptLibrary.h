#pragma once

#include "kits/calc/ViewRange.h"
#include "kits/script/LuaBinding.h"

class GameObj;
class Vesk;
class World;

/// What the game's libraries have in common.
///
/// Scripts of a mission take part in the simulation. What is seen, heard or set up on one machine must not
/// reach them where others simulate or replay the same match: there they are shared callers. So each function
/// that answers says whom its answer may reach. In developer mode the console calls the same functions; it
/// may know everything.
///
/// A function that takes a GameObj&, and maybe a World&, before the script's arguments works on the running
/// match. Without one it says so where the script prints, does nothing and gives 0, false or nil. An argument
/// that can't be meant raises an error, which ends the script. Numbers and places are held within the view's
/// range.
class ScriptLibrary : public LuaLibrary
{
public:
    /// What calls cost a mission's script, see luax_spend.
    static constexpr int64_t StepsForEffect = 10'000, StepsForFile = 200'000, StepsForCinematic = 500'000;

protected:
    // As in LuaLibrary, and on the running match where the function takes it.

    template<class Function> void Bind(LuaConfig& state, const char* name, Function function)
    {
        LuaLibrary::Bind(state, name, InMatch(name, std::function{function}));
    }

    template<class Function> void BindShared(LuaConfig& state, const char* name, Function function)
    {
        LuaLibrary::BindShared(state, name, InMatch(name, std::function{function}));
    }

    /// The answer is true on this machine only. Shared callers get `neutral` and a warning, and the function
    /// isn't called.
    template<class Neutral, class Function>
    void BindLocal(LuaConfig& state, const char* name, Neutral neutral, Function function)
    {
        LuaLibrary::BindShared(state, name, Hide(name, neutral, InMatch(name, std::function{function})));
    }

    /// The function does something and answers what came of it on this machine. Shared callers get `neutral`.
    template<class Neutral, class Function>
    void BindLocalAction(LuaConfig& state, const char* name, Neutral neutral, Function function)
    {
        LuaLibrary::BindShared(state, name, HideOutcome(neutral, InMatch(name, std::function{function})));
    }

    /// For functions that write files or measure for long. The script of a mission may be anybody's: outside
    /// developer mode it only gets a warning.
    template<class Function> void BindTool(LuaConfig& state, const char* name, Function function)
    {
        /// answers in files and in the log
        LuaLibrary::Bind(state, name, AsTool(name, std::function{function}));
    }

    /// Makes function(thing, ...) one of the other arguments, that does nothing while `find` gives null. A
    /// `find` that takes the match makes it a function on the match.
    template<class Thing, class... Match, class Function>
    static auto IfThere(Thing* (*find)(Match...), Function function)
    {
        return WithThing(find, function, std::type_identity<decltype(std::function{function})>());
    }

    static bool IsDeveloperMode();

    /// Prints the function's name and the text.
    static void Say(const char* function, const char* text);

    /// The caller, or the state, is the script of a mission that must run alike on other machines, or in a
    /// replay.
    static bool IsCallerShared();
    static bool IsShared(const LuaConfig& state);

    /// False for shared callers, with a warning.
    static bool MayKnow(const char* function);

    /// For what went wrong on this machine only. An error would end the script here and nowhere else, so a
    /// shared caller goes on, and the log has the text. Every call must have spent the steps for that line.
    template<class... A> static void FailHere(std::string_view format, const A&... arguments)
    {
        FailHere(Fault::Format(format, arguments...));
    }
    static void FailHere(const std::string& text);

    /// Raises an error in matches that other machines simulate, and in replays: a change made from the
    /// console would happen on this machine only. A recorded match is the developer's own to change, and the
    /// log says that its recording no longer fits.
    static void RequireOwnSimulation(const char* function);

private:
    using LuaLibrary::StoreLuaBindingObj; // past the questions above

    static GameObj* FindMatch(const char* function);
    static World* FindWorld(const char* function);
    static bool MayUseTool(const char* function);

    template<class Neutral, class R, class... A>
    static std::function<R(A...)> Hide(const char* name, Neutral neutral, std::function<R(A...)> function)
    {
        return [=](A... arguments) -> R { return MayKnow(name) ? function(arguments...) : neutral; };
    }

    template<class Neutral, class R, class... A>
    static std::function<R(A...)> HideOutcome(Neutral neutral, std::function<R(A...)> function)
    {
        return [=](A... arguments) -> R {
            const R outcome = function(arguments...);
            return IsCallerShared() ? neutral : outcome;
        };
    }

    template<class... A>
    static std::function<void(A...)> AsTool(const char* name, std::function<void(A...)> function)
    {
        return [=](A... arguments) {
            if (MayUseTool(name))
            {
                function(arguments...);
            }
        };
    }

    template<class Thing, class... Match, class Function, class R, class... A>
    static auto WithThing(Thing* (*find)(Match...), Function function,
                          std::type_identity<std::function<R(Thing&, A...)>>)
    {
        return [=](Match... match, A... arguments) -> R {
            Thing* thing = find(match...);
            return thing ? function(*thing, arguments...) : R();
        };
    }

    // Most of these functions reach the view. Places come held by then.
    static float Hold(float argument) { return ViewRange::Hold(argument); }
    template<class T> static const T& Hold(const T& argument) { return argument; }

    template<class R, class... A>
    static std::function<R(A...)> InMatch(const char*, std::function<R(A...)> function)
    {
        return [=](A... arguments) -> R { return function(Hold(arguments)...); };
    }

    template<class R, class... A>
    static std::function<R(A...)> InMatch(const char* name, std::function<R(GameObj&, A...)> function)
    {
        return [=](A... arguments) -> R {
            GameObj* match = FindMatch(name);
            return match ? function(*match, Hold(arguments)...) : R();
        };
    }

    template<class R, class... A>
    static std::function<R(A...)> InMatch(const char* name, std::function<R(GameObj&, World&, A...)> function)
    {
        return [=](A... arguments) -> R {
            GameObj* match = FindMatch(name);
            World* world = match ? FindWorld(name) : nullptr;
            return world ? function(*match, *world, Hold(arguments)...) : R();
        };
    }
};
