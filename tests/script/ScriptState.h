#pragma once

#include <initializer_list>
#include <string>

#include "kits/script/LuaConfig.h"
#include "script/Libraries.h"

/// A state with libraries of the game. What it prints, errors included, is kept.
class ScriptState
{
public:
    explicit ScriptState(std::initializer_list<const char*> libraries)
    {
        GameLua::RegisterLibraries();
        state.SetOnPrint([this](const char* text) { printed += std::string(text) + '\n'; });
        for (const char* library : libraries)
        {
            state.RegisterLibrary(library);
        }
    }

    /// What an expression gives, as a text. An error gives its text.
    std::string Ask(const std::string& expression)
    {
        printed.clear();
        state.RunString("__answer = tostring(" + expression + ")", false);
        std::string answer;
        return printed.empty() && state.GetString("__answer", answer) ? answer : printed;
    }

    /// What the code prints.
    std::string Run(const std::string& code)
    {
        printed.clear();
        state.RunString(code, false);
        return printed;
    }

    LuaConfig state;
    std::string printed;
};
