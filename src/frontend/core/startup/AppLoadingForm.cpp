#include "frontend/core/startup/AppLoadingForm.h"

#include "app/AppNetwork.h"
#include "app/GameApp.h"
#include "app/Messages.h"
#include "app/config/AppConfigFiles.h"
#include "app/config/PlayerProfileMan.h"
#include "frontend/core/FEOnline.h"
#include "frontend/core/startup/LoadResourcesStep.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/System.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/ScreenManager.h"
#include "net/features/AccountInterface.h"

AppLoadingForm::AppLoadingForm() : FrontEndForm("AppLoadingForm")
{
    const auto add = [this](const char* name, auto load) {
        mSteps.Register(new InitList::EntryTemplate(std::move(load), InitList::NoUnload), name);
    };
    add("Mod Init", LoadMod);
    add("Mod Setup/Create", BeginModSetup);
    add("Player Profile", InitList::EntryLoadVoid(SelectPlayerProfile));
    add("Precache Shaders", InitList::EntryLoadVoid([] {
            if (sp::Device* device = sp::Device::Instance())
            {
                device->PrecacheShaders();
            }
        }));
    mSteps.Register(new LoadResourcesStep, "Load Resources");
}

bool AppLoadingForm::LoadMod()
{
    if (GameApp::Get()->LoadModLoadInit())
    {
        return true;
    }
    dbTimeStampedTracefAux("FE -- Failed to init MOD!");
    GameApp::Get()->Quit(GameApp::ModFailed);
    return false;
}

bool AppLoadingForm::BeginModSetup()
{
    if (ModInterface::i()->SetupBegin(true))
    {
        return true;
    }
    dbTimeStampedTracefAux("FE -- failed SetupCreate");
    GameApp::Get()->Quit(GameApp::FirstModSetupFailed);
    return false;
}

/// The one of the last time; on a new machine there is none, and the player is called as he logs in.
void AppLoadingForm::SelectPlayerProfile()
{
    PlayerProfileMan& profiles = *PlayerProfileMan::Get();
    const std::string& modName = ModInterface::i()->ActiveMod()->name;
    if (!profiles.GetCurrent())
    {
        profiles.LoadCurrentName(AppConfigFiles::Get()->user, modName);
    }
    if (profiles.GetCurrent())
    {
        return;
    }
    if (profiles.GetProfileCount() == 0 && !profiles.CreateProfile(Plat::System::GetLoginName()))
    {
        dbTimeStampedTracefAux("SFE -- failed to create 'UIFE' profile.");
    }
    if (profiles.GetProfileCount() == 0 || !profiles.SelectProfile(profiles.GetProfileName(0), modName))
    {
        ShowUserFolderFailure(); // there are neither missions nor saved games now
    }
}

void AppLoadingForm::BindWidgets()
{
    BindProxy(mProgress, "progress_loadProgress");
    mProgress.SetRange(0, 1);
    FEHelpers::BindBackgrounds(*this, mArt);
}

void AppLoadingForm::OnActivate(UI::Screen*, bool)
{
    mProgress.SetProgress(0);
    mIsLoaded = false;
    mWaitingTime = 0;
    SetupProductLoadingArt(mArt, true);
}

void AppLoadingForm::OnUpdate(UI::Screen*, float seconds, bool isFirst, bool)
{
    if (isFirst)
    {
        return;
    }
    if (!mIsLoaded)
    {
        mIsLoaded = mSteps.Load() == InitList::Done;
        mProgress.SetProgress(mSteps.LoadProgress());
        return;
    }
    switch (GameApp::Get()->LoadFromCommandLine())
    {
    case GameApp::LoadStarted:
        return;
    case GameApp::NothingToLoad:
        break;
    case GameApp::LoadFailed:
        Finish(UIFrontEnd::EnterMenus);
        return;
    }
    mWaitingTime += seconds;
    if (LogIn() || mWaitingTime > MaxWaitingTime)
    {
        Finish(Plat::Options::Exist("perftest") ? UIFrontEnd::TestPerformance : UIFrontEnd::EnterMenus);
    }
}

/// False while an answer is missing.
bool AppLoadingForm::LogIn()
{
    GameApp::Get()->StartNetworkDuringLoad();
    if (AppNetwork::Get().GetService() == AppNetwork::Service::Connecting)
    {
        return false;
    }
    GameApp::Get()->InitOnlineLogin();
    if (FEOnline::Account() && FEOnline::Account()->IsLoggingIn())
    {
        return false;
    }
    if (!FEOnline::IsConnected())
    {
        FEOnline::SelectProfileOfOfflineAccount();
    }
    return true;
}

void AppLoadingForm::Finish(UIFrontEnd::Request request)
{
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
    GetFrontEnd()->SetRequest(request);
}
