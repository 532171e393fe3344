#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"
#include "kits/core/InitList.h"

/// Shown between a match and the menus: frees the match's resources and loads those of the menus.
class AppRestartingForm final : public FrontEndForm
{
public:
    AppRestartingForm();

    /// While the menus have no forms: shows the loaded screen with the picture of this run, and nothing moves
    /// on it.
    static void ShowStill();

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    InitList::Manager mSteps{"Front-End Restart"};
    UI::ProgressBar mProgress;
    BackgroundArt mArt;
};
