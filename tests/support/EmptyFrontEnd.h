#pragma once

#include "app/FrontEnd.h"
#include "app/GameApp.h"
#include "app/SoundStart.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/PlayerProfileMan.h"
#include "kits/pack/ModInterface.h"

/// Starts the services that the menus need and shows nothing.
class EmptyFrontEnd final : public FrontEnd
{
public:
    bool Begin(int, const FrontEndStartData&) override
    {
        AppInit::InitSound();
        GameApp& app = *GameApp::Get();
        if (!app.LoadModLoadInit())
        {
            app.Quit(GameApp::ModFailed);
            return true;
        }
        if (PlayerProfileMan* profiles = PlayerProfileMan::Get(); profiles && !profiles->GetCurrent())
        {
            profiles->LoadCurrentName(AppConfigFiles::Get()->user, ModInterface::i()->ActiveMod()->name);
        }
        return true;
    }

    void End(bool) override { AppInit::ShutdownSound(); }
    void Update(bool, float) override {}
    void ShowRestartingForm() override {}
    void Quit() override { GameApp::Get()->Quit(0); }
};

class EmptyFrontEndFactory final : public FrontEndFactory
{
public:
    std::unique_ptr<FrontEnd> Create() override { return std::make_unique<EmptyFrontEnd>(); }
};
