#include "frontend/menus/AchievementForm.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/menus/KeptCampaign.h"
#include "frontend/menus/Rewards.h"
#include "kits/calc/Text.h"
#include "kits/host/Crt.h"
#include "kits/world/PropertyBags.h"
#include "match/campaign/CampaignManager.h"
#include "world/WorldManager.h"

namespace
{
/// Rewards first, by their armies; then by campaign and mission. Campaigns lie in one array, in their order.
bool CompareEntries(const AchievementEntry& a, const AchievementEntry& b)
{
    if (a.IsReward() != b.IsReward())
    {
        return a.IsReward();
    }
    if (const int byArmy = a.IsReward() ? Crt::StrICmp(a.bag.army, b.bag.army) : 0)
    {
        return byArmy < 0;
    }
    return a.campaign != b.campaign ? std::less()(a.campaign, b.campaign) : a.mission < b.mission;
}
}

AchievementEntry::AchievementEntry(const PropertyBagGroup& of, const CampaignDesc* in, int forMission,
                                   bool isEarned)
    : group(of), bag(of.QueryBag<MedalBag>()), campaign(in), mission(forMission), isAwarded(isEarned)
{
    item.RegisterProxy(medalArt, "art_Medals");
    item.RegisterProxy(name, "Medal_Name");
    item.RegisterProxy(missionText, "Medal_Mission");
    item.RegisterProxy(description, "Medal_Description");
    item.RegisterProxy(enable, "icon_enable");
    item.RegisterProxy(rewardArt, "art_vehicles");
    enable.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool isOn) { OnEnableClicked(isOn); });
}

void AchievementEntry::OnEnableClicked(bool isOn) const
{
    Rewards::SetRewardActive(group.GetName(), isOn);
}

bool AchievementEntry::IsReward() const
{
    return bag.reward != 0;
}

void AchievementEntry::Refresh()
{
    const bool isUnlocked = IsReward() && isAwarded;
    enable.SetVisible(isUnlocked);
    enable.SetEnabled(isUnlocked);
    enable.SetChecked(isUnlocked && Rewards::IsActive(group));
    medalArt.SetVisible(!IsReward());
    rewardArt.SetVisible(IsReward());
    (IsReward() ? rewardArt : medalArt).SetTexture((isAwarded ? bag.image : bag.unawardedImage).c_str());
    name.SetText(bag.name);
    description.SetText(isAwarded ? bag.description : LocString());

    std::u16string where = isAwarded && campaign ? campaign->name.str() : u"";
    if (!where.empty() && mission != CampaignState::WholeCampaign && mission != CampaignState::AnyMission)
    {
        where += u": " + Localizer::Number(mission + 1);
    }
    missionText.SetText(where);
}

bool AchievementForm::GetScreenTipId(int& title, int& text) const
{
    title = 551018;
    text = 551019;
    return true;
}

void AchievementForm::BindWidgets()
{
    AddPanel(mFilterPanel);
    BindProxy(mList, "MedalList");
    BindProxy(mImage, "artMedalImage");
    BindProxy(mName, "lbMedalName");
    BindProxy(mCampaignName, "lbCampaignName");
    BindProxy(mMissionName, "lbMissionName");
    BindProxy(mDescription, "lbDescription");
    BindProxy(mDetail, "txtMedalDetail");
    BindProxy(mFiltersApply, "ToggleFilterButton");
    BindProxy(mRevert, "revert_btn");
    BindProxy(mUserName, "txtGamerTag");
    BindProxy(mArmySymbol, "art_symbols");
    BindProxy(mMedalsTab, "MedalsTab");
    BindProxy(mRewardsTab, "RewardsTab");

    const auto markDirty = [this](auto*, bool) { mIsListDirty = true; };
    for (size_t i = 0; i < mFilters.size(); ++i)
    {
        BindProxy(mFilters[i].isOn, ("filterButton0" + std::to_string(i)).c_str());
        BindProxy(mFilters[i].label, ("filterText0" + std::to_string(i)).c_str());
        mFilters[i].isOn.BindCheckButtonClicked(markDirty);
    }
    mFiltersApply.BindCheckButtonClicked(markDirty);
    mMedalsTab.BindRadioButtonClicked(markDirty);
    mRewardsTab.BindRadioButtonClicked(markDirty);
    mList.BindListBoxSelChanged([this](UI::ListBox*, int item) { OnMedalSelected(item); });
    mRevert.BindButtonClicked([this](UI::Button*) { OnRevert(); });
    mFilterPanel.SetChangedHandler([this] { mFilterPanel.FitListAbove(mList); });
}

void AchievementForm::OnRevert()
{
    for (FilterSlot& filter : mFilters)
    {
        filter.isOn.SetChecked(false);
    }
}

void AchievementForm::OnActivate(UI::Screen*, bool isActive)
{
    if (!isActive)
    {
        return;
    }
    ActivateEarnedRewards();
    BuildEntries();
    BuildFilters();
    mMedalsTab.SetChecked(true);
    RefreshList();
    mUserName.SetText(FEHelpers::GetLocalUserName());
}

void AchievementForm::OnUpdate(UI::Screen*, float, bool, bool)
{
    if (mIsListDirty)
    {
        RefreshList();
    }
}

void AchievementForm::ActivateEarnedRewards()
{
    Rewards::ActivateEarnedRewards();
}

