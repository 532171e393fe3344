#include "frontend/menus/GameHistoryFilters.h"

#include "kits/fault/Fault.h"
#include "match/campaign/CampaignManager.h"

namespace
{
bool StartsWithNoCase(std::u16string_view text, std::u16string_view beginning)
{
    return Localizer::CompareEqual(text.substr(0, beginning.size()), beginning);
}
}

GameHistoryFilter::GameHistoryFilter(std::string group, std::string body, const std::string& suffix)
    : RisingFilterPanel(std::move(group), "filter_bar_grp" + suffix, std::move(body),
                        "FilterButton" + suffix),
      mSuffix(suffix)
{}

void GameHistoryFilter::BindContent()
{
    BindProxy(mRevert, ("revert_btn" + mSuffix).c_str());
    BindProxy(mGameName, ("gameName_edit" + mSuffix).c_str());
    BindProxy(mMapName, ("mapName_edit" + mSuffix).c_str());
    BindProxy(mSwitch, ("ToggleFilterButton" + mSuffix).c_str());
    mRevert.BindButtonClicked([this](UI::Button*) { ResetFilter(); });
    for (UI::EditText* field : {&mGameName, &mMapName})
    {
        field->BindEditTextChanged([this](UI::EditText*, const std::u16string&, bool) { OnEdited(); });
    }
    mSwitch.BindCheckButtonClicked([this](UI::CheckButton*, bool) { mIsChanged = true; });
    BindFilterSpecificWidgets();
}

void GameHistoryFilter::OnEdited()
{
    mSwitch.SetChecked(true);
    mIsChanged = true;
}

void GameHistoryFilter::ResetFilter()
{
    const bool isOn = mSwitch.GetChecked();
    mMapName.SetText({});
    mGameName.SetText({});
    mSwitch.SetChecked(isOn);
    mIsChanged = true;
}

std::vector<SaveFilter> GameHistoryFilter::BuildFilters() const
{
    std::vector<SaveFilter> filters;
    if (!mSwitch.GetChecked())
    {
        return filters;
    }
    AddOwnFilters(filters);
    filters.push_back([name = mGameName.GetText()](const GameHistoryRecord& record) {
        return StartsWithNoCase(record.GetName(), name);
    });
    filters.push_back([map = mMapName.GetText()](const GameHistoryRecord& record) {
        return StartsWithNoCase(record.GetScenario().name.text, map);
    });
    return filters;
}

void CampaignFilter::BindFilterSpecificWidgets()
{
    dbTimeStampedTracefAux("CampaignFilter::BindFilterSpecificWidgets()");
    for (size_t i = 0; i < mRows.size(); ++i)
    {
        BindProxy(mRows[i].isHidden, ("campaignFilterCB" + std::to_string(i)).c_str());
        BindProxy(mRows[i].label, ("campaignFilterText" + std::to_string(i)).c_str());
        mRows[i].isHidden.BindCheckButtonClickedByUser([this](UI::CheckButton*, bool) { OnEdited(); });
    }
}

void CampaignFilter::UpdateCampaignRows()
{
    constexpr int hideCampaign = 559105;
    CampaignManager& campaigns = *CampaignManager::Get();
    for (int i = 0; i < std::ssize(mRows); ++i)
    {
        Row& row = mRows[size_t(i)];
        const bool isUsed = i < campaigns.GetCampaignCount();
        row.label.SetVisible(isUsed);
        row.isHidden.SetVisible(isUsed);
        if (isUsed)
        {
            row.label.SetText(Localizer::FormatText(hideCampaign, campaigns.GetCampaign(i).name));
            row.campaignKey = campaigns.GetCampaign(i).GetKeyHash();
        }
    }
}

void CampaignFilter::AddOwnFilters(std::vector<SaveFilter>& filters) const
{
    for (const Row& row : mRows)
    {
        if (row.isHidden.GetChecked())
        {
            filters.push_back([key = row.campaignKey](const GameHistoryRecord& record) {
                return record.campaignKey != key;
            });
        }
    }
}

void CampaignFilter::ResetFilter()
{
    for (Row& row : mRows)
    {
        row.isHidden.SetChecked(false);
    }
    GameHistoryFilter::ResetFilter();
}
