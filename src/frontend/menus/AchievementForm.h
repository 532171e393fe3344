#pragma once

#include <array>
#include <memory>
#include <vector>

#include "frontend/core/FormRoles.h"
#include "frontend/core/FrontEndForm.h"
#include "frontend/menus/RisingFilterPanel.h"

class PropertyBagGroup;
struct CampaignDesc;
struct MedalBag;

/// One medal or reward, and its row while it is listed.
struct AchievementEntry
{
    AchievementEntry(const PropertyBagGroup& of, const CampaignDesc* in, int forMission, bool isEarned);

    bool IsReward() const;
    void Refresh();
    void OnEnableClicked(bool isOn) const;

    const PropertyBagGroup& group;
    const MedalBag& bag;
    const CampaignDesc* campaign; // null: it belongs to none
    int mission;                  // or CampaignState::WholeCampaign; 0 for rewards
    bool isAwarded;

    UI::ArtLabel medalArt, rewardArt;
    UI::TextLabel name, missionText, description;
    UI::CheckButton enable;
    UI::CustomListBoxItem item;
};

/// The medals of all campaigns, and the rewards, which the player switches on and off here.
class AchievementForm final : public FrontEndForm, public RewardsRole
{
public:
    AchievementForm() : FrontEndForm("Achievements") {}

    LocString GetTitle() const override { return Localizer::GetString(559089); }
    bool GetScreenTipId(int& title, int& text) const override;
    void BindWidgets() override;
    void OnActivate(UI::Screen* screen, bool isActive) override;
    void OnUpdate(UI::Screen* screen, float seconds, bool isFirst, bool isTopMost) override;

    void ActivateEarnedRewards() override;
    void ShowRewards() override { mRewardsTab.SetChecked(true); }

    /// Empty for an unknown army.
    static const char* GetArmySymbol(std::string_view army);

private:
    struct FilterSlot
    {
        UI::CheckButton isOn;
        UI::TextLabel label;
        std::function<bool(const AchievementEntry&)> accepts; // empty: the slot is not in use
    };

    void BuildEntries();
    void AddMedals(const CampaignDesc& campaign);
    void BuildFilters();
    bool PassesFilters(const AchievementEntry& entry) const;
    void RefreshList();
    void OnRevert();
    void OnMedalSelected(int item);
    void ShowDetails(const AchievementEntry& entry);

    RisingFilterPanel mFilterPanel{"filter_panel_grp", "filter_bar_grp", "filter_grp", "FilterButton_copy"};
    UI::CustomListBox mList;
    UI::ArtLabel mImage, mArmySymbol;
    UI::TextLabel mName, mCampaignName, mMissionName, mDescription, mUserName;
    UI::TextListBox mDetail;
    std::array<FilterSlot, 8> mFilters;
    UI::CheckButton mFiltersApply;
    UI::Button mRevert;
    UI::RadioButton mMedalsTab, mRewardsTab;
    std::vector<std::unique_ptr<AchievementEntry>> mEntries; // in the order of the list
    bool mIsListDirty = true;
};