void AchievementForm::BuildEntries()
{
    mList.DeleteAllItems();
    mEntries.clear();
    const KeptCampaign kept;
    for (int i = 0; i < CampaignManager::Get()->GetCampaignCount(); ++i)
    {
        AddMedals(CampaignManager::Get()->GetCampaign(i));
    }
    for (const PropertyBagGroup* reward : Rewards::GetAll())
    {
        mEntries.push_back(std::make_unique<AchievementEntry>(*reward, Rewards::GetCampaign(*reward), 0,
                                                              Rewards::IsUnlocked(*reward)));
    }
    std::ranges::stable_sort(mEntries, [](const auto& a, const auto& b) { return CompareEntries(*a, *b); });
}

void AchievementForm::AddMedals(const CampaignDesc& campaign)
{
    CampaignState* state = CampaignState::Get();
    const int count = state && state->SetCampaign(&campaign) >= 0 ? state->CountMedals() : 0;
    for (int number = 0; number < count; ++number)
    {
        int mission = 0;
        const PropertyBagGroup* medal = state->FindMedalGroup(number, mission);
        if (const MedalBag* bag = medal ? medal->FindBag<MedalBag>() : nullptr; bag && bag->reward == 0)
        {
            mEntries.push_back(std::make_unique<AchievementEntry>(*medal, &campaign, mission,
                                                                  state->IsMedalIndexAwarded(number)));
        }
    }
}

/// A filter for each campaign, then one for unearned medals, as far as there are slots.
void AchievementForm::BuildFilters()
{
    constexpr int hideCampaign = 559087, hideUnearned = 559088;
    CampaignManager& campaigns = *CampaignManager::Get();
    for (int slot = 0; slot < std::ssize(mFilters); ++slot)
    {
        FilterSlot& filter = mFilters[size_t(slot)];
        filter.accepts = nullptr;
        if (slot < campaigns.GetCampaignCount())
        {
            const CampaignDesc* campaign = &campaigns.GetCampaign(slot);
            filter.label.SetText(Localizer::FormatText(hideCampaign, campaign->name));
            filter.accepts = [=](const AchievementEntry& medal) { return medal.campaign != campaign; };
        }
        else if (slot == campaigns.GetCampaignCount())
        {
            filter.label.SetText(Localizer::GetString(hideUnearned));
            filter.accepts = &AchievementEntry::isAwarded;
            mFiltersApply.SetChecked(true);
        }
        filter.label.SetVisible(bool(filter.accepts));
        filter.isOn.SetVisible(bool(filter.accepts));
    }
}

bool AchievementForm::PassesFilters(const AchievementEntry& entry) const
{
    const auto hides = [&](const FilterSlot& filter) {
        return filter.accepts && filter.isOn.GetChecked() && !filter.accepts(entry);
    };
    return entry.IsReward() || !mFiltersApply.GetChecked() || std::ranges::none_of(mFilters, hides);
}

/// The entry that was selected stays so, if it is still listed.
void AchievementForm::RefreshList()
{
    mIsListDirty = false;
    const uint64_t selected = mList.GetItemData(mList.GetSelectedIndex());
    mList.DeleteAllItems();
    for (size_t i = 0; i < mEntries.size(); ++i)
    {
        AchievementEntry& entry = *mEntries[i];
        if (entry.IsReward() == mRewardsTab.GetChecked() && PassesFilters(entry))
        {
            const int item = mList.AddItem("");
            mList.BindCustomItem(item, entry.item);
            mList.SetItemData(item, i);
            entry.Refresh();
        }
    }
    mList.SelectItem(mList.GetCount() == 0 ? UI::ListBox::LBI_Null
                                           : std::max(mList.FindItemData(selected), 0));
}

void AchievementForm::OnMedalSelected(int item)
{
    mImage.SetTexture("");
    mArmySymbol.Hide();
    for (UI::TextLabel* label : {&mName, &mCampaignName, &mMissionName, &mDescription})
    {
        label->SetText({});
    }
    mDetail.DeleteAllItems();
    if (const uint64_t index = mList.GetItemData(item); index < mEntries.size())
    {
        ShowDetails(*mEntries[index]);
    }
}

void AchievementForm::ShowDetails(const AchievementEntry& entry)
{
    const MedalBag& bag = entry.bag;
    mArmySymbol.SetVisible(!bag.army.empty());
    mArmySymbol.SetActiveTexture(GetArmySymbol(bag.army));
    if (entry.campaign && !bag.noCampaignDetail)
    {
        mCampaignName.SetText(entry.campaign->name);
        if (const CampaignDesc::Mission* mission = entry.campaign->GetMission(entry.mission))
        {
            mMissionName.SetText(
                WorldManager::Get()->FindScenarioDesc(entry.campaign->packIndex, mission->mission).name.text);
        }
    }
    mImage.SetTexture(bag.largeImage.c_str());
    mName.SetText(bag.name);
    mDescription.SetText(bag.description);
    mDetail.SetItemEnabled(mDetail.AddItem("", bag.detail), false);
}

const char* AchievementForm::GetArmySymbol(std::string_view army)
{
    static constexpr std::pair<const char*, const char*> symbols[] = {
        {"racebps\\axis_infantry_division.lua", "DATA:art/ui/textures/symbol_axis_rewards"},
        {"racebps\\axis_vanguard.lua", "DATA:art/ui/textures/symbol_vngd_rewards"},
        {"racebps\\allied_rifle_division.lua", "DATA:art/ui/textures/symbol_allied_rewards"},
        {"racebps\\allied_dominion.lua", "DATA:art/ui/textures/symbol_dmnn_rewards"}};
    const auto* found =
        std::ranges::find_if(symbols, [=](const auto& symbol) { return StrEqualNoCase(symbol.first, army); });
    return found == std::end(symbols) ? "" : found->second;
}
