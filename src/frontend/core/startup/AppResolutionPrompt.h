#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"

/// Asks whether the new display settings are any good. Who can't see the question doesn't answer, and gets
/// the old settings back.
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

    float mElapsed = 0; // seconds
    UI::ProgressBar mProgress;
    BackgroundArt mArt;
};
