#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/core/UIFrontEnd.h"
#include "kits/core/InitList.h"

/// From the start of the program to the first menu: loads the mod, its setup, the player's profile, shaders
/// and resources, a step in each frame.
class AppLoadingForm final : public FrontEndForm
{
public:
    AppLoadingForm();

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    static constexpr float MaxWaitingTime = 10; // seconds; a silent service must not block the start

    static bool LoadMod();
    static bool BeginModSetup();
    static void SelectPlayerProfile();
    static bool LogIn();
    void Finish(UIFrontEnd::Request request);

    InitList::Manager mSteps{"Front-End Load"};
    bool mIsLoaded = false;
    float mWaitingTime = 0; // for the online service, since all is loaded
    UI::ProgressBar mProgress;
    BackgroundArt mArt;
};
