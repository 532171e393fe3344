#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "frontend/core/FrontEndForm.h"

/// A form that only shows its screen.
class PlainForm final : public FrontEndForm
{
public:
    using FrontEndForm::FrontEndForm;
    void BindWidgets() override {}
};

/// Who makes the forms of the menus, by the names of their screens. Layers above add theirs before the
/// program runs:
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

    bool Has(const char* screenName) const { return mFactories.contains(screenName); }

    /// Without a factory: a plain form.
    std::unique_ptr<FrontEndForm> Create(const char* screenName) const
    {
        const auto found = mFactories.find(screenName);
        return found == mFactories.end() ? std::make_unique<PlainForm>(screenName) : found->second();
    }

private:
    std::map<std::string, Factory> mFactories;
};
