#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"

/// Asks the player to confirm new display settings. Without an answer in time the old settings come back,
/// since the question may be invisible.
class AppResolutionPrompt final : public FrontEndForm
{
public:
    static constexpr float TimeToAnswer = 15; // seconds

    AppResolutionPrompt() : FrontEndForm("AppResolutionPrompt") {}

    void Answer(bool isKept);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    static void RestoreOldSettings();

    bool mIsAsking = false;
    float mElapsed = 0; // seconds
    UI::ProgressBar mProgress;
    BackgroundArt mArt;
};
