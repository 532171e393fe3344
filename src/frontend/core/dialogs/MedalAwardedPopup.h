#pragma once

#include <functional>

#include "frontend/core/FrontEndForm.h"

/// Shows the medals that the player has just earned, one after the other.
class MedalAwardedPopup final : public FrontEndForm
{
public:
    MedalAwardedPopup() : FrontEndForm("MedalAwardedPopup") {}

    /// medals: names of property groups; those that the game doesn't know are left out. onFinished: after the
    /// last one. False when there is nothing to show.
    bool SetMedals(const std::vector<std::string>& medals, const LocString& campaign,
                   std::function<void()> onFinished);

    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;

private:
    void ShowMedal();
    void OnContinueClicked();

    std::vector<std::string> mMedals;
    size_t mCurrent = 0;
    LocString mCampaign;
    std::function<void()> mOnFinished;
    UI::ArtLabel mImage;
    UI::TextLabel mText;
    UI::Button mContinue;
};
