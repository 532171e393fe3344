#include "gameui/LoadGamePopup.h"

#include <algorithm>

#include "gameui/GameUI.h"
#include "kits/host/Options.h"
#include "match/AppData.h"
#include "match/GameObj.h"
#include "match/campaign/CampaignManager.h"
#include "match/campaign/CampaignState.h"
#include "match/setup/AppServices.h"
#include "match/setup/GameInfo.h"
#include "world/WorldManager.h"

namespace
{
bool IsValid(const ScenarioDesc& save, AppData::Purpose purpose)
{
    GameInfo setup;
    return AppData::LoadScenarioRecord(save, setup, purpose) == AppData::Loaded;
}
}

LoadGamePopup::LoadGamePopup(GameUI& ui)
    : MatchDialog(ui, "pause_load"), mList(mScreen, "CampaignListBox"), mCampaigns(mScreen, "cmbCampaign"),
      mCampaignPanel(mScreen, "Campaign"), mLoad(mScreen, "bttn_pause_load_game"),
      mCancel(mScreen, "bttn_pause_cancel")
{
    mList.BindListBoxItemActivated([this](UI::ListBox*, int) { Confirm(); });
    mCampaigns->BindListBoxSelChanged([this](UI::ListBox*, int) { OnCampaignSelected(); });
    mLoad.BindButtonClicked([this](UI::Button*) { Confirm(); });
    mCancel.BindButtonClicked([this](UI::Button*) { Close(); });
    UI::ArtLabel(mScreen, "HVN_logo_copy").SetVisible(false);
    UI::ArtLabel(mScreen, "Qen_logo").SetVisible(true);
}

void LoadGamePopup::OnOpened()
{
    const GameObj& match = mUI.GetMatch();
    mCampaignPanel.SetVisible(match.IsCampaign());
    if (match.IsCampaign())
    {
        ListCampaigns();
    }
    else if (match.IsSkirmish())
    {
        ListSkirmishSaves();
    }
}

/// Browsing may have opened another campaign's state: return to the one being played. The tutorial has none.
void LoadGamePopup::OnClosed()
{
    if (CampaignState* state = CampaignState::Get(); state && mUI.GetMatch().IsCampaign())
    {
        if (mPlayedCampaign < 0)
        {
            state->CloseState();
        }
        else
        {
            state->OpenState(mPlayedCampaign);
        }
    }
}

void LoadGamePopup::ListSkirmishSaves()
{
    WorldManager::Get()->ListSaveGames("Save:Skirmish\\", mSaves, true);
    std::erase_if(mSaves, [](const ScenarioDesc& save) { return !IsValid(save, AppData::Purpose::Listing); });
    FillRows();
}

void LoadGamePopup::ListCampaigns()
{
    CampaignState* state = CampaignState::Get();
    CampaignManager* campaigns = CampaignManager::Get();
    if (!state || !campaigns)
    {
        return;
    }
    mPlayedCampaign = state->GetCurrentIndex();
    const CampaignDesc* played = state->GetCurrentCampaign();
    mCampaigns->DeleteAllItems();
    int selected = 0;
    for (int i = 0; i < campaigns->GetCampaignCount(); ++i)
    {
        const CampaignDesc& campaign = campaigns->GetCampaign(i);
        mCampaigns->AddItem(campaign.key.c_str(), campaign.name, campaign.GetKeyHash());
        selected = &campaign == played ? i : selected;
    }
    mCampaigns->SelectItem(selected);
}

void LoadGamePopup::OnCampaignSelected()
{
    const int index = mCampaigns->GetSelectedIndex();
    if (index == UI::TextListBox::LBI_Null)
    {
        return;
    }
    CampaignState& state = *CampaignState::Get();
    const CampaignDesc* campaign =
        CampaignManager::Get()->FindCampaignByHash(uint32_t(mCampaigns->GetItemData(index)));
    state.SetCampaign(campaign);
    mSaves.clear();
    if (campaign && state.GetCurrentEntry())
    {
        WorldManager::Get()->ListSaveGames(state.GetCurrentEntry()->folder, mSaves,
                                           Plat::Options::Exist("dev"));
    }
    FillRows();
}

void LoadGamePopup::FillRows()
{
    WorldManager::SortByFileTime(mSaves); // the newest is selected
    mList.DeleteAllItems();
    mRows.clear();
    for (const ScenarioDesc& save : mSaves)
    {
        auto row = std::make_unique<Row>();
        row->RegisterProxy(row->name, "txtSaveName");
        row->RegisterProxy(row->date, "txtDate");
        mList.BindCustomItem(mList.AddItem(""), *row);
        row->name.SetText(save.saveTitle);
        row->date.SetText(save.dateText);
        mRows.push_back(std::move(row));
    }
    mLoad.SetEnabled(!mSaves.empty());
    if (!mSaves.empty())
    {
        mList.SelectItem(0);
    }
}

bool LoadGamePopup::OnKeyDown(Plat::InputKey key)
{
    const int step = key == Plat::Key_Up ? -1 : key == Plat::Key_Down ? 1 : 0;
    if (const int item = mList.GetSelectedIndex() + step; step != 0 && item >= 0)
    {
        mList.SelectItem(item);
    }
    return step != 0;
}

bool LoadGamePopup::Confirm()
{
    const GameObj& match = mUI.GetMatch();
    const int index = mList.GetSelectedIndex();
    if (index < 0 || index >= int(mSaves.size()) || !(match.IsCampaign() || match.IsSkirmish()))
    {
        return false;
    }
    const ScenarioDesc& save = mSaves[size_t(index)];
    if (constexpr int savedGame = 6470, cannotBeLoaded = 6471; !IsValid(save, AppData::Purpose::Starting))
    {
        mUI.Tell(Localizer::GetString(savedGame), Localizer::GetString(cannotBeLoaded));
        return true;
    }
    if (match.IsCampaign())
    {
        mPlayedCampaign = CampaignState::Get()->GetCurrentIndex();
    }
    AppServices::Get().SetScenarioRecord(save);
    return true;
}
