#include "app/EmptyFrontEnd.h"

#include "app/GameApp.h"
#include "app/SoundStart.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/PlayerProfileMan.h"
#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"

bool EmptyFrontEnd::Begin(int, const void*)
{
    dbTimeStampedTracefAux("GAME -- Beginning FE");
    AppInit::InitSound();
    GameApp& app = *GameApp::Get();
    if (!app.LoadModLoadInit())
    {
        dbTimeStampedTracefAux("FE -- Failed to init MOD!");
        app.Quit(GameApp::ModFailed);
        return true;
    }
    if (PlayerProfileMan* profiles = PlayerProfileMan::Get(); profiles && !profiles->GetCurrent())
    {
        profiles->LoadCurrentName(AppConfigFiles::Get()->user, ModInterface::i()->ActiveMod()->name);
    }
    return true;
}

void EmptyFrontEnd::End(bool)
{
    dbTimeStampedTracefAux("GAME -- Ending FE");
    AppInit::ShutdownSound();
}

void EmptyFrontEnd::Update(bool, float) {}

void EmptyFrontEnd::Quit()
{
    GameApp::Get()->Quit(0);
}
