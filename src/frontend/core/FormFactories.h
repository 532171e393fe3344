#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "frontend/core/FrontEndForm.h"

/// Creates the forms of the menus, by the names of their screens. Layers above add theirs before the program
/// runs:
///
///     factories.Add<GameSetupForm>("OnlineGameSetup");
class FormFactories
{
public:
    using Factory = std::function<std::unique_ptr<FrontEndForm>()>;

    template<class Form> void Add(const char* screenName)
    {
        mFactories[screenName] = [] { return std::make_unique<Form>(); };
    }

    /// Every screen of the menus must have its factory.
    std::unique_ptr<FrontEndForm> Create(const char* screenName) const;

private:
    std::map<std::string, Factory> mFactories;
};
