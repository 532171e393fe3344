#pragma once

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FrontEndForm.h"
#include "kits/core/InitList.h"

/// Between a match and the menus: lets go of what the match needed and loads what the menus need.
class AppRestartingForm final : public FrontEndForm
{
public:
    AppRestartingForm();

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

private:
    InitList::Manager mSteps{"Front-End Restart"};
    UI::ProgressBar mProgress;
    BackgroundArt mArt;
};
