#include "frontend/core/dialogs/MedalAwardedPopup.h"

#include "kits/panel/ScreenManager.h"
#include "kits/world/PropertyBags.h"

namespace
{
const MedalBag* FindMedal(const std::string& name)
{
    const PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(name.c_str());
    return group ? group->FindBag<MedalBag>() : nullptr;
}
}

bool MedalAwardedPopup::SetMedals(const std::vector<std::string>& medals, const LocString& campaign,
                                  std::function<void()> onFinished)
{
    mMedals = medals;
    std::erase_if(mMedals, [](const std::string& name) { return !FindMedal(name); });
    mCampaign = campaign;
    mOnFinished = std::move(onFinished);
    return !mMedals.empty();
}

void MedalAwardedPopup::BindWidgets()
{
    BindProxy(mImage, "medal_image");
    BindProxy(mText, "txtMedalAwarded");
    BindProxy(mContinue, "btn_continue");
    mContinue.BindButtonClicked([this](UI::Button*) { OnContinueClicked(); });
}

void MedalAwardedPopup::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        mCurrent = 0;
        ShowMedal();
    }
}

void MedalAwardedPopup::ShowMedal()
{
    constexpr int awardedText = 2810;
    if (mCurrent < mMedals.size())
    {
        const MedalBag& medal = *FindMedal(mMedals[mCurrent]);
        mImage.SetTexture((medal.largeImage.empty() ? medal.image : medal.largeImage).c_str());
        mText.SetText(Localizer::FormatText(awardedText, medal.name, mCampaign));
    }
}

void MedalAwardedPopup::OnContinueClicked()
{
    if (++mCurrent < mMedals.size())
    {
        ShowMedal();
        return;
    }
    UI::ScreenManager::i()->DeactivateScreen(GetScreenName().c_str());
    if (const std::function<void()> onFinished = std::exchange(mOnFinished, nullptr))
    {
        onFinished();
    }
}
