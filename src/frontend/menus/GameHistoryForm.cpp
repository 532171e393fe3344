#include "frontend/menus/GameHistoryForm.h"

#include "frontend/core/UIFrontEnd.h"

bool GameHistoryForm::GetScreenTipId(int& title, int& text) const
{
    title = 551016;
    text = 551017;
    return true;
}

void GameHistoryForm::BindWidgets()
{
    constexpr int firstModeName = 559108;
    AddPanel(mCampaignFilter);
    AddPanel(mGameFilter);
    AddPanel(mGames);
    AddPanel(mMap);
    AddPanel(mPlayers);
    BindProxy(mMaxPlayers, "txtMapMaxPlayers");
    BindProxy(mModes, "GameSortComboBox");
    const auto onMode = [this](UI::ListBox*, int) { OnModeSelected(); };
    mModes->BindListBoxSelChanged(onMode);
    mModes->BindListBoxSelChangedRepeat(onMode);
    for (int mode = 0; mode < int(GameHistoryMode::Nothing); ++mode)
    {
        mModes->AddItem("", Localizer::GetString(firstModeName + mode), uint32_t(mode));
    }
    const auto fitList = [this] { GetFilter().FitListAbove(mGames.GetList()); };
    mCampaignFilter.SetChangedHandler(fitList);
    mGameFilter.SetChangedHandler(fitList);
}

void GameHistoryForm::OnActivate(UI::Screen*, bool isActive)
{
    if (isActive)
    {
        const bool isGameList = GetFrontEnd()->GetEntryKind() == UIFrontEnd::GameList;
        mCampaignFilter.UpdateCampaignRows();
        mModes->SelectItem(int(isGameList ? GameHistoryMode::Replays : GameHistoryMode::Campaigns));
    }
}

void GameHistoryForm::OnUpdate(UI::Screen* screen, float, bool, bool)
{
    if (screen->IsHidden())
    {
        return;
    }
    if (GetFilter().TakeChanged() || mIsStale)
    {
        mGames.SetFilters(GetFilter().BuildFilters());
    }
    if (std::exchange(mIsStale, false))
    {
        mGames.Refresh(GetMode());
    }
}

GameHistoryMode GameHistoryForm::GetMode()
{
    const int selected = mModes->GetSelectedIndex();
    return selected == UI::ListBox::LBI_Null ? GameHistoryMode::Nothing
                                             : GameHistoryMode(mModes->GetItemData(selected));
}

GameHistoryFilter& GameHistoryForm::GetFilter()
{
    return GetMode() == GameHistoryMode::Campaigns ? static_cast<GameHistoryFilter&>(mCampaignFilter)
                                                   : mGameFilter;
}

void GameHistoryForm::OnModeSelected()
{
    const GameHistoryMode mode = GetMode();
    mPlayers.GetGroup().SetVisible(mode == GameHistoryMode::Replays);
    mCampaignFilter.GetGroup().SetVisible(mode == GameHistoryMode::Campaigns);
    mGameFilter.GetGroup().SetVisible(mode != GameHistoryMode::Campaigns);
    mMaxPlayers.SetVisible(mode != GameHistoryMode::Campaigns);
    GetFilter().FitListAbove(mGames.GetList());
    mGames.Refresh(GameHistoryMode::Nothing);
    mIsStale = true;
}
