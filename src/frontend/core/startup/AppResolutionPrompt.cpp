#include "frontend/core/startup/AppResolutionPrompt.h"

#include "app/GameApp.h"
#include "frontend/core/UIFrontEnd.h"
#include "frontend/core/dialogs/GenericPromptDialog.h"
#include "kits/core/SystemConfig.h"
#include "kits/panel/ScreenManager.h"

void AppResolutionPrompt::BindWidgets()
{
    BindProxy(mProgress, "barTimeout");
    FEHelpers::BindBackgrounds(*this, mArt);
}

void AppResolutionPrompt::OnActivate(UI::Screen*, bool isActive)
{
    constexpr int question = 2962, keep = 2963, goBack = 2964;
    if (!isActive)
    {
        if (std::exchange(mIsAsking, false)) // the program ends
        {
            RestoreOldSettings();
        }
        return;
    }
    mIsAsking = true;
    SetupProductLoadingArt(mArt, true);
    mProgress.SetRange(0, TimeToAnswer);
    mProgress.SetProgress(0);
    mElapsed = 0;
    GetFrontEnd()->GetPromptDialog().ShowWithTexts(Localizer::GetString(question), Localizer::GetString(keep),
                                                   Localizer::GetString(goBack),
                                                   [this](bool isKept) { Answer(isKept); });
}

void AppResolutionPrompt::OnUpdate(UI::Screen*, float seconds, bool isFirst, bool)
{
    if (isFirst)
    {
        return;
    }
    mElapsed += seconds;
    mProgress.SetProgress(mElapsed);
    if (mElapsed >= TimeToAnswer)
    {
        Answer(false);
    }
}

void AppResolutionPrompt::Answer(bool isKept)
{
    mIsAsking = false;
    GetFrontEnd()->GetPromptDialog().Close();
    if (!isKept)
    {
        RestoreOldSettings();
    }
    GameApp::Get()->SaveSettings(); // with a display that the player has seen
    if (isKept)
    {
        GetFrontEnd()->SetRequest(UIFrontEnd::LoadApplication);
        UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
        return;
    }
    UI::ScreenManager::i()->DeactivateAllScreens();
    UI::ScreenManager::i()->Flush();
    GameApp::Get()->RequestRestart(GameApp::SettingsChanged);
}

void AppResolutionPrompt::RestoreOldSettings()
{
    const auto getOld = [](const char* name) {
        const uint32_t value = SystemConfig::GetSetting(name);
        return value == SystemConfig::NoValue ? 0 : value;
    };
    uint32_t width = getOld("PrevWidth"), height = getOld("PrevHeight");
    if (width == 0 || height == 0)
    {
        width = 1024;
        height = 768;
    }
    const auto key = [](const char* name) { return Dictionary::Instance().GetKey(name); };
    SystemConfig::SetSetting({{key("width"), width},
                              {key("height"), height},
                              {key("AntiAliasing"), getOld("PrevAAModeIndex")},
                              {key("ShaderQuality"), getOld("PrevShaderQuality")},
                              {key("ModelQuality"), getOld("PrevModelQuality")}});
}
