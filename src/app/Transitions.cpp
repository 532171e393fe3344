#include "app/GameApp.h"
#include "kits/fault/Fault.h"
#include "kits/panel/ScreenManager.h"

void GameApp::Quit(int exitCode)
{
    dbTimeStampedTracefAux("GameApp::Quit( exitValue = %d )", exitCode);
    if (mData->state == GameAppData::InMatch)
    {
        if (mData->gameInfo.gameType == GameInfo::Multiplayer)
        {
            RequestTransition(QuitNetwork);
        }
        ShowRestartingForm();
    }
    mData->keepRunning = false;
    mData->restartRequested = false;
    mData->restartMode = 0;
    mData->exitCode = exitCode;
}

void GameApp::ProcessTransition()
{
    const int transition = std::exchange(mData->pendingTransition, NoTransition);
    if (transition == NoTransition)
    {
        return;
    }
    mData->currentTransition = transition;
    if (transition == RestartFrontEnd)
    {
        dbTimeStampedTracefAux("APP -- Game Restart FE");
        RestartMenus();
    }
    else
    {
        dbTimeStampedTracefAux("APP -- this build starts no matches (%d)", transition);
    }
    mData->currentTransition = NoTransition;
}

void GameApp::RestartMenus()
{
    if (mData->state == GameAppData::InFrontEnd)
    {
        mData->frontEnd->End(true);
    }
    else if (mData->state == GameAppData::InMatch)
    {
        mData->gameObj->ShutdownGameObj(false);
        ApplyPendingDeviceReset();
        mData->state = GameAppData::InFrontEnd;
    }
    mData->frontEnd->Begin(FrontEnd::BackFromMatch, nullptr);
}

/// Covers the screen while everything behind it is torn down.
void GameApp::ShowRestartingForm()
{
    UI::ScreenManager& screens = *UI::ScreenManager::i();
    screens.DeactivateAllScreens();
    screens.LoadScreen("AppRestartingForm");
    screens.Flush();
    screens.ActivateScreen("AppRestartingForm", 1);
    screens.Flush();
}
